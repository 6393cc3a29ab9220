/**
 * NAME     coordinates: between the display's own pixels and the window's points
 * PURPOSE  ink lands where the main process saw the thing, and looks the same size on every screen
 * SCOPE    inkScale, toPoints and the box helpers of the page's pieces
 */
import type { Box } from "#bridge/types/overlay.ts";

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

export function grown({ x, y, w, h }: Box, by: number, byY = by): Box {
  return { x: x - by, y: y - byY, w: w + 2 * by, h: h + 2 * byY };
}
/** Touching is not meeting. */
export function meet(a: Box, b: Box): boolean {
  return a.x < b.x + b.w && a.x + a.w > b.x && a.y < b.y + b.h && a.y + a.h > b.y;
}
export function overlap(a: Box, b: Box): number {
  const across = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x);
  const down = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y);
  return across > 0 && down > 0 ? across * down : 0;
}
export function union(boxes: readonly Box[]): Box | null {
  if (boxes.length === 0) return null;
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.w));
  const bottom = Math.max(...boxes.map((box) => box.y + box.h));
  return { x, y, w: right - x, h: bottom - y };
}
export function boxOf(points: readonly (readonly [number, number])[]): Box | null {
  return union(points.map(([x, y]) => ({ x, y, w: 0, h: 0 })));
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
