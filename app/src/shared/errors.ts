/**
 * NAME     errors: reads caught values, and runs best-effort calls
 * PURPOSE  Anything can be thrown, and a window that has just closed must not take its caller down.
 * SCOPE    Exports attempt, errorCode and errorMessage.
 */
import { createAttempt } from "#page/lib/common/attempt.ts";
import { createLog } from "./log.ts";

/** Runs a call whose failure has no further consequence. If it throws, logs that and returns undefined. */
export const attempt = createAttempt(createLog("attempt"));

/** Returns the system error code, such as "ENOENT", or "" if there is none. */
export function errorCode(error: unknown): string {
  const code = typeof error === "object" && error !== null && "code" in error ? error.code : "";
  return typeof code === "string" ? code : "";
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
