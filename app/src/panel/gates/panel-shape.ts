/**
 * NAME     panel-shape: the panel's outline where the system draws its ground
 * PURPOSE  the frosted glass ends where the card's round corners end
 * SCOPE    panelShape; pure, in whole points of the window
 */
import type { Rect } from "#page/lib/common/geometry.ts";
import type { Size } from "./taskbar-corner.ts";

const RADIUS = 20;

/** Row by row, alike rows as one rectangle. */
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
