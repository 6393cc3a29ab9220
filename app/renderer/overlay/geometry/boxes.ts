/**
 * NAME     boxes: the box tests that the overlay's placement rules share
 * PURPOSE  Labels, notes and the character all keep clear of things by the same measure.
 * SCOPE    Exports chipBoxesOverlap, moxelBodyAt, hasArea, coveredArea and fitsScreen. Native pixels.
 */
import {
  type Box,
  boxesIntersect,
  growBox,
  okBox,
  overlapArea,
  type Point,
} from "#page/lib/common/geometry.ts";
import { drawnBody } from "#page/lib/moxel/ink/teach-style.ts";

/** A missing or non-positive side leaves that axis unbounded. */
export interface ScreenSize {
  vbW?: number | undefined;
  vbH?: number | undefined;
}

/** True if the boxes overlap or are less than `pad` apart. */
export function chipBoxesOverlap(a: Box, b: Box, pad = 0): boolean {
  return boxesIntersect(growBox(a, pad), b);
}

/** Returns the box that the teach cursor's drawn body covers when its nib is at the point. */
export function moxelBodyAt(nib: Point, k?: number): Box | null {
  return drawnBody(nib, k);
}

export function hasArea(box: Box | null | undefined): box is Box {
  return okBox(box) && box.w > 0 && box.h > 0;
}

/** Returns the area that a box shares with each of the others, summed. */
export function coveredArea(box: Box, others: readonly Box[]): number {
  return others.reduce((sum, other) => sum + overlapArea(box, other), 0);
}

export function screenSide(side: number | undefined): number {
  return side !== undefined && side > 0 ? side : Infinity;
}

export function fitsScreen({ x, y, w, h }: Box, { vbW, vbH }: ScreenSize): boolean {
  return x >= 0 && y >= 0 && x + w <= screenSide(vbW) && y + h <= screenSide(vbH);
}

export function isFinitePoint(point: Point | null | undefined): point is Point {
  return !!point && Number.isFinite(point.x) && Number.isFinite(point.y);
}

/** Returns the value if it is a finite number above 0, else the fallback. */
export function positiveOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) && value > 0 ? value : fallback;
}
