/**
 * NAME     skip-time: controls the running app's clock in a journey
 * PURPOSE  A journey need not sit through a back-off, a reading time or an idle timeout. On a busy machine, timeouts
 *          come later, because the work that they guard is slower too.
 * SCOPE    Exports controlClock. Journeys call `skipTime` on the app.
 * NOTES    Only the main process's clock moves, not the pages' or the gateway's. The timeouts of work in progress fire
 *          too, so skip far only while the app is idle.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { machineSlowness } from "#dev/machine-slowness.ts";
import type { Clock } from "#main/shared/clock.ts";

export interface ClockControl {
  /** Moves the clock forward, running the timers that fall due in their order. */
  skipTime: (ms: number) => Promise<void>;
  /** Cancels every timer for good, for an app whose process lives on. */
  stopTimers: () => void;
}

/** Shorter timers are mostly pauses, such as a debounce. They stay as they are. */
const SHORTEST_TIMEOUT_MS = 5_000;
const LONGEST_DELAY_MS = 60_000;

interface Timer {
  due: number;
  repeats: boolean;
  run(): void;
  cancel(): void;
}

/** Replaces the clock's methods. Timers that were started earlier keep to real time. */
export function controlClock(clock: Clock, slowness = machineSlowness): ClockControl {
  const real = { ...clock };
  const timers = new Set<Timer>();
  let skippedMs = 0;
  let isStopped = false;

  function arm(timer: Timer): void {
    timer.cancel();
    const ms = Math.max(0, timer.due - clock.monotonic());
    timer.cancel = real.after(timer.repeats ? ms : stretch(ms), () => timer.run());
  }

  function stretch(ms: number): number {
    if (ms < SHORTEST_TIMEOUT_MS) return ms;
    return ms + Math.min(ms * (slowness() - 1), LONGEST_DELAY_MS);
  }

  function start(ms: number, task: () => void, repeats: boolean): () => void {
    const stop = (): void => {
      timer.cancel();
      timers.delete(timer);
    };
    const timer: Timer = {
      due: clock.monotonic() + ms,
      repeats,
      cancel() {},
      run() {
        timer.due = clock.monotonic() + Math.max(1, ms);
        if (repeats) arm(timer);
        else stop();
        task();
      },
    };
    if (isStopped) return stop;
    timers.add(timer);
    arm(timer);
    return stop;
  }

  clock.now = () => real.now() + Math.round(skippedMs);
  clock.monotonic = () => real.monotonic() + skippedMs;
  clock.after = (ms, task) => start(ms, task, false);
  clock.every = (ms, task) => start(ms, task, true);

  return {
    async skipTime(ms) {
      const end = clock.monotonic() + ms;
      for (;;) {
        const [next] = [...timers].filter(({ due }) => due <= end).sort((a, b) => a.due - b.due);
        skippedMs += Math.max(0, (next?.due ?? end) - clock.monotonic());
        if (!next) break;
        next.run();
        await nextTurn(); // lets the task's promises settle, so that the timers they start are seen
      }
      for (const timer of timers) arm(timer);
    },
    stopTimers() {
      isStopped = true;
      for (const timer of timers) timer.cancel();
      timers.clear();
    },
  };
}
