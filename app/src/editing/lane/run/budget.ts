/**
 * NAME     budget: the answer to an edit that needs more than was approved
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import { type EditRun, runName } from "./run-record.ts";
import { guardOf, record, step } from "./run-steps.ts";

/**
 * Answers a job that waits in the "budget" state. A no goes to the job first and then moves the
 * run. A yes is checked against the transition table before the question and card are dropped, so
 * a refused yes leaves both in place.
 */
export async function budgetAnswer(
  lane: Lane,
  { runId, yes, via }: { runId: string; yes: boolean; via: Yes },
): Promise<{ ok: true } | Refused> {
  const run = lane.runs.get(runId);
  if (run?.state !== "budget" || !run.jobId) return { ok: false, error: "not-asked" };
  const lines = linesFor(run.lang);
  const { jobId } = run;
  if (!yes) {
    settle(lane, run);
    run.quiet = true; // told below
    // Set before the wait, because job-stopped can arrive during it. onStopped keeps this reason,
    // as the run is already quiet.
    run.reason = "budget";
    await answerOf(() => lane.deps.jobs.budgetAnswer({ jobId, approved: false }));
    if (stateOf(run) === "budget") step(lane, run, { type: "budget-no" });
    tell(lane, run, lines.carryOnNotice(runName(run)));
    return { ok: true };
  }
  // A yes to an unknown amount approves nothing.
  const credits = run.budgetAsk?.total ?? null;
  if (credits === null) return { ok: false, error: "no-credits" };
  const verdict = transition(run.state, { type: "budget-yes", via }, guardOf(run));
  if (!verdict.ok) return { ok: false, error: verdict.why };
  settle(lane, run);
  // The approval is on record before the job hears of it. What is approved is the whole total, not
  // the extra amount.
  record(lane, run, { type: "approval", via, credits });
  const answer = await answerOf(() =>
    lane.deps.jobs.budgetAnswer({ jobId, approved: true, via, credits }),
  );
  if (!answer?.ok) return { ok: false, error: "closed" };
  run.credits = credits;
  // If the job moved the run on during the wait, a second step would act on a state that has
  // passed.
  if (stateOf(run) === "budget") step(lane, run, { type: "budget-yes", via });
  tell(lane, run, lines.goingOn);
  return { ok: true };
}

function settle(lane: Lane, run: EditRun): void {
  dropQuestions(lane, run.id, "budget");
  dropCards(lane, run.id, "budget");
}

/** The state after a wait: it may have changed meanwhile. */
function stateOf(run: EditRun): EditRun["state"] {
  // Read through a function because the type checker would still take run.state for "budget" after
  // the await.
  return run.state;
}
