/**
 * NAME     note-spot: where a note stands
 * PURPOSE  A note covers nothing, stays in the column it is about, and never looks like the end of
 *          a line of text.
 * SCOPE    placeNote, which asks noteSpot and columnOf; native pixels
 */
import {
  boxCenter,
  boxesIntersect,
  containsBox,
  growBox,
  okBox,
  scaleOf,
  type Box,
} from "#page/lib/common/geometry.ts";
import { median } from "#page/lib/common/numbers.ts";
import { usableWords } from "./words.ts";

export interface SpotOptions {
  /** The note stays in here. */
  bounds: Box;
  k?: number;
  /** The page's words and earlier notes. They get a wider margin than the blocks. */
  words?: readonly Box[];
  /** Kept around each block. */
  gap?: number;
  /** Only places whose top lies within this of the note's own. */
  maxDy?: number;
}

export interface Spot {
  dx: number;
  dy: number;
  clear: boolean;
  dist?: number;
  lineH?: number;
}

export interface NotePage {
  /** The note stays in here. */
  bounds: Box;
  k: number;
  words: readonly Box[];
  /** Earlier ink, marked elements, and Moxel's body. */
  blocks: readonly Box[];
  /** Controls, and the lines of drawings and windows: a note keeps off them where it can. */
  clutter: readonly Box[];
}

/** How far a note may move, in points, and how far merely to reach an emptier background. */
const NOTE_REACH_PT = 260;
const QUIET_REACH_PT = 110;

/** The nearest free place of the note's column, else of the page; on a crowded one close to words, but on none. */
export function placeNote(box: Box, { bounds, k, words, blocks, clutter }: NotePage): Spot {
  const column = columnOf(boxCenter(box), words, bounds, { k });
  const tries = [
    { off: [...blocks, ...clutter], reach: QUIET_REACH_PT },
    { off: blocks, reach: NOTE_REACH_PT },
  ];
  for (const { off, reach } of tries) {
    for (const within of new Set([column, bounds])) {
      const spot = noteSpot(box, off, { bounds: within, k, words });
      if (spot.clear && (spot.dist ?? 0) <= reach * k) return spot;
    }
  }
  return noteSpot(box, [...blocks, ...words], { bounds, k });
}

/** How to move a note so that it covers nothing, or as little as can be. */
export function noteSpot(box: Box, blocks: readonly Box[], options: SpotOptions): Spot {
  const { bounds, gap = NaN, maxDy = NaN } = options;
  if (!okBox(box) || !okBox(bounds)) return { dx: 0, dy: 0, clear: true };
  const k = scaleOf(options.k);
  const words = usableWords(options.words ?? []);
  const lineH = Math.max(10 * k, median(words.map(({ h }) => h)));
  const around = Number.isFinite(gap) ? gap : 3 * k;
  const [beside, between] = [Math.max(4 * lineH, 24 * k), Math.max(0.5 * lineH, 6 * k)];
  const obstacles = [
    ...usableWords(blocks).map((block) => growBox(block, around)),
    ...words.map((word) => growBox(word, beside, between)),
  ];
  const stay = (clear: boolean): Spot => ({ dx: 0, dy: 0, clear, dist: 0, lineH });
  if (containsBox(bounds, box, 0) && !obstacles.some((obstacle) => boxesIntersect(obstacle, box))) {
    return stay(true);
  }

  const cell = Math.max(2, Math.round(4 * k));
  const cells = (length: number) => Math.ceil(length / cell);
  const [cols, rows] = [cells(bounds.w), cells(bounds.h)];
  const [across, down] = [cells(box.w), cells(box.h)];
  if (across > cols || down > rows) return stay(false);
  const countIn = occupied(obstacles, bounds, { cell, cols, rows });

  const [fromX, fromY] = [(box.x - bounds.x) / cell, (box.y - bounds.y) / cell];
  const reach = maxDy >= 0 ? maxDy / cell : Infinity;
  let best: { col: number; row: number; covered: number; far: number } | null = null;
  for (let row = 0; row + down <= rows; row++) {
    if (Math.abs(row - fromY) > reach) continue;
    for (let col = 0; col + across <= cols; col++) {
      const covered = countIn(col, row, across, down);
      if (best && covered > best.covered) continue;
      const far = Math.hypot(col - fromX, row - fromY);
      if (best && covered === best.covered && far >= best.far) continue;
      best = { col, row, covered, far };
    }
  }
  if (!best) return stay(false);
  const dx = bounds.x + best.col * cell - box.x;
  const dy = bounds.y + best.row * cell - box.y;
  return { dx, dy, clear: best.covered === 0, dist: Math.hypot(dx, dy), lineH };
}

/** Counts the occupied cells of any window with four look-ups, however large it is. */
function occupied(
  obstacles: readonly Box[],
  bounds: Box,
  { cell, cols, rows }: { cell: number; cols: number; rows: number },
): (col: number, row: number, across: number, down: number) => number {
  const taken = new Uint8Array(cols * rows);
  for (const { x, y, w, h } of obstacles) {
    const [left, right] = span(x - bounds.x, w, cell, cols);
    const [top, bottom] = span(y - bounds.y, h, cell, rows);
    if (left > right) continue;
    for (let row = top; row <= bottom; row++) {
      taken.fill(1, row * cols + left, row * cols + right + 1);
    }
  }
  const wide = cols + 1;
  const sums = new Int32Array(wide * (rows + 1));
  for (let row = 0; row < rows; row++) {
    let line = 0;
    for (let col = 0; col < cols; col++) {
      line += taken[row * cols + col] ?? 0;
      sums[(row + 1) * wide + col + 1] = (sums[row * wide + col + 1] ?? 0) + line;
    }
  }
  const at = (col: number, row: number) => sums[row * wide + col] ?? 0;
  return (col, row, across, down) =>
    at(col + across, row + down) - at(col, row + down) - at(col + across, row) + at(col, row);
}

/** The first and last cell that a length takes; the last lies before the first when it takes none. */
function span(from: number, length: number, cell: number, count: number): [number, number] {
  return [
    Math.max(0, Math.floor(from / cell)),
    Math.min(count - 1, Math.floor((from + length) / cell)),
  ];
}

/** The part of the bounds that is the column of a point: a gutter that no word crosses nearby is its edge. */
export function columnOf(
  point: { x: number; y: number } | null | undefined,
  words: readonly Box[],
  bounds: Box,
  options: { k?: number; rows?: number } = {},
): Box {
  const usable = usableWords(words);
  if (!point || !Number.isFinite(point.x) || !Number.isFinite(point.y)) return bounds;
  if (!okBox(bounds) || usable.length === 0) return bounds;
  const { rows = 0 } = options;
  const lineH = Math.max(10 * scaleOf(options.k), median(usable.map(({ h }) => h)));
  const reach = (rows > 0 ? rows : 12) * lineH;
  const [left, right] = [bounds.x, bounds.x + bounds.w];
  const runs = usable
    .filter(({ y, h }) => y < point.y + reach && y + h > point.y - reach)
    .map(({ x, w }) => [Math.max(left, x), Math.min(right, x + w)] as const)
    .filter(([from, to]) => to > from)
    .toSorted((a, b) => a[0] - b[0]);

  let [x0, x1] = [left, right];
  let edge: number | null = null;
  for (const [from, to] of runs) {
    if (edge !== null && from - edge >= 2 * lineH) {
      const cut = (edge + from) / 2;
      if (cut > point.x) {
        x1 = cut;
        break;
      }
      x0 = cut;
    }
    edge = edge === null ? to : Math.max(edge, to);
  }
  return x0 === left && x1 === right ? bounds : { ...bounds, x: x0, w: x1 - x0 };
}
