/**
 * NAME     label-steps: moves a label up or down off the labels placed before it
 * PURPOSE  Two labels never cover each other, and none is sent far from what it names.
 * SCOPE    Exports nudgeInkBox and its fallback advanceSaturatedLabel. Both return a vertical shift in native pixels.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { chipBoxesOverlap } from "./boxes.ts";

const MAX_STEPS = 5;

/** Tries whole line steps, down before up. Returns 0 when the box is clear, or when no step is. */
export function nudgeInkBox(box: Box, boxes: readonly Box[], step: number, bounds?: Box): number {
  const isClear = (dy: number) => isClearAt(box, box.y + dy, boxes, step / 4);
  if (isClear(0)) return 0;
  const isInside = (dy: number) =>
    !bounds || (box.y + dy >= bounds.y && box.y + dy + box.h <= bounds.y + bounds.h);
  for (let steps = 1; steps <= MAX_STEPS; steps++) {
    for (const dy of [steps * step, -steps * step]) if (isInside(dy) && isClear(dy)) return dy;
  }
  return 0;
}

/** Moves the box below its whole column of labels, else above it. Returns 0 when neither has room. */
export function advanceSaturatedLabel(
  box: Box,
  boxes: readonly Box[],
  bounds?: Box,
  pad = 0,
): number {
  const gap = Number.isFinite(pad) ? pad : 0;
  if (isClearAt(box, box.y, boxes, gap)) return 0;
  const column = boxes.filter(({ x, w }) => box.x < x + w && x < box.x + box.w);
  if (column.length === 0) return 0;
  const below = Math.max(...column.map(({ y, h }) => y + h)) + gap;
  const above = Math.min(...column.map(({ y }) => y)) - gap - box.h;
  const top = [below, above]
    .map((y) => (bounds ? Math.max(bounds.y, Math.min(y, bounds.y + bounds.h - box.h)) : y))
    .find((y) => isClearAt(box, y, boxes, gap));
  return top === undefined ? 0 : top - box.y;
}

function isClearAt(box: Box, y: number, boxes: readonly Box[], pad: number): boolean {
  // The tolerance lets a box stand exactly one pad away despite rounding.
  return !boxes.some((other) => chipBoxesOverlap({ ...box, y }, other, pad - 1e-9));
}
