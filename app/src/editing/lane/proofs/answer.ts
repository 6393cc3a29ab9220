/**
 * NAME     answer: carries out the answer to a proof's card or question
 * NOTES    A yes returns at once. How the check went is said when it has ended.
 */
import { PREMIERE_PROOF_LINES, PROOF_LINES } from "#main/editing/cards/index.ts";
import { SCRATCH_EVENT } from "#main/editing/fcp/proof/check-projects.ts";
import type { FinalCutProof } from "#main/editing/fcp/proof/index.ts";
import type { HandStepEnd } from "#main/editing/fcp/proof/hand-steps.ts";
import { RETRY_KINDS } from "#main/editing/fcp/proof/store.ts";
import type { Yes } from "#main/jobs/runner/types.ts";
import { createLog } from "#main/shared/log.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { untilProjectOpen } from "../delivery/premiere-open.ts";
import { untilOpen } from "../delivery/timeline-wait.ts";
import type { EditRun } from "../run/run-record.ts";
import { record } from "../run/run-steps.ts";
import { finalCutOf, mediaOf, showProof } from "./offer.ts";

const log = createLog("proof");

export type ProofQuestion = "proof" | "proof-look" | "proof-hand";
interface Answer {
  runId: string;
  kind: ProofQuestion;
  yes: boolean;
  via: Yes;
  hash: string | null;
}
/** `ran` is null while the check goes on. */
type Answered = { ok: true; ran?: false | null } | { ok: false; error: string };

export async function proofAnswer(lane: Lane, answer: Answer): Promise<Answered> {
  const { runId, kind, yes, via, hash } = answer;
  const run = lane.runs.get(runId);
  if (run?.editor === "premiere" && kind === "proof") return premiereProofAnswer(lane, answer);
  const { finalCutProof: proof, flags } = lane.deps;
  if (!run || !proof) return { ok: false, error: "not-asked" };
  dropQuestions(lane, runId, kind);
  dropCards(lane, runId, kind);
  if (flags().ownStepsOff) return { ok: false, error: "held" };
  if (via === "click") record(lane, run, { type: "answer", kind, choice: yes ? "yes" : "no", via });

  if (kind === "proof-look") {
    const seen = await proof.look({ hash, yes, via }).catch(logged);
    if (!seen) tell(lane, run, PROOF_LINES.failed);
    if (!seen?.ok) return { ok: false, error: seen?.why ?? "not-asked" };
    tell(lane, run, yes ? PROOF_LINES.onFace : PROOF_LINES.offFace);
    if (seen.hand) showProof(lane, run, seen.hand);
    return { ok: true };
  }
  if (!yes) {
    if (kind === "proof-hand") await proof.hand({ hash, yes, via }).catch(logged);
    tell(lane, run, PROOF_LINES.declined);
    return { ok: true, ran: false };
  }
  const check = kind === "proof" ? roundTrip : handSteps;
  void check(lane, run, proof, { hash, via }).catch((error: unknown) => {
    logged(error);
    tell(lane, run, PROOF_LINES.failed, true);
  });
  return { ok: true, ran: null };
}

function premiereProofAnswer(lane: Lane, { runId, yes, via, hash }: Answer): Answered {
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
    .run({
      hash,
      via,
      async untilOpen(need) {
        const { sequence } = need.args;
        const place = {
          project: typeof sequence === "string" ? sequence : null,
          line: PREMIERE_PROOF_LINES.open,
          during: run.state,
        };
        return (await untilProjectOpen(lane, run, need, place)) === "open";
      },
    })
    .catch(() => ({ line: undefined }))
    .then(({ line }) => tell(lane, run, line ?? PREMIERE_PROOF_LINES.failed, true));
  return { ok: true, ran: null };
}

function logged(error: unknown): undefined {
  log.warn("a check in Final Cut failed:", error);
}

async function roundTrip(
  lane: Lane,
  run: EditRun,
  proof: FinalCutProof,
  yes: Pick<Answer, "hash" | "via">,
): Promise<void> {
  tell(lane, run, PROOF_LINES.running);
  const end = await proof.run({
    ...yes,
    untilOpen: async (project) => {
      const place = { project, event: SCRATCH_EVENT, during: run.state };
      return (await untilOpen(lane, run, place)) === "open";
    },
  });
  if (!end.ok) return tell(lane, run, end.line ?? PROOF_LINES.failed, true);
  const { proven, held, look, hand } = end;
  const names = held.map(({ what }) => what);
  tell(lane, run, PROOF_LINES.proven(proven, names), true);
  if (look) showProof(lane, run, { kind: "look", ...look });
  else if (hand) showProof(lane, run, hand);
}

async function handSteps(
  lane: Lane,
  run: EditRun,
  proof: FinalCutProof,
  answer: Pick<Answer, "hash" | "via">,
): Promise<void> {
  const end = await proof.hand({ ...answer, yes: true });
  if (!end.ok) return tell(lane, run, end.line ?? PROOF_LINES.failed, true);
  const confirmed = end.done.filter(({ ok }) => ok).length;
  const line = PROOF_LINES.handDone(confirmed, end.done.length - confirmed, whyHeld(end.done));
  tell(lane, run, line, true);
}

/** The readers say what is missing, then what to do about it. Codes are not for the user. */
function whyHeld(done: readonly HandStepEnd[]): string {
  const reasons = done.map((step) => ("why" in step ? (step.why.split(": ")[0] ?? "") : ""));
  return reasons.find((why) => why.includes(" ")) ?? "";
}

/** From the Edit Studio. A card goes up again where there is one; only its yes proves anything. */
export async function proofRetry(
  lane: Lane,
  { runId, what: asked }: { runId: string; what: string },
): Promise<{ ok: true; what: string; card: "look" | "hand" | null } | { ok: false; why: string }> {
  const run = lane.runs.get(runId);
  const { finalCutProof: proof, flags } = lane.deps;
  const what = RETRY_KINDS.find((kind) => kind === asked);
  const refuse = (why: string) => ({ ok: false as const, why });
  if (!run || !proof || !what) return refuse("not-asked");
  if ((run.editor ?? "finalcut") !== "finalcut") return refuse("not-final-cut");
  if (flags().ownStepsOff) return refuse("held");
  const finalCut = await finalCutOf(lane, run);
  if (!finalCut) return refuse("no-final-cut");
  const end = await proof.retry({ finalCut, what, media: mediaOf(run) }).catch(() => null);
  if (!end?.ok) return refuse(end?.why ?? "failed");
  record(lane, run, { type: "proof-retry", what });
  const { look, hand } = end;
  if (look) showProof(lane, run, { kind: "look", ...look });
  else if (hand) showProof(lane, run, hand);
  return { ok: true, what, card: look ? "look" : hand ? "hand" : null };
}
