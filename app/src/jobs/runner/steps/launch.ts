/**
 * NAME     launch: runs a job in the background until it ends or waits
 * PURPOSE  When a job's end is reported, its final record has been saved.
 * SCOPE    launch. The answer resolves once the end was told.
 */
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { ReviseRequest } from "#main/shared/video-wire.ts";
import { createLaunch, keepPlan, keepRecord, type Launch, type Runner } from "../context.ts";
import { failureOf } from "../failure.ts";
import { closeDecoded } from "../needs/sound.ts";
import { outcomeOf, settleRun } from "../planning/metered-runs.ts";
import type { Backend, JobRecord, LaunchEnd } from "../types.ts";
import { JobGrown, JobLost } from "./send-step.ts";
import { pump } from "./step-loop.ts";

const log = createLog("video-jobs");
/** The code of a job that failed because its results could not be written. */
const NOT_SAVED = "results_not_saved";
export const REPLAN = "This edit can’t go on any more. Plan it again.";
/** The engine's sealed state no longer opens. */
const STATE_LOST: ReadonlySet<string> = new Set(["video_state_invalid", "video_state_expired"]);

const MAX_REASON = 300;

export interface LaunchOptions {
  revise?: ReviseRequest;
  /** The storyboard that waits again when the change to it fails. */
  shown?: JobRecord["gate"];
}

export async function launch(
  runner: Runner,
  record: JobRecord,
  backend: Backend,
  { revise, shown }: LaunchOptions = {},
): Promise<LaunchEnd> {
  const abort = new AbortController();
  runner.active.set(record.id, { abort, record });
  runner.launched.set(record.id, abort);
  runner.unsaved.delete(record.id);
  delete record.replan; // an earlier change was lost, and not the edit
  const context = createLaunch(record, backend, abort.signal, revise ?? null, !!revise && !shown);
  let end = await pump(runner, context).catch((error: unknown) => failed(context, error));
  closeDecoded(context);
  end = withWriteProblem(end, context);

  if (shown && !("gate" in end)) {
    const reason = "reason" in end ? end.reason : undefined;
    end = { status: "waiting", gate: shown, blocked: true, ...(reason && { reason }) };
  }
  /** The edit stays delivered as it was. */
  const isFailedChange = context.isRevision && !("revision" in end);
  settle(runner, record, end, isFailedChange);
  await keepRecord(runner, record);
  runner.active.delete(record.id);
  await settleRun(context, context.run?.calls ? outcomeOf(end.status) : undefined);
  // Carried on while its run was settled: this end is out of date.
  if (runner.launched.get(record.id) !== abort) return end;
  if (!("revision" in end) && !isFailedChange) tellEnd(runner, record, end);
  return end;
}

function failed({ record, signal, revise }: Launch, error: unknown): LaunchEnd {
  if (signal.aborted) return { status: "stopped", reason: "stopped" };
  log.warn("a job failed:", error);
  // A change that the engine refuses costs only the change.
  const isRefused = error instanceof JobLost && revise === null;
  const isLost = isRefused || STATE_LOST.has(errorCode(error));
  if (isLost || error instanceof JobGrown) {
    record.replan = true;
    record.pending = null;
    record.made = null;
    const reason = error instanceof JobGrown ? error.message : REPLAN;
    return { status: "failed", reason, ...failureOf(error) };
  }
  return {
    status: "failed",
    reason: errorMessage(error).slice(0, MAX_REASON),
    ...failureOf(error),
  };
}

/** The engine only sees that a job went wrong after its results could not be written. */
function withWriteProblem(end: LaunchEnd, { writeProblem }: Launch): LaunchEnd {
  const isUnexplained = end.status === "failed" && !end.code && writeProblem !== null;
  return isUnexplained ? { ...end, reason: writeProblem, code: NOT_SAVED } : end;
}

/** Brings the record to the end. A job that waits for an approval is planned again. */
function settle(runner: Runner, record: JobRecord, end: LaunchEnd, isFailedChange: boolean): void {
  record.status = isFailedChange ? "done" : end.status;
  delete record.reason;
  delete record.isReadingChange;
  if (record.status === "done") delete record.delivered;
  if ("revision" in end) {
    record.revision = end.revision;
    record.budget = Math.ceil(end.revision.credits);
    keepPlan(runner, record);
  } else if ("gate" in end) {
    record.gate = end.gate;
    record.budget = Math.ceil(end.gate.credits);
    keepPlan(runner, record);
  } else if ("broll" in end) record.brollGate = end.broll;
  else if (end.reason && !isFailedChange) record.reason = end.reason;
}

function tellEnd({ emit }: Runner, record: JobRecord, end: LaunchEnd): void {
  const { summary, replan } = record;
  const { review } = summary;
  const common = { jobId: record.id, spent: summary.spent ?? 0 };
  if ("gate" in end) return emit({ type: "job-gate", ...common, gate: end.gate.gate });
  if ("broll" in end) return emit({ type: "job-gate", ...common, gate: "broll" });
  const { status, ...why } = end;
  const how = { ...why, ...(replan && { replan }), ...(review && { review }) };
  emit({ type: `job-${status}`, ...common, ...how });
}
