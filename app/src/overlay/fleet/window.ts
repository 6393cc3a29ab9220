/**
 * NAME     window: builds one transparent window that covers a display
 * PURPOSE  The window takes neither clicks nor the keyboard, and appears in no window list.
 * SCOPE    Exports buildMoxelOverlayForDisplay, for the fleet.
 * NOTES    It is built hidden; only the presenter shows it.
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
  /** Keeps the taskbar visible under a screen-sized window. */
  markNotFullscreen(handle: Buffer): unknown;
}

/** Returns null if the window cannot be created. Call `load` after attaching listeners. */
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
