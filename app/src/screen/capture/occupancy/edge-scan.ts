/**
 * NAME     edge-scan: finds the edges of a page's surfaces in its picture
 * PURPOSE  A label sits against the rim of a field, a bar or a row, not across it.
 * SCOPE    edgeScan, one pass read a few rows at a time; surfaceEdges, all at once
 * NOTES    An edge is a long stretch where flat rows change and are flat again. Read "row" as
 *          column in a pass across.
 */
import type { Box } from "#page/lib/common/geometry.ts";

export interface EdgeOptions {
  /** Vertical edges. */
  across?: boolean;
  /** Thin lines count as well. */
  thin?: boolean;
  /** Detects steps in colour instead of luminance. */
  chroma?: boolean;
}

export interface EdgeScan {
  /**
   * Scans at least one more row, or all of them if `rows` is not positive. Returns true when
   * finished.
   */
  next(rows?: number): boolean;
  /** The longest first. A change begins at the box's near side and takes as many rows as the box is deep. */
  edges(): Box[];
}

/** Rows a change may take: a field's rim and its shadow take five. */
const SURFACE_SPAN = 6;
/** In luminance levels. */
const SURFACE_STEP = 8;
const SURFACE_THIN_STEP = 6;
const SURFACE_THIN_BACK = 3;
/** The tolerance for JPEG noise. */
const SURFACE_FLAT = 4;
/** Pixels. */
const SURFACE_RUN = 24;
const SURFACE_THIN_RUN = 60;
const SURFACE_EDGES_MAX = 600;

/** The kinds of change; 0 means none. */
const [LIGHTER, DARKER, RULE] = [1, 2, 3];
/** A change is looked at from two rows above it to two rows below its span. */
const [ABOVE, BELOW] = [2, SURFACE_SPAN + 2];
/** Rows held at a time, a power of two. */
const RING = 16;
const LAST = RING - 1;

export function edgeScan(
  bmp: Uint8Array | null | undefined,
  width: number,
  height: number,
  { across = false, thin = false, chroma = false }: EdgeOptions = {},
): EdgeScan {
  const [frameW, frameH] = [Math.floor(width), Math.floor(height)];
  const [W, H] = across ? [frameH, frameW] : [frameW, frameH];
  if (!bmp || !(W > 2 && H > 2 * SURFACE_SPAN + 4) || bmp.length < W * H * 4)
    return { next: () => true, edges: () => [] };

  const [alongBytes, downBytes] = across ? [frameW * 4, 4] : [4, frameW * 4];
  const convert = chroma ? readColourRow : readLuminanceRow;
  const rows: Rows = { values: new Float32Array(RING * W), travel: new Float32Array(W) };
  const found: Box[] = [];
  const end = H - BELOW;
  let converted = 0;
  let y = ABOVE;

  return {
    next(count = 0) {
      const until = count > 0 ? Math.min(end, y + Math.max(1, count)) : end;
      for (; y < until; y++) {
        for (; converted <= y + BELOW; converted++) {
          convert(rows.values, converted & LAST, bmp, converted * downBytes, alongBytes);
          moveSpan(rows, converted - BELOW);
        }
        findRuns(rows, y, thin, found);
      }
      return y >= end;
    },
    edges() {
      const longest = found.sort((a, b) => b.w - a.w).slice(0, SURFACE_EDGES_MAX);
      return across
        ? longest.map(({ x, y: top, w, h }) => ({ x: top, y: x, w: h, h: w }))
        : longest;
    },
  };
}

export function surfaceEdges(
  bmp: Uint8Array,
  width: number,
  height: number,
  options?: EdgeOptions,
): Box[] {
  const scan = edgeScan(bmp, width, height, options);
  scan.next();
  return scan.edges();
}

// ---- per-pixel code: plain numeric loops, fast even before the JIT warms up ----

interface Rows {
  /** Column after column, each a ring of its latest rows. */
  values: Float32Array;
  /** Total change per column over the current span. Most of a page is rejected by this alone. */
  travel: Float32Array;
}

function readLuminanceRow(
  values: Float32Array,
  row: number,
  bmp: Uint8Array,
  at: number,
  step: number,
) {
  for (let to = row; to < values.length; to += RING, at += step)
    values[to] = 0.299 * (bmp[at + 2] ?? 0) + 0.587 * (bmp[at + 1] ?? 0) + 0.114 * (bmp[at] ?? 0);
}

function readColourRow(
  values: Float32Array,
  row: number,
  bmp: Uint8Array,
  at: number,
  step: number,
) {
  for (let to = row; to < values.length; to += RING, at += step) {
    const blue = bmp[at] ?? 0;
    const green = bmp[at + 1] ?? 0;
    const red = bmp[at + 2] ?? 0;
    values[to] = Math.max(red, green, blue) - Math.min(red, green, blue);
  }
}

/** Moves the span down to start at row `y`. Rows above the picture count as black. */
function moveSpan({ values, travel }: Rows, y: number): void {
  const [left, first] = [(y - 1) & LAST, y & LAST];
  const [lastButOne, last] = [(y + SURFACE_SPAN - 1) & LAST, (y + SURFACE_SPAN) & LAST];
  for (let x = 0, column = 0; x < travel.length; x++, column += RING) {
    const gained = (values[column + last] ?? 0) - (values[column + lastButOne] ?? 0);
    const lost = (values[column + first] ?? 0) - (values[column + left] ?? 0);
    travel[x] = (travel[x] ?? 0) + Math.abs(gained) - Math.abs(lost);
  }
}

/** Adds the edges that begin below row `y`. */
function findRuns({ values, travel }: Rows, y: number, thin: boolean, found: Box[]): void {
  const least = (thin ? SURFACE_THIN_STEP : SURFACE_STEP) - 0.1; // allows for floating-point drift in the running sum
  const leastRun = thin ? SURFACE_THIN_RUN : SURFACE_RUN;
  let kind = 0;
  let from = 0;
  for (let x = 0; x <= travel.length; x++) {
    const mayChange = x < travel.length && (travel[x] ?? 0) > least;
    const now = mayChange ? changeAt(values, x * RING, y, thin) >> 3 : 0;
    if (now === kind) continue;
    if (kind && x - from >= leastRun)
      found.push({ x: from, y: y + 1, w: x - from, h: depthOf(values, from, x, y, thin) });
    kind = now;
    from = x;
  }
}

/** The most common depth of the change across a run's columns; the smallest on a tie. */
function depthOf(values: Float32Array, from: number, to: number, y: number, thin: boolean): number {
  const settled = new Uint32Array(SURFACE_SPAN + 1);
  for (let x = from; x < to; x++) {
    const row = changeAt(values, x * RING, y, thin) & 7;
    settled[row] = (settled[row] ?? 0) + 1;
  }
  return settled.indexOf(Math.max(...settled)) - 1;
}

/** A change as its kind and, in the lowest three bits, the row at which it has settled. */
function changeAt(values: Float32Array, column: number, y: number, thin: boolean): number {
  if (!isFlat(values, column, y, -1)) return 0;
  const level = values[column + (y & LAST)] ?? 0;
  let most = 0;
  for (let k = 1; k <= SURFACE_SPAN; k++) {
    const rise = (values[column + ((y + k) & LAST)] ?? 0) - level;
    most = Math.max(most, Math.abs(rise));
    if (!isStep(most, rise, thin) || !isFlat(values, column, y + k, 1)) continue;
    if (k > 1 && beginsLater(values, column, y + 1, y + k, thin)) return 0;
    const kind = rise >= SURFACE_STEP ? LIGHTER : rise <= -SURFACE_STEP ? DARKER : RULE;
    return (kind << 3) | k;
  }
  return 0;
}

/** Whether the next row detects the same change, so that each is reported once. */
function beginsLater(
  values: Float32Array,
  column: number,
  next: number,
  settled: number,
  thin: boolean,
): boolean {
  if (!isFlat(values, column, next, -1)) return false;
  const level = values[column + (next & LAST)] ?? 0;
  let most = 0;
  let rise = 0;
  for (let y = next + 1; y <= settled; y++) {
    rise = (values[column + (y & LAST)] ?? 0) - level;
    most = Math.max(most, Math.abs(rise));
  }
  return isStep(most, rise, thin);
}

/** `most`: the largest deviation within the span. `rise`: the final difference. */
function isStep(most: number, rise: number, thin: boolean): boolean {
  if (most >= SURFACE_STEP) return true;
  return thin && most >= SURFACE_THIN_STEP && Math.abs(rise) <= SURFACE_THIN_BACK;
}

/** Whether the two rows above (-1) or below (1) row `y` match it. */
function isFlat(values: Float32Array, column: number, y: number, side: 1 | -1): boolean {
  const level = values[column + (y & LAST)] ?? 0;
  return (
    Math.abs((values[column + ((y + side) & LAST)] ?? 0) - level) <= SURFACE_FLAT &&
    Math.abs((values[column + ((y + 2 * side) & LAST)] ?? 0) - level) <= SURFACE_FLAT
  );
}
