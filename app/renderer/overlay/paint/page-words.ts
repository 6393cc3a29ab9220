/**
 * NAME     page-words: what is written and how light it is beneath the ink
 * PURPOSE  Ink goes beside the page's words, in a colour that is readable there.
 * SCOPE    pageWords, measuredWords, pageClutter, pageLumUnder; of the live scene's page, in native pixels
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import { growBox, type Box } from "#page/lib/common/geometry.ts";
import { pageInk, withoutBody } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { page } from "../page-state.ts";
import { characterBoundsPx } from "../resident/state.ts";
import { mountedScene } from "../scene/layer.ts";

/** The relative luminance assumed for an unmeasured page. */
const LIGHT_PAGE = 0.82;
const DARK_PAGE = 0.015;

let read: { from: unknown; words: readonly Box[] } | null = null;

/** The measured words. Until they arrive, the page's busy cells are used instead. */
export function pageWords(): readonly Box[] {
  const map = page.occupancy;
  return measuredWords() ?? (map ? remembered(map.cells, () => busyRuns(map)) : []);
}

/** The page's words, excluding Moxel's body and a drawing's lines. Cached per page. */
export function measuredWords(): readonly Box[] | null {
  const map = page.occupancy;
  const found = map?.words;
  if (!map || !found) return null;
  return remembered(found, () => {
    const k = mountedScene()?.k ?? 1;
    const character = characterBoundsPx(k);
    const { words } = pageInk(map, found);
    return character ? withoutBody(words, growBox(character, 6 * k)) : words;
  });
}

/** The page's content other than words: controls, and the lines of drawings and windows. */
export function pageClutter(): Box[] {
  const map = page.occupancy;
  return [...page.controls, ...(map?.words ? pageInk(map, map.words).lines : [])];
}

function remembered(from: unknown, make: () => Box[]): readonly Box[] {
  const known = read && read.from === from ? read : { from, words: make() };
  read = known;
  return known.words;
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
