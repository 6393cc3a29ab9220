/**
 * NAME     layout: a note laid out as pen strokes
 * PURPOSE  Any short note is written by hand, over as many lines as it may take, always with the
 *          same ink in one place.
 * SCOPE    layout and canWrite
 * NOTES    Native pixels in and out; words are built once, in units of a hundredth of the writing
 *          size.
 */
import type { Point } from "../../script/beats/beat.ts";
import { seededRandom } from "../hand-drawn.ts";
import {
  type Hand,
  type HandId,
  glyphs as glyphsOf,
  HANDS,
  type Stroke,
} from "../hand-alphabet/index.ts";
import { type Draw, signed } from "./glyph-shape.ts";
import { missingIn, parse, splitWords, type WordItem } from "./text.ts";
import { buildWord, widthOf, type Word } from "./words.ts";

/** The default hand. */
export const HAND: HandId = "casual";

const SIZE_PX = 44;
const MAX_LINES = 4;
/** A note shrinks to this share of its size before it is cut. */
const MIN_SHARE = 0.72;
const SHRINK = 0.94;
/** From baseline to baseline, in writing sizes. */
const LINE_GAP = 1.36;

export interface LayoutOptions {
  /** The start of the first baseline. */
  x?: number;
  y?: number;
  /** Pixels per em. */
  size?: number;
  hand?: string;
  maxWidth?: number;
  maxLines?: number;
  /** The least distance between two baselines, in pixels. */
  minLineGap?: number;
  seed?: number;
}

export interface NoteStroke {
  pts: Stroke;
  /** The word's place in the text, its line, and the letter's place in its word. */
  word: number;
  line: number;
  g: number;
  late: boolean;
}

export interface Note {
  ok: true;
  hand: HandId;
  size: number;
  /** The ink's width. */
  pen: number;
  lines: number;
  /** Words were dropped: three dots end the last line. */
  truncated: boolean;
  /** In writing order. */
  strokes: NoteStroke[];
  /** All the ink, the pen's width included. */
  box: { x: number; y: number; w: number; h: number };
  lineBoxes: { x: number; base: number; w: number }[];
  baseline: number;
  lineGap: number;
  metrics: { X: number; C: number; A: number; D: number };
}

/** Characters the hand has no form for; none when there was nothing to write. */
export interface Unwritable {
  ok: false;
  missing: string[];
}

function handOf(id: string | undefined): Readonly<Hand> {
  return Object.values(HANDS).find((hand) => hand.id === id) ?? HANDS[HAND];
}

/** Whether the hand has every character of the text. */
export function canWrite(text: string, hand?: string): boolean {
  return missingIn(parse(text ?? ""), glyphsOf(handOf(hand))).length === 0;
}

export function layout(text: string, options: LayoutOptions = {}): Note | Unwritable {
  const hand = handOf(options.hand);
  const glyphs = glyphsOf(hand);
  const items = parse(text ?? "");
  const missing = missingIn(items, glyphs);
  if (items.length === 0 || missing.length > 0) return { ok: false, missing };

  const [x, y] = [finite(options.x), finite(options.y)];
  const { seed = NaN } = options;
  const place0 = `${text}|${Math.round(x)}|${Math.round(y)}`;
  const random = seededRandom(Number.isFinite(seed) ? seed : hash(place0));
  const words = splitWords(items).map(({ items: own, breaks }) => ({
    word: buildWord(own, glyphs, hand, random),
    breaks,
    space: 0,
  }));
  for (const entry of words)
    entry.space = (hand.space + hand.pen * 100) * (1 + signed(random) * 0.1);

  const maxLines = Math.max(1, Math.floor(positive(options.maxLines, MAX_LINES)));
  const fitted = fit(
    words,
    positive(options.size, SIZE_PX),
    positive(options.maxWidth, Infinity),
    maxLines,
  );
  const lines = fitted.lines.slice(0, maxLines);
  const truncated = lines.length < fitted.lines.length;
  const last = lines.at(-1)?.at(-1);
  if (truncated && last) addDots(last.word, buildWord(DOTS, glyphs, hand, random), hand);
  const lineGap = Math.max(LINE_GAP * fitted.size, finite(options.minLineGap));
  return place(lines, words, { x, y, size: fitted.size, lineGap, hand, truncated, random });
}

const DOTS: WordItem[] = Array.from("...", (ch) => ({ t: "g", ch, lv: 0, marks: [] }));

interface Entry {
  word: Word;
  /** A forced line break stands before it. */
  breaks: boolean;
  /** The space before it. */
  space: number;
}

/** Shrinks the writing a little at a time until its lines are few enough. */
function fit(words: readonly Entry[], asked: number, maxWidth: number, maxLines: number) {
  let size = asked;
  let lines = wrap(words, (maxWidth / size) * 100);
  while (lines.length > maxLines && size * SHRINK >= asked * MIN_SHARE) {
    size *= SHRINK;
    lines = wrap(words, (maxWidth / size) * 100);
  }
  return { size, lines };
}

function wrap(words: readonly Entry[], limit: number): Entry[][] {
  const lines: Entry[][] = [];
  let width = 0;
  for (const entry of words) {
    const line = lines.at(-1);
    const wider = width + entry.space + widthOf(entry.word);
    if (line && !entry.breaks && wider <= limit) {
      line.push(entry);
      width = wider;
    } else {
      lines.push([entry]);
      width = widthOf(entry.word);
    }
  }
  return lines;
}

function addDots(word: Word, dots: Word, hand: Hand): void {
  const dx = word.x1 + hand.gap * 0.6 - dots.x0;
  const g = word.letters.length;
  for (const { pts, late } of dots.strokes) {
    word.strokes.push({ pts: pts.map(([x, y]) => [x + dx, y]), late, g });
  }
  word.letters.push({ ch: "…", x0: dots.x0 + dx, x1: dots.x1 + dx });
  word.x1 = dots.x1 + dx;
}

interface Placing {
  x: number;
  y: number;
  size: number;
  lineGap: number;
  hand: Readonly<Hand>;
  truncated: boolean;
  random: Draw;
}

function place(lines: Entry[][], words: readonly Entry[], placing: Placing): Note {
  const { x, y, size, lineGap, hand, truncated, random } = placing;
  const k = size / 100;
  const pen = hand.pen * size;
  const strokes: NoteStroke[] = [];
  const lineBoxes = lines.map((entries, line) => {
    const base = y + line * lineGap;
    const tilt = signed(random) * 0.006;
    let at = 0;
    entries.forEach(({ word, space }, i) => {
      if (i > 0) at += space;
      const index = words.findIndex((entry) => entry.word === word);
      const shift = at - word.x0;
      const placed = (point: Point): Point => {
        const along = (point[0] + shift) * k;
        return [x + along, base + point[1] * k + along * tilt];
      };
      for (const { pts, late, g } of word.strokes) {
        const inPlace: Stroke = [];
        for (const point of pts) inPlace.push(placed(point));
        strokes.push({ pts: inPlace, word: index, line, g, late });
      }
      at += widthOf(word);
    });
    return { x, base, w: at * k };
  });
  return {
    ok: true,
    hand: hand.id,
    size,
    pen,
    lines: lines.length,
    truncated,
    strokes,
    box: inkBox(strokes, 0.75 * pen),
    lineBoxes,
    baseline: y,
    lineGap,
    metrics: { X: hand.X * k, C: hand.C * k, A: hand.A * k, D: hand.D * k },
  };
}

function inkBox(strokes: readonly NoteStroke[], margin: number): Note["box"] {
  const edges = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (const { pts } of strokes) widen(edges, pts);
  const { x0, y0, x1, y1 } = edges;
  return { x: x0 - margin, y: y0 - margin, w: x1 - x0 + 2 * margin, h: y1 - y0 + 2 * margin };
}

/** A function of its own: one loop over all strokes was compiled again for each note. */
function widen(edges: { x0: number; y0: number; x1: number; y1: number }, pts: Stroke): void {
  for (const point of pts) {
    const x = point[0];
    const y = point[1];
    if (x < edges.x0) edges.x0 = x;
    if (x > edges.x1) edges.x1 = x;
    if (y < edges.y0) edges.y0 = y;
    if (y > edges.y1) edges.y1 = y;
  }
}

/** The same number for the same text, in every run (FNV-1a). */
function hash(text: string): number {
  let value = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) {
    value = Math.imul(value ^ text.charCodeAt(i), 0x01000193);
  }
  return value >>> 0;
}

function finite(value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? value : 0;
}

function positive(value: number | undefined, otherwise: number): number {
  return value !== undefined && value > 0 ? value : otherwise;
}
