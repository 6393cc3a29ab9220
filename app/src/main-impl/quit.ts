/**
 * NAME     quit: the order in which the app comes down
 * PURPOSE  each domain hangs its own task on a step; a step that fails never keeps the next from running
 * SCOPE    createQuit; domains use `root.onQuit(step, task)` and `root.quitting()`
 * NOTES    tasks are short and synchronous: whatever hangs, the process ends QUIT_GRACE_MS after the quit began
 */
import { createQuitGuard } from "#main/app/quit-guard.ts";
import type { Clock } from "#main/shared/clock.ts";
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
  "metered-sessions",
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
  "memory-trimmer",
  "hardware-overlays",
  "coding-tool",
  "speech",
  "helpers",
  "stores",
] as const;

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
  nativeOnly: () => boolean;
}

export function createQuit({ app, autoUpdater, clock, nativeOnly }: Deps): Quit {
  const guard = createQuitGuard({ exit: (code) => app.exit(code), clock });
  const tasks = new Map<QuitStep, (() => unknown)[]>();
  const run = (steps: readonly QuitStep[]) => {
    for (const step of steps) for (const task of tasks.get(step) ?? []) bestEffort(step, task);
  };
  const begin = () => {
    guard.begin();
    run(WHEN_IT_BEGINS);
  };
  app.on("before-quit", begin);
  // On a Mac a restart into an update closes every window before the app hears that it quits.
  autoUpdater.on("before-quit-for-update", begin);
  app.on("will-quit", () => run(AT_THE_END));
  app.on("window-all-closed", () => {
    // An update ends the app itself once it is ready to start the new one.
    if (!nativeOnly() && !guard.quitting()) app.quit();
  });
  return {
    onQuit(step, task) {
      tasks.set(step, [...(tasks.get(step) ?? []), task]);
    },
    quitting: () => guard.quitting(),
  };
}

function bestEffort(step: QuitStep, task: () => unknown): void {
  const report = (error: unknown) => console.error(`[quit] ${step}:`, error);
  try {
    const result = task();
    if (result instanceof Promise) result.catch(report);
  } catch (error) {
    report(error);
  }
}
