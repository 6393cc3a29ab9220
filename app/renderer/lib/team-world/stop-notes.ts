/**
 * NAME     stop-notes: why long work ended before it was done, as its desk says it
 * SCOPE    Data
 */
export const STOP_NOTES: ReadonlyMap<string, string> = new Map([
  ["stopped", "You stopped it"],
  ["budget", "Stopped at the budget"],
  ["credits_exhausted", "Out of this month's credits"],
  ["agent_messages_exhausted", "Out of this month's credits"],
  ["agent_allowance_exhausted", "This month's limit for agent work is reached"],
]);
