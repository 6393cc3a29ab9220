/**
 * NAME     clean-fit: marks on words with exact geometry
 * PURPOSE  Where ink is clean, a paragraph gets an outline and a line a marker or a bar, at every
 *          scale alike.
 * SCOPE    CLEAN, what a shape marks, and the four clean marks
 */
import type { Point } from "../../script/beats/beat.ts";
import {
  boxCenter,
  boxesIntersect,
  growBox,
  okBox,
  unionOf,
  type Box,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import type { Page } from "./page.ts";
import { apartOf, fractionInside, type Region, roundRectPts, wordHits } from "./regions.ts";
import { heaviestGroup, isOneLine, lineHeight, linesRound, together } from "./words.ts";

/** Lengths in points. */
export const CLEAN = Object.freeze({
  /** An outline's line. */
  w: 2.5,
  /** The bar of an underline or a strike, and how far under the words it lies. */
  ulW: 2,
  ulGap: 2.5,
  /** How far the marker reaches past the words at most. */
  hiTop: 3,
  hiBottom: 3,
  hiX: 3,
  hiR: 4,
  /** An outline's room beside its words, above and below them, and the least it comes down to. */
  padX: 8,
  padY: 6,
  padMin: 3,
  /** Between two outlines. */
  apart: 5,
  /** How opaque the marker is on a dark page and on a light one. */
  hiAlpha: 0.28,
  hiAlphaLight: 0.36,
});
const OUTLINE_RADIUS = 8;

export function cleanRadius({ w, h }: Box, k: number): number {
  return Math.min(OUTLINE_RADIUS * k, w / 2, h / 2);
}

export function cleanMark(
  clean: NonNullable<MarkBeat["clean"]>,
  cleanBox: Box,
  { k, skin }: Pick<Page, "k" | "skin">,
): MarkBeat {
  const { x, w } = cleanBox;
  const { y: middle } = boxCenter(cleanBox);
  const across: Point[] = [
    [x, middle],
    [x + w, middle],
  ];
  const isOutline = clean === "outline";
  return {
    kind: "shape",
    shape: "path",
    coords: isOutline ? roundRectPts(cleanBox, cleanRadius(cleanBox, k)) : across,
    crisp: true,
    handles: [],
    label: "",
    clean,
    cleanBox,
    mark: isOutline ? "box" : clean,
    ...(skin ? { color: skin } : {}),
  };
}

/** The marker behind a line of words; it never reaches the lines above and below. */
export function cleanHighlight({ x, y, w, h }: Box, page: Page): MarkBeat {
  const { k, words } = page;
  const { top, bot } = linesRound({ x, y, w, h }, words);
  const from = Math.min(y, Math.max(y - CLEAN.hiTop * k, top + 0.5 * k));
  const to = Math.max(y + h, Math.min(y + h + CLEAN.hiBottom * k, bot - 0.5 * k));
  const band = { x: x - CLEAN.hiX * k, y: from, w: w + 2 * CLEAN.hiX * k, h: to - from };
  return cleanMark("highlight", band, page);
}

/** A bar under a line; a block, or a line with no room beneath, gets the marker. */
export function cleanUnder(box: Box, page: Page, lineH: number): MarkBeat {
  const { k, words } = page;
  const { x, w } = box;
  const bottom = box.y + box.h;
  const room = linesRound(box, words).bot - bottom;
  if (!isOneLine(box, lineH) || room < (CLEAN.ulGap + CLEAN.ulW + 0.5) * k) {
    return cleanHighlight(box, page);
  }
  return cleanMark("underline", { x, y: bottom + CLEAN.ulGap * k, w, h: CLEAN.ulW * k }, page);
}

export function cleanStrike(box: Box, page: Page): MarkBeat {
  const thick = CLEAN.ulW * page.k;
  const { x, w } = box;
  return cleanMark("strike", { x, y: boxCenter(box).y - thick / 2, w, h: thick }, page);
}

/** An outline whose line crosses no other word and no other outline; else the bar or the marker. */
export function cleanOutline(members: readonly Box[], page: Page, lineH: number): MarkBeat | null {
  const target = unionOf(members);
  if (!target) return null;
  const outline = outlineBox(target, members, page, lineH);
  const mark = outline
    ? cleanMark("outline", outline, page)
    : isOneLine(target, lineH)
      ? cleanUnder(target, page, lineH)
      : cleanHighlight(target, page);
  return { ...mark, box: target, center: boxCenter(target) };
}

const OUTLINE_STEPS = 16;

function outlineBox(
  target: Box,
  members: readonly Box[],
  { words, k, placed }: Page,
  lineH: number,
): Box | null {
  const own = new Set(members);
  const others = words.filter((word) => !own.has(word));
  if (isOneLine(target, lineH)) {
    // a single line of a paragraph gets no outline squeezed between its neighbours
    const { top, bot } = linesRound(target, others);
    const tight = 2 * CLEAN.padY * k;
    if (target.y - top < tight || bot - (target.y + target.h) < tight) return null;
  }
  const earlier = placed.flatMap(({ clean, cleanBox }) =>
    clean === "outline" && okBox(cleanBox) ? [cleanBox] : [],
  );
  const [half, least] = [(CLEAN.w / 2 + 0.5) * k, CLEAN.padMin * k];
  let [side, over, under] = [CLEAN.padX * k, CLEAN.padY * k, CLEAN.padY * k];

  for (let step = 0; step < OUTLINE_STEPS; step++) {
    const box = {
      x: target.x - side,
      y: target.y - over,
      w: target.w + 2 * side,
      h: target.h + over + under,
    };
    if (earlier.some((other) => boxesIntersect(other, box))) return null;
    const close = earlier.find((other) => apartOf(other, box) < CLEAN.apart * k);
    if (close) {
      const short = CLEAN.apart * k - apartOf(close, box) + 0.5 * k;
      const isBeside = close.x + close.w <= box.x || close.x >= box.x + box.w;
      if (close.y >= box.y + box.h && under - short >= least) under -= short;
      else if (close.y + close.h <= box.y && over - short >= least) over -= short;
      else if (isBeside && side - short >= least) side -= short;
      else return null;
      continue;
    }
    const line = roundRectPts(box, cleanRadius(box, k));
    if (wordHits(line, others, half).length === 0) return box;
    if (Math.max(side, over, under) <= least) return null;
    [side, over, under] = [
      Math.max(least, 0.7 * side),
      Math.max(least, 0.7 * over),
      Math.max(least, 0.7 * under),
    ];
  }
  return null;
}

// ---- what a drawn shape marks ---------------------------------------------------------------------------------------

export interface Subject {
  lineH: number;
  /** Whole words, or the stretch of a line. */
  members?: Box[];
  line?: Box;
}

/** A page so dense that one block would run past this many words keeps the nearest. */
const BLOCK_MAX = 600;

/**
 * The same words at every scale, whether they were measured as lines or one by one: a shape around two lines or more
 * means their whole paragraph.
 */
export function cleanSubject(region: Region, near: readonly Box[], page: Page): Subject | null {
  const shares = new Map<Box, number>();
  for (const word of near) {
    const share = fractionInside(word, region);
    if (share > 0) shares.set(word, share);
  }
  if (shares.size === 0) return null;
  const covered = [...shares.keys()];
  const lineH = lineHeight(covered, page.k);
  const weight = (word: Box) => (shares.get(word) ?? 0) * word.w * word.h;

  if (rowsIn(region, covered, lineH) >= 2) {
    let [heaviest, most]: [Box[], number] = [[], -1];
    const seen = new Set<Box>();
    const rows = byRow(page.words, lineH);
    for (const word of covered) {
      if (seen.has(word)) continue;
      const block = blockOf(word, rows, lineH);
      for (const member of block) seen.add(member);
      const total = block.reduce((sum, member) => sum + weight(member), 0);
      if (total > most) [heaviest, most] = [block, total];
    }
    return { lineH, members: heaviest };
  }
  const held = covered.filter((word) => (shares.get(word) ?? 0) >= 0.5);
  if (held.length > 0) return { lineH, members: heaviestGroup(held, lineH, weight) };

  const [first, ...others] = covered;
  if (!first) return null;
  const word = others.reduce((best, other) => (weight(other) > weight(best) ? other : best), first);
  const x = Math.max(word.x, region.box.x);
  const w = Math.min(word.x + word.w, region.box.x + region.box.w) - x;
  return w > 0 ? { lineH, line: { x, y: word.y, w, h: word.h } } : null;
}

/** The lines whose middle sits well inside the shape. */
function rowsIn({ box, inside }: Region, covered: readonly Box[], lineH: number): number {
  const centre = boxCenter(box);
  const rows: number[] = [];
  for (const word of covered) {
    const { y } = boxCenter(word);
    const x = Math.min(word.x + word.w, Math.max(word.x, centre.x));
    const out = (at: number, from: number) => from + (at - from) / 0.85;
    if (!inside(out(x, centre.x), out(y, centre.y))) continue;
    if (!rows.some((row) => Math.abs(row - y) <= lineH / 2)) rows.push(y);
  }
  return rows.length;
}

/** The paragraph that a word stands in, gathered outward from it. */
function blockOf(word: Box, rows: ReadonlyMap<number, readonly Box[]>, lineH: number): Box[] {
  const block = new Set([word]);
  for (const member of block) {
    const reach = growBox(member, 0, 0.9 * lineH);
    for (const row of rowsOf(reach, lineH)) {
      for (const other of rows.get(row) ?? []) {
        if (block.size >= BLOCK_MAX) return [...block];
        if (!block.has(other) && together(member, other, lineH)) block.add(other);
      }
    }
  }
  return [...block];
}

/** The words by the strips of the page that they stand in: a block looks only at the lines next to it. */
function byRow(words: readonly Box[], lineH: number): Map<number, Box[]> {
  const rows = new Map<number, Box[]>();
  for (const word of words) {
    for (const row of rowsOf(word, lineH)) {
      const there = rows.get(row);
      if (there) there.push(word);
      else rows.set(row, [word]);
    }
  }
  return rows;
}

function rowsOf({ y, h }: Box, lineH: number): number[] {
  const first = Math.floor(y / lineH);
  return Array.from({ length: Math.floor((y + h) / lineH) - first + 1 }, (_, i) => first + i);
}
