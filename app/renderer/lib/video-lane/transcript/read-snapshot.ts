/**
 * NAME     read-snapshot: checks the words of a delivered edit
 * PURPOSE  One wrong number would cut the wrong words, so such a snapshot is refused whole.
 * NOTES    Headings, locks and suggestions only help. A bad one is left out.
 */
import { isRecord, type UnknownRecord } from "../../common/records.ts";
import { CUT_ID, PAUSE_MS } from "../edit-rules.ts";
import { listOf, numberIn, oneLine } from "../text.ts";

export type PanelOpName = "restore" | "tighten_pause" | "cut_sentences" | "cut_words";
/** Numbers of words or of sentences, both included. */
export type Span = readonly [first: number, last: number];

export interface Word {
  w: string;
  /** Seconds of the recording. */
  start: number;
  end: number;
  est?: true;
}
export interface CutRecord {
  id: string;
  from: number;
  to: number;
  kinds: string[];
  reasons: string[];
  /** Absent for a pause, which lies after the word `after`. */
  words?: Span;
  after: number;
  /** False for the user's own change in Final Cut. */
  restore: boolean;
  tighten: boolean;
}
export interface Suggestion {
  kind: "filler" | "retake";
  words: Span;
  why: string;
  /** The number of a retake's sentence. Null for a filler. */
  sentence: number | null;
}
export interface Snapshot {
  v: 1;
  language: string;
  duration_s: number;
  revision: number | null;
  project: string;
  ops: PanelOpName[];
  pause_keep_ms: number;
  words: Word[];
  sentences: { first: number; last: number }[];
  removals: CutRecord[];
  markers: { at: number; sentence: number; name: string; kind: string }[];
  locks: Span[];
  suggestions: Suggestion[];
}

const OPS: readonly PanelOpName[] = ["restore", "tighten_pause", "cut_sentences", "cut_words"];
/** A recording of a whole day. */
const MAX_WORDS = 200_000;
const MAX_WORD = 80;
const MAX_CUTS = 20_000;
const MAX_MARKERS = 500;
export const MAX_TEXT = 160;
const MAX_WHY = 120;
const MAX_KINDS = 8;
const MAX_REVISION = 9999;
const DEFAULT_KEEP_MS = 200;
const KIND = /^[a-z][a-z0-9_-]{0,31}$/;
const LANGUAGE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8})?$/;

export function readSnapshot(given: unknown): Snapshot | null {
  if (!isRecord(given) || given["v"] !== 1) return null;
  const words = readWords(given["words"]);
  const sentences = words && readSentences(given["sentences"], words.length);
  const removals = sentences && readCuts(given["removals"], words.length);
  if (!words || !sentences || !removals) return null;
  const { language, duration_s, revision, project, ops } = given;
  return {
    v: 1,
    language: typeof language === "string" && LANGUAGE.test(language) ? language : "en",
    duration_s: numberIn(duration_s, Number.MIN_VALUE, Infinity) ?? words.at(-1)?.end ?? 0,
    revision: isWhole(revision, 1, MAX_REVISION) ? revision : null,
    project: oneLine(project, MAX_TEXT),
    ops: OPS.filter((op) => listOf(ops).includes(op)),
    pause_keep_ms: keepOf(given["pause_keep_ms"]),
    words,
    sentences,
    removals,
    markers: listOf(given["markers"])
      .slice(0, MAX_MARKERS)
      .flatMap((marker) => readMarker(marker, sentences.length)),
    locks: listOf(given["locks"]).flatMap((lock) => {
      const span = isRecord(lock) ? spanOf(lock["words"], words.length) : null;
      return span ? [span] : [];
    }),
    suggestions: listOf(given["suggestions"])
      .slice(0, MAX_CUTS)
      .flatMap((suggestion) => readSuggestion(suggestion, words.length, sentences)),
  };
}

const isWhole = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && numberIn(value, min, max) !== null;

function keepOf(value: unknown): number {
  return isWhole(value, PAUSE_MS.min, PAUSE_MS.max) ? value : DEFAULT_KEEP_MS;
}

function spanOf(value: unknown, count: number): Span | null {
  if (!Array.isArray(value) || value.length !== 2) return null;
  const [first, last]: unknown[] = value;
  return isWhole(first, 0, count - 1) && isWhole(last, first, count - 1) ? [first, last] : null;
}

/** Seconds of the recording, or null. */
function timesOf({ start, end }: { start: unknown; end: unknown }): Span | null {
  const isTime = (value: unknown): value is number => Number.isFinite(value);
  return isTime(start) && isTime(end) && end >= start ? [start, end] : null;
}

function readWords(given: unknown): Word[] | null {
  const list = listOf(given);
  if (list.length === 0 || list.length > MAX_WORDS) return null;
  const words: Word[] = [];
  for (const it of list) {
    const { w, start, end, est } = isRecord(it) ? it : {};
    const times = timesOf({ start, end });
    if (typeof w !== "string" || !times) return null;
    const text = oneLine(w, MAX_WORD) || "…";
    words.push({ w: text, start: times[0], end: times[1], ...(est === true && { est }) });
  }
  return words;
}

/** Every word is in exactly one sentence, in order. */
function readSentences(given: unknown, count: number): Snapshot["sentences"] | null {
  const sentences: Snapshot["sentences"] = [];
  let next = 0;
  for (const it of listOf(given)) {
    const { first, last } = isRecord(it) ? it : {};
    if (first !== next || !isWhole(last, next, count - 1)) return null;
    sentences.push({ first: next, last });
    next = last + 1;
  }
  return next === count ? sentences : null;
}

function readCuts(given: unknown, count: number): CutRecord[] | null {
  if (!Array.isArray(given) || given.length > MAX_CUTS) return null;
  const cuts: CutRecord[] = [];
  for (const it of given) {
    const cut = readCut(isRecord(it) ? it : {}, count);
    if (!cut) return null;
    cuts.push(cut);
  }
  return new Set(cuts.map(({ id }) => id)).size === cuts.length ? cuts : null;
}

function readCut(given: UnknownRecord, count: number): CutRecord | null {
  const { id, from, to, kinds, reasons, words, after, restore, tighten } = given;
  const times = timesOf({ start: from, end: to });
  const span = words === undefined ? undefined : spanOf(words, count);
  if (typeof id !== "string" || !CUT_ID.test(id) || !times || span === null) return null;
  return {
    id,
    from: times[0],
    to: times[1],
    kinds: listOf(kinds).filter(isKind).slice(0, MAX_KINDS),
    reasons: listOf(reasons)
      .map((reason) => (typeof reason === "string" ? oneLine(reason, MAX_TEXT) : ""))
      .filter(Boolean)
      .slice(0, MAX_KINDS),
    ...(span && { words: span }),
    after: isWhole(after, -1, count - 1) ? after : -1,
    restore: restore === true,
    tighten: tighten === true,
  };
}

const isKind = (value: unknown): value is string => typeof value === "string" && KIND.test(value);

function readMarker(given: unknown, sentences: number): Snapshot["markers"] {
  const { at, sentence, name, kind } = isRecord(given) ? given : {};
  if (typeof at !== "number" || !Number.isFinite(at) || !isWhole(sentence, 0, sentences - 1)) {
    return [];
  }
  return [{ at, sentence, name: oneLine(name, MAX_TEXT), kind: isKind(kind) ? kind : "marker" }];
}

function readSuggestion(
  given: unknown,
  count: number,
  sentences: Snapshot["sentences"],
): Suggestion[] {
  const { kind, first, last, why, sentence } = isRecord(given) ? given : {};
  const words = spanOf([first, last], count);
  if ((kind !== "filler" && kind !== "retake") || !words) return [];
  const reason = oneLine(why, MAX_WHY) || kind;
  if (kind === "filler") return [{ kind, words, why: reason, sentence: null }];
  const whole = isWhole(sentence, 0, sentences.length - 1) ? sentences[sentence] : null;
  const isExact = whole?.first === words[0] && whole.last === words[1];
  return isExact ? [{ kind, words, why: reason, sentence: Number(sentence) }] : [];
}
