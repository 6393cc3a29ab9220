/**
 * NAME     segment-verdict: what the end of one segment means for its job
 * PURPOSE  Most ends only mean that the next segment begins. What only the user can decide is asked.
 * SCOPE    segmentVerdict; pure
 */
import type { ComputerRunResult } from "../computer-loop/types.ts";

export type Verdict =
  | "done"
  | "stop"
  | "pause"
  | "needs-you"
  | "next"
  | "switch"
  | "retarget"
  | "stuck"
  | "final"
  | "retry";

const words = (list: string): string[] => list.split(" ");

const VERDICTS: ReadonlyMap<string, Verdict> = new Map(
  (
    [
      ["pause", "user-input"],
      [
        "stop",
        "stopped agent-mode-off time-box declined user-stopped budget-declined question-unshowable",
      ],
      ["needs-you", "needs-you needs-user"],
      ["switch", "app-switch"],
      ["retarget", "target-not-frontmost focus-moved target-changed"],
      ["stuck", "stuck"],
      [
        "next",
        "turn-limit image-budget action-budget time-limit run-limit budget-exhausted items-open job-steps cost-limit",
      ],
      [
        "final",
        "credits-exhausted agent-messages-exhausted allowance computer-use-paused executor-unavailable " +
          "pointer-unavailable accessibility-off undeclared-member unknown-block run-not-started cannot",
      ],
    ] as const
  ).flatMap(([verdict, reasons]) => words(reasons).map((reason) => [reason, verdict] as const)),
);

export function segmentVerdict({
  outcome,
  reason = "",
}: Pick<ComputerRunResult, "outcome" | "reason">): Verdict {
  if (outcome === "succeeded") return reason === "items-open" ? "next" : "done";
  return VERDICTS.get(reason) ?? (reason.startsWith("refused:") ? "final" : "retry");
}
