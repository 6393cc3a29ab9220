/**
 * NAME     recap-floor: how long a discussion must be to get a summary
 * PURPOSE  The Notes page suggests a summary only where the main process would write one.
 * SCOPE    RECAP_MIN_TURNS
 */
export const RECAP_MIN_TURNS = 5;
