/**
 * NAME     page-window: what every window with a page of the app's own has in common
 * PURPOSE  each page stands behind the same walls, and stays the one page it was given
 * SCOPE    pagePreferences and keepOnItsPage for every such window; BARE_WINDOW for those without a frame of the system's
 */
import { inApp } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

/** Colours of windows are #AARRGGBB. */
export const CLEAR = "#00000000";

/** Built hidden, and nothing about it is the user's to move, size or find in a list of windows. */
export const BARE_WINDOW = {
  show: false,
  frame: false,
  hasShadow: false,
  skipTaskbar: true,
  resizable: false,
  movable: false,
  minimizable: false,
  maximizable: false,
  fullscreenable: false,
} as const;

export function pagePreferences(bridge: "main" | "panel") {
  return {
    preload: inApp("bridge", bridge, "index.js"),
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webSecurity: true,
    devTools: !isRealPackaged(),
    backgroundThrottling: false, // pages paint, listen and play while their windows are hidden
  };
}

/** Before its page loads: it opens no window and goes nowhere else. */
export function keepOnItsPage({ webContents }: Pick<ShellWindow, "webContents">): void {
  webContents.setWindowOpenHandler(() => ({ action: "deny" }));
  webContents.on("will-navigate", (event) => event.preventDefault());
}
