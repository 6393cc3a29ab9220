/**
 * NAME     coordinates: between the display's own pixels and the window's points
 * PURPOSE  ink lands where the main process saw the thing, and looks the same size on every screen
 * SCOPE    inkScale, toPoints and the box helpers of the page's pieces
 */
import type { Box } from "#bridge/types/overlay.ts";

export { boxOf, grown, meet, overlap, union } from "#page/lib/moxel/boxes.ts";

export interface Size {
  w: number;
  h: number;
}

/** Native pixels per point. */
export function inkScale(viewBox: Size | undefined): number {
  const width = window.innerWidth;
  return viewBox && viewBox.w > 0 && width > 0 ? viewBox.w / width : 1;
}

export function toPoints({ x, y, w, h }: Box, k: number): Box {
  return { x: x / k, y: y / k, w: w / k, h: h / k };
}

/** Where the system's own bars leave off: the menu bar or a taskbar at the top, the Dock or a taskbar below. */
export function workArea(): { top: number; bottom: number } {
  const height = window.innerHeight;
  const { availHeight, availTop: read }: { availHeight: number; availTop?: unknown } = screen;
  const availTop = typeof read === "number" ? read : 0; // a member that the page's types don't know
  const top = availTop - window.screenY;
  const bottom = top + availHeight;
  return {
    top: top > 0 && top < 200 ? top : 0,
    bottom: availHeight > 0 && bottom > height / 2 && bottom < height ? bottom : height,
  };
}
