/**
 * NAME     processes: whether another process still runs
 * PURPOSE  What a process left behind may be removed, or its app opened again, only once it has ended.
 * SCOPE    Exports isRunning.
 */
import { errorCode } from "./errors.ts";

/** A process that this one may not signal exists, too. */
export function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return errorCode(error) !== "ESRCH";
  }
}
