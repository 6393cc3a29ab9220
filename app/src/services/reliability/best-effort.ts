/**
 * NAME     best-effort: runs a task and ignores its failure
 * PURPOSE  A failed notice or clipboard copy must not fail the operation that it accompanies.
 * SCOPE    bestEffort, for synchronous and asynchronous tasks.
 */
export function bestEffort(task: () => unknown): void {
  try {
    const result = task();
    if (result instanceof Promise) result.catch(() => undefined);
  } catch {
    // Best effort: ignore the error.
  }
}
