/**
 * NAME     geometry: plain geometry of places and boxes on the screen
 * PURPOSE  whoever draws or places something measures it the same way
 * SCOPE    the box helpers of the pages and their libraries; any unit, as long as it is one
 */
import type { Box } from "#bridge/types/overlay.ts";
import type { Point } from "../moxel/script/beats/beat.ts";

export type { Box };

export function okBox(box: Partial<Box> | null | undefined): box is Box {
  if (!box) return false;
  const { x, y, w = NaN, h = NaN } = box;
  return [x, y, w, h].every(Number.isFinite) && w >= 0 && h >= 0;
}

export function usablePoints(points: readonly Point[]): Point[] {
  return points.filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y));
}

export function grown({ x, y, w, h }: Box, by: number, byY = by): Box {
  return { x: x - by, y: y - byY, w: w + 2 * by, h: h + 2 * byY };
}

/** Touching is not meeting. */
export function meet(a: Box, b: Box): boolean {
  return a.x < b.x + b.w && a.x + a.w > b.x && a.y < b.y + b.h && a.y + a.h > b.y;
}

/** The area both cover. */
export function overlap(a: Box, b: Box): number {
  const across = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x);
  const down = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y);
  return across > 0 && down > 0 ? across * down : 0;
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

export function boxOf(points: readonly Point[]): Box | null {
  return unionOf(points.map(([x, y]) => ({ x, y, w: 0, h: 0 })));
}

export function middleOf({ x, y, w, h }: Box): { x: number; y: number } {
  return { x: x + w / 2, y: y + h / 2 };
}

/** Its edges are part of it. */
export function holdsPoint(box: Box, { x, y }: { x: number; y: number }): boolean {
  return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}

/** Native pixels per point; one where nobody knows. */
export function scaleOf(k: number | undefined): number {
  return k !== undefined && k > 0 ? k : 1;
}

export function tenth(value: number): number {
  return Math.round(value * 10) / 10 + 0; // never a negative zero
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
