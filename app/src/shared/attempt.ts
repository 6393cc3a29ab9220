/**
 * NAME     attempt: takes what a call gives, or nothing
 * PURPOSE  a window that has just gone, or a neighbour that fails, never takes its caller down
 * SCOPE    attempt, for calls whose failure has no other consequence
 */
export function attempt<T>(call: () => T): T | undefined {
  try {
    return call();
  } catch {
    return undefined;
  }
}
