/**
 * NAME     text-metrics: measures and wraps text
 * PURPOSE  The desktop is laid out without a browser, exactly as a browser will draw it.
 * SCOPE    textStyles, textWidth, stops, wrap, inkSpan
 * NOTES    Widths in scripts that Urbanist lacks are estimated, and the page scales the text to fit. In a terminal every
 *          character is equally wide.
 */
import { fontWidths } from "./font-widths.ts";

interface TypeStyle {
  readonly size: number;
  readonly line: number;
  readonly weight: keyof typeof fontWidths | 400;
}

export const textStyles = {
  small: { size: 12, line: 16, weight: 600 },
  hint: { size: 13, line: 18, weight: 500 },
  menu: { size: 13, line: 18, weight: 600 },
  bold: { size: 13, line: 18, weight: 700 },
  text: { size: 14, line: 20, weight: 500 },
  label: { size: 14, line: 20, weight: 600 },
  lead: { size: 15, line: 20, weight: 700 },
  read: { size: 16, line: 26, weight: 500 },
  part: { size: 18, line: 26, weight: 700 },
  title: { size: 20, line: 28, weight: 700 },
  heading: { size: 24, line: 30, weight: 700 },
  figure: { size: 32, line: 38, weight: 700 },
  terminal: { size: 13, line: 18, weight: 400 },
} as const satisfies Record<string, TypeStyle>;
export type TextStyleName = keyof typeof textStyles;

const FALLBACK_WIDTH = 620;
const TERMINAL_WIDTH = 600;
const ASCENT = 0.95;
const DESCENT = 0.25;

const widths = new Map(
  Object.entries(fontWidths).map(([weight, { one, pairs }]) => [
    Number(weight),
    { one: readTable(one, 1), pairs: readTable(pairs, 2) },
  ]),
);

function readTable(lines: string, length: number): Map<string, number> {
  return new Map(lines.split("\n").map((l) => [l.slice(0, length), Number(l.slice(length))]));
}

/** Returns the caret positions: the offset before each UTF-16 unit, and at the end. */
export function stops(text: string, type: TextStyleName): number[] {
  const { size, weight } = textStyles[type];
  const table = widths.get(weight);
  const at = [0];
  let x = 0;
  let before = "";
  for (const char of text) {
    x += (table?.pairs.get(before + char) ?? 0) * (size / 1000);
    at[at.length - 1] = x;
    const own = type === "terminal" ? TERMINAL_WIDTH : table?.one.get(char);
    x += (own ?? guessWidth(char)) * (size / 1000);
    for (let unit = 1; unit <= char.length; unit++) at.push(x);
    before = char;
  }
  return at;
}

/** Combining marks have no width. Ideographs and emoji are one em wide. */
function guessWidth(char: string): number {
  if (/\p{M}|\u200d|\ufe0f/u.test(char)) return 0;
  return /\p{Extended_Pictographic}|\p{Script=Han}|\p{Script=Hangul}/u.test(char)
    ? 1200
    : FALLBACK_WIDTH;
}

export function hasKnownWidths(text: string): boolean {
  const table = widths.get(500)?.one;
  return Array.from(text).every((char) => table?.has(char));
}

export function textWidth(text: string, type: TextStyleName): number {
  return stops(text, type).at(-1) ?? 0;
}

/** One line of wrapped text, as a span of the whole. `end` excludes the trailing space or break. */
export interface Line {
  readonly start: number;
  readonly end: number;
}

export function wrap(text: string, type: TextStyleName, room: number): Line[] {
  const lines: Line[] = [];
  let from = 0;
  for (const paragraph of text.split("\n")) {
    if (type === "terminal") lines.push(...wrapColumns(paragraph, room, from));
    else lines.push(...wrapParagraph(paragraph, type, room, from));
    from += paragraph.length + 1;
  }
  return lines;
}

function wrapParagraph(text: string, type: TextStyleName, room: number, from: number): Line[] {
  const at = stops(text, type);
  const lines: Line[] = [];
  let start = 0;
  let fits = 0; // the end of the last word that still fits
  for (const word of text.matchAll(/\S+/g)) {
    const end = word.index + word[0].length;
    if ((at[end] ?? 0) - (at[start] ?? 0) > room && fits > start) {
      lines.push({ start: from + start, end: from + fits });
      start = word.index;
    }
    fits = end;
  }
  lines.push({ start: from + start, end: from + text.length });
  return lines;
}

/** A terminal breaks a line at its last column, also within a word. */
function wrapColumns(text: string, room: number, from: number): Line[] {
  const columns = Math.max(1, Math.floor(room / textWidth("0", "terminal")));
  const count = Math.max(1, Math.ceil(text.length / columns));
  return Array.from({ length: count }, (_, i) => ({
    start: from + i * columns,
    end: from + Math.min(text.length, (i + 1) * columns),
  }));
}

/** How far a word's ink reaches above (negative) and below the top of its line. */
export function inkSpan(word: string, type: TextStyleName): { top: number; bottom: number } {
  const { size, line } = textStyles[type];
  const above = Math.round(ASCENT * size);
  const baseline = (line - above - Math.round(DESCENT * size)) / 2 + above;
  const tall = /[^acemnorsuvwxzgpqy.,:;…\-–—•·]/.test(word);
  const low = /[gjpqy]/.test(word) ? 0.25 : /[,;()[\]{}|Q]/.test(word) ? 0.07 : 0.01;
  return { top: baseline - (tall ? 0.75 : 0.52) * size, bottom: baseline + low * size };
}
