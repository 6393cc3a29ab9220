/**
 * NAME     quit: the order of shutdown
 * PURPOSE  Each feature attaches its tasks to named steps. A task that fails does not stop the rest.
 * SCOPE    createQuit. Features use `core.onQuit(step, task)` and `core.quitting()`.
 * NOTES    A task that returns a promise gets up to LAST_WORDS_MS. The process exits QUIT_GRACE_MS after the quit began,
 *          whatever hangs.
 */
import { createQuitGuard } from "#main/app/quit-guard.ts";
import type { Clock } from "#main/shared/clock.ts";
import { withTimeout } from "#main/shared/async.ts";
import { createLog } from "#main/shared/log.ts";
import type { NativeUpdater, ShellApp } from "#main/shell/contract.ts";

const quitLog = createLog("quit");

/**
 * Run as soon as the quit begins, while the windows still exist: release the user's mouse and screen, and start the
 * requests that must reach the gateway.
 */
const WHEN_IT_BEGINS = [
  "held-button",
  "cursor-ticker",
  "walkthroughs",
  "overlays",
  "metered-work",
] as const;

/** Once every window has closed. */
const AT_THE_END = [
  "tray",
  "woken-browsers",
  "turn-log",
  "studio-previews",
  "native-bar",
  "native-drawer",
  "native-settings",
  "tick",
  "updater",
  "input-tap",
  "live-cues",
  "shortcuts",
  "hardware-overlays",
  "coding-tool",
  "speech",
  "helpers",
  "stores",
] as const;

/** How long pending tasks may delay the exit. The shell would otherwise exit as soon as its windows are gone. */
export const LAST_WORDS_MS = 2_000;

export type QuitStep = (typeof WHEN_IT_BEGINS)[number] | (typeof AT_THE_END)[number];

export interface Quit {
  onQuit(step: QuitStep, task: () => unknown): void;
  /** No window may be built once this is true. */
  quitting(): boolean;
}

interface Deps {
  app: Pick<ShellApp, "on" | "quit" | "exit">;
  autoUpdater: Pick<NativeUpdater, "on">;
  clock: Pick<Clock, "after">;
  /** In native-only mode it is normal to have no page window. */
  nativeOnlyActive: () => boolean;
}

export function createQuit({ app, autoUpdater, clock, nativeOnlyActive }: Deps): Quit {
  const _quitGuard = createQuitGuard({
    clock,
    exit(code) {
      quitLog.warn("shutdown hangs; exiting after the grace period");
      app.exit(code);
    },
  });
  const tasks = new Map<QuitStep, (() => unknown)[]>();
  const underWay = new Set<Promise<unknown>>();
  let hasEnded = false;

  function run(steps: readonly QuitStep[]): void {
    for (const step of steps) {
      const report = (error: unknown) => quitLog.error(`${step}:`, error);
      for (const task of tasks.get(step) ?? []) {
        try {
          const result = task();
          if (result instanceof Promise) watch(result.catch(report));
        } catch (error) {
          report(error);
        }
      }
    }
  }

  function watch(work: Promise<unknown>): void {
    underWay.add(work);
    void work.then(() => underWay.delete(work));
  }

  function begin(): void {
    if (_quitGuard.quitting()) return;
    _quitGuard.begin();
    run(WHEN_IT_BEGINS);
  }

  app.on("before-quit", begin);
  // On macOS a restart into an update closes every window before "before-quit" fires.
  autoUpdater.on("before-quit-for-update", begin);
  app.on("will-quit", (event) => {
    if (hasEnded) return;
    hasEnded = true;
    run(AT_THE_END);
    if (underWay.size === 0) return;
    event.preventDefault();
    // Deferred: the shell ignores a new quit until it has finished cancelling this one.
    void withTimeout(clock, LAST_WORDS_MS, Promise.all(underWay)).then(() =>
      clock.after(0, () => app.quit()),
    );
  });
  app.on("window-all-closed", () => {
    // During an update the updater exits the app when it is ready.
    if (!nativeOnlyActive() && !_quitGuard.quitting()) app.quit();
  });
  return {
    onQuit(step, task) {
      tasks.set(step, [...(tasks.get(step) ?? []), task]);
    },
    quitting: () => _quitGuard.quitting(),
  };
}
