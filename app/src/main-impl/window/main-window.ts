/**
 * NAME     main-window: builds the window that shows Settings, and captures and plays sound while hidden
 * PURPOSE  Every main window gets the same bridge, restrictions and first show.
 * SCOPE    Exports buildMainWindow, firstShow, whenLoaded, hasLoaded, reloadIfCrashed and restorePage.
 * NOTES    It is built hidden and lives as long as the app. Closing it closes Settings, or quits during setup. A crashed
 *          page is loaded again, because it plays Moxel's voice and saves the notes of a running call.
 */
import {
  createFirstRunPresenter,
  FIRST_RUN_SHOW_BACKSTOP_MS,
  FIRST_RUN_SHOW_FALLBACK_MS,
  firstRunWindowOptions,
} from "#main/app/first-run-window.ts";
import { keepOnItsPage, pagePreferences } from "#main/app/page-window.ts";
import { settingsWindowGeometry } from "#main/app/settings-window.ts";
import { helperDeadline } from "#main/platform/io.ts";
import { createLog } from "#main/shared/log.ts";
import { inApp } from "#main/shared/paths.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { applyProfilePrivacy } from "./profile-posture.ts";
import type { RootWith } from "../core/contract.ts";
import type { MainWindow } from "./contract.ts";
import { watchSettingsAway } from "./settings-away.ts";

const log = createLog("window");

export type WindowDeps = RootWith<"window" | "screen" | "account">;

/** The window is shown after this long even if its page has not loaded. */
const SHOW_ANYWAY_MS = 3_000;
/** Minimum interval between two reloads of a page that keeps crashing. */
const RELOAD_INTERVAL_MS = 60_000;
const LOG_LEVELS = ["debug", "info", "warning", "error"];
const WARNING = 2;
/** Tracked here because the shell still reports "loading" for a while after "did-finish-load". */
const loaded = new WeakSet<ShellWindow>();

/** Returns null during a quit, because a new window would keep the app alive. */
export function buildMainWindow(root: WindowDeps): ShellWindow | null {
  if (root.quitting()) return null;
  const { shell, state } = root;
  const { workArea } = shell.screen.getPrimaryDisplay();
  const { bounds, minWidth, minHeight } = settingsWindowGeometry({ workArea });
  const options = {
    title: shell.app.getName(),
    width: bounds.width,
    height: bounds.height,
    minWidth,
    minHeight,
    frame: false, // the page has a header of its own, with a Close button
    show: false,
    webPreferences: pagePreferences("main"),
  };
  const win = new shell.BrowserWindow(firstRunWindowOptions(options, state.firstRunPending));
  state.win = win;
  state.windowBuilt = true;
  win.webContents.on("did-finish-load", () => void loaded.add(win));
  reloadAfterCrashes(root, win);
  if (state.firstRunPending) presentFirstRun(root, win);
  keepOnItsPage(win);
  win.webContents.on("console-message", ({ level, message, lineNumber, sourceId }) => {
    const at = LOG_LEVELS.indexOf(level);
    if (at < WARNING && !/sketchpane|moxelsketch/i.test(message)) return;
    createLog(`renderer-console lvl=${at}`).info(`${message} (${sourceId}:${lineNumber})`);
  });
  win.on("close", (event) => {
    if (root.quitting()) return;
    event.preventDefault();
    if (state.firstRunPending) shell.app.quit();
    else root.window.closeSettings();
  });
  win.on("closed", () => {
    if (state.win === win) state.win = null;
  });
  watchSettingsAway(root, win);
  win.loadFile(inApp("renderer", "index.html")).catch((error: unknown) => {
    if (!root.quitting()) log.error("the page did not load:", error); // a quit aborts the load
  });
  return win;
}

function reloadAfterCrashes(root: WindowDeps, win: ShellWindow): void {
  const { clock } = root;
  let reloadedAt = -Infinity;
  win.webContents.on("render-process-gone", () => {
    loaded.delete(win);
    if (root.quitting()) return;
    log.error("the page crashed");
    const waitMs = Math.max(0, reloadedAt + RELOAD_INTERVAL_MS - clock.monotonic());
    // Never at once: the shell cannot load a page while it reports the crash.
    clock.after(waitMs, () => {
      if (root.quitting()) return;
      reloadedAt = clock.monotonic();
      reloadIfCrashed(win, { ...root, pageRestored: root.window.pageRestored });
    });
  });
}

type PageDeps = Pick<WindowDeps, "state" | "send"> & Pick<MainWindow, "pageRestored">;

export function reloadIfCrashed(win: ShellWindow, deps: PageDeps): void {
  if (win.isDestroyed() || !win.webContents.isCrashed()) return;
  restorePage(win, deps);
  win.webContents.reload();
}

/** Call before a replacement page loads. It then shows Settings and listens, if the previous page did. */
export function restorePage(
  { webContents }: ShellWindow,
  { state, send, pageRestored }: PageDeps,
): void {
  webContents.once("did-finish-load", () => {
    if (state.settingsOnly) send("nativeBar:openSettings", { settingsOnly: true });
    pageRestored.emit();
  });
}

function presentFirstRun(root: WindowDeps, win: ShellWindow): void {
  const { state, clock } = root;
  const takeFocus = () => {
    win.setIgnoreMouseEvents(false);
    win.focus();
  };
  const presenter = createFirstRunPresenter(win, {
    clock,
    fallbackMs: helperDeadline(FIRST_RUN_SHOW_FALLBACK_MS),
    backstopMs: helperDeadline(FIRST_RUN_SHOW_BACKSTOP_MS),
    onShown: takeFocus,
    onLatePaint: takeFocus,
    stillNeeded: () => state.firstRunPending,
    onNotNeeded: () => applyProfilePrivacy(root),
  });
  state.firstRunPresenter = presenter;
  win.webContents.once("did-finish-load", () => presenter.loaded());
}

/** Shows the notch or panel, or Settings if neither is available. Setup shows itself. */
export async function firstShow({ state, status, window }: WindowDeps): Promise<void> {
  if (state.firstRunPending || status.nativeOnlyActive()) return;
  const home = await window.enterNotchHome();
  // Settings that the user opened meanwhile is still open, or is just being closed.
  if (!home.ok && home.reason !== "settings-opened") window.presentSettingsOnly();
}

/** True once the window's page can receive pushes. */
export function hasLoaded(win: ShellWindow): boolean {
  return loaded.has(win);
}

/** Calls back once the page has loaded, so that the user never sees an empty window. */
export function whenLoaded(win: ShellWindow, clock: Pick<Clock, "after">, goOn: () => void): void {
  if (hasLoaded(win)) return goOn();
  let isDone = false;
  const once = () => {
    if (!isDone) goOn();
    isDone = true;
    stop();
  };
  const stop = clock.after(SHOW_ANYWAY_MS, once);
  win.webContents.once("did-finish-load", once);
}
