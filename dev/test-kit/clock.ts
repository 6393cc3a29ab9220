/**
 * NAME     clock: a clock that moves only when a test advances it
 * PURPOSE  Timers run in order and at their due time, without real waits.
 * SCOPE    createTestClock, for tests of code that takes a `Clock`. createHastyClock, where that code
 *          also waits for files or processes.
 */
import type { Clock } from "#main/shared/clock.ts";

export interface TestClock extends Clock {
  /** Advances the time and runs the timers that fall due. Promises settle between timers. */
  advance(ms: number): Promise<void>;
  /** The computer sleeps: the timers that fall due meanwhile run when it wakes. */
  sleep(ms: number): Promise<void>;
  /** The number of pending timers. */
  readonly waiting: number;
}

/** Each timer runs at once, and takes the time to when it was due. `every` is not supported. */
export function createHastyClock(start = Date.now()): Clock {
  let time = start;
  return {
    now: () => time,
    monotonic: () => time - start,
    after(ms, task) {
      const timer = setImmediate(() => {
        time += ms;
        task();
      });
      return () => clearImmediate(timer);
    },
    every() {
      throw new Error("a hasty clock has no repeating timers");
    },
  };
}

interface Timer {
  due: number;
  every: number | null;
  task: () => void;
}

export function createTestClock(start = Date.UTC(2026, 0, 5, 9)): TestClock {
  let time = start;
  const timers = new Set<Timer>();
  const set = (ms: number, every: number | null, task: () => void) => {
    const timer: Timer = { due: time + Math.max(0, ms), every, task };
    timers.add(timer);
    return () => void timers.delete(timer);
  };
  const clock: TestClock = {
    now: () => time,
    monotonic: () => time - start,
    after: (ms, task) => set(ms, null, task),
    every: (ms, task) => set(ms, Math.max(1, ms), task),
    sleep(ms) {
      time += ms;
      return clock.advance(0);
    },
    async advance(ms) {
      const end = time + ms;
      await settle();
      for (let next = earliest(timers); next && next.due <= end; next = earliest(timers)) {
        time = Math.max(time, next.due);
        if (next.every === null) timers.delete(next);
        else next.due = time + next.every;
        next.task();
        await settle();
      }
      time = end;
    },
    get waiting() {
      return timers.size;
    },
  };
  return clock;
}

function earliest(timers: Set<Timer>): Timer | undefined {
  let first: Timer | undefined;
  for (const timer of timers) if (!first || timer.due < first.due) first = timer;
  return first;
}

/** Waits one turn of the event loop, so that promise chains finish. */
function settle(): Promise<void> {
  return new Promise((done) => setImmediate(done));
}
