/**
 * NAME     attempt: runs a best-effort call and logs its failure
 * PURPOSE  A swallowed error leaves a trace, but one on a timer or in a frame cannot flood the log.
 * SCOPE    Exports attempt for pages. The main process takes its own from `shared/errors.ts`.
 * NOTES    The error's message is left out, because it can quote the user's words or a secret.
 */
import { createLog, type Log } from "./log.ts";

const MAX_SOURCE_CHARS = 100;

/** Returns the call's result, or undefined if it throws. */
export const attempt = createAttempt(createLog("attempt"));

/** Logs the 1st, 10th, 100th … failure of each call, which it names by its source text. */
export function createAttempt(log: Log): <T>(call: () => T) => T | undefined {
  // Keyed by call and kind of error, never by data, so the map stays small.
  const counts = new Map<string, number>();
  return (call) => {
    try {
      return call();
    } catch (error) {
      const failure = `${nameOfCall(call)} threw ${kindOfError(error)}`;
      const count = (counts.get(failure) ?? 0) + 1;
      counts.set(failure, count);
      // A missing file is an ordinary outcome.
      const write = failure.endsWith(" ENOENT") ? log.debug : log.warn;
      if (count === 1) write(failure);
      else if (/^10+$/.test(String(count))) write(`${failure} (${count} times)`);
      return undefined;
    }
  };
}

function nameOfCall(call: (() => unknown) | undefined): string {
  return call?.name || String(call).replace(/\s+/g, " ").slice(0, MAX_SOURCE_CHARS);
}

function kindOfError(error: unknown): string {
  if (typeof error !== "object" || error === null) return typeof error;
  const { name = "object", code }: { name?: unknown; code?: unknown } = error;
  return [name, code].filter((part) => typeof part === "string").join(" ");
}
