/**
 * NAME     boxes: the rectangles that pages report, and the clicks that meet them
 * PURPOSE  cards, controls and painted areas are read, placed and hit in one way
 * SCOPE    readBox, placedAt, widened, contains, hardlyMoved; pure, in points
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";

/** Null for what is no box, has no area or is larger than it may be. */
export function readBox(value: unknown, max: Pick<Box, "w" | "h">): Box | null {
  const { x, y, w, h } = isRecord(value) ? value : {};
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return null;
  return w > 0 && w <= max.w && h > 0 && h <= max.h ? { x, y, w, h } : null;
}

export function hardlyMoved(a: Box, b: Box, most: number): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(a[side] - b[side]) <= most);
}
