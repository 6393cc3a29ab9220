/**
 * NAME     rects: how two rectangles on the screen lie to each other
 * PURPOSE  the list of windows and the screen reader give one window's frame a few points apart
 * SCOPE    shared by the gates; points and rectangles are global and device-independent
 * NOTES    an edge counts as inside; rectangles that only touch do not overlap
 */
import { containsPoint, type Box } from "#page/lib/common/geometry.ts";

/** In points: a full-screen window's frame comes this much off. */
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
