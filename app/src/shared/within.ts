/**
 * NAME     within: waits for work, but only so long
 * PURPOSE  a network or a neighbour that hangs holds nobody up; the work itself goes on
 * SCOPE    within; it answers null when the time is over first
 */
import type { Clock } from "./clock.ts";

export function within<T>(
  clock: Pick<Clock, "after">,
  ms: number,
  work: Promise<T>,
): Promise<T | null> {
  return new Promise((resolve, reject) => {
    const endWait = clock.after(ms, () => resolve(null));
    void work.then(resolve, reject).finally(endWait);
  });
}
