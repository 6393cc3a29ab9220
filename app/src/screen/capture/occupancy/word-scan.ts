/**
 * NAME     word-scan: finds the page's words in its picture
 * PURPOSE  a mark fits around a word, and a note keeps off it, in apps that tell nothing about their text
 * SCOPE    wordScan, read a few rows at a time; wordBoxes, all at once
 * NOTES    each row's sharp changes of light form runs; runs that touch from row to row are one word
 */
import type { Box } from "#bridge/types/overlay.ts";

const EDGE = 40;
/** Sharp changes in one row that lie closer than this belong together: letters do, words don't. */
export const WORD_GAP_PX = 3;
/** A frame with more is a photograph, not a page. */
const WORD_RUNS_MAX = 400_000;
const WORD_MAX = 4000;
const RUNS_AT_FIRST = 4096;
/** Smaller is a speck or a hairline. */
const LEAST = { w: 2, h: 3 };

export interface WordScan {
  /** Reads that many rows more, all of them when not positive; true once the last is read. */
  next(rows?: number): boolean;
  /** Top to bottom, then left to right; null when the frame was too busy to read. */
  boxes(): Box[] | null;
}

export function wordScan(
  bmp: Uint8Array | null | undefined,
  width: number,
  height: number,
  { edge = EDGE, gap = WORD_GAP_PX }: { edge?: number; gap?: number } = {},
): WordScan {
  const [W, H] = [Math.floor(width), Math.floor(height)];
  if (!bmp || !(W > 1 && H > 1) || bmp.length < W * H * 4)
    return { next: () => true, boxes: () => [] };

  const words = createComponents();
  let row = new Uint8Array(W);
  toLight(bmp, W, 0, row);
  let below = new Uint8Array(W);
  /** Each run as its first column, the one after its last, and its component. */
  let above: number[] = [];
  let y = 0;
  let tooBusy = false;

  function readRow(): void {
    const isLast = y === H - 1;
    if (!isLast && bmp) toLight(bmp, W, y + 1, below);
    const runs: number[] = [];
    let from = -1;
    let last = -1;
    for (let x = 0; x < W; x++) {
      const light = row[x] ?? 0;
      const right = x + 1 < W ? Math.abs(light - (row[x + 1] ?? 0)) : 0;
      const down = isLast ? 0 : Math.abs(light - (below[x] ?? 0));
      if (right <= edge && down <= edge) continue;
      if (from >= 0 && x - last > gap) {
        runs.push(from, last + 1, words.add(from, last + 1, y));
        from = x;
      }
      if (from < 0) from = x;
      last = x;
    }
    if (from >= 0) runs.push(from, last + 1, words.add(from, last + 1, y));
    joinTouching(above, runs, (upper, lower) => words.join(upper, lower));
    above = runs;
    [row, below] = [below, row];
    y++;
    tooBusy = words.count() >= WORD_RUNS_MAX;
  }

  return {
    next(rows = 0) {
      const end = rows > 0 ? Math.min(H, y + rows) : H;
      while (y < end && !tooBusy) readRow();
      return tooBusy || y >= H;
    },
    boxes: () => (tooBusy ? null : words.boxes()),
  };
}

export function wordBoxes(bmp: Uint8Array, width: number, height: number): Box[] | null {
  const scan = wordScan(bmp, width, height);
  scan.next();
  return scan.boxes();
}

function toLight(bmp: Uint8Array, W: number, y: number, into: Uint8Array): void {
  for (let x = 0, at = y * W * 4; x < W; x++, at += 4)
    into[x] = (29 * (bmp[at] ?? 0) + 150 * (bmp[at + 1] ?? 0) + 77 * (bmp[at + 2] ?? 0)) >> 8;
}

/** Both lists run from left to right; two runs touch when they share a column. */
function joinTouching(
  above: readonly number[],
  here: readonly number[],
  join: (upper: number, lower: number) => void,
): void {
  for (let a = 0, b = 0; a < above.length && b < here.length;) {
    const [aFrom = 0, aTo = 0, upper = 0] = [above[a], above[a + 1], above[a + 2]];
    const [bFrom = 0, bTo = 0, lower = 0] = [here[b], here[b + 1], here[b + 2]];
    if (aFrom < bTo && bFrom < aTo) join(upper, lower);
    if (aTo < bTo) a += 3;
    else b += 3;
  }
}

/** Boxes that grow as they are joined. */
function createComponents() {
  let size = RUNS_AT_FIRST;
  let parent = new Int32Array(size);
  /** Four numbers each: left, top, right, bottom. */
  let boxes = new Int32Array(size * 4);
  let count = 0;

  function rootOf(of: number): number {
    let at = of;
    for (let up = parent[at] ?? at; up !== at; up = parent[at] ?? at) {
      const next = parent[up] ?? up;
      parent[at] = next; // halves the path for the next time
      at = next;
    }
    return at;
  }

  return {
    count: () => count,
    add(from: number, to: number, y: number): number {
      if (count === size) {
        size *= 2;
        parent = grown(parent, size);
        boxes = grown(boxes, size * 4);
      }
      parent[count] = count;
      boxes.set([from, y, to, y + 1], count * 4);
      return count++;
    },
    join(upper: number, lower: number): void {
      const [root, other] = [rootOf(upper), rootOf(lower)];
      if (root === other) return;
      parent[other] = root;
      for (let side = 0; side < 4; side++) {
        const [a = 0, b = 0] = [boxes[root * 4 + side], boxes[other * 4 + side]];
        boxes[root * 4 + side] = side < 2 ? Math.min(a, b) : Math.max(a, b);
      }
    },
    boxes(): Box[] {
      const found: Box[] = [];
      for (let i = 0; i < count; i++) {
        if (parent[i] !== i) continue;
        const [left = 0, top = 0, right = 0, bottom = 0] = boxes.subarray(i * 4, i * 4 + 4);
        const box = { x: left, y: top, w: right - left, h: bottom - top };
        if (box.w >= LEAST.w && box.h >= LEAST.h) found.push(box);
      }
      return found.sort((a, b) => a.y - b.y || a.x - b.x).slice(0, WORD_MAX);
    },
  };
}

function grown(old: Int32Array<ArrayBuffer>, size: number): Int32Array<ArrayBuffer> {
  const larger = new Int32Array(size);
  larger.set(old);
  return larger;
}
