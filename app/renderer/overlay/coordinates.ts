/**
 * NAME     coordinates: between the display's own pixels and the window's points
 * PURPOSE  ink lands where the main process saw the thing, and looks the same size on every screen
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

/** The page's types don't know where a screen's free area begins. */
interface ScreenArea extends Pick<Screen, "availWidth" | "availHeight"> {
  availLeft?: number;
  availTop?: number;
}

/** Where the system's own bars leave off: the menu bar or a taskbar at the top, the Dock or a taskbar elsewhere. */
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

/** A window smaller than the screen, or a screen that tells nothing sound, ends where it ends. */
function farEdge(start: number, length: number, end: number): number {
  const edge = start + length;
  return length > 0 && edge > end / 2 && edge < end ? edge : end;
}
