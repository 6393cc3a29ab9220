/**
 * NAME     failures: what a failed action means for the run
 * PURPOSE  Some failures are the user's step, some end the run, and the rest are told to the model.
 * SCOPE    answerFailure; pure
 */
import { DENIED, FAILED, RUN } from "../../computer-text/index.ts";
import type { RunEnd } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { StepResult } from "../types.ts";

/** Screen control was switched off. */
const GATE_REASONS: ReadonlySet<string> = new Set(["cua-disabled", "no-consent"]);
/** The input helper is missing, or cannot be started. */
const EXECUTOR_GONE: ReadonlySet<string> = new Set([
  "binary-missing",
  "integrity",
  "spawn-failed",
  "not-darwin",
]);
/** Never tried again. */
const USER_STEPS: ReadonlySet<string> = new Set([
  "needs-you",
  "secure-input",
  "elevated-target",
  "secure-desktop",
]);
const UNAVAILABLE: ReadonlySet<string> = new Set([
  "unsupported",
  "unknown-verb",
  "unsupported-verb",
]);
const LINES: ReadonlyMap<string, string> = new Map([
  ...Object.entries(FAILED),
  ["policy-denied", DENIED.policy],
  ["own-surface", DENIED["own-surface"]],
  ["notice-column", DENIED["foreign-layer"]],
  ["out-of-display", RUN.outOfDisplay],
]);

export interface Failure {
  action: Pick<MappedAction, "member">;
  /** The results of the action's steps. */
  results: readonly StepResult[];
  isStopped: boolean;
}

/** Returns how the run ends, or a line for the model. */
export function answerFailure(failure: Failure): { end: RunEnd } | { line: string } {
  const { action, results, isStopped } = failure;
  const { reason = "", detail } = results.at(-1) ?? {};
  const executorGone = { end: { outcome: "failed", reason: "executor-unavailable" } } as const;
  const aborted = (why: string) => ({ end: { outcome: "aborted", reason: why } as const });
  if (isStopped) return aborted("stopped");
  // Nobody stopped the run, so the helper was: it had not answered by its deadline.
  if (reason === "aborted") return executorGone;
  if (isTypingLost(action, results))
    return { end: { outcome: "failed", reason: "typing-lost", summary: RUN.typingLost } };
  if (GATE_REASONS.has(reason)) return aborted("agent-mode-off");
  if (EXECUTOR_GONE.has(reason)) return executorGone;
  const isUsers = reason === "policy-denied" && detail === "needs-you";
  if (USER_STEPS.has(reason) || isUsers) return aborted("needs-you");
  if (UNAVAILABLE.has(reason)) return { line: RUN.notAvailable };
  return { line: LINES.get(reason) ?? RUN.actionFailed };
}

/** Part of a text was typed before its app lost the keyboard. Typing it again would double that part. */
function isTypingLost({ member }: Failure["action"], results: readonly StepResult[]): boolean {
  return (
    member === "type" &&
    results.at(-1)?.reason === "key-needs-front-app" &&
    results.some(({ ok }) => ok)
  );
}
