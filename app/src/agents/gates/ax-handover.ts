/**
 * NAME     ax-handover: decides whether a failed accessibility run may continue from screenshots
 * PURPOSE  A control that accessibility cannot reach can still be clicked by sight, under the same consent.
 * SCOPE    Exports axHandover.
 * NOTES    A refusal, a stop or a declined card ends the run with no handover.
 */
export const AX_MISS_REASONS = [
  "no-ax-target",
  "ax-timeout",
  "ax-press-failed",
  "ax-select-failed",
  "ax-focus-failed",
  "target-not-found",
  "ambiguous-target",
  "text-inject-unavailable",
] as const;

export type AxMissReason = (typeof AX_MISS_REASONS)[number];

export type HandoverVerdict =
  | { readonly handover: true; readonly why: AxMissReason }
  | { readonly handover: false; readonly why: "not-failed" | "other-failure" };

/** `run` holds the session's status and the reason that its last step ended with. */
export function axHandover(
  run: { readonly status?: unknown; readonly reason?: unknown } | null | undefined,
): HandoverVerdict {
  if (run?.status !== "failed") return { handover: false, why: "not-failed" };
  const miss = AX_MISS_REASONS.find((reason) => reason === run.reason);
  return miss ? { handover: true, why: miss } : { handover: false, why: "other-failure" };
}
