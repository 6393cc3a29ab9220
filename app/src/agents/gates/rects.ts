/**
 * NAME     rects: containment and overlap tests for screen rectangles
 * PURPOSE  The window list and accessibility report the same window's frame a few points apart.
 * SCOPE    Shared by the gates. Coordinates are global and device-independent.
 * NOTES    An edge counts as inside. Rectangles that only touch do not overlap.
 */
import { containsPoint, type Box } from "#page/lib/common/geometry.ts";

/** Tolerance in points. A full-screen window's two reported frames differ by this much. */
const SAME_SLACK = 4;

export const isFiniteRect = (rect: Box | null | undefined): rect is Box =>
  !!rect && [rect.x, rect.y, rect.w, rect.h].every(Number.isFinite);

export const isNear = (a: number, b: number, slack = SAME_SLACK): boolean =>
  Math.abs(a - b) <= slack;

export const isSameRect = (a: Box, b: Box): boolean =>
  isNear(a.x, b.x) && isNear(a.y, b.y) && isNear(a.w, b.w) && isNear(a.h, b.h);

export const isInside = (inner: Box, outer: Box): boolean =>
  containsPoint(outer, inner) &&
  containsPoint(outer, { x: inner.x + inner.w, y: inner.y + inner.h });
