/**
 * NAME     clock: the time and the timers that a part is handed
 * PURPOSE  a part that waits can be tested without waiting
 * SCOPE    Clock, systemClock; tests take `createTestClock` from `#dev/test-kit/clock.ts`
 * NOTES    timers never keep the process alive
 */
export interface Clock {
  /** Wall clock, ms since 1970. */
  now(): number;
  /** Never goes back; for spans. */
  monotonic(): number;
  /** Runs `task` once after `ms`; the answer cancels it. */
  after(ms: number, task: () => void): () => void;
  /** Runs `task` every `ms`; the answer ends it. */
  every(ms: number, task: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(ms, task) {
    const timer = setTimeout(task, ms);
    timer.unref();
    return () => clearTimeout(timer);
  },
  every(ms, task) {
    const timer = setInterval(task, ms);
    timer.unref();
    return () => clearInterval(timer);
  },
};
