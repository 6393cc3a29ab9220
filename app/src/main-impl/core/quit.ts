/**
 * NAME     quit: the order in which the app comes down
 * PURPOSE  each domain hangs its own task on a step; a step that fails never keeps the next from running
 * SCOPE    createQuit; domains use `root.onQuit(step, task)` and `root.quitting()`
 * NOTES    a task that answers a promise is given a moment to finish; whatever hangs, the process ends QUIT_GRACE_MS after
 *          the quit began
 */
import { createQuitGuard } from "#main/app/quit-guard.ts";
import type { Clock } from "#main/shared/clock.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { NativeUpdater, ShellApp } from "#main/shell/contract.ts";

/**
 * At once, while the windows are still there: nothing of the app may hold or cover what the user works with, and what has
 * to reach the gateway gets its time.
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

/** The shell ends the process as soon as its windows are gone, with whatever is on its way out. */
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
  /** A development posture in which no page window is the usual state. */
  nativeOnlyActive: () => boolean;
}

export function createQuit({ app, autoUpdater, clock, nativeOnlyActive }: Deps): Quit {
  const _quitGuard = createQuitGuard({
    clock,
    exit(code) {
      console.warn("[quit] something hangs: ended after its grace");
      app.exit(code);
    },
  });
  const tasks = new Map<QuitStep, (() => unknown)[]>();
  const underWay = new Set<Promise<unknown>>();
  let hasEnded = false;

  function run(steps: readonly QuitStep[]): void {
    for (const step of steps) {
      const report = (error: unknown) => console.error(`[quit] ${step}:`, error);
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
  // On a Mac a restart into an update closes every window before the app hears that it quits.
  autoUpdater.on("before-quit-for-update", begin);
  app.on("will-quit", (event) => {
    if (hasEnded) return;
    hasEnded = true;
    run(AT_THE_END);
    if (underWay.size === 0) return;
    event.preventDefault();
    // By a timer: the shell ignores a quit that is asked for before it has taken this one back.
    void withTimeout(clock, LAST_WORDS_MS, Promise.all(underWay)).then(() =>
      clock.after(0, () => app.quit()),
    );
  });
  app.on("window-all-closed", () => {
    // An update ends the app itself once it is ready to start the new one.
    if (!nativeOnlyActive() && !_quitGuard.quitting()) app.quit();
  });
  return {
    onQuit(step, task) {
      tasks.set(step, [...(tasks.get(step) ?? []), task]);
    },
    quitting: () => _quitGuard.quitting(),
  };
}
