/**
 * NAME     clock: injectable time and timers
 * PURPOSE  Code that waits can be tested without waiting.
 * SCOPE    Exports Clock and systemClock. Tests use `createTestClock` from `#dev/test-kit/clock.ts`.
 * NOTES    Timers never keep the process alive.
 */
export interface Clock {
  /** Wall clock, ms since 1970. */
  now(): number;
  /** Never decreases. Use it for durations. */
  monotonic(): number;
  /** Runs `task` once after `ms`. Returns a function that cancels the timer. */
  after(ms: number, task: () => void): () => void;
  /** Runs `task` every `ms`. Returns a function that stops the timer. */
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
