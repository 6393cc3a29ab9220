/**
 * NAME     window: builds one see-through window over a whole display
 * PURPOSE  it covers everything, yet takes no click, no keyboard and no place in any list of windows
 * SCOPE    buildMoxelOverlayForDisplay, for the fleet
 * NOTES    it is built hidden; only the presenter brings it on screen
 */
import type { OverlayAddress } from "#bridge/types/overlay.ts";
import { keepOnItsPage } from "#main/app/page-window.ts";
import { createLog } from "#main/shared/log.ts";
import { glassWindowOptions } from "../glass-window.ts";
import type { StartBackground } from "../start-background.ts";
import { inApp } from "#main/shared/paths.ts";
import type { Bounds, Display, Shell, ShellWindow } from "#main/shell/contract.ts";

const log = createLog("moxel-overlay");

export interface OverlayWindowDeps {
  BrowserWindow: Shell["BrowserWindow"];
  startBackground: StartBackground;
  address(display: Display): OverlayAddress;
  frame(display: Display): Bounds;
  /** Keeps the taskbar up beneath a window as large as the screen. */
  markNotFullscreen(handle: Buffer): unknown;
}

/** Null when the window system refuses. `load` starts its page, once whoever watches the window has hung on. */
export function buildMoxelOverlayForDisplay(
  display: Display,
  deps: OverlayWindowDeps,
): { win: ShellWindow; load(): void } | null {
  try {
    const win = new deps.BrowserWindow({
      ...glassWindowOptions(deps.frame(display)),
      backgroundColor: deps.startBackground.startBackground(),
    });
    win.setIgnoreMouseEvents(true, { forward: true });
    keepOnItsPage(win);
    deps.startBackground.arm(win);
    deps.markNotFullscreen(win.getNativeWindowHandle());
    return {
      win,
      load() {
        const query = { ...deps.address(display) };
        const page = inApp("renderer", "overlay.html");
        win.loadFile(page, { query }).catch(() => undefined); // the window's own event starts the recovery
      },
    };
  } catch (error) {
    log.error(`no window for display ${display.id}:`, error);
    return null;
  }
}
