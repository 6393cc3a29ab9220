/**
 * NAME     retrying: repeats a call whose failure passes by itself
 */
import { isTransient } from "#main/services/gateway/errors.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord } from "#main/shared/values.ts";

const TRIES = 6;
export const MAX_WAIT_MS = 60_000;

export async function retrying<Result>(
  clock: Clock,
  signal: AbortSignal,
  call: () => Promise<Result>,
): Promise<Result> {
  for (let tried = 1; ; tried++) {
    try {
      return await call();
    } catch (error) {
      if (signal.aborted || tried === TRIES || !isTransient(error)) throw error;
      const asked = isRecord(error) ? Number(error["retryAfter"]) : 0;
      const seconds = asked > 0 ? asked : 2 ** tried;
      await sleep(clock, Math.min(seconds * 1000, MAX_WAIT_MS), signal).catch(() => {});
      if (signal.aborted) throw error;
    }
  }
}
