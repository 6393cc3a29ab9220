/**
 * NAME     occupancy: reads and stamps a scene's page map
 * PURPOSE  Labels move off the page's busy cells, and off the ink that the scene has already drawn.
 * SCOPE    Exports busyFraction, capturedGrid, nudgeOffOccupied, stampOccupancyBox and commonestValue. Native pixels.
 */
import {
  busyFraction,
  type CellGrid,
  cellsUnder,
  type GridShape,
  isUsableGrid,
} from "#page/lib/common/cell-grid.ts";
import { type Box, containsBox, translateBox } from "#page/lib/common/geometry.ts";
import { hasArea, positiveOr } from "./boxes.ts";

export { busyFraction };

/** A scene's copy of the page map, whose `cells` also gather the scene's own ink. */
export interface SceneGrid extends CellGrid {
  /** The cells as they were captured. */
  page?: ArrayLike<number> | undefined;
}

/** Returns the grid of the page's own content, without the scene's ink. */
export function capturedGrid({ cols, rows, cellPx, cells, page }: SceneGrid): CellGrid {
  return { cols, rows, cellPx, cells: page?.length === cells.length ? page : cells };
}

export interface NudgeOptions {
  /** The line height. Defaults to the box's height. */
  step?: number;
  sideStep?: number;
  maxSteps?: number;
  /** A move that is at most this busy ends the search. */
  clear?: number;
  /** A box that is at most this busy stays. */
  busyAt?: number;
  bounds?: Box;
}

export interface Nudge {
  dx: number;
  dy: number;
  /** The busy fractions before and after the move. */
  before: number;
  after: number;
}

/** Returns the nearest clear move of a box off busy cells, or else the least busy one. */
export function nudgeOffOccupied(
  box: Box,
  grid: CellGrid | null | undefined,
  options: NudgeOptions = {},
): Nudge {
  const before = busyFraction(grid, box);
  let best = { dx: 0, dy: 0, before, after: before };
  if (before <= (options.busyAt ?? 0.35)) return best;

  const step = positiveOr(options.step, Math.max(1, box.h));
  const side = positiveOr(options.sideStep, step);
  const moves = Array.from({ length: Math.floor(positiveOr(options.maxSteps, 3)) }, (_, i) => i + 1)
    .flatMap((steps) => [-steps * step, steps * step])
    .flatMap((y) => [0, side, -side].map((x) => ({ x, y })));
  for (const move of [...moves, { x: 2 * side, y: 0 }, { x: -2 * side, y: 0 }]) {
    const moved = translateBox(box, move);
    if (options.bounds && !containsBox(options.bounds, moved)) continue;
    const after = busyFraction(grid, moved);
    if (after < best.after) best = { dx: move.x, dy: move.y, before, after };
    if (after <= positiveOr(options.clear, 0.15)) break;
  }
  return best;
}

/** Marks the cells under a box busy. Returns how many were free before. */
export function stampOccupancyBox(
  grid: (GridShape & { cells: { [index: number]: number } }) | null | undefined,
  box: Box,
): number {
  if (!isUsableGrid(grid) || !hasArea(box)) return 0;
  const free = cellsUnder(grid, box).filter((cell) => !grid.cells[cell]);
  for (const cell of free) grid.cells[cell] = 1;
  return free.length;
}

/** Returns the most frequent value, the smaller on a tie, or null if none occurs twice. */
export function commonestValue(values: readonly number[]): number | null {
  const counts = new Map<number, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  const [best] = [...counts].toSorted((a, b) => b[1] - a[1] || a[0] - b[0]);
  return best && best[1] >= 2 ? best[0] : null;
}
