/**
 * NAME     page-window: options shared by all windows that show one of the app's pages
 * PURPOSE  Every page gets the same sandbox and cannot navigate away.
 * SCOPE    pagePreferences and keepOnItsPage for every such window; BARE_WINDOW for frameless ones
 */
import { inApp } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

/** Window colours are #AARRGGBB. */
export const CLEAR = "#00000000";

/** Created hidden. The user cannot move or resize it, and it appears in no window list. */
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

export function pagePreferences(bridge: "main" | "panel" | "studio") {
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

/** Blocks pop-ups and navigation. Call before the page loads. */
export function keepOnItsPage({ webContents }: Pick<ShellWindow, "webContents">): void {
  webContents.setWindowOpenHandler(() => ({ action: "deny" }));
  webContents.on("will-navigate", (event) => event.preventDefault());
}
