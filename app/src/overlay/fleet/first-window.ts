/**
 * NAME     first-window: opens the primary display's overlay window before the rest of the app has loaded
 * PURPOSE  A new window's page process takes longest to start. It does so while the main process loads its features.
 * SCOPE    Exports openFirstWindow, for `boot`. The fleet takes the window and loads its page.
 */
import type { OverlayArea } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Display, Shell, ShellWindow } from "#main/shell/contract.ts";
import { moxelOverlayScreenKey, openOverlayWindow } from "./window.ts";

export interface FirstWindow {
  /** Returns the window once, if it was opened for this display as it is now. */
  take(display: Display): ShellWindow | null;
  /** Closes the window if no display has taken it. Call once another window exists, or the app would quit. */
  discard(): void;
}

export function openFirstWindow(
  { BrowserWindow, screen }: Pick<Shell, "BrowserWindow" | "screen">,
  area: OverlayArea,
): FirstWindow {
  let opened = attempt(() => {
    const display = screen.getPrimaryDisplay();
    const win = openOverlayWindow(BrowserWindow, display, area);
    return { key: moxelOverlayScreenKey(display), win };
  });
  return {
    take(display) {
      if (opened?.key !== moxelOverlayScreenKey(display)) return null;
      const { win } = opened;
      opened = undefined;
      return attempt(() => win.isDestroyed()) === false ? win : null;
    },
    discard() {
      const left = opened;
      opened = undefined;
      attempt(() => left?.win.destroy());
    },
  };
}
