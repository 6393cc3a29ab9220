/**
 * NAME     main-window: builds the window that holds Settings and captures and plays sound while hidden
 * PURPOSE  one place makes it, so that every making has the same bridge and the same walls
 * SCOPE    buildMainWindow, showOnceLoaded
 */
import { inApp } from "#main/shared/app-root.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Root } from "./root.ts";

/** A page that cannot load still gets a window, which says more than none. */
const SHOW_ANYWAY_MS = 3_000;

/** Null while the app quits: a window built then would keep it up. */
export function buildMainWindow(root: Root): ShellWindow | null {
  if (root.quitting()) return null;
  const win = new root.shell.BrowserWindow({
    title: root.shell.app.getName(),
    width: 920,
    height: 640,
    minWidth: 720,
    minHeight: 480,
    show: false,
    webPreferences: {
      preload: inApp("bridge", "main", "index.js"),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      backgroundThrottling: false, // it captures and plays sound while hidden
    },
  });
  root.state.win = win;
  win.webContents.setWindowOpenHandler(() => ({ action: "deny" }));
  win.webContents.on("will-navigate", (event) => event.preventDefault());
  win.on("closed", () => {
    if (root.state.win === win) root.state.win = null;
  });
  void win.loadFile(inApp("renderer", "index.html"));
  return win;
}

/** Never an empty window that fills while the user looks at it. */
export async function showOnceLoaded(win: ShellWindow, clock: Pick<Clock, "after">): Promise<void> {
  if (win.webContents.isLoading() || !win.webContents.getURL()) {
    await new Promise<void>((go) => {
      win.webContents.once("did-finish-load", go);
      clock.after(SHOW_ANYWAY_MS, go);
    });
  }
  if (!win.isDestroyed()) win.show();
}
