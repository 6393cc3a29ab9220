/**
 * NAME     named-timers: timers of which at most one per name is pending
 * PURPOSE  The day, the director and the job stage all replace a timer by setting its name again.
 * SCOPE    Exports NamedTimers, and the clock that it runs on.
 */
export interface TimerClock {
  /** Never decreases. */
  monotonic(): number;
  /** Runs `task` once after `ms`. Returns a function that cancels the timer. */
  after(ms: number, task: () => void): () => void;
}

export const pageClock: TimerClock = {
  monotonic: () => performance.now(),
  after(ms, task) {
    const timer = setTimeout(task, ms);
    return () => clearTimeout(timer);
  },
};

export class NamedTimers<Name extends string> {
  readonly #clock: TimerClock;
  readonly #pending = new Map<Name, () => void>();

  constructor(clock: TimerClock) {
    this.#clock = clock;
  }

  set(name: Name, ms: number, task: () => void): void {
    this.cancel(name);
    const cancel = this.#clock.after(ms, () => {
      this.#pending.delete(name);
      task();
    });
    this.#pending.set(name, cancel);
  }

  has(name: Name): boolean {
    return this.#pending.has(name);
  }

  cancel(...names: Name[]): void {
    for (const name of names) {
      this.#pending.get(name)?.();
      this.#pending.delete(name);
    }
  }

  cancelAll(): void {
    this.cancel(...this.#pending.keys());
  }
}
