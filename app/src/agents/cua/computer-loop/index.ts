/**
 * NAME     computer-loop: carries out one consented task from screenshots
 * PURPOSE  The model looks and proposes, the gates and the user decide, and a Stop is instant.
 * SCOPE    runComputerUse, called once for a run, and once for each segment of a long job
 */
import { createLog } from "#main/shared/log.ts";
import { finish } from "./finish.ts";
import { createRun, isAlive, STOPPED } from "./run-state.ts";
import { runTurns } from "./turn-cycle.ts";
import type { ComputerRunOptions, ComputerRunResult } from "./types.ts";

export { gatewayRefusal } from "./gateway-refusal.ts";
export { CU_LIMITS } from "./limits.ts";
export { raceAbort } from "./race-abort.ts";
export { cuTapeView } from "./tape-view.ts";
export type * from "./types.ts";

const log = createLog("screen-control");

/** Always resolves. The caller has checked the target, the consent and the metered run. */
export async function runComputerUse(options: ComputerRunOptions): Promise<ComputerRunResult> {
  const run = createRun(options);
  try {
    return await finish(run, await runTurns(run));
  } catch (error) {
    log.warn("a run failed:", error);
    return await finish(run, isAlive(run) ? { outcome: "failed", reason: "exception" } : STOPPED);
  } finally {
    run.hand.end();
  }
}
