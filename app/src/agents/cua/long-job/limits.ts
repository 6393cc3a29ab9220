/**
 * NAME     limits: how long and how large a job may be
 * PURPOSE  The card, the record and the channel agree on what one yes can cover.
 * SCOPE    JOB_LIMITS and isJobBox
 */
export const JOB_LIMITS = {
  minBoxMs: 5 * 60_000,
  maxBoxMs: 2 * 3_600_000,
  maxApps: 6,
  maxItems: 200,
  itemChars: 120,
  /** Actions in one time box. */
  maxSteps: 4000,
} as const;

export const isJobBox = (boxMs: number): boolean =>
  boxMs >= JOB_LIMITS.minBoxMs && boxMs <= JOB_LIMITS.maxBoxMs;
