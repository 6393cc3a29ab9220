/**
 * NAME     surface-shade: whether a label lies on one surface of the page
 * PURPOSE  A label never straddles a title bar's foot or a card's rim, and stays under the system's bar.
 * SCOPE    Exports labelOneShade and labelBarPx. Native pixels.
 */
import { cellsInside, isUsableGrid } from "#page/lib/common/cell-grid.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { workArea } from "../../coordinates.ts";
import { capturedGrid, commonestValue, type SceneGrid } from "../../geometry/occupancy.ts";

type ShadedGrid = SceneGrid & { luma: ArrayLike<number> };

/** Rows read above and below the box. */
const MARGIN_ROWS = 3;
const MIN_CLEAR_CELLS = 3;
/** Smaller steps in lightness between two rows are noise. */
const NOISE = 2;
/** A run of steps that adds up to more is a surface's edge. */
const EDGE_STEP = 5;

/** Returns the height of the menu bar, or of a taskbar at the top. */
export function labelBarPx(k: number): number {
  return workArea().top * k;
}

/** False if a horizontal surface edge runs through the box. `span` names the columns to read instead of the box's own. */
export function labelOneShade(map: ShadedGrid | null, box: Box, span?: Box): boolean {
  if (!isUsableGrid(map) || map.luma.length === 0) return true;
  const { cellPx } = map;
  const columns = span && span.w > 0 ? span : box;
  const first = Math.floor(box.y / cellPx) - MARGIN_ROWS;
  const last = Math.floor((box.y + box.h - 0.001) / cellPx) + MARGIN_ROWS;
  const shades = Array.from({ length: last - first + 1 }, (_, i) =>
    rowShade(map, first + i, columns),
  );
  const stepAt = (i: number) => {
    const step = (shades[i + 1] ?? NaN) - (shades[i] ?? NaN);
    return Math.abs(step) > NOISE ? step : 0;
  };

  for (let i = 0; i < shades.length - 1;) {
    const steps: number[] = [];
    while (stepAt(i + steps.length) * stepAt(i) > 0) steps.push(Math.abs(stepAt(i + steps.length)));
    const total = steps.reduce((sum, step) => sum + step, 0);
    if (total > EDGE_STEP) {
      // One row between two shades holds both, in proportion to its own shade.
      const rows = steps.length === 2 ? (steps[1] ?? 0) / total : steps.indexOf(Math.max(...steps));
      const y = (first + i + 1 + rows) * cellPx;
      if (y > box.y && y < box.y + box.h) return false;
    }
    i += Math.max(1, steps.length);
  }
  return true;
}

/** Returns the commonest lightness of a row's clear cells, or null if it cannot be told. */
function rowShade(map: ShadedGrid, row: number, { x, w }: Box): number | null {
  const { cells } = capturedGrid(map);
  const strip = { x, w, y: (row + 0.25) * map.cellPx, h: map.cellPx / 2 };
  const clear = cellsInside(map, strip).filter((cell) => !cells[cell]);
  if (clear.length < MIN_CLEAR_CELLS) return null;
  return commonestValue(clear.map((cell) => Math.round(map.luma[cell] ?? 0)));
}
