/**
 * NAME     run-ends: the reasons with which a run of the agent ends, in groups
 * PURPOSE  What is said at a run's end and what the user's next words mean both depend on the same groups.
 * SCOPE    STOPPED_REASONS, LIMIT_REASONS
 */

/** The user ended the run. */
export const STOPPED_REASONS: ReadonlySet<string> = new Set([
  "stopped",
  "user-stopped",
  "vetoed",
  "user-input",
  "declined",
  "app-declined",
]);

/** The run came to a limit of its own, and may be carried on. */
export const LIMIT_REASONS: ReadonlySet<string> = new Set([
  "turn-limit",
  "action-budget",
  "image-budget",
  "time-limit",
  "run-limit",
  "budget-exhausted",
  "cost-limit",
]);
