/**
 * NAME     metered-runs: holds what a job may spend while it runs
 * PURPOSE  The gateway's model work is paid from a run that was opened for it, never beyond the approval.
 * NOTES    Each launch keeps its own ledger, since a settled run can't be used again.
 */
import { isTransient } from "#main/services/gateway/errors.ts";
import type { RunOutcome } from "#main/services/gateway/lanes.ts";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Launch, Runner } from "../context.ts";
import { retrying } from "../steps/retrying.ts";
import type { Approval, JobStatus, StepAnswer } from "../types.ts";

const log = createLog("video-jobs");

const RUN_OPEN_MESSAGES = 5;
const RUN_OPEN_MS = 10 * 60 * 1000;
const EXTEND_BY = 5;
const MESSAGES_PER_CALL = 1;
const RENEW_BEFORE_MS = 2 * 60 * 1000;
const RENEW_MARGIN_MS = 20 * 1000;
const MAX_RUNS = 60;
const MAX_EXTENDS = 200;
const MAX_SETTLE_STEPS = 1000;
/** Reading a change is paid for by its request. */
const READ_ALLOWANCE = 5;
/** The run can't be extended, but a new one can be opened. */
const RUN_SPENT: ReadonlySet<string> = new Set(["agent_run_budget_exhausted", "request_conflict"]);
const OUTCOMES: Partial<Record<JobStatus, RunOutcome>> = {
  done: "succeeded",
  waiting: "succeeded",
  failed: "failed",
  stopped: "aborted",
};

/** What the launch may spend. */
export function approvedOf({ record, isRevision, allowed }: Launch): number {
  const isReading = isRevision && record.summary.revision?.status === "mapping";
  return isReading ? Math.max(allowed, READ_ALLOWANCE) : allowed;
}

/** The user's yes names the whole job's total, of which earlier launches have spent a part. */
export function allowMore(launch: Launch, yes: Approval): void {
  const { record } = launch;
  record.approved = yes;
  launch.approve = yes;
  launch.allowed = usedIn(launch) + Math.max(0, yes.credits - (record.summary.spent ?? 0));
}

/** What the launch may still spend. */
export function roomOf(launch: Launch): number {
  return approvedOf(launch) - usedIn(launch);
}

const usedIn = ({ usedBefore, run }: Launch): number => usedBefore + (run?.used ?? 0);

export async function openRun(runner: Runner, launch: Launch): Promise<void> {
  const { runs } = launch.backend;
  const failure = "no metered run could be opened; sign in to Ottervale";
  if (!runs) throw new Error(failure);
  if (launch.runsOpened >= MAX_RUNS) throw new Error("the job needed more runs than it can open");
  launch.runsOpened++;
  await settleRun(launch);
  const patiently = <Result>(call: () => Promise<Result>) =>
    retrying(runner.clock, launch.signal, call);
  const id = await patiently(() => runs.open({ kind: "run" }));
  if (typeof id !== "string" || id === "") throw new Error(failure);
  const expiresAt = runner.clock.monotonic() + RUN_OPEN_MS;
  launch.run = { id, calls: 0, used: 0, budget: RUN_OPEN_MESSAGES, isFull: false, expiresAt };
  await patiently(() => runs.start(id));
}

/** Before a step: extends the run that is about to end, or settles it. The engine asks for a new one. */
export async function keepRun({ clock }: Runner, launch: Launch): Promise<void> {
  const { run, backend, record } = launch;
  if (!run || !backend.runs) return;
  const left = run.expiresAt - clock.monotonic();
  const isSmall = run.isFull && run.budget - run.used < MESSAGES_PER_CALL;
  if (left > RENEW_BEFORE_MS && !isSmall) return;

  const canExtend =
    !isSmall &&
    left > RENEW_MARGIN_MS &&
    !run.isFull &&
    roomOf(launch) - (run.budget - run.used) >= EXTEND_BY &&
    launch.extensions < MAX_EXTENDS;
  if (canExtend) {
    launch.extensions++;
    try {
      await backend.runs.extend(run.id, record.approved?.via ?? "click");
      run.budget += EXTEND_BY;
      run.expiresAt = clock.monotonic() + RUN_OPEN_MS;
      return;
    } catch (error) {
      if (!RUN_SPENT.has(errorCode(error)) && !isTransient(error)) throw error;
    }
  }
  await settleRun(launch);
}

export function countUse({ run }: Launch, { calls, messages }: StepAnswer): void {
  if (!run || calls <= 0) return;
  run.calls += calls;
  run.used += messages ?? calls * MESSAGES_PER_CALL;
  if (run.used >= run.budget) run.isFull = true;
}

/** A run that can't be settled now is held by the runs themselves, and settled later. */
export async function settleRun(launch: Launch, outcome?: RunOutcome): Promise<void> {
  const { run, backend } = launch;
  if (!run) return;
  launch.run = null;
  if (run.calls > 0) launch.usedBefore += Math.min(run.budget, Math.max(1, run.used));
  const ending = {
    outcome: outcome ?? (run.calls > 0 ? "succeeded" : "aborted"),
    steps: Math.min(run.calls, MAX_SETTLE_STEPS),
  } as const;
  await backend.runs
    ?.settle(run.id, ending)
    .catch((error) => log.warn("a run was not settled:", error));
}

export function outcomeOf(status: JobStatus): RunOutcome {
  return OUTCOMES[status] ?? "failed";
}
