/**
 * NAME     ax-handover: may a planned run that failed go on from pictures of the screen?
 * PURPOSE  a button that the screen reader can't reach is reached by sight, under the same consent
 * SCOPE    axHandover. A refusal, a stop and a no end the run for good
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

/** `run`: the session's status, and its last step's reason. */
export function axHandover(
  run: { readonly status?: unknown; readonly reason?: unknown } | null | undefined,
): HandoverVerdict {
  if (run?.status !== "failed") return { handover: false, why: "not-failed" };
  const miss = AX_MISS_REASONS.find((reason) => reason === run.reason);
  return miss ? { handover: true, why: miss } : { handover: false, why: "other-failure" };
}
