/**
 * NAME     rects: how two rectangles on the screen lie to each other
 * PURPOSE  the list of windows and the screen reader give one window's frame a few points apart
 * SCOPE    shared by the gates; points and rectangles are global and device-independent
 * NOTES    an edge counts as inside; rectangles that only touch do not overlap
 */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Rect extends Point {
  readonly w: number;
  readonly h: number;
}

/** In points: a full-screen window's frame comes this much off. */
const SAME_SLACK = 4;

export const isFiniteRect = (rect: Rect | null | undefined): rect is Rect =>
  !!rect && [rect.x, rect.y, rect.w, rect.h].every(Number.isFinite);

export const isNear = (a: number, b: number, slack = SAME_SLACK): boolean =>
  Math.abs(a - b) <= slack;

export const isSameRect = (a: Rect, b: Rect): boolean =>
  isNear(a.x, b.x) && isNear(a.y, b.y) && isNear(a.w, b.w) && isNear(a.h, b.h);

export const areaOf = ({ w, h }: Rect): number => w * h;

export function sharedArea(a: Rect, b: Rect): number {
  const w = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x);
  const h = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y);
  return w > 0 && h > 0 ? w * h : 0;
}

export const overlaps = (a: Rect, b: Rect): boolean => sharedArea(a, b) > 0;

export const holdsPoint = (rect: Rect, { x, y }: Point): boolean =>
  x >= rect.x && x <= rect.x + rect.w && y >= rect.y && y <= rect.y + rect.h;

export const isInside = (inner: Rect, outer: Rect): boolean =>
  holdsPoint(outer, inner) && holdsPoint(outer, { x: inner.x + inner.w, y: inner.y + inner.h });
