/**
 * NAME     stop: ends an edit, and everything that runs for it
 */
import { BROLL_LINES, linesFor, STORY_LINES } from "#main/editing/cards/index.ts";
import { isLive, type RunState, transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, reply, tell } from "../cards/questions.ts";
import { withdrawOffer } from "../delivery/operator-sessions.ts";
import { endLaterExport } from "../export/later-export.ts";
import { isLaterImport } from "../revision/later-import.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "./run-record.ts";
import { guardOf, persist, record, step } from "./run-steps.ts";
import { recoverOnLaunch } from "./recover.ts";

export interface StopOptions {
  via: "click" | "voice" | "setting";
  reason?: string;
  quiet?: boolean;
  /** Language of the words that stop it. */
  language?: string | null | undefined;
}

/** Said in place of the usual line where the edit can be carried on. */
const PARKED: Partial<Record<RunState, string>> = {
  reading: STORY_LINES.readParked,
  "awaiting-broll": BROLL_LINES.parked,
};

/** What was paid for stays, and can be carried on. */
export async function stopRun(
  lane: Lane,
  run: EditRun,
  { via, reason = "stopped", quiet = false, language }: StopOptions,
): Promise<{ ok: true; state: string } | Refused> {
  if (isLaterImport(run)) return { ok: false, error: "not-live" };
  if (endLaterExport(lane, run)) {
    if (!quiet) reply(lane, run, language, ({ exportDeclined }) => exportDeclined);
    return { ok: true, state: run.state };
  }
  const { jobId } = run;
  /** Before its price, or a storyboard's next hash, is known. */
  const wasReadingChange = run.state === "revising" || run.state === "awaiting-storyboard";
  const isImporting = run.state === "importing";
  const hasJob = jobId !== undefined && lane.deps.jobs.active().includes(jobId);
  const parked = PARKED[run.state];
  const event = { type: "stop", via };
  if (transition(run.state, event, guardOf(run)).ok) {
    Object.assign(run, { reason, quiet: via !== "setting" }); // told below, and not again when the job ends
  }
  const verdict = step(lane, run, event);
  if (!verdict.ok) return { ok: false, error: verdict.why };
  stopRead(lane, run);
  dropQuestions(lane, run.id);
  dropCards(lane, run.id);
  lane.timelineWaits.get(run.id)?.wake();
  if (wasReadingChange && hasJob) await answerOf(() => lane.deps.jobs.stop(jobId));
  if (run.state === "stopping") {
    withdrawOffer(lane, run);
    const stopped = hasJob ? await answerOf(() => lane.deps.jobs.stop(jobId)) : null;
    const waits = stopped !== null || isImporting;
    if (!waits && run.state === "stopping") step(lane, run, { type: "stopped" });
  }
  record(lane, run, { type: "stop", via, reason });
  if (!quiet) reply(lane, run, language, ({ stopped }) => parked ?? stopped);
  return { ok: true, state: run.state };
}

/** At its next clip. What was read is kept. */
function stopRead(lane: Lane, { id }: EditRun): void {
  const reader = lane.readers.get(id);
  if (!reader) return;
  reader.isStopped = true;
  reader.read.stop();
}

export async function stop(
  lane: Lane,
  runId: string,
  options: StopOptions,
): Promise<{ ok: true; state: string } | Refused> {
  const run = lane.runs.get(runId);
  return run ? stopRun(lane, run, options) : { ok: false, error: "no-run" };
}

/** The answer to an edit's carry-on card. */
export async function declineCarryOn(lane: Lane, runId: string, via: Yes): Promise<void> {
  dropQuestions(lane, runId, "carry-on");
  dropCards(lane, runId, "carry-on");
  const run = lane.runs.get(runId);
  if (!run) return;
  if (isLive(run.state)) await stopRun(lane, run, { via });
  else {
    run.quiet = true; // it has ended already, and is not offered again
    await persist(lane, run);
  }
}

/** Video editing was switched off. */
export async function disable(lane: Lane): Promise<{ ok: true; stopped: number }> {
  const stopped: EditRun[] = [];
  for (const { id } of lane.runs.values()) {
    dropQuestions(lane, id, "carry-on"); // nothing is offered, and nothing is lost
    dropCards(lane, id, "carry-on");
  }
  for (const run of runsUnderWay(lane)) {
    if (isLaterImport(run)) {
      lane.hushed.add(run.id); // it ends by itself
      dropQuestions(lane, run.id);
      dropCards(lane, run.id);
      continue;
    }
    await stopRun(lane, run, { via: "setting", reason: "disabled", quiet: true });
    stopped.push(run);
  }
  const [first] = stopped;
  if (first) tell(lane, first, linesFor(first.lang).stopped);
  return { ok: true, stopped: stopped.length };
}

/** The last account's runs leave the lane first: the new account never sees them. */
export async function changeAccount(lane: Lane): Promise<{ ok: true; stopped: number }> {
  const account = (lane.accountSeq += 1);
  const left = [...lane.runs.values()];
  const running = runsUnderWay(lane);
  for (const run of left) {
    dropQuestions(lane, run.id);
    dropCards(lane, run.id);
    if (run.jobId) lane.deps.broll.forget(run.jobId);
    // Moxel would go on asking: no later step of these runs is sent.
    if (isLive(run.state)) {
      lane.deps.send({ type: "state", runId: run.id, from: run.state, state: "idle" });
    }
  }
  lane.runs.clear();
  lane.byJob.clear();
  lane.batches.clear();
  lane.piles.clear();
  lane.cut = null;
  refreshActivity(lane); // runs that have left no longer do
  for (const run of running) {
    await stopRun(lane, run, { via: "setting", reason: "signed-out", quiet: true });
  }
  for (const run of left) if (run.state === "stopping") step(lane, run, { type: "stopped" });
  await Promise.all(left.flatMap((run) => lane.saving.get(run.id) ?? []));
  // One sign-out can bring two changes, and only the last one reads.
  if (account === lane.accountSeq) {
    await hideLeft(lane, left);
    await recoverOnLaunch(lane);
  }
  return { ok: true, stopped: running.length };
}

/** The signed-out state's folder also takes the edits of an account whose own folder did not open. */
async function hideLeft(lane: Lane, left: readonly EditRun[]): Promise<void> {
  const here = lane.deps.store.here();
  const stay = left.filter((run) => lane.homes.get(run) === here);
  await Promise.all(stay.map((run) => persist(lane, Object.assign(run, { hasLeft: true }))));
}

/** In progress: neither stopping nor parked. */
export function runsUnderWay(lane: Lane): EditRun[] {
  return [...lane.runs.values()].filter(
    ({ state }) => isLive(state) && state !== "stopping" && state !== "interrupted",
  );
}
