/**
 * NAME     glass-window: a see-through window as large as its display
 * PURPOSE  it covers everything, and never takes the keyboard or the front from the app beneath
 * SCOPE    glassWindowOptions and _overlayFrameFor, for the overlays and the marking window
 */
import { BARE_WINDOW, CLEAR, pagePreferences } from "#main/app/page-window.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Bounds, Display } from "#main/shell/contract.ts";

export function glassWindowOptions(frame: Bounds) {
  return {
    ...BARE_WINDOW,
    ...frame,
    title: "Moxel",
    transparent: true,
    backgroundColor: CLEAR,
    roundedCorners: false,
    alwaysOnTop: true,
    enableLargerThanScreen: true, // else macOS pushes it below the menu bar
    focusable: false,
    webPreferences: pagePreferences("main"),
  };
}

/** The whole display, and no pixel past it. */
export function _overlayFrameFor(display: Display, area: Pick<OverlayArea, "screenFrame">): Bounds {
  const frame = attempt(() => area.screenFrame(display));
  return frame && Object.values(frame).every(Number.isFinite) ? frame : display.bounds;
}
