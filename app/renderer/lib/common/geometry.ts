/**
 * NAME     geometry: points, sizes and rectangles, for pages and the main process
 * PURPOSE  All code that draws, places or hit-tests something measures it the same way.
 * SCOPE    Pure functions in any unit, as long as all arguments share it.
 * NOTES    Use Box. Rect exists only because the desktop shell and the native helpers spell out width and height.
 */
export interface Point {
  x: number;
  y: number;
}

export interface Size {
  w: number;
  h: number;
}

export interface Box extends Point, Size {}

export interface Rect extends Point {
  width: number;
  height: number;
}

/** A point as drawing scripts write it. */
export type Pair = readonly [x: number, y: number];

export function rectToBox({ x, y, width, height }: Rect): Box {
  return { x, y, w: width, h: height };
}

/** True if all four numbers are finite and the size is not negative. */
export function okBox(box: Partial<Box> | null | undefined): box is Box {
  if (!box) return false;
  const { x, y, w = NaN, h = NaN } = box;
  return [x, y, w, h].every(Number.isFinite) && w >= 0 && h >= 0;
}

/** Drops the points that are not finite. */
export function usablePoints(points: readonly Pair[]): Pair[] {
  return points.filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y));
}

export function growBox({ x, y, w, h }: Box, by: number, byY = by): Box {
  return { x: x - by, y: y - byY, w: w + 2 * by, h: h + 2 * byY };
}

export function translateBox({ x, y, w, h }: Box, by: Point): Box {
  return { x: by.x + x, y: by.y + y, w, h };
}

export function boxArea({ w, h }: Size): number {
  return w * h;
}

export function boxCenter({ x, y, w, h }: Box): Point {
  return { x: x + w / 2, y: y + h / 2 };
}

/** False for boxes that only touch. A box without area, such as a line's, can still intersect another. */
export function boxesIntersect(a: Box, b: Box): boolean {
  return a.x < b.x + b.w && a.x + a.w > b.x && a.y < b.y + b.h && a.y + a.h > b.y;
}

export function rectsIntersect(a: Rect, b: Rect): boolean {
  return boxesIntersect(rectToBox(a), rectToBox(b));
}

/** True if the boxes share some area. */
export function boxesOverlap(a: Box, b: Box): boolean {
  return overlapArea(a, b) > 0;
}

export function overlapArea(a: Box, b: Box): number {
  const across = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x);
  const down = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y);
  return across > 0 && down > 0 ? across * down : 0;
}

/** Returns the area that both cover, or null if there is none. */
export function intersectBoxes(a: Box, b: Box): Box | null {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  const w = Math.min(a.x + a.w, b.x + b.w) - x;
  const h = Math.min(a.y + a.h, b.y + b.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}

export function unionOf(boxes: readonly Box[]): Box | null {
  if (boxes.length === 0) return null;
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, w, h } of boxes) {
    [left, top] = [Math.min(left, x), Math.min(top, y)];
    [right, bottom] = [Math.max(right, x + w), Math.max(bottom, y + h)];
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** Clockwise from the top left. */
export function cornersOf({ x, y, w, h }: Box): Pair[] {
  return [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ];
}

/** Returns the bounding box of the points. */
export function boxOf(points: readonly Pair[]): Box | null {
  return unionOf(points.map(([x, y]) => ({ x, y, w: 0, h: 0 })));
}

/** A point on an edge counts as inside. */
export function containsPoint(box: Box, { x, y }: Point): boolean {
  return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}

/** `inner` may stick out by up to `slack` on each side. */
export function containsBox(outer: Box, inner: Box, slack = 0): boolean {
  const { x, y, w, h } = growBox(outer, slack);
  return inner.x >= x && inner.y >= y && inner.x + inner.w <= x + w && inner.y + inner.h <= y + h;
}

/** Returns the point of the box that is nearest to the given one. */
export function nearestPoint({ x, y, w, h }: Box, to: Point): Point {
  return { x: clamp(to.x, x, x + w), y: clamp(to.y, y, y + h) };
}

/** A vector's length. `Math.hypot` takes ten times as long, which shows in loops over thousands of points. */
export function lengthOf(dx: number, dy: number): number {
  return Math.sqrt(dx * dx + dy * dy);
}

export function distanceBetween(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** Returns the scale (native pixels per point), or 1 if it is unknown. */
export function scaleOf(k: number | undefined): number {
  return k !== undefined && k > 0 ? k : 1;
}

export function roundToTenth(value: number): number {
  return Math.round(value * 10) / 10 + 0; // adding zero turns -0 into 0
}

/** `max` wins if it is below `min`. */
export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
