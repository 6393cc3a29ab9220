/**
 * NAME     page-words: what is written on the page beneath the ink, and how light it is
 * PURPOSE  Ink goes beside the page's words, in a colour that is readable there.
 * SCOPE    Reads the live scene's page map, in native pixels; awaitPageWords waits for its words.
 * NOTES    Each list is computed once per words list, because fits are cached by its identity.
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import { growBox, type Box } from "#page/lib/common/geometry.ts";
import { pageInk as splitInk, withoutBody } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { drawFix } from "../draw-fix.ts";
import { capturedGrid } from "../geometry/occupancy.ts";
import { pageSig } from "../intake/turn-state.ts";
import { page, type ScenePageMap } from "../page-state.ts";
import { mountedScene } from "../scene/layer.ts";

/** The relative luminance assumed for an unmeasured page. */
const LIGHT_PAGE = 0.82;
const DARK_PAGE = 0.015;
const BODY_MARGIN_PT = 6;
export const PAGE_WORDS_WAIT_MS = 600;

export interface PageInk {
  /** Every measured box, less Moxel's bodies. */
  boxes: readonly Box[];
  /** Those of them that are words. */
  words: readonly Box[];
  /** The busy pieces of the others: the lines of drawings and windows. */
  lines: readonly Box[];
}

const inks = new WeakMap<readonly Box[], { bodies: readonly Box[]; ink: PageInk }>();
const busyAreas = new WeakMap<ArrayLike<number>, readonly Box[]>();

/** Returns null until the words are measured. */
export function pageInk(): PageInk | null {
  const map = page.occupancy;
  if (!map?.words) return null;
  const known = inks.get(map.words);
  if (known?.bodies === map.moxel) return known.ink;

  // The capture shows Moxel as page content, although the character has moved on since.
  const margin = BODY_MARGIN_PT * (mountedScene()?.k ?? 1);
  let boxes = map.words;
  for (const body of map.moxel) boxes = withoutBody(boxes, growBox(body, margin));
  const split = drawFix("pageLines") ? splitInk(capturedGrid(map), boxes) : null;
  const ink = { boxes, words: split?.words ?? boxes, lines: split?.lines ?? [] };
  inks.set(map.words, { bodies: map.moxel, ink });
  return ink;
}

export function measuredWords(): readonly Box[] | null {
  return pageInk()?.words ?? null;
}

/** The measured words. Until they arrive, the page's busy cells are used instead. */
export function pageWords(): readonly Box[] {
  const map = page.occupancy;
  const words = measuredWords();
  if (words || !map) return words ?? [];
  const busy = busyAreas.get(map.page) ?? busyRuns({ ...map, cells: map.page });
  busyAreas.set(map.page, busy);
  return busy;
}

const waiters = new Set<{ needEdges: boolean; finish: () => void }>();
/** The signature of the last page whose words did not come in time. */
let waitedInVain = "";

function pageWordsPending(needEdges = false): boolean {
  const map = page.occupancy;
  return !!map && (!map.words || (needEdges && !map.edges));
}

/** Resolves whether the words came within `ms`. A page is waited for in vain only once. */
export function awaitPageWords(ms = PAGE_WORDS_WAIT_MS, needEdges = false): Promise<boolean> {
  const map = page.occupancy;
  if (!map || !pageWordsPending(needEdges)) return Promise.resolve(true);
  const signature = signatureOf(map);
  if (signature === waitedInVain) return Promise.resolve(false);
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      waiters.delete(waiter);
      const hasCome = !pageWordsPending(needEdges);
      if (!hasCome) waitedInVain = signature;
      resolve(hasCome);
    };
    const waiter = { needEdges, finish };
    const timer = setTimeout(finish, ms > 0 ? ms : PAGE_WORDS_WAIT_MS);
    waiters.add(waiter);
  });
}

/** Ends the waits that the live page map now satisfies. Call it whenever a map arrives. */
export function finishPageWordWaits(): void {
  for (const { needEdges, finish } of waiters) if (!pageWordsPending(needEdges)) finish();
}

function signatureOf(map: ScenePageMap): string {
  return pageSig({ ...map, cells: map.page });
}

/** Each run of busy cells along a row is one box, a cell high. */
export function busyRuns({ cols, cellPx, cells }: PageMap): Box[] {
  const runs: Box[] = [];
  if (!(cols > 0 && cellPx > 0)) return runs;
  let run: Box | null = null;
  for (let i = 0; i < cells.length; i++) {
    const column = i % cols;
    if (column === 0) run = null;
    if (!cells[i]) run = null;
    else if (run) run.w += cellPx;
    else {
      run = { x: column * cellPx, y: Math.floor(i / cols) * cellPx, w: cellPx, h: cellPx };
      runs.push(run);
    }
  }
  return runs;
}

/** 0 is black, 1 white. */
export function pageLumUnder(box: Box): number {
  const flat = page.lightBg ? LIGHT_PAGE : DARK_PAGE;
  const map = page.occupancy;
  if (!map || map.luma.length !== map.cells.length || !(map.cellPx > 0)) return flat;
  const { cols, cellPx, luma } = map;
  const rows = Math.ceil(luma.length / cols);
  const cell = (at: number, count: number) =>
    Math.min(count - 1, Math.max(0, Math.floor(at / cellPx)));
  let [sum, count] = [0, 0];
  for (let row = cell(box.y, rows); row <= cell(box.y + box.h, rows); row++)
    for (let column = cell(box.x, cols); column <= cell(box.x + box.w, cols); column++) {
      sum += Math.min(255, Math.max(0, luma[row * cols + column] ?? 0));
      count++;
    }
  return count > 0 ? (sum / count / 255) ** 2.2 : flat;
}
