/**
 * NAME     boxes: the rectangles that pages report, and the clicks that meet them
 * PURPOSE  cards, controls and painted areas are read, placed and hit in one way
 * SCOPE    readBox, placedAt, widened, contains, hardlyMoved; pure, in points
 */
import type { Box } from "#bridge/types/overlay.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Point } from "#main/shell/contract.ts";

/** Null for what is no box, has no area or is larger than it may be. */
export function readBox(value: unknown, max: Pick<Box, "w" | "h">): Box | null {
  const { x, y, w, h } = isRecord(value) ? value : {};
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return null;
  return w > 0 && w <= max.w && h > 0 && h <= max.h ? { x, y, w, h } : null;
}

/** From a window's own points to global ones. */
export function placedAt({ x, y, w, h }: Box, window: Point): Box {
  return { x: window.x + x, y: window.y + y, w, h };
}

export function widened({ x, y, w, h }: Box, by: number): Box {
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by };
}

/** Its edges count. */
export function contains(box: Box, { x, y }: Point): boolean {
  return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}

export function hardlyMoved(a: Box, b: Box, most: number): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(a[side] - b[side]) <= most);
}
