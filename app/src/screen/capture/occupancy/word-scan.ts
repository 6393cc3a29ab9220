/**
 * NAME     word-scan: finds the page's words in its picture
 * PURPOSE  Lets a mark fit a word, and a note avoid it, in apps that do not expose their text.
 * SCOPE    wordScan, read a few rows at a time; wordBoxes, all at once
 * NOTES    Sharp luminance changes in each row form runs. Runs that touch across rows are one word.
 */
import type { Box } from "#page/lib/common/geometry.ts";

const EDGE = 40;
/** Sharp changes in one row that lie closer than this belong together: letters do, words don't. */
export const WORD_GAP_PX = 3;
/** A frame with more is a photograph, not a page. */
const WORD_RUNS_MAX = 400_000;
const WORD_MAX = 4000;
const RUNS_AT_FIRST = 4096;
/** Smaller is a speck or a hairline. */
const LEAST = { w: 2, h: 3 };

/** Numbers for each run of a row: its first column, the one after its last, and its component. */
const RUN = 3;

export interface WordOptions {
  /** The luminance difference between two pixels that counts as a sharp change. */
  edge?: number | undefined;
  gap?: number | undefined;
}

export interface WordScan {
  /**
   * Scans that many more rows, or all of them if `rows` is not positive. Returns true when
   * finished.
   */
  next(rows?: number): boolean;
  /** Top to bottom, then left to right; null when the frame was too busy to read. */
  boxes(): Box[] | null;
}

export function wordScan(
  bmp: Uint8Array | null | undefined,
  width: number,
  height: number,
  { edge = EDGE, gap = WORD_GAP_PX }: WordOptions = {},
): WordScan {
  const [W, H] = [Math.floor(width), Math.floor(height)];
  if (!bmp || !(W > 1 && H > 1) || bmp.length < W * H * 4)
    return { next: () => true, boxes: () => [] };

  const words = new Components();
  let row = new Uint8Array(W);
  toLuminance(bmp, W, 0, row);
  let below = new Uint8Array(W);
  let above: number[] = [];
  let y = 0;
  let tooBusy = false;

  function readRow(): void {
    const isLast = y === H - 1;
    if (!isLast && bmp) toLuminance(bmp, W, y + 1, below);
    const runs = runsOf(row, isLast ? row : below, edge, gap);
    for (let i = 0; i < runs.length; i += RUN)
      runs[i + 2] = words.add(runs[i] ?? 0, runs[i + 1] ?? 0, y);
    joinTouching(above, runs, words);
    above = runs;
    [row, below] = [below, row];
    y++;
    tooBusy = words.count >= WORD_RUNS_MAX;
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

export function wordBoxes(
  bmp: Uint8Array,
  width: number,
  height: number,
  options?: WordOptions,
): Box[] | null {
  const scan = wordScan(bmp, width, height, options);
  scan.next();
  return scan.boxes();
}

function toLuminance(bmp: Uint8Array, W: number, y: number, into: Uint8Array): void {
  for (let x = 0, at = y * W * 4; x < W; x++, at += 4)
    into[x] = (29 * (bmp[at] ?? 0) + 150 * (bmp[at + 1] ?? 0) + 77 * (bmp[at + 2] ?? 0)) >> 8;
}

/** Finds a row's runs of sharp change to the right or downward, without assigning components. */
function runsOf(row: Uint8Array, below: Uint8Array, edge: number, gap: number): number[] {
  const runs: number[] = [];
  let from = -1;
  let last = -1;
  for (let x = 0; x < row.length; x++) {
    const light = row[x] ?? 0;
    const right = x + 1 < row.length ? (row[x + 1] ?? 0) : light;
    if (Math.abs(light - right) <= edge && Math.abs(light - (below[x] ?? 0)) <= edge) continue;
    if (from >= 0 && x - last > gap) {
      runs.push(from, last + 1, -1);
      from = x;
    }
    if (from < 0) from = x;
    last = x;
  }
  if (from >= 0) runs.push(from, last + 1, -1);
  return runs;
}

/** Both lists run from left to right; two runs touch when they share a column. */
function joinTouching(above: readonly number[], here: readonly number[], words: Components): void {
  for (let a = 0, b = 0; a < above.length && b < here.length;) {
    const upperEnd = above[a + 1] ?? 0;
    const lowerEnd = here[b + 1] ?? 0;
    if ((above[a] ?? 0) < lowerEnd && (here[b] ?? 0) < upperEnd)
      words.join(above[a + 2] ?? 0, here[b + 2] ?? 0);
    if (upperEnd < lowerEnd) a += RUN;
    else b += RUN;
  }
}

/** Boxes that grow as they are joined. */
class Components {
  count = 0;
  #parent = new Int32Array(RUNS_AT_FIRST);
  /** Four numbers each: left, top, right, bottom. */
  #sides = new Int32Array(RUNS_AT_FIRST * 4);

  add(from: number, to: number, y: number): number {
    if (this.count === this.#parent.length) {
      this.#parent = grown(this.#parent);
      this.#sides = grown(this.#sides);
    }
    const at = this.count * 4;
    this.#sides[at] = from;
    this.#sides[at + 1] = y;
    this.#sides[at + 2] = to;
    this.#sides[at + 3] = y + 1;
    this.#parent[this.count] = this.count;
    return this.count++;
  }

  join(upper: number, lower: number): void {
    const root = this.#rootOf(upper);
    const other = this.#rootOf(lower);
    if (root === other) return;
    this.#parent[other] = root;
    for (let side = 0; side < 4; side++) {
      const own = this.#sides[root * 4 + side] ?? 0;
      const its = this.#sides[other * 4 + side] ?? 0;
      this.#sides[root * 4 + side] = side < 2 ? Math.min(own, its) : Math.max(own, its);
    }
  }

  boxes(): Box[] {
    const [parent, sides] = [this.#parent, this.#sides];
    const found: Box[] = [];
    for (let i = 0; i < this.count; i++) {
      if (parent[i] !== i) continue;
      const x = sides[i * 4] ?? 0;
      const y = sides[i * 4 + 1] ?? 0;
      const w = (sides[i * 4 + 2] ?? 0) - x;
      const h = (sides[i * 4 + 3] ?? 0) - y;
      if (w >= LEAST.w && h >= LEAST.h) found.push({ x, y, w, h });
    }
    return found.sort((a, b) => a.y - b.y || a.x - b.x).slice(0, WORD_MAX);
  }

  #rootOf(of: number): number {
    const parent = this.#parent;
    let at = of;
    for (let up = parent[at] ?? at; up !== at; up = parent[at] ?? at) {
      const next = parent[up] ?? up;
      parent[at] = next; // path halving
      at = next;
    }
    return at;
  }
}

function grown(old: Int32Array<ArrayBuffer>): Int32Array<ArrayBuffer> {
  const larger = new Int32Array(old.length * 2);
  larger.set(old);
  return larger;
}
