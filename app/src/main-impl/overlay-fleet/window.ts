/**
 * NAME     window: builds one see-through window over a whole display
 * PURPOSE  it covers everything, yet takes no click, no keyboard and no place in any list of windows
 * SCOPE    buildMoxelOverlayForDisplay, for the fleet
 * NOTES    it is built hidden; only the presenter brings it on screen
 */
import type { OverlayAddress } from "#bridge/types/overlay.ts";
import type { StartBackground } from "#main/overlay/start-background.ts";
import type { Rect } from "#main/overlay/gates/overlay-layer.ts";
import { inApp } from "#main/shared/app-root.ts";
import type { Display, Shell, ShellWindow } from "#main/shell/contract.ts";

export interface OverlayWindowDeps {
  BrowserWindow: Shell["BrowserWindow"];
  startBackground: StartBackground;
  /** A real user's copy has no developer tools over the whole screen. */
  packaged: boolean;
  address(display: Display): OverlayAddress;
  frame(display: Display): Rect;
  /** Keeps the taskbar up beneath a window as large as the screen. */
  markNotFullscreen(handle: Buffer): unknown;
  /** The page on disk. */
  page?: string;
}

/** Null when the window system refuses. `load` starts its page, once whoever watches the window has hung on. */
export function buildMoxelOverlayForDisplay(
  display: Display,
  deps: OverlayWindowDeps,
): { win: ShellWindow; load(): void } | null {
  try {
    const win = new deps.BrowserWindow({
      ...deps.frame(display),
      title: "Moxel",
      show: false,
      frame: false,
      transparent: true,
      backgroundColor: deps.startBackground.startBackground(),
      hasShadow: false,
      roundedCorners: false,
      alwaysOnTop: true,
      enableLargerThanScreen: true, // else macOS pushes it below the menu bar
      focusable: false,
      skipTaskbar: true,
      resizable: false,
      movable: false,
      minimizable: false,
      maximizable: false,
      fullscreenable: false,
      webPreferences: {
        preload: inApp("bridge", "main", "index.js"),
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        webSecurity: true,
        devTools: !deps.packaged,
        backgroundThrottling: false, // a scene is painted even while the window is held back
      },
    });
    win.setIgnoreMouseEvents(true, { forward: true });
    win.webContents.setWindowOpenHandler(() => ({ action: "deny" }));
    win.webContents.on("will-navigate", (event) => event.preventDefault());
    deps.startBackground.arm(win);
    deps.markNotFullscreen(win.getNativeWindowHandle());
    return {
      win,
      load() {
        const query = { ...deps.address(display) };
        const page = deps.page ?? inApp("renderer", "overlay.html");
        win.loadFile(page, { query }).catch(() => undefined); // the window's own event starts the recovery
      },
    };
  } catch (error) {
    console.error(`[moxel-overlay] no window for display ${display.id}:`, error);
    return null;
  }
}
