/**
 * NAME     region-select: the part of a picture that the user drew around
 * PURPOSE  Converts strokes to a whole-pixel box inside the picture, and distinguishes a tap from a
 *          selection.
 * SCOPE    strokesBounds, isUsableRegion
 */
import { isRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";

/** Native pixels. */
export interface RegionBox extends Box {
  /** The size of what was drawn, before the padding. */
  rawW?: number;
  rawH?: number;
}
type Corner = [x: number, y: number];

const MIN_SIDE = 16;

/**
 * `drawn`: points or strokes of points, each [x, y] or {x, y}, as sent by a page. Returns null if
 * they enclose no area.
 */
export function strokesBounds(
  drawn: unknown,
  { pad = 0, maxW = Infinity, maxH = Infinity } = {},
): RegionBox | null {
  const corners = cornersIn(drawn);
  if (corners.length < 2) return null;
  const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)];
  const [left, right, top, bottom] = [
    Math.min(...xs),
    Math.max(...xs),
    Math.min(...ys),
    Math.max(...ys),
  ];
  const by = Math.max(0, pad);
  const x = Math.max(0, Math.floor(left - by));
  const y = Math.max(0, Math.floor(top - by));
  const w = Math.min(maxW, Math.ceil(right + by)) - x;
  const h = Math.min(maxH, Math.ceil(bottom + by)) - y;
  return w > 0 && h > 0 ? { x, y, w, h, rawW: right - left, rawH: bottom - top } : null;
}

export function isUsableRegion(box: RegionBox | null, minSize = MIN_SIDE): box is RegionBox {
  return box !== null && (box.rawW ?? box.w) >= minSize && (box.rawH ?? box.h) >= minSize;
}

function cornersIn(drawn: unknown): Corner[] {
  if (!Array.isArray(drawn)) return [];
  return drawn.flatMap((entry: unknown) => {
    const isStroke = Array.isArray(entry) && Array.isArray(entry[0]);
    return (isStroke ? entry : [entry]).flatMap((point: unknown) => cornerOf(point) ?? []);
  });
}

function cornerOf(point: unknown): [Corner] | null {
  const [x, y]: unknown[] = Array.isArray(point)
    ? point
    : isRecord(point)
      ? [point["x"], point["y"]]
      : [];
  const isPlace = (at: unknown): at is number => typeof at === "number" && Number.isFinite(at);
  return isPlace(x) && isPlace(y) ? [[x, y]] : null;
}
