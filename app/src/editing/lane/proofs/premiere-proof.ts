/**
 * NAME     premiere-proof: offers to check once whether Premiere Pro keeps a colour LUT
 * PURPOSE  It runs only on its own card's yes. The yes to an edit never counts for it.
 */
import { PREMIERE_PROOF_LINES, premiereProofCard } from "#main/editing/cards/index.ts";
import { showCard } from "../cards/card-queue.ts";
import { ask } from "../cards/questions.ts";
import { isGone, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";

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
