/**
 * NAME     run-limits: how often a job may fail, idle and ask
 * PURPOSE  A job that gets nowhere ends instead of using up its time and credits.
 * SCOPE    JOB_RUN_LIMITS
 */
export const JOB_RUN_LIMITS = {
  /** In a row. */
  segmentFailures: 2,
  /** Segments in a row that moved nothing on. */
  idleSegments: 2,
  backoffMs: 30_000,
  /** After an app was brought to the front. */
  activateMs: 1500,
  retargetTries: 3,
  maxSegments: 500,
  heartbeatMs: 10 * 60_000,
  /** Each of "stuck" and "another app". */
  asksPerJob: 1,
} as const;
