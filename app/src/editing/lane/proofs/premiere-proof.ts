/**
 * NAME     premiere-proof: offers to check once whether Premiere Pro keeps a colour LUT
 * PURPOSE  It runs only on its own card's yes. The yes to an edit never counts for it.
 */
import { PREMIERE_PROOF_LINES, premiereProofCard } from "#main/editing/cards/index.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions, tell } from "../cards/questions.ts";
import { isGone, type Lane } from "../context.ts";
import type { Yes } from "../deps.ts";
import type { EditRun } from "../run/run-record.ts";
import { record } from "../run/run-steps.ts";

/** After an edit whose plan held its colour back for want of this proof. */
export async function offerPremiereProof(lane: Lane, run: EditRun): Promise<void> {
  const { premiereProof } = lane.deps;
  const { file, source, outDir, plan, premiereColour } = run;
  const isHeld = plan?.blocked.some(({ kind }) => kind === "colour-held") === true;
  if (!premiereProof || !premiereColour || !isHeld || !file || !source || !outDir) return;
  const media = { ...source, file };
  const offer = await premiereProof.offer({ media, dir: outDir }).catch(() => null);
  if (!offer || isGone(lane, run)) return;
  const { hash } = offer;
  showCard(lane, run, "proof", premiereProofCard(), hash);
  const { ask: question, askNotice } = PREMIERE_PROOF_LINES;
  ask(lane, run, "proof", question, askNotice, { later: true, hash });
}

/** Returns at once. How the check went is said when it has ended. */
export function premiereProofAnswer(
  lane: Lane,
  { runId, yes, via, hash }: { runId: string; yes: boolean; via: Yes; hash: string | null },
): { ok: true; ran: false | null } | { ok: false; error: "not-asked" } {
  const run = lane.runs.get(runId);
  const { premiereProof } = lane.deps;
  if (!run || !premiereProof) return { ok: false, error: "not-asked" };
  dropQuestions(lane, runId, "proof");
  dropCards(lane, runId, "proof");
  if (via === "click") {
    record(lane, run, { type: "answer", kind: "proof", choice: yes ? "yes" : "no", via });
  }
  if (!yes) {
    tell(lane, run, PREMIERE_PROOF_LINES.declined);
    return { ok: true, ran: false };
  }
  tell(lane, run, PREMIERE_PROOF_LINES.running);
  void premiereProof
    .run({ hash, via })
    .catch(() => ({ line: undefined }))
    .then(({ line }) => tell(lane, run, line ?? PREMIERE_PROOF_LINES.failed, true));
  return { ok: true, ran: null };
}
