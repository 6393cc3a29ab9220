/**
 * NAME     quit: the order of shutdown
 * PURPOSE  Each feature attaches its tasks to named steps. A task that fails does not stop the rest.
 * SCOPE    createQuit. Features use `core.onQuit(step, task)` and `core.quitting()`.
 * NOTES    The windows stay open for up to SAVE_MS while a call's last words come in and the pages save, and for up to
 *          LAST_SAVE_MS more if the words are late. Any other task that returns a promise gets up to LAST_WORDS_MS. The
 *          process exits QUIT_GRACE_MS after the quit began, whatever hangs. Opening the app meanwhile reaches this
 *          process, which then starts it again as it exits.
 */
import { createQuitGuard } from "#main/app/quit-guard.ts";
import type { Clock } from "#main/shared/clock.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import { createLog } from "#main/shared/log.ts";
import type { NativeUpdater, ShellApp } from "#main/shell/contract.ts";

const quitLog = createLog("quit");

/** Run first, and again once a call's last words are in. The windows stay open until these tasks are done. */
const SAVE_EDITS = ["last-edits"] as const;
/** The windows stay open until these tasks are done too: the page shows that the app waits for them. */
const TAKE_IN_CALL = ["call-words"] as const;

/** Run before the quit when Windows logs off or shuts down, once for each window. */
const SESSION_END = ["session-end"] as const;

/** Run as soon as the quit begins, while the windows still exist: release the user's mouse and screen. */
const WHEN_IT_BEGINS = ["held-button", "cursor-ticker", "walkthroughs", "overlays"] as const;

/** Starts the requests that must reach the gateway. A call's last words still need its session. */
const SETTLE = ["metered-work"] as const;

/** Once every window has closed, or when the grace period is over. */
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

/** Run before the process exits, if the app starts again at once. */
const BEFORE_RESTART = ["restart"] as const;

/** How long pending tasks may delay the exit. The shell would otherwise exit as soon as its windows are gone. */
export const LAST_WORDS_MS = 2_000;
/**
 * How long the pages, and the last words of a call or a dictation, may keep the windows open. The gateway usually returns
 * the words within two seconds, and a page saves in a few milliseconds. A busy computer takes much longer.
 */
export const SAVE_MS = 5_000;
/** However late the words come, or are given up, the pages get at least this long to save after that. */
export const LAST_SAVE_MS = 1_500;

export type QuitStep =
  | (typeof SAVE_EDITS)[number]
  | (typeof TAKE_IN_CALL)[number]
  | (typeof SESSION_END)[number]
  | (typeof WHEN_IT_BEGINS)[number]
  | (typeof SETTLE)[number]
  | (typeof AT_THE_END)[number]
  | (typeof BEFORE_RESTART)[number];

export interface Quit {
  onQuit(step: QuitStep, task: () => unknown): void;
  /** No window may be built once this is true. */
  quitting(): boolean;
  /** The user has opened the app while it quits. A quit by the user after that takes this back. */
  startAgain(): void;
  /** Quits, and starts the app again. */
  restart(): void;
}

interface Deps {
  app: Pick<ShellApp, "on" | "quit" | "exit" | "relaunch">;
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
      // A window that does not close must not cost a renewed session or the log.
      endOnce();
      app.exit(code);
    },
  });
  const tasks = new Map<QuitStep, (() => unknown)[]>();
  const saving = new Set<Promise<unknown>>();
  const hearing = new Set<Promise<unknown>>();
  const underWay = new Set<Promise<unknown>>();
  let isHeld = false;
  let hasEnded = false;
  let startsAgain = false;
  /** True while this module itself quits, for a restart or to continue a quit that it held up. */
  let isContinuing = false;
  /** The user is leaving, or the installer starts the app. */
  let isLeftToOthers = false;

  /** Adds the tasks that take longer to `pending`. */
  function run(steps: readonly QuitStep[], pending: Set<Promise<unknown>>): void {
    for (const step of steps) {
      const report = (error: unknown) => quitLog.error(`${step}:`, error);
      for (const task of tasks.get(step) ?? []) {
        try {
          const result = task();
          if (result instanceof Promise) watch(result.catch(report), pending);
        } catch (error) {
          report(error);
        }
      }
    }
  }

  function watch(work: Promise<unknown>, pending: Set<Promise<unknown>>): void {
    pending.add(work);
    void work.then(() => pending.delete(work));
  }

  /** Quits again once the tasks are done, or after `ms`. */
  async function quitAfter(pending: Set<Promise<unknown>>, ms: number): Promise<void> {
    await withTimeout(clock, ms, Promise.all(pending));
    pending.clear();
    quitSoon();
  }

  /** Deferred: the shell ignores a new quit until it has finished cancelling this one. */
  function quitSoon(): void {
    clock.after(0, quitByItself);
  }

  function quitByItself(): void {
    isContinuing = true;
    app.quit();
    isContinuing = false;
  }

  function begin(): void {
    if (_quitGuard.quitting()) return;
    _quitGuard.begin();
    run(SAVE_EDITS, saving);
    run(TAKE_IN_CALL, hearing);
    run(WHEN_IT_BEGINS, underWay);
    if (hearing.size === 0) run(SETTLE, underWay);
  }

  async function quitOnceSaved(): Promise<void> {
    const saveTime = sleep(clock, SAVE_MS);
    if (hearing.size > 0) {
      await Promise.race([saveTime, Promise.all(hearing)]);
      // The pages save again what was typed meanwhile.
      run(SAVE_EDITS, saving);
      run(SETTLE, underWay);
    }
    await Promise.race([Promise.all(saving), Promise.all([saveTime, sleep(clock, LAST_SAVE_MS)])]);
    hearing.clear();
    saving.clear();
    quitSoon();
  }

  /** Returns false if the last steps have already run. */
  function endOnce(): boolean {
    if (hasEnded) return false;
    hasEnded = true;
    run(AT_THE_END, underWay);
    return true;
  }

  /** Every window has closed. */
  function onFinalQuit(event: { preventDefault(): void }): void {
    if (!endOnce() || underWay.size === 0) return;
    event.preventDefault();
    void quitAfter(underWay, LAST_WORDS_MS);
  }

  app.on("before-quit", (event) => {
    if (!isContinuing) startsAgain = false;
    begin();
    if (saving.size + hearing.size === 0) return;
    event.preventDefault();
    if (!isHeld) void quitOnceSaved();
    isHeld = true;
  });
  // Windows logs off or shuts down without "before-quit", and may end the process as soon as its windows have been told.
  app.on("browser-window-created", (_event, window) => {
    // The user or another app can still cancel that, so this only saves.
    window.on("query-session-end", () => run(SAVE_EDITS, new Set()));
    window.on("session-end", () => {
      isLeftToOthers = true;
      run(SESSION_END, new Set());
      app.quit();
    });
  });
  // On macOS a restart into an update closes every window before "before-quit" fires.
  autoUpdater.on("before-quit-for-update", () => {
    isLeftToOthers = true;
    begin();
  });
  app.on("will-quit", onFinalQuit);
  // Raised by every exit, also by the one after the grace period.
  app.on("quit", () => {
    if (!startsAgain || isLeftToOthers) return;
    run(BEFORE_RESTART, new Set());
    app.relaunch();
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
    startAgain() {
      startsAgain = _quitGuard.quitting();
    },
    restart() {
      startsAgain = true;
      quitByItself();
    },
  };
}
