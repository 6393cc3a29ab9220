/**
 * NAME     startup: the stages of start-up, and the record of what failed in them
 * PURPOSE  A task that throws or hangs costs only its own feature; the app still starts.
 * SCOPE    createStartup, for `boot`. Wires add tasks with `core.onStartup(stage, task)`.
 */
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { withTimeout } from "#main/shared/async.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("start-up");

/**
 * In order:
 * - "wired": every feature is wired and there is no window yet. For asynchronous set-up.
 * - "window": the main window exists, hidden.
 * - "home": the user sees the app. For greetings, offers and warm-ups.
 */
export type Stage = "wired" | "window" | "home";

export interface Startup {
  /** One line for each wire or task that failed. */
  readonly failures: readonly string[];
  onStartup: (stage: Stage, task: () => unknown) => void;
  /** Runs the stage's tasks concurrently and waits for them, at most STAGE_WAIT_MS. */
  run: (stage: Stage) => Promise<void>;
  /** Logs and records a failure. */
  fail: (what: string, error: unknown) => void;
}

/** A slower task keeps running, but start-up stops waiting for it. */
const STAGE_WAIT_MS = 5_000;

export function createStartup(clock: Pick<Clock, "after">): Startup {
  const tasks: Record<Stage, (() => unknown)[]> = { wired: [], window: [], home: [] };
  const failures: string[] = [];

  function fail(what: string, error: unknown): void {
    failures.push(`${what} failed: ${errorMessage(error)}`);
    log.error(`${what} failed:`, error);
  }

  return {
    failures,
    fail,
    onStartup: (stage, task) => void tasks[stage].push(task),
    async run(stage) {
      const running = tasks[stage].map(async (task) => {
        try {
          await task();
        } catch (error) {
          fail(`a task of the stage "${stage}"`, error);
        }
      });
      await withTimeout(clock, STAGE_WAIT_MS, Promise.all(running));
    },
  };
}
