/**
 * NAME     sleep: waits in a page
 * PURPOSE  Pages have no injected clock; their tests use fake timers instead.
 * SCOPE    Exports sleep. The main process has its own in `shared/async.ts`.
 */
export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
