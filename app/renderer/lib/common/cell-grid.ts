/**
 * NAME     cell-grid: the arithmetic of a page's grid of busy cells
 * PURPOSE  The main process and the overlay agree on which cells a box touches.
 * SCOPE    Exports CELL_PT, cellsUnder, cellsInside, cellBox and busyFraction. Pure; cell (0, 0) starts at pixel (0, 0).
 */
import type { Box } from "./geometry.ts";

/** The side of a captured page's cells on every display, in points. */
export const CELL_PT = 22.5;

export interface GridShape {
  cols: number;
  rows: number;
  /** A cell's side. */
  cellPx: number;
}

export interface CellGrid extends GridShape {
  /** Row by row: 1 busy, 0 free. */
  cells: ArrayLike<number>;
}

export function isUsableGrid<Grid extends GridShape>(grid: Grid | null | undefined): grid is Grid {
  return !!grid && grid.cols > 0 && grid.rows > 0 && grid.cellPx > 0;
}

/** Returns the indices of the cells that a box touches. A side exactly between two cells touches both. */
export function cellsUnder({ cols, rows, cellPx }: GridShape, { x, y, w, h }: Box): number[] {
  const touched = (from: number, length: number, count: number): [number, number] => [
    Math.max(0, Math.floor(from / cellPx)),
    Math.min(count - 1, Math.floor((from + length) / cellPx)),
  ];
  const [c0, c1] = touched(x, w, cols);
  const [r0, r1] = touched(y, h, rows);
  const cells: number[] = [];
  for (let r = r0; r <= r1; r++) for (let c = c0; c <= c1; c++) cells.push(r * cols + c);
  return cells;
}

/** Like cellsUnder, but a right or bottom side exactly between two cells does not touch the next. */
export function cellsInside(grid: GridShape, box: Box): number[] {
  return cellsUnder(grid, { ...box, w: box.w - 0.001, h: box.h - 0.001 });
}

export function cellBox({ cols, cellPx }: GridShape, index: number): Box {
  return { x: (index % cols) * cellPx, y: Math.floor(index / cols) * cellPx, w: cellPx, h: cellPx };
}

/** Returns the busy share of the cells that a box touches, 0 to 1. Cells off the grid do not count. */
export function busyFraction(grid: CellGrid | null | undefined, box: Box): number {
  if (!isUsableGrid(grid)) return 0;
  const range = cellsUnder(grid, box);
  return range.length > 0 ? range.filter((cell) => grid.cells[cell]).length / range.length : 0;
}
