/*
 * Feeds the results of one typing action to answerFailure and checks whether the run ends, and
 * how, or which line the model is told. The rows also pin the order of the checks: the same
 * "aborted" is a stop by the user in one row and a lost helper in the next.
 */
import { expect, test } from "vitest";
import { LINES } from "../../computer-text/index.ts";
import { answerFailure } from "./failures.ts";

const { run, failed, denied } = LINES;

test.each([
  { reason: "aborted", stopped: true, end: "aborted stopped" },
  { reason: "aborted", end: "failed executor-unavailable" },
  { reason: "cua-disabled", end: "aborted agent-mode-off" },
  { reason: "integrity", end: "failed executor-unavailable" },
  { reason: "secure-input", end: "aborted needs-you" },
  { reason: "policy-denied", detail: "needs-you", end: "aborted needs-you" },
  { reason: "policy-denied", detail: "deny-tools", line: denied.policy },
  { reason: "notice-column", line: denied["foreign-layer"] },
  { reason: "unsupported", line: run.notAvailable },
  { reason: "window-changed", line: failed["window-changed"] },
  { reason: "constructor", line: run.actionFailed },
  { reason: "key-needs-front-app", line: failed["key-needs-front-app"] },
  { reason: "key-needs-front-app", typed: true, end: "failed typing-lost" },
])(
  "$reason, stopped: $stopped, after a typed part: $typed",
  ({ reason, detail, typed = false, stopped = false, end, line }) => {
    // A typed part is an earlier step that worked. Only then does key-needs-front-app end the run,
    // since typing again would double that part.
    const results = [...(typed ? [{ ok: true }] : []), { ok: false, reason, detail }];
    const answer = answerFailure({ action: { member: "type" }, results, isStopped: stopped });
    // A row names either an end or a line. An answer of the wrong kind is compared with undefined
    // and fails.
    if ("end" in answer) expect(`${answer.end.outcome} ${answer.end.reason}`).toBe(end);
    else expect(answer.line).toBe(line);
  },
);
