/**
 * NAME     page-map: a made-up page for the overlay's painters
 * PURPOSE  A test states only the words, edges and shades that matter to it.
 * SCOPE    Exports pageMapOf.
 */
import type { ScenePageMap } from "#page/overlay/page-state.ts";

interface Sketch extends Partial<Pick<ScenePageMap, "words" | "edges" | "vedges" | "moxel">> {
  lumaAt?: (column: number, row: number) => number;
  isBusy?: (column: number, row: number) => boolean;
}

/** Returns a white, empty page of 60 by 40 cells of 20 pixels, unless the sketch says otherwise. */
export function pageMapOf({ lumaAt, isBusy, ...measured }: Sketch = {}): ScenePageMap {
  const [cols, rows] = [60, 40];
  const each = (value: (column: number, row: number) => number) =>
    Uint8Array.from({ length: cols * rows }, (_, i) => value(i % cols, Math.floor(i / cols)));
  const cells = each((column, row) => Number(isBusy?.(column, row) ?? false));
  const unread = { words: null, edges: null, vedges: null, cedges: null, moxel: [] };
  const luma = each(lumaAt ?? (() => 250));
  return { cols, rows, cellPx: 20, cells, page: cells.slice(), luma, ...unread, ...measured };
}
