/**
 * NAME     grid: where a captured page is busy and where it is empty
 * PURPOSE  What Moxel writes and draws goes beside the page's words, in an ink that can be read
 *          there.
 * SCOPE    occupancyFromBitmap, withBusyRects, controlRects, lightFromBitmap; pure, and none throws
 * NOTES    Bitmaps are BGRA. A grid's coordinates are pixels of its source bitmap.
 */
import { type CellGrid, cellsUnder } from "#page/lib/common/cell-grid.ts";
import type { Box } from "#page/lib/common/geometry.ts";

export interface OccupancyGrid {
  cols: number;
  rows: number;
  /** A cell's side. */
  cellPx: number;
  /** Row by row: 1 busy, 0 free. */
  cells: Uint8Array;
  /** Each cell's mean luminance. */
  luma: Uint8Array;
}

const CELL_PX = 24;
/** Two near pixels that differ by more are an edge. */
const EDGE = 40;
/** A cell with a larger share of edges is busy. */
const BUSY = 0.06;
const STEP = 2;

export function occupancyFromBitmap(
  bmp: Uint8Array | null | undefined,
  width: number,
  height: number,
  options: { cellPx?: number; edge?: number; busy?: number } = {},
): OccupancyGrid {
  const cellPx = Math.max(1, Math.floor(positive(options.cellPx) ?? CELL_PX));
  const edge = positive(options.edge) ?? EDGE;
  const busy = positive(options.busy) ?? BUSY;
  const [W, H] = [Math.floor(width), Math.floor(height)];
  if (!bmp || !(W > 0 && H > 0) || bmp.length < W * H * 4)
    return { cols: 0, rows: 0, cellPx, cells: new Uint8Array(), luma: new Uint8Array() };

  const [cols, rows] = [Math.ceil(W / cellPx), Math.ceil(H / cellPx)];
  const samples = new Uint32Array(cols * rows);
  const edges = new Uint32Array(cols * rows);
  const sums = new Float64Array(cols * rows);
  for (let y = 0; y < H - STEP; y += STEP) {
    const row = Math.floor(y / cellPx) * cols;
    for (let x = 0; x < W - STEP; x += STEP) {
      const at = (y * W + x) * 4;
      const light = luminance(bmp, at);
      const cell = row + Math.floor(x / cellPx);
      samples[cell] = (samples[cell] ?? 0) + 1;
      sums[cell] = (sums[cell] ?? 0) + light;
      const found =
        Number(Math.abs(light - luminance(bmp, at + STEP * 4)) > edge) +
        Number(Math.abs(light - luminance(bmp, at + STEP * W * 4)) > edge);
      if (found) edges[cell] = (edges[cell] ?? 0) + found;
    }
  }
  return {
    cols,
    rows,
    cellPx,
    cells: Uint8Array.from(samples, (count, i) =>
      count > 0 && (edges[i] ?? 0) / (count * 2) > busy ? 1 : 0,
    ),
    luma: Uint8Array.from(samples, (count, i) => (count ? Math.round((sums[i] ?? 0) / count) : 0)),
  };
}

/** A copy with these places busy as well. */
export function withBusyRects<Grid extends CellGrid>(
  grid: Grid,
  rects: readonly Box[] | null | undefined,
): Grid {
  if (!rects?.length || !(grid.cols > 0 && grid.rows > 0 && grid.cellPx > 0)) return grid;
  const cells = Uint8Array.from(grid.cells);
  for (const rect of rects)
    if (rect.w > 0 && rect.h > 0) for (const cell of cellsUnder(grid, rect)) cells[cell] = 1;
  return { ...grid, cells };
}

// ---- controls -------------------------------------------------------------------------------------------------------

/** Roles of clickable controls. */
const CONTROL_ROLES: ReadonlySet<string> = new Set([
  "AXButton",
  "AXCheckBox",
  "AXComboBox",
  "AXDisclosureTriangle",
  "AXIncrementor",
  "AXLink",
  "AXMenuButton",
  "AXMenuItem",
  "AXPopUpButton",
  "AXRadioButton",
  "AXSlider",
  "AXSwitch",
  "AXTab",
  "AXTextField",
]);
/** An element larger than this fraction of the display is a surface, not a control. */
const CONTROL_MAX_SHARE = 0.03;

/** Maps global points to the captured display's native pixels. */
export interface ControlFrame {
  /** Native pixels per point. */
  displayScale?: number | undefined;
  /** Global points. */
  displayBounds?: Partial<Box> | null | undefined;
}

/** The controls of a scene in native pixels: a button's flat face reads as empty. */
export function controlRects(
  targets: readonly { role?: string; bounds?: Box | null }[],
  frame: ControlFrame,
): Box[] {
  const by = positive(frame.displayScale) ?? 1;
  const { x: left = 0, y: top = 0, w = 0, h = 0 } = frame.displayBounds ?? {};
  const most = w > 0 && h > 0 ? CONTROL_MAX_SHARE * w * h : Infinity;
  return targets.flatMap(({ role, bounds }) => {
    if (!bounds || !CONTROL_ROLES.has(role ?? "")) return [];
    const { x, y, w: wide, h: high } = bounds;
    if (!(Number.isFinite(x + y) && wide > 0 && high > 0 && wide * high <= most)) return [];
    return [{ x: (x - left) * by, y: (y - top) * by, w: wide * by, h: high * by }];
  });
}

// ---- light ----------------------------------------------------------------------------------------------------------

const LIGHT_ABOVE = 150;
const LIGHT_STEP = 8;

export function lightFromBitmap(
  bmp: Uint8Array | null | undefined,
  width: number,
  height: number,
): { light: boolean; mean: number } | null {
  if (!bmp || !(width > 0 && height > 0)) return null;
  let sum = 0;
  let samples = 0;
  for (let y = 0; y < height; y += LIGHT_STEP)
    for (let x = 0; x < width; x += LIGHT_STEP) {
      const at = (y * width + x) * 4;
      if (at + 2 >= bmp.length) continue;
      sum += luminance(bmp, at);
      samples++;
    }
  const mean = sum / samples;
  return samples ? { light: mean > LIGHT_ABOVE, mean } : null;
}

/** The luminance of the pixel at byte offset `at`. */
export function luminance(bmp: Uint8Array, at: number): number {
  return 0.114 * (bmp[at] ?? 0) + 0.587 * (bmp[at + 1] ?? 0) + 0.299 * (bmp[at + 2] ?? 0);
}

export function positive(value: number | undefined): number | undefined {
  return value !== undefined && value > 0 && Number.isFinite(value) ? value : undefined;
}
