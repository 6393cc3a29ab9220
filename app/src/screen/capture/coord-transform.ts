/**
 * NAME     coord-transform: from a picture's pixels to the screen, and back
 * PURPOSE  A click lands where the model saw the button. These formulas exist only here.
 * SCOPE    makeFrame and the four conversions; pure. The screen is in global device-independent points
 * NOTES    Nothing is rounded, and no scale is ever guessed: without a frame there is no mapping.
 */
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";

export interface CaptureFrame {
  /** Native pixels per image pixel. */
  resizeScale: number;
  /** Native pixels per point. */
  scaleFactor: number;
  /** The display's origin. */
  displayBounds: Point;
}

export interface FrameMeta {
  resizeScale?: number | undefined;
  scaleFactor?: number | undefined;
  /** An alias of `scaleFactor`, which wins when both are given. */
  displayScale?: number | undefined;
  displayBounds?: Partial<Point> | null | undefined;
}

export function makeFrame(meta: FrameMeta | null | undefined): CaptureFrame | null {
  const resizeScale = meta?.resizeScale ?? 0;
  const scaleFactor = meta?.scaleFactor ?? meta?.displayScale ?? 0;
  if (!isScale(resizeScale) || !isScale(scaleFactor)) return null;
  const { x, y } = meta?.displayBounds ?? {};
  return { resizeScale, scaleFactor, displayBounds: { x: number(x), y: number(y) } };
}

type Maybe<T> = T | null | undefined;

export function imagePxToDip(point: Maybe<Point>, frame: Maybe<CaptureFrame>): Point | null {
  if (!point || !frame) return null;
  const by = frame.resizeScale / frame.scaleFactor;
  const { x, y } = frame.displayBounds;
  return { x: x + number(point.x) * by, y: y + number(point.y) * by };
}

export function dipToImagePx(point: Maybe<Point>, frame: Maybe<CaptureFrame>): Point | null {
  if (!point || !frame) return null;
  const by = frame.scaleFactor / frame.resizeScale;
  const { x, y } = frame.displayBounds;
  return { x: (number(point.x) - x) * by, y: (number(point.y) - y) * by };
}

export function imageBoundsToDip(rect: Maybe<Box>, frame: Maybe<CaptureFrame>): Box | null {
  const corner = imagePxToDip(rect, frame);
  if (!rect || !frame || !corner) return null;
  return sized(corner, rect, frame.resizeScale / frame.scaleFactor);
}

export function dipBoundsToImagePx(rect: Maybe<Box>, frame: Maybe<CaptureFrame>): Box | null {
  const corner = dipToImagePx(rect, frame);
  if (!rect || !frame || !corner) return null;
  return sized(corner, rect, frame.scaleFactor / frame.resizeScale);
}

function sized(corner: Point, { w, h }: Box, by: number): Box {
  return { ...corner, w: number(w) * by, h: number(h) * by };
}

function isScale(value: number): boolean {
  return Number.isFinite(value) && value > 0;
}

function number(value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? value : 0;
}
