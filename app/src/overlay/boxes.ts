/**
 * NAME     boxes: validates and compares the rectangles that pages report
 * PURPOSE  Cards, controls and painted areas are all read in the same way.
 * SCOPE    Exports readBox and hardlyMoved. Pure; in points.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";

/** Returns null if the value is not a box, has no area or exceeds `max`. */
export function readBox(value: unknown, max: Pick<Box, "w" | "h">): Box | null {
  const { x, y, w, h } = isRecord(value) ? value : {};
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return null;
  return w > 0 && w <= max.w && h > 0 && h <= max.h ? { x, y, w, h } : null;
}

export function hardlyMoved(a: Box, b: Box, most: number): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(a[side] - b[side]) <= most);
}
