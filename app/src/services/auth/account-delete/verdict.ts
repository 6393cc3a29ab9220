/**
 * NAME     verdict: interprets the response to a delete request
 * PURPOSE  The user must not be told that an account is deleted when it is not, or the reverse.
 * SCOPE    verdict, mayHaveArrived.
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import { SIGN_IN } from "#main/services/gateway/refusal-tables.ts";

export type Verdict = "done" | "sign-in" | "paused" | "wait" | "support" | "retry" | "failed";

const MAY_PASS: ReadonlySet<string> = new Set([
  "network_error",
  "service_unavailable",
  "upstream_busy",
  "upstream_unavailable",
  "upstream_timeout",
  "upstream_error",
  "internal",
  "failed",
]);
const SETTLED = new Map<string, Verdict>([
  ["account_closed", "done"], // An earlier request succeeded.
  ["deletion_paused", "paused"],
  ["rate_limited", "wait"],
  ["account_suspended", "support"],
]);

/** `sent`: an earlier request may have reached the gateway, whose last step signs the account out. */
export function verdict(answer: AccountAnswer, sent: boolean): Verdict {
  if (answer.ok) return answer["requested"] === true ? "done" : "failed";
  const { error, status } = answer;
  if (SIGN_IN.has(error)) return sent ? "done" : "sign-in";
  const settled = SETTLED.get(error);
  if (settled) return settled;
  return MAY_PASS.has(error) || Number(status) >= 500 ? "retry" : "failed";
}

export function mayHaveArrived(answer: AccountAnswer): boolean {
  return answer.ok || answer.stage !== "connect";
}
