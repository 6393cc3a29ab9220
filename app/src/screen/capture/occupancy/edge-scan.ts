/**
 * NAME     edge-scan: finds the edges of a page's surfaces in its picture
 * PURPOSE  a label sits against the rim of a field, a bar or a row, not across it
 * SCOPE    edgeScan, one pass read a few rows at a time; surfaceEdges, all at once
 * NOTES    an edge is a long stretch where flat rows change and are flat again. Read "row" as column in a pass across
 */
import type { Box } from "#bridge/types/overlay.ts";

export interface EdgeOptions {
  /** Vertical edges. */
  across?: boolean;
  /** Thin lines count as well. */
  thin?: boolean;
  /** Steps in colour in place of light. */
  chroma?: boolean;
}

export interface EdgeScan {
  /** Reads at least one row more, all of them when not positive; true once the last is read. */
  next(rows?: number): boolean;
  /** The longest first. A change begins at the box's near side and takes as many rows as the box is deep. */
  edges(): Box[];
}

/** Rows a change may take: a field's rim and its shadow take five. */
const SURFACE_SPAN = 6;
/** Levels of light. */
const SURFACE_STEP = 8;
const SURFACE_THIN_STEP = 6;
const SURFACE_THIN_BACK = 3;
/** A JPEG's own noise. */
const SURFACE_FLAT = 4;
/** Pixels. */
const SURFACE_RUN = 24;
const SURFACE_THIN_RUN = 60;
const SURFACE_EDGES_MAX = 600;

/** What lies beyond a change; none is 0. */
const [LIGHTER, DARKER, RULE] = [1, 2, 3];
/** Rows held at a time, a power of two. */
const RING = 16;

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
  const least = thin ? SURFACE_THIN_STEP : SURFACE_STEP;
  const leastRun = thin ? SURFACE_THIN_RUN : SURFACE_RUN;
  const values = new Float32Array(RING * W);
  /** How much each column changes from this row through the span: most of a page stops here. */
  const travel = new Float32Array(W);
  const rowAt = (row: number) => (row & (RING - 1)) * W;
  /** Where the rows around this one lie in `values`, from two above on. */
  const near = new Int32Array(SURFACE_SPAN + 5);
  const settledAt = new Uint32Array(SURFACE_SPAN + 1);
  const found: Box[] = [];
  const end = H - SURFACE_SPAN - 2;
  let converted = 0;
  let y = 2;

  function convertTo(row: number): void {
    for (; converted <= row; converted++) {
      let from = converted * downBytes;
      const into = rowAt(converted);
      for (let x = 0; x < W; x++, from += alongBytes) {
        const [blue = 0, green = 0, red = 0] = [bmp?.[from], bmp?.[from + 1], bmp?.[from + 2]];
        values[into + x] = chroma
          ? Math.max(red, green, blue) - Math.min(red, green, blue)
          : 0.299 * red + 0.587 * green + 0.114 * blue;
      }
    }
  }

  /** By how much two of the near rows differ at a column. */
  const value = (x: number, row: number) => values[(near[row + 2] ?? 0) + x] ?? 0;
  const apart = (x: number, a: number, b: number) => Math.abs(value(x, a) - value(x, b));
  const isFlat = (x: number, a: number, b: number) => apart(x, a, b) <= SURFACE_FLAT;

  /** A change as its kind and, in the lowest three bits, the row at which it has settled. */
  function changeAt(x: number): number {
    if (!isFlat(x, 0, -1) || !isFlat(x, 0, -2)) return 0;
    let most = 0;
    for (let k = 1; k <= SURFACE_SPAN; k++) {
      most = Math.max(most, apart(x, 0, k));
      const isLine = thin && most >= SURFACE_THIN_STEP && apart(x, 0, k) <= SURFACE_THIN_BACK;
      if (most < SURFACE_STEP && !isLine) continue;
      if (!isFlat(x, k, k + 1) || !isFlat(x, k, k + 2)) continue;
      if (k > 1 && beginsLater(x, k)) return 0;
      const rise = value(x, k) - value(x, 0);
      const kind = rise >= SURFACE_STEP ? LIGHTER : rise <= -SURFACE_STEP ? DARKER : RULE;
      return (kind << 3) | k;
    }
    return 0;
  }

  /** The next row sees the same change from nearer: each is told once. */
  function beginsLater(x: number, k: number): boolean {
    if (!isFlat(x, 1, 0) || !isFlat(x, 1, -1)) return false;
    let most = 0;
    for (let row = 2; row <= k; row++) most = Math.max(most, apart(x, 1, row));
    return most >= SURFACE_STEP || (most >= least && apart(x, 1, k) <= SURFACE_THIN_BACK);
  }

  function readRow(): void {
    convertTo(y + SURFACE_SPAN + 2);
    for (let i = 0; i < near.length; i++) near[i] = rowAt(y + i - 2);
    const isFirst = y === 2;
    let kind = 0;
    let from = 0;
    for (let x = 0; x <= W; x++) {
      let change = 0;
      if (x < W) {
        let moved = travel[x] ?? 0;
        if (isFirst) for (let row = 0; row < SURFACE_SPAN; row++) moved += apart(x, row, row + 1);
        else moved += apart(x, SURFACE_SPAN, SURFACE_SPAN - 1) - apart(x, 0, -1);
        travel[x] = moved;
        if (moved > least - 0.1) change = changeAt(x); // the sum drifts by a hair
      }
      if (change >> 3 !== kind) {
        if (kind && x - from >= leastRun)
          found.push({ x: from, y: y + 1, w: x - from, h: mostOften(settledAt) - 1 });
        settledAt.fill(0);
        kind = change >> 3;
        from = x;
      }
      if (kind) settledAt[change & 7] = (settledAt[change & 7] ?? 0) + 1;
    }
    y++;
  }

  return {
    next(rows = 0) {
      const until = rows > 0 ? Math.min(end, y + Math.max(1, rows)) : end;
      while (y < until) readRow();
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

function mostOften(counts: Uint32Array): number {
  return counts.indexOf(Math.max(...counts));
}
