/**
 * NAME     region-box: converts a selected area from native pixels to points
 * PURPOSE  A task that acts on a circled area needs it in the coordinates that input uses.
 * SCOPE    regionBoxToDip; pure
 */
import { type Box, okBox } from "#page/lib/common/geometry.ts";

/** Rounds outward, so that no marked edge is lost. Returns null for an empty or invalid box. */
export function regionBoxToDip(box: Box | null | undefined, scaleFactor: number): Box | null {
  if (!okBox(box) || box.w <= 0 || box.h <= 0) return null;
  const scale = Number.isFinite(scaleFactor) && scaleFactor > 0 ? scaleFactor : 1;
  const x = Math.floor(box.x / scale);
  const y = Math.floor(box.y / scale);
  return {
    x,
    y,
    w: Math.ceil((box.x + box.w) / scale) - x,
    h: Math.ceil((box.y + box.h) / scale) - y,
  };
}
