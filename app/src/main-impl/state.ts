/**
 * NAME     state: the mutable facts that the whole main process shares
 * PURPOSE  Values that several features both read and write live in one typed record.
 * SCOPE    State, reached as `core.state`; createState; isInWindow; isSettingsBehind.
 */
import type { FirstRunPresenter } from "#main/app/first-run-window.ts";
import { attempt } from "#main/shared/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

export interface State {
  /** The main window. It shows Settings, and captures and plays sound while hidden. */
  win: ShellWindow | null;
  /** The main window has been built at least once in this run. */
  windowBuilt: boolean;
  /** The character's overlays, by display id. */
  readonly overlays: Map<number, ShellWindow>;
  /** The notch or the taskbar panel is the app's home, and the main window is hidden. */
  notchMode: boolean;
  /** Setup has not finished. */
  firstRunPending: boolean;
  /** Shows the main window during setup; null if this run has had no setup. */
  firstRunPresenter: FirstRunPresenter | null;
  /** The main window is open only for Settings, and hides again when Settings closes. */
  settingsOnly: boolean;
  /** Start-up has shown the user the app. */
  settled: boolean;
  /** Incremented whenever the account changes. Work that began under another value drops its result. */
  accountEpoch: number;

  /** A typed answer is being written. `core.busy` tells of the other lanes. */
  busy: boolean;
  /** Aborts the running answer. */
  activeRun: Pick<AbortController, "abort"> | null;
  /** Aborts the live cue that the Notetaker is writing. */
  cueRun: AbortController | null;
}

export function createState(): State {
  return {
    win: null,
    windowBuilt: false,
    overlays: new Map(),
    notchMode: false,
    firstRunPending: false,
    firstRunPresenter: null,
    settingsOnly: false,
    settled: false,
    accountEpoch: 0,
    busy: false,
    activeRun: null,
    cueRun: null,
  };
}

/** The user works in the main window, so its notice row is seen. Setup is that window, too. */
export function isInWindow({
  notchMode,
  firstRunPending,
  win,
}: Pick<State, "notchMode" | "firstRunPending"> & {
  win: Pick<ShellWindow, "isFocused"> | null;
}): boolean {
  return firstRunPending || (!notchMode && attempt(() => win?.isFocused()) === true);
}

/** Settings is open, but the user works in another window, which may cover it. */
export function isSettingsBehind({
  notchMode,
  settingsOnly,
  win,
}: Pick<State, "notchMode" | "settingsOnly"> & {
  win: Pick<ShellWindow, "isFocused"> | null;
}): boolean {
  return settingsOnly && !notchMode && attempt(() => win?.isFocused()) === false;
}
