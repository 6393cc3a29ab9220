/**
 * NAME     squares: straightens the squares a lesson constructs
 * PURPOSE  A square built on a figure's side is exact and stands outside the figure, whatever the
 *          model's sums gave.
 * SCOPE    squareOn and snapSquarePolygon for the reader, orientSquares for the overlay
 * NOTES    A polygon's base is its first side; a constructed square's runs from its first corner to
 *          its last.
 */
import type { Beat, Point } from "./beat.ts";

/** How near a figure's corner must be to the end of a square's base, as a share of the base. */
const SQUARE_CORNER_NEAR = 0.15;
/** The share of the page's ink inside a square from which it counts as standing on the page's own figure. */
const SQUARE_CLEAR_BUSY = 0.12;
/** The other side must be at most this busy beside the side it was sent on. */
const SQUARE_CLEAR_RATIO = 0.4;

const SQUARE_DRIFT = 0.3;
const SQUARE_DRIFT_MAX_PX = 28;
const RIGHT_ANGLE_SLACK = Math.sin((4 * Math.PI) / 180);

/**
 * The constructed square on the base from the first point to the second, on the side where the next point that is off
 * the base stands; with no such point, to the left of the way along the base (upward for a base drawn left to right).
 */
export function squareOn(points: readonly Point[]): Point[] | null {
  const [p1, p2, ...others] = points;
  if (!p1 || !p2) return null;
  const [dx, dy] = [p2[0] - p1[0], p2[1] - p1[1]];
  if (dx === 0 && dy === 0) return null;
  const heights = others.map((q) => dx * (q[1] - p1[1]) - dy * (q[0] - p1[0]));
  const turn = (heights.find((height) => height !== 0) ?? -1) > 0 ? 1 : -1;
  const n: Point = [-dy * turn, dx * turn];
  return [p1, plus(p1, n), plus(p2, n), p2];
}

/** The exact square a four-corner polygon was meant to be, or null when it is exact already or no square. */
export function snapSquarePolygon(coords: readonly Point[]): Point[] | null {
  const [p1, p2, p3, p4] = coords;
  if (!p1 || !p2 || !p3 || !p4 || coords.length !== 4) return null;
  const base = minus(p2, p1);
  const side = length(base);
  if (side === 0 || isCleanRectangle(base, minus(p3, p2), minus(p4, p3))) return null;

  const slack = Math.min(SQUARE_DRIFT * side, SQUARE_DRIFT_MAX_PX);
  for (const n of [
    [base[1], -base[0]],
    [-base[1], base[0]],
  ] satisfies Point[]) {
    const [i3, i4] = [plus(p2, n), plus(p1, n)];
    const [off3, off4] = [length(minus(p3, i3)), length(minus(p4, i4))];
    if (off3 > slack || off4 > slack) continue;
    return off3 === 0 && off4 === 0 ? null : [p1, p2, i3, i4];
  }
  return null;
}

/** A rectangle that was meant as one: right angles, and sides that plainly differ. */
function isCleanRectangle(base: Point, second: Point, third: Point): boolean {
  const side = length(base);
  return (
    isRightAngle(base, second) &&
    isRightAngle(second, third) &&
    Math.abs(length(second) - side) > 0.05 * side
  );
}

function isRightAngle(a: Point, b: Point): boolean {
  const lengths = length(a) * length(b);
  return lengths > 0 && Math.abs(a[0] * b[0] + a[1] * b[1]) / lengths <= RIGHT_ANGLE_SLACK;
}

export interface OrientOptions {
  /** False: no turn away from a figure. */
  figure?: boolean;
  /** How busy the page's own ink is inside a square, 0 to 1. */
  busyIn?: ((corners: Point[]) => unknown) | null;
  /** The drawing area, native pixels; a turned square stays inside it. */
  bounds?: { w: number; h: number } | null;
}

/** A figure's side; a closed figure's sides know all its corners. */
interface Side {
  a: Point;
  b: Point;
  corners: Point[] | null;
  of: Beat;
}

/** Turns constructed squares away from the figure they stand on, else to the page's clear side. */
export function orientSquares<B extends Beat>(
  beats: readonly B[],
  prior: readonly Beat[] | null = [],
  options: OrientOptions = {},
): B[] {
  const sides = options.figure === false ? [] : [...(prior ?? []), ...beats].flatMap(sidesOf);
  return beats.map((beat) => {
    const square = squareCorners(beat);
    return square ? orient(beat, square, sides, options) : beat;
  });
}

type Square = readonly [p1: Point, c1: Point, c2: Point, p2: Point];

function orient<B extends Beat>(
  beat: B,
  square: Square,
  sides: readonly Side[],
  { busyIn, bounds }: OrientOptions,
): B {
  const [p1, c1, , p2] = square;
  const base = minus(p2, p1);
  const side = length(base);
  if (side === 0) return beat;
  const heightOf = (q: Point) => cross(base, minus(q, p1)) / side;
  const n = minus(c1, p1);
  const turned: Point[] = [p1, minus(p1, n), minus(p2, n), p2];

  const others = sides.filter((other) => other.of !== beat);
  const inside = insideByCorners(p1, p2, others) ?? insideBySide(p1, p2, heightOf, others);
  if (inside) {
    const awayAlready = Math.sign(cross(base, n)) !== Math.sign(heightOf(inside));
    return awayAlready ? beat : { ...beat, coords: turned, __outward: true };
  }
  if (!busyIn || !isClearer(busyIn, [...square], turned, bounds)) return beat;
  return { ...beat, coords: turned, __clearSide: true };
}

/** The middle of the first closed figure that has a corner at each end of the base. */
function insideByCorners(p1: Point, p2: Point, sides: readonly Side[]): Point | null {
  const near = SQUARE_CORNER_NEAR * length(minus(p2, p1));
  const meets = (corners: Point[], p: Point) => corners.some((c) => length(minus(c, p)) <= near);
  const corners = sides.find(
    (side) => side.corners && meets(side.corners, p1) && meets(side.corners, p2),
  )?.corners;
  if (!corners) return null;
  const sum = corners.reduce(plus);
  return [sum[0] / corners.length, sum[1] / corners.length];
}

/** The far end of the first side that leaves one end of the base for one side of it. */
function insideBySide(
  p1: Point,
  p2: Point,
  heightOf: (q: Point) => number,
  sides: readonly Side[],
): Point | null {
  const base = length(minus(p2, p1));
  for (const { a, b } of sides) {
    const near = SQUARE_CORNER_NEAR * Math.min(base, length(minus(b, a)));
    for (const [meet, far] of [
      [a, b],
      [b, a],
    ] as const) {
      const meets = length(minus(meet, p1)) <= near || length(minus(meet, p2)) <= near;
      if (meets && Math.abs(heightOf(far)) > near) return far;
    }
  }
  return null;
}

function isClearer(
  busyIn: (corners: Point[]) => unknown,
  sent: Point[],
  turned: Point[],
  bounds: OrientOptions["bounds"],
): boolean {
  try {
    const busy = busyIn(sent);
    const busyTurned = busyIn(turned);
    if (typeof busyTurned !== "number" || !Number.isFinite(busyTurned)) return false;
    if (bounds && bounds.w > 0 && bounds.h > 0 && !turned.every(isWithin(bounds))) return false;
    const was = typeof busy === "number" && Number.isFinite(busy) ? busy : 0;
    return was >= SQUARE_CLEAR_BUSY && busyTurned <= SQUARE_CLEAR_RATIO * was;
  } catch {
    return false;
  }
}

function isWithin({ w, h }: { w: number; h: number }) {
  return ([x, y]: Point) => x >= 0 && x <= w && y >= 0 && y <= h;
}

function squareCorners(beat: Beat): Square | null {
  if (beat.kind !== "shape" || !beat.square || beat.coords.length !== 4) return null;
  const [p1, c1, c2, p2] = beat.coords.filter(isUsable);
  return p1 && c1 && c2 && p2 ? [p1, c1, c2, p2] : null;
}

function sidesOf(beat: Beat): Side[] {
  const square = squareCorners(beat);
  if (square) return [{ a: square[0], b: square[3], corners: null, of: beat }];
  if (beat.kind !== "shape" || !["polygon", "line", "path"].includes(beat.shape)) return [];

  const points = beat.coords.filter(isUsable);
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last || points.length < 2 || points.length > 12) return [];
  const returns = points.length >= 4 && length(minus(last, first)) <= 1e-6;
  const isPolygon = beat.shape === "polygon";
  const corners = isPolygon ? points : returns ? points.slice(0, -1) : null;
  const run = isPolygon ? [...points, first] : points;
  return run.slice(1).map((b, i) => ({ a: run[i] ?? b, b, corners, of: beat }));
}

function isUsable(point: Point): boolean {
  return Array.isArray(point) && Number.isFinite(point[0]) && Number.isFinite(point[1]);
}

function plus(a: Point, b: Point): Point {
  return [a[0] + b[0], a[1] + b[1]];
}

function minus(a: Point, b: Point): Point {
  return [a[0] - b[0], a[1] - b[1]];
}

function cross(a: Point, b: Point): number {
  return a[0] * b[1] - a[1] * b[0];
}

function length(a: Point): number {
  return Math.hypot(a[0], a[1]);
}
