/**
 * NAME     main-window: builds the window that holds Settings and captures and plays sound while hidden
 * PURPOSE  one place makes it, so that every making has the same bridge, the same walls and the same first show
 * SCOPE    buildMainWindow, firstShow, whenLoaded, hasLoaded
 * NOTES    it is built hidden, and lives as long as the app: closing it closes Settings, or leaves setup
 */
import { createFirstRunPresenter, firstRunWindowOptions } from "#main/app/first-run-window.ts";
import { keepOnItsPage, pagePreferences } from "#main/app/page-window.ts";
import { SETTINGS_WINDOW } from "#main/app/settings-window.ts";
import { inApp } from "#main/shared/paths.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { applyProfilePrivacy } from "./profile-posture.ts";
import type { RootWith } from "../core/contract.ts";
import { watchSettingsAway } from "./settings-away.ts";

export type WindowDeps = RootWith<"window" | "overlays">;

/** A page that cannot load still gets a window, which says more than none. */
const SHOW_ANYWAY_MS = 3_000;
const LOG_LEVELS = ["debug", "info", "warning", "error"];
const WARNING = 2;
/** Kept here: the shell still says "loading" for a while after it has told that the load finished. */
const loaded = new WeakSet<ShellWindow>();

/** Null while the app quits: a window built then would keep it up. */
export function buildMainWindow(root: WindowDeps): ShellWindow | null {
  if (root.quitting()) return null;
  const { shell, state } = root;
  const options = {
    title: shell.app.getName(),
    width: SETTINGS_WINDOW.width,
    height: SETTINGS_WINDOW.height,
    minWidth: SETTINGS_WINDOW.minWidth,
    minHeight: SETTINGS_WINDOW.minHeight,
    frame: false, // the page has a header of its own, with a Close button
    show: false,
    webPreferences: pagePreferences("main"),
  };
  const win = new shell.BrowserWindow(firstRunWindowOptions(options, state.firstRunPending));
  state.win = win;
  state.windowBuilt = true;
  win.webContents.on("did-finish-load", () => void loaded.add(win));
  win.webContents.on("render-process-gone", () => void loaded.delete(win));
  if (state.firstRunPending) presentFirstRun(root, win);
  keepOnItsPage(win);
  win.webContents.on("console-message", ({ level, message, lineNumber, sourceId }) => {
    const at = LOG_LEVELS.indexOf(level);
    if (at < WARNING && !/sketchpane|moxelsketch/i.test(message)) return;
    console.log(`[renderer-console lvl=${at}] ${message} (${sourceId}:${lineNumber})`);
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
  root.overlays.makeRoom.forAskBox(win);
  win.loadFile(inApp("renderer", "index.html")).catch((error: unknown) => {
    if (!root.quitting()) console.error("[window] the page did not load:", error); // a quit cuts it off
  });
  return win;
}

function presentFirstRun(root: WindowDeps, win: ShellWindow): void {
  const { state, clock } = root;
  const takeFocus = () => {
    win.setIgnoreMouseEvents(false);
    win.focus();
  };
  const presenter = createFirstRunPresenter(win, {
    clock,
    onShown: takeFocus,
    onLatePaint: takeFocus,
    stillNeeded: () => state.firstRunPending,
    onNotNeeded: () => applyProfilePrivacy(root),
  });
  state.firstRunPresenter = presenter;
  win.webContents.once("did-finish-load", () => presenter.loaded());
}

/** What start-up shows: setup, which shows itself; or the notch or panel; or Settings, where neither is to be had. */
export async function firstShow({ state, status, window }: WindowDeps): Promise<void> {
  if (state.firstRunPending || status.nativeOnlyActive()) return;
  const home = await window.enterNotchHome();
  if (!home.ok) window._presentSettingsOnly();
}

/** Its page hears what is pushed to it. */
export function hasLoaded(win: ShellWindow): boolean {
  return loaded.has(win);
}

/** Never an empty window that fills while the user looks at it. */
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
