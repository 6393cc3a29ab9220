/**
 * NAME     window: builds one transparent window that covers a display
 * PURPOSE  The window takes neither clicks nor the keyboard, and appears in no window list.
 * SCOPE    buildMoxelOverlayForDisplay, for the fleet; openOverlayWindow, which first-window.ts calls early
 * NOTES    It is built hidden; only the presenter shows it.
 */
import type { OverlayAddress } from "#bridge/types/overlay.ts";
import { keepOnItsPage } from "#main/app/page-window.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { glassWindowOptions, overlayFrameFor } from "../glass-window.ts";
import { type StartBackground, startColor } from "../start-background.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import { inApp } from "#main/shared/paths.ts";
import type { Display, Shell, ShellWindow } from "#main/shell/contract.ts";

const log = createLog("moxel-overlay");

export interface OverlayWindowDeps {
  BrowserWindow: Shell["BrowserWindow"];
  startBackground: StartBackground;
  address(display: Display): OverlayAddress;
  area: OverlayArea;
  /** Returns the window that start-up has already opened for this display, if any. */
  opened(display: Display): ShellWindow | null;
}

/** Creates the window without loading its page. */
export function openOverlayWindow(
  BrowserWindow: Shell["BrowserWindow"],
  display: Display,
  area: OverlayArea,
): ShellWindow {
  return new BrowserWindow({
    ...glassWindowOptions(overlayFrameFor(display, area)),
    backgroundColor: startColor(area.startBackground()),
  });
}

/** Returns null if the window cannot be created. Call `load` after attaching listeners. */
export function buildMoxelOverlayForDisplay(
  display: Display,
  deps: OverlayWindowDeps,
): { win: ShellWindow; load(): void } | null {
  try {
    const win = deps.opened(display) ?? openOverlayWindow(deps.BrowserWindow, display, deps.area);
    win.setIgnoreMouseEvents(true, { forward: true });
    keepOnItsPage(win);
    deps.startBackground.arm(win);
    return {
      win,
      load() {
        const query = { ...deps.address(display) };
        const page = inApp("renderer", "overlay.html");
        win.loadFile(page, { query }).catch(() => undefined); // the window's own event starts the recovery
        // Windows starts a helper for this, so the page goes first.
        attempt(() => void deps.area.markNotFullscreen(win.getNativeWindowHandle()));
      },
    };
  } catch (error) {
    log.error(`no window for display ${display.id}:`, error);
    return null;
  }
}

/** Changes with the display's geometry, and with nothing else. */
export function moxelOverlayScreenKey({ id, bounds, scaleFactor }: Display): string {
  return `${id}:${bounds.x},${bounds.y},${bounds.width}x${bounds.height}@${scaleFactor}`;
}
