/**
 * NAME     main-window: builds the window that holds Settings and captures and plays sound while hidden
 * PURPOSE  one place makes it, so that every making has the same bridge and the same walls
 * SCOPE    buildMainWindow
 */
import { inApp } from "#main/shared/app-root.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Root } from "./root.ts";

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
