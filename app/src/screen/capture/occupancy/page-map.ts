/**
 * NAME     page-map: the page beneath Moxel's ink
 * PURPOSE  Notes go beside the page's words, marks fit them, and labels keep to the rims of fields
 *          and rows.
 * SCOPE    overlayPage, measureWordsInto
 * NOTES    The main process reads a few milliseconds at a time. Words come first, since marks wait for them; the three
 *          lists of edges come together or not at all.
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import { attempt } from "#main/shared/errors.ts";
import { CELL_PT } from "#page/lib/common/cell-grid.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { edgeScan, type EdgeOptions, type EdgeScan, surfaceEdges } from "./edge-scan.ts";
import { occupancyFromBitmap, positive } from "./grid.ts";
import {
  nativeBoxes,
  pageEdges,
  pageEdgesSteps,
  EDGE_PASSES,
  type PageEdges,
} from "./page-edges.ts";
import { WORD_GAP_PX, wordBoxes, type WordOptions, wordScan } from "./word-scan.ts";

const SLICE_MS = 4;
const BUDGET_MS = 1500;
const WORD_ROWS = 8;
const EDGE_ROWS = 4;
const EDGES_UNREAD = { edges: null, vedges: null, cedges: null };

export interface FrameScale {
  /** Native pixels per frame pixel. */
  resizeScale?: number | undefined;
  /** Native pixels per point. */
  displayScale?: number | undefined;
}

export interface MeasureOptions extends Pick<FrameScale, "resizeScale">, WordOptions {
  sliceMs?: number;
  /** The time budget for words. Edges are always scanned to the end. */
  budgetMs?: number;
  edgeScan?: (bmp: Uint8Array, width: number, height: number, options: EdgeOptions) => EdgeScan;
  /** Schedules the operation on the event loop's next turn. */
  later?: (operation: () => void) => void;
  now?: () => number;
}

/** Null for a frame without a grid. `words: false` leaves words and edges to `measureWordsInto`. */
export function overlayPage(
  bmp: Uint8Array,
  width: number,
  height: number,
  frame: FrameScale & { words?: boolean },
): PageMap | null {
  const scale = positive(frame.resizeScale) ?? 1;
  const displayScale = positive(frame.displayScale) ?? 1;
  const ptPerPx = scale / displayScale;
  const cellPx = cellPxForPoints(scale, displayScale);
  const grid = occupancyFromBitmap(bmp, width, height, { cellPx });
  if (grid.cols === 0) return null;
  const page: PageMap = { ...grid, cellPx: grid.cellPx * scale, ...EDGES_UNREAD, words: null };
  if (frame.words === false) return page;
  const read = (options: EdgeOptions) => surfaceEdges(bmp, width, height, options);
  Object.assign(
    page,
    attempt(() => pageEdges(EDGE_PASSES.map(read), scale, ptPerPx)),
  );
  page.words = nativeWords(wordBoxes(bmp, width, height, { gap: gapFor(ptPerPx) }), scale);
  return page;
}

/** A cell's side in the frame's pixels. */
function cellPxForPoints(resizeScale: number, displayScale: number): number {
  return (CELL_PT * displayScale) / resizeScale;
}

/**
 * Writes the words and then the edges into `page`. Resolves with the words when both are done.
 * Never rejects.
 */
export async function measureWordsInto(
  page: PageMap,
  bmp: Uint8Array,
  width: number,
  height: number,
  options: MeasureOptions = {},
): Promise<Box[] | null> {
  const { budgetMs = BUDGET_MS, edgeScan: scanEdges = edgeScan, edge } = options;
  const scale = positive(options.resizeScale) ?? 1;
  const ptPerPx = page.cellPx > 0 ? (CELL_PT * scale) / page.cellPx : 1;

  function* readWords(): Steps<Box[] | null> {
    const { gap = gapFor(ptPerPx) } = options;
    const scan = wordScan(bmp, width, height, { gap, edge });
    while (!scan.next(WORD_ROWS)) yield;
    return nativeWords(scan.boxes(), scale);
  }
  function* readEdges(): Steps<PageEdges> {
    const read: Box[][] = [];
    for (const pass of EDGE_PASSES) {
      const scan = scanEdges(bmp, width, height, pass);
      while (!scan.next(EDGE_ROWS)) yield;
      read.push(scan.edges());
      yield;
    }
    yield PAUSE;
    return yield* pageEdgesSteps(read, scale, ptPerPx);
  }

  const words = await inSlices(readWords(), options, budgetMs).catch(() => null);
  if (words) page.words = words;
  await nextTurn(options);
  const edges = await inSlices(readEdges(), options).catch(() => null);
  Object.assign(page, edges ?? EDGES_UNREAD);
  return words;
}

/** Ends a slice early. */
const PAUSE = "pause";
type Steps<T> = Generator<typeof PAUSE | void, T>;

/** Null when the budget is spent before the end. */
async function inSlices<T>(
  steps: Steps<T>,
  options: MeasureOptions,
  budgetMs = Infinity,
): Promise<T | null> {
  const { sliceMs = SLICE_MS, now = () => performance.now() } = options;
  const began = now();
  for (;;) {
    const start = now();
    let step = steps.next();
    while (!step.done && step.value !== PAUSE && now() - start < sliceMs) step = steps.next();
    if (step.done) return step.value;
    if (now() - began > budgetMs) return null;
    await nextTurn(options);
  }
}

function nextTurn({ later = setImmediate }: MeasureOptions): Promise<void> {
  return new Promise((done) => {
    later(done);
  });
}

/** A space between words keeps its width in points, so a picture of a finer screen needs a wider gap. */
function gapFor(ptPerPx: number): number {
  return Math.max(2, Math.round(WORD_GAP_PX / ptPerPx));
}

function nativeWords(boxes: Box[] | null, scale: number): Box[] | null {
  return boxes && nativeBoxes(boxes, scale);
}
