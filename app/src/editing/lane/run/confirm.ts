/**
 * NAME     confirm: a question that an edit's job asks before it changes something of the user's
 */
import { confirmCard } from "#main/editing/cards/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import type { JobEvent, Yes } from "#main/jobs/runner/types.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "./run-record.ts";
import { record } from "./run-steps.ts";

/**
 * Puts the job's question to the user as a card and as a spoken question. Both carry askId, which
 * confirmAnswer needs to tell the job what was answered.
 */
export function onQuestion(
  lane: Lane,
  run: EditRun,
  { jobId, question }: Extract<JobEvent, { type: "stage-asking" }>,
): void {
  const { id: askId, ask: line, why } = question;
  if (!isLive(run.state)) {
    // Nobody is asked about a run that has ended, but the job still gets its no, so that it isn't
    // left waiting for an answer.
    void answerOf(() => lane.deps.jobs.confirmAnswer({ jobId, askId, approved: false }));
    return;
  }
  showCard(lane, run, "confirm", confirmCard({ ask: line, why }), askId);
  ask(lane, run, "confirm", line, line, { later: true, hash: askId });
}

export async function confirmAnswer(
  lane: Lane,
  { runId, askId, yes, via }: { runId: string; askId: string | null; yes: boolean; via: Yes },
): Promise<void> {
  const run = lane.runs.get(runId);
  if (!run) return;
  // Comes before the check of jobId and askId, so the card and question go even when there is
  // nothing to send.
  settle(lane, run);
  const choice = yes ? "yes" : "no";
  // Answers given in another way than a click are not recorded here.
  if (via === "click") record(lane, run, { type: "answer", kind: "confirm", choice, via });
  const { jobId } = run;
  if (!jobId || !askId) return;
  await answerOf(() => lane.deps.jobs.confirmAnswer({ jobId, askId, approved: yes, via }));
}

/** Takes the question back: it was answered, or the job has gone on without an answer. */
export function settle(lane: Lane, { id }: EditRun): void {
  dropQuestions(lane, id, "confirm");
  dropCards(lane, id, "confirm");
}
