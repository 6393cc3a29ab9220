/**
 * NAME     free-regions: finds the largest empty regions of a page
 * PURPOSE  The model learns where new figures and written working may go.
 * SCOPE    freeRegions, formatSpaceBlock; pure
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { OccupancyGrid } from "./grid.ts";

const REGIONS = 5;
const MIN_CELLS = 12;
/** Menu bar, tabs and address bar are flat enough to read as free, and no ink goes there. */
const TOP_BAND = 0.09;

export interface FreeOptions {
  max?: number;
  minCells?: number;
}
type Cells = Pick<OccupancyGrid, "cols" | "rows" | "cellPx"> & { cells: ArrayLike<number> };

/** Rectangles of free cells that don't overlap, the largest first, in the grid's pixels. */
export function freeRegions(grid: Cells | null | undefined, options: FreeOptions = {}): Box[] {
  if (!grid || !(grid.cols > 0 && grid.rows > 0)) return [];
  const { cols, cellPx } = grid;
  const { max = 0, minCells = 0 } = options;
  const most = max > 0 ? Math.floor(max) : REGIONS;
  const least = minCells > 0 ? minCells : MIN_CELLS;
  const used = Uint8Array.from(grid.cells);
  const found: Box[] = [];
  while (found.length < most) {
    const { x, y, w, h } = largestFree(used, cols, grid.rows);
    if (w * h < least) break;
    found.push({ x: x * cellPx, y: y * cellPx, w: w * cellPx, h: h * cellPx });
    for (let row = y; row < y + h; row++) used.fill(1, row * cols + x, row * cols + x + w);
  }
  return found;
}

/** In cells. Ties go to the first one found from the top. */
function largestFree(used: Uint8Array, cols: number, rows: number): Box {
  let best: Box = { x: 0, y: 0, w: 0, h: 0 };
  const heights = new Uint32Array(cols + 1); // an extra zero column closes the last bars
  for (let row = 0; row < rows; row++) {
    const bars: { height: number; from: number }[] = [];
    for (let column = 0; column <= cols; column++) {
      if (column < cols)
        heights[column] = used[row * cols + column] ? 0 : (heights[column] ?? 0) + 1;
      const height = heights[column] ?? 0;
      let from = column;
      for (let top = bars.at(-1); top && top.height >= height; top = bars.at(-1)) {
        bars.pop();
        from = top.from;
        const w = column - from;
        if (w * top.height > best.w * best.h)
          best = { x: from, y: row - top.height + 1, w, h: top.height };
      }
      bars.push({ height, from });
    }
  }
  return best;
}

const INTRO =
  "[FREE_SPACE] The EMPTY areas of the screenshot, in its pixel space, largest first. Compose new figures, constructions and written working INSIDE these rectangles; everything outside them is page content that ink must not cover (marks ON an existing figure — a trace, a ring, a square standing on its side — belong on the figure and are the exception):";

/**
 * Describes the free regions for a model that sees the same screenshot. Empty when there are none.
 */
export function formatSpaceBlock(
  grid: Cells | null | undefined,
  imageW: number,
  imageH: number,
  options: FreeOptions = {},
): string {
  if (!(imageW > 0 && imageH > 0)) return "";
  const highest = Math.round(imageH * TOP_BAND);
  const lines = freeRegions(grid, options).flatMap(({ x, y, w, h }) => {
    const top = Math.max(y, highest);
    if (y + h <= top || w <= 0) return [];
    const [x0, x1] = [x, x + w].map((at) => Math.min(imageW, Math.max(0, Math.round(at))));
    const [y0, y1] = [top, y + h].map((at) => Math.min(imageH, Math.max(0, Math.round(at))));
    const size = `${(x1 ?? 0) - (x0 ?? 0)}×${(y1 ?? 0) - (y0 ?? 0)}`;
    return [`- from ${x0},${y0} to ${x1},${y1} (${size} px)`];
  });
  return lines.length ? `\n\n${INTRO}\n${lines.join("\n")}\n` : "";
}
