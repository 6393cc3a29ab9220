/**
 * NAME     ranges: parts of one text, by their positions
 * PURPOSE  What is left out between them is known, and so can be marked.
 * SCOPE    beginningOf, spreadOver, joined, lengthOf. Pure.
 */
import { endNear, startNear } from "../retrieval/index.ts";

export interface Range {
  readonly start: number;
  readonly end: number;
}

/** The length of a part of a document that is given in parts from everywhere. */
const PART_CHARS = 3000;

export function beginningOf(text: string, room: number): Range[] {
  return room > 0 ? [{ start: 0, end: endNear(text, room) }] : [];
}

/** Parts from everywhere in the text, with its beginning and its end. */
export function spreadOver(text: string, room: number): Range[] {
  const count = Math.floor(room / PART_CHARS);
  if (count < 2) return beginningOf(text, room);
  const size = Math.floor(room / count);
  const step = (text.length - size) / (count - 1);
  return Array.from({ length: count }, (_, at) => {
    const start = Math.round(at * step);
    return { start: startNear(text, start), end: endNear(text, start + size) };
  });
}

/** Puts them in order. Those that touch or overlap become one. */
export function joined(text: string, ranges: readonly Range[]): Range[] {
  const runs: Range[] = [];
  for (const { start, end } of ranges.toSorted((a, b) => a.start - b.start)) {
    const last = runs.at(-1);
    if (last && !text.slice(last.end, start).trim())
      runs[runs.length - 1] = { start: last.start, end: Math.max(last.end, end) };
    else runs.push({ start, end });
  }
  return runs;
}

export const lengthOf = (ranges: readonly Range[]): number =>
  ranges.reduce((sum, { start, end }) => sum + end - start, 0);
