/**
 * NAME     flight-arc: the path of the character's flight
 * PURPOSE  A flight bows upward, like a thrown ball.
 * SCOPE    Exports arcPointAt and computeBezierPosition. The caller eases the fraction.
 */
import type { Point } from "#page/lib/common/geometry.ts";

const MAX_LIFT = 80;

/** Returns the point at fraction `u` of a quadratic curve whose control point is `lift` above the chord's middle. */
export function arcPointAt(
  fromX: number,
  fromY: number,
  toX: number,
  toY: number,
  lift: number,
  u: number,
): Point {
  // Written so that the ends are exact.
  const blend = (a: number, b: number) => (u === 1 ? b : a + (b - a) * u);
  const along = (from: number, bend: number, to: number) =>
    blend(blend(from, bend), blend(bend, to));
  return {
    x: along(fromX, (fromX + toX) / 2, toX),
    y: along(fromY, (fromY + toY) / 2 - lift, toY),
  };
}

/** The same, with a lift of a fifth of the distance. */
export function computeBezierPosition(
  startX: number,
  startY: number,
  endX: number,
  endY: number,
  t: number,
): Point {
  const lift = Math.min(MAX_LIFT, Math.hypot(endX - startX, endY - startY) / 5);
  return arcPointAt(startX, startY, endX, endY, lift, t);
}
