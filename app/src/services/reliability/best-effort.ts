/**
 * NAME     best-effort: does a thing whose failure changes nothing
 * PURPOSE  a notice or a copy that fails never fails what it came with
 * SCOPE    bestEffort, for tasks that answer at once or later
 */
export function bestEffort(task: () => unknown): void {
  try {
    const result = task();
    if (result instanceof Promise) result.catch(() => undefined);
  } catch {
    // nobody waits for it
  }
}
