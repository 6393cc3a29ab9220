/**
 * NAME     panel-shape: computes the panel's outline for a system-drawn backdrop
 * PURPOSE  The frosted glass must follow the card's round corners.
 * SCOPE    Exports panelShape. Pure; in whole window points.
 */
import type { Rect } from "#page/lib/common/geometry.ts";
import type { Size } from "./taskbar-corner.ts";

const RADIUS = 20;

/** Returns one rectangle per run of equal rows. */
export function panelShape({ width: w, height: h }: Size): Rect[] {
  const [width, height] = [Math.round(w), Math.round(h)];
  if (!(width > 0 && height > 0)) return [];
  const radius = Math.min(RADIUS, Math.floor(width / 2), Math.floor(height / 2));
  const shape: Rect[] = [];
  for (let y = 0; y < height; y++) {
    const inset = cornerInset(Math.min(y, height - 1 - y), radius);
    const last = shape.at(-1);
    if (last?.x === inset) last.height++;
    else shape.push({ x: inset, y, width: width - 2 * inset, height: 1 });
  }
  return shape;
}

/** How far in the corner's circle begins on a row, measured at the row's middle. */
function cornerInset(row: number, radius: number): number {
  if (row >= radius) return 0;
  const up = radius - row - 0.5;
  return Math.round(radius - Math.sqrt(radius ** 2 - up ** 2));
}
