/**
 * NAME     picture-stats: cheap measurements of a picture of the screen
 * PURPOSE  They tell a lit tile, a changed layout, and a blank or frozen capture.
 * SCOPE    Pure functions over a Frame, for teams-stage.ts.
 */
import type { Rect } from "#page/lib/common/geometry.ts";

/** Four bytes a pixel, in the order blue, green, red, alpha. */
export interface Frame {
  bitmap: Uint8Array;
  width: number;
  height: number;
}

export interface RegionStats {
  /** 0 to 1. */
  saturation: number;
  /** 0 to 255. */
  luma: number;
  variance: number;
}

const HASH_COLS = 4;
const HASH_ROWS = 3;

/** Samples every second pixel in each direction. */
export function regionStats({ bitmap, width }: Frame, region: Rect): RegionStats {
  let [count, saturations, lumas, squares] = [0, 0, 0, 0];
  for (let y = region.y; y < region.y + region.height; y += 2) {
    for (let x = region.x; x < region.x + region.width; x += 2) {
      const at = (y * width + x) * 4;
      const blue = bitmap[at] ?? 0;
      const green = bitmap[at + 1] ?? 0;
      const red = bitmap[at + 2] ?? 0;
      const max = Math.max(red, green, blue);
      const luma = (299 * red + 587 * green + 114 * blue) / 1000;
      saturations += max === 0 ? 0 : (max - Math.min(red, green, blue)) / max;
      lumas += luma;
      squares += luma * luma;
      count++;
    }
  }
  if (count === 0) return { saturation: 0, luma: 0, variance: 0 };
  const luma = lumas / count;
  return {
    saturation: saturations / count,
    luma,
    variance: Math.max(0, squares / count - luma * luma),
  };
}

/** Returns the statistics of each cell of a grid, row by row. Pixels beyond the last whole cell are left out. */
export function gridStats(frame: Frame, columns: number, rows: number): RegionStats[] {
  const [width, height] = [Math.floor(frame.width / columns), Math.floor(frame.height / rows)];
  return Array.from({ length: columns * rows }, (_, cell) =>
    regionStats(frame, {
      x: (cell % columns) * width,
      y: Math.floor(cell / columns) * height,
      width,
      height,
    }),
  );
}

export function frameVariance(frame: Frame): number {
  return regionStats(frame, { x: 0, y: 0, width: frame.width, height: frame.height }).variance;
}

export function layoutHash(frame: Frame): number[] {
  return gridStats(frame, HASH_COLS, HASH_ROWS).map(({ luma }) => Math.floor(luma / 16));
}

/** Counts the cells that moved by more than one step; a single step is a flicker at a boundary. 0 without a previous hash. */
export function hashDistance(hash: readonly number[], previous: readonly number[] | null): number {
  return hash.filter((value, cell) => Math.abs(value - (previous?.[cell] ?? value)) > 1).length;
}

/** FNV-1a over the blue bytes of fewer than 2048 pixels. */
export function frameSignature(bitmap: Uint8Array): number {
  const step = Math.max(4, Math.floor(bitmap.length / 4096) * 4);
  let hash = 2_166_136_261;
  for (let at = 0; at < bitmap.length; at += step)
    hash = Math.imul(hash ^ (bitmap[at] ?? 0), 16_777_619);
  return hash >>> 0;
}

/** The lower middle value for an even count. */
export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) / 2)] ?? 0;
}
