/**
 * NAME     documents-ready: waits until the user's documents are up to date, but never long
 * PURPOSE  A network drive that doesn't answer delays one question, not every one.
 * SCOPE    createDocumentsReady, for the knowledge wire
 */
import { helperDeadline } from "#main/platform/io.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("knowledge");

export const READY_WAIT_MS = 3_000;

/** Returns a function that starts the work, unless it is under way, and waits for it. It never rejects. */
export function createDocumentsReady(
  clock: Pick<Clock, "after">,
  work: () => Promise<unknown>,
): () => Promise<void> {
  let running: Promise<true> | null = null;
  let isSlow = false;

  async function run(): Promise<true> {
    try {
      await work();
    } catch (error) {
      log.warn("the documents could not be read again:", errorMessage(error));
    }
    running = null;
    isSlow = false;
    return true;
  }

  return async () => {
    running ??= run();
    if (!isSlow && !(await withTimeout(clock, helperDeadline(READY_WAIT_MS), running)))
      isSlow = true;
  };
}
