/**
 * NAME     result-errors: builds the user-facing message for a coding tool error
 * PURPOSE  The user reads what to do: wait, sign in, or what the tool itself said.
 * SCOPE    isErrorResult, cliResultError, exitError; ToolError
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** Its words reach the user unchanged. */
export class ToolError extends Error {
  override readonly name = "ToolError";
  readonly userMessage: string;
  constructor(userMessage: string) {
    super(userMessage);
    this.userMessage = userMessage;
  }
}

/** Includes a "success" flagged as an error, which is how the tool reports vendor refusals. */
export const isErrorResult = ({ subtype, is_error: flagged }: UnknownRecord): boolean =>
  subtype !== "success" || flagged === true;

export const cliResultError = (result: UnknownRecord): ToolError =>
  new ToolError(cliResultErrorMessage(result));

function cliResultErrorMessage(result: UnknownRecord): string {
  const { error } = result;
  const inner = isRecord(error) ? error : {};
  const status = Number(result["api_error_status"] ?? inner["status"] ?? inner["code"]);
  const detail = textOf(result["result"] ?? inner["message"] ?? error ?? result["subtype"]);
  if (status === 429 || /\b429\b|rate.?limit|usage limit|too many requests/i.test(detail)) {
    return "Claude subscription rate limit reached — wait a few minutes, or switch to an API provider in Settings.";
  }
  const isSignIn = /\b40[13]\b|unauthor|not logged in|authenticat/i.test(detail);
  if (status === 401 || status === 403 || isSignIn) {
    return "Claude Code isn't logged in — run `claude` once in a terminal to sign in.";
  }
  return `Claude Code error: ${detail || "the CLI reported a failure."}`;
}

/** The error for a child that exited without a result. */
export function exitError(code: number | null, stderr: string): Error {
  const detail = stderr.trim().split("\n").slice(-2).join(" ") || `exit ${code}`;
  return new Error(
    /not logged in|unauthor|authenticate/i.test(detail)
      ? "Claude Code is not logged in. Run `claude` in a terminal and sign in."
      : `Claude Code failed: ${detail}`,
  );
}

function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  return value === undefined || value === null ? "" : JSON.stringify(value);
}
