/**
 * NAME     crop-shape: a clip's crop, as CSS shapes
 * SCOPE    Pure. insetOf for "object-view-box", barsBeside for "clip-path".
 */
import type { Box, Size } from "#page/lib/common/geometry.ts";

export function insetOf({ x, y, w, h }: Box): string {
  return insets(y, 1 - x - w, 1 - y - h, x);
}

/** Where the crop leaves room in the frame, the browser would draw what was cropped away. */
export function barsBeside(crop: Box, picture: Size, frame: Size): string {
  const shape = (picture.w * crop.w) / (picture.h * crop.h) / (frame.w / frame.h);
  const [side, edge] = [(1 - shape) / 2, (1 - 1 / shape) / 2];
  return insets(edge, side, edge, side);
}

function insets(...sides: number[]): string {
  return `inset(${sides.map((share) => `${Math.max(0, share) * 100}%`).join(" ")})`;
}
