/**
 * NAME     tick-coordinator: one timer for every periodic pass of the main process
 * PURPOSE  An idle app wakes rarely, and no job can stop the clock or another job.
 * SCOPE    createTickCoordinator; the one instance is `root.tick`
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";

export interface TickCoordinator {
  /** A job whose last run is still going is skipped. Without an interval it runs at every pass. */
  add(label: string, job: () => unknown, options?: { intervalMs?: number }): number;
  remove(id: number): void;
  start(): void;
  /** Jobs are kept for a later start. */
  stop(): void;
  /** Signals user activity: returns to the fast interval from the next pass. */
  poke(): void;
  running(): boolean;
  jobCount(): number;
}

interface Options {
  quietAfterMs?: number;
  quietIntervalMs?: number;
  clock?: Clock;
}
interface Job {
  label: string;
  run: () => unknown;
  intervalMs: number;
  lastRun: number;
  running: boolean;
}

export function createTickCoordinator(intervalMs = 2_000, options: Options = {}): TickCoordinator {
  const { quietAfterMs = 60_000, quietIntervalMs = 10_000, clock = systemClock } = options;
  const jobs = new Map<number, Job>();
  let lastId = 0;
  let lastPokeAt = clock.monotonic();
  let currentIntervalMs = intervalMs;
  let endTimer: (() => void) | null = null;

  function pass(): void {
    const now = clock.monotonic();
    for (const job of jobs.values()) {
      if (job.running || now - job.lastRun < job.intervalMs) continue;
      job.lastRun = now;
      runJob(job);
    }
    const target = now - lastPokeAt > quietAfterMs ? quietIntervalMs : intervalMs;
    if (target !== currentIntervalMs && endTimer) setPeriod(target);
  }

  function setPeriod(ms: number): void {
    endTimer?.();
    currentIntervalMs = ms;
    endTimer = clock.every(ms, pass);
  }

  return {
    add(label, run, { intervalMs: own } = {}) {
      jobs.set(++lastId, {
        label,
        run,
        intervalMs: own || intervalMs,
        lastRun: -Infinity,
        running: false,
      });
      return lastId;
    },
    remove: (id) => void jobs.delete(id),
    start() {
      if (endTimer) return;
      setPeriod(intervalMs);
      pass();
    },
    stop() {
      endTimer?.();
      endTimer = null;
    },
    poke() {
      lastPokeAt = clock.monotonic();
    },
    running: () => endTimer !== null,
    jobCount: () => jobs.size,
  };
}

function runJob(job: Job): void {
  const settled = () => {
    job.running = false;
  };
  try {
    const result = job.run();
    if (!(result instanceof Promise)) return;
    job.running = true;
    result.then(settled, settled);
  } catch {
    // it runs again when it is next due
  }
}
