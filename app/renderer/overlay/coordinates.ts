/**
 * NAME     coordinates: between the display's own pixels and the window's points
 * PURPOSE  Ink lands where the main process saw the element, and has the same apparent size on
 *          every screen.
 * SCOPE    inkScale, toPoints and the box helpers of the page's pieces
 */
import type { Box, Size } from "#page/lib/common/geometry.ts";

/** Native pixels per point. */
export function inkScale(viewBox: Size | undefined): number {
  const width = window.innerWidth;
  return viewBox && viewBox.w > 0 && width > 0 ? viewBox.w / width : 1;
}

export function toPoints({ x, y, w, h }: Box, k: number): Box {
  return { x: x / k, y: y / k, w: w / k, h: h / k };
}

/** Adds the work area's origin, which the DOM types lack. */
interface ScreenArea extends Pick<Screen, "availWidth" | "availHeight"> {
  availLeft?: number;
  availTop?: number;
}

/** The area not covered by the menu bar, the Dock or a taskbar. */
export function workArea(): { top: number; right: number; bottom: number } {
  const area: ScreenArea = screen;
  const top = (area.availTop ?? 0) - window.screenY;
  const left = (area.availLeft ?? 0) - window.screenX;
  return {
    top: top > 0 && top < 200 ? top : 0,
    right: farEdge(left, area.availWidth, window.innerWidth),
    bottom: farEdge(top, area.availHeight, window.innerHeight),
  };
}

/**
 * Falls back to the window's edge when the window is smaller than the screen or the screen's values
 * are invalid.
 */
function farEdge(start: number, length: number, end: number): number {
  const edge = start + length;
  return length > 0 && edge > end / 2 && edge < end ? edge : end;
}
