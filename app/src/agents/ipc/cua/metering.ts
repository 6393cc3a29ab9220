/**
 * NAME     metering: ties a metered run to the request that opened it, and to the session that it becomes
 * PURPOSE  Whatever happens to a request, the gateway learns how its run ended.
 * SCOPE    meteredHandler and meterSession, for the lane that plans with accessibility
 */
import type { ExecSession } from "#main/agents/cua/exec-session/index.ts";
import type { RunMeter } from "#main/agents/cua/run-meter.ts";
import type { RunOutcome } from "#main/services/gateway/lanes.ts";

/** `handle` answers with `ok` once a session has taken over the meter. Any other end settles it here. */
export async function meteredHandler<Answer extends { ok: boolean }>(
  meter: RunMeter,
  handle: (meter: RunMeter) => Promise<Answer>,
): Promise<Answer> {
  let isRunning = false;
  try {
    const answer = await handle(meter);
    isRunning = answer.ok;
    return answer;
  } finally {
    if (!isRunning) await meter.settle("rejected", 0);
  }
}

/** Settles the run when the session ends. The session's own run starts it. */
export function meterSession(meter: RunMeter, session: ExecSession): void {
  void session.done().then(() => meter.settle(outcomeOf(session), stepsDone(session)));
}

export function outcomeOf({ status }: Pick<ExecSession, "status">): RunOutcome {
  if (status === "done") return "succeeded";
  return status === "vetoed" ? "aborted" : "failed";
}

/** The steps that ran, also one that failed. */
export const stepsDone = ({ result }: Pick<ExecSession, "result">): number =>
  result?.results?.length ?? 0;
