/**
 * NAME     limits: how long, how often and how much a screen-control run may
 * PURPOSE  A run that gets lost ends by itself, and says so.
 * SCOPE    CU_LIMITS
 */
export const CU_LIMITS = Object.freeze({
  /** Screenshots and zooms. */
  images: 120,
  remindAtImages: 100,
  turns: 100,
  actions: 200,
  runMs: 20 * 60_000,
  /** Pixels. */
  longEdge: 1920,
  /** Between the run's own input and the next look. */
  settleMs: 400,
  captureTries: 2,
  captureRetryMs: 300,
  frontGraceMs: 2500,
  frontPollMs: 250,
  refrontsOther: 3,
  awayWaitMs: 3 * 60_000,
  /** How long a step's card waits for its answer. */
  stepAskMs: 60_000,
  sceneRetries: 2,
  sceneRetryMs: 200,
  actionHoldMs: 220,
  switches: 4,

  // One conversation. A full one is closed, and the next begins with notes and a fresh screenshot.
  segmentImages: 40,
  /** UTF-8, as the gateway counts it. */
  segmentTextBytes: 160_000,
  /** Once this many pictures are in it, all but the last few are taken out. */
  pruneAtImages: 16,
  keepImages: 4,
});
