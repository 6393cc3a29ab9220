/**
 * NAME     page: what a fit knows of the page it draws on
 * PURPOSE  Every step of a fit works with the same words, scale and earlier marks.
 * SCOPE    FitOptions, Page, pageOf; carried, which copies a mark's target metadata
 */
import type { ColorWord } from "../../script/beats/beat.ts";
import { type Box, scaleOf } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import { lineHeight, usableWords } from "./words.ts";

export interface FitOptions {
  /** Native pixels per point. */
  k?: number;
  /** The mark that the user's words asked for: "strike" and "cross" make a line across words a strike. */
  asked?: string;
  skin?: ColorWord;
  /** What this scene has placed already, oldest first. */
  placed?: readonly MarkBeat[];
  /** Exact marks, where the page's ink is clean. */
  clean?: boolean;
  viewBox?: { w: number; h: number };
}

export function pageOf(words: readonly Box[], options: FitOptions): Page {
  const { placed = [], skin, viewBox } = options;
  const k = scaleOf(options.k);
  const usable = usableWords(words);
  return {
    words: usable,
    k,
    lineH: lineHeight(usable, k),
    placed,
    ...(skin ? { skin } : {}),
    ...(viewBox ? { viewBox } : {}),
  };
}

/** What a fit knows of the page: lengths in native pixels. */
export interface Page {
  words: readonly Box[];
  /** The page's own line height. */
  lineH: number;
  k: number;
  skin?: ColorWord;
  placed: readonly MarkBeat[];
  viewBox?: { w: number; h: number };
}

/** The mark's fields that describe its target. The fit sets colour and kind itself. */
const KIT_META = [
  "label",
  "__grounded",
  "__key",
  "__token",
  "__edge",
  "__role",
  "__askedMark",
  "__step",
  "__intent",
  "__menu",
] as const;

export function carried(beat: MarkBeat): Partial<MarkBeat> {
  const kept: Partial<MarkBeat> = {};
  const keep = <Name extends (typeof KIT_META)[number]>(name: Name) => {
    if (beat[name] !== undefined) kept[name] = beat[name];
  };
  for (const name of KIT_META) keep(name);
  return kept;
}
