/**
 * NAME     model: an open edit's words, the selection, and the changes that wait for the next version
 * SCOPE    createModel, wordStates, and the selection
 */
import { RUN_ID } from "../edit-rules.ts";
import { clockText, counted } from "../text.ts";
import type { CutRecord, Snapshot, Span } from "./read-snapshot.ts";

export type NewChange = CutChange | RestoreChange | TightenChange;
export type Change = { id: string } & NewChange;
export interface CutChange {
  kind: "cut";
  words: Span;
  /** Set when whole sentences are cut. */
  sentences: Span | null;
  why: string;
  /** The words fold away once the version is made. Otherwise they stay, crossed out. */
  hide: boolean;
}
export interface RestoreChange {
  kind: "restore";
  removal_id: string;
}
export interface TightenChange {
  kind: "tighten";
  removal_id: string;
  keep_ms: number;
}

export interface TranscriptModel {
  readonly snap: Snapshot;
  readonly runId: string | null;
  /** For each word, the index of its cut, or -1. */
  readonly cutOf: Int32Array;
  readonly sentenceOf: Int32Array;
  /** 1 for the words of the user's own changes. */
  readonly locked: Uint8Array;
  sel: { anchor: number; focus: number } | null;
  /** Oldest first. */
  pending: Change[];
  /** The words that are folded away, if they are cut. */
  hidden: Span[];
  /** The changes that the lane has taken. */
  sent: string | null;
  seq: number;
}

export const overlaps = ([a, b]: Span, [c, d]: Span): boolean => a <= d && c <= b;
export const isInside = ([a, b]: Span, [c, d]: Span): boolean => a >= c && b <= d;

export function createModel(
  snap: Snapshot,
  { runId, hidden = [] }: { runId?: string; hidden?: readonly unknown[] } = {},
): TranscriptModel {
  const count = snap.words.length;
  const cutOf = new Int32Array(count).fill(-1);
  const sentenceOf = new Int32Array(count);
  const locked = new Uint8Array(count);
  snap.removals.forEach(({ words }, index) => words && cutOf.fill(index, words[0], words[1] + 1));
  snap.sentences.forEach(({ first, last }, index) => sentenceOf.fill(index, first, last + 1));
  for (const [first, last] of snap.locks) locked.fill(1, first, last + 1);
  return {
    snap,
    runId: runId !== undefined && RUN_ID.test(runId) ? runId : null,
    cutOf,
    sentenceOf,
    locked,
    sel: null,
    pending: [],
    hidden: hidden.filter((range) => isRange(range, count)),
    sent: null,
    seq: 0,
  };
}

function isRange(range: unknown, count: number): range is Span {
  if (!Array.isArray(range) || range.length !== 2) return false;
  const [first, last]: unknown[] = range;
  return [first, last].every(Number.isInteger) && Number(first) >= 0 && isOrdered(range, count);
}
const isOrdered = ([first, last]: readonly unknown[], count: number): boolean =>
  Number(first) <= Number(last) && Number(last) < count;

export interface WordStates {
  /** The next version holds the word. */
  kept: (word: number) => boolean;
  /** The word is not painted. */
  folded: (word: number) => boolean;
  /** The waiting cut that holds the word. */
  waiting: (word: number) => CutChange | undefined;
  comesBack: (removalId: string) => boolean;
  isFolded: (cut: CutRecord) => boolean;
}

/** Worked out once for each operation, so that a long transcript stays quick. */
export function wordStates({ snap, cutOf, pending, hidden }: TranscriptModel): WordStates {
  const back = new Set(pending.flatMap((it) => (it.kind === "restore" ? [it.removal_id] : [])));
  const cuts = pending.filter((it) => it.kind === "cut");
  const waitingOf = new Int32Array(snap.words.length).fill(-1);
  cuts.forEach(({ words }, index) => waitingOf.fill(index, words[0], words[1] + 1));
  const isHidden = new Uint8Array(snap.words.length);
  for (const [first, last] of hidden) isHidden.fill(1, first, last + 1);
  const foldedCuts = snap.removals.map(
    ({ id, words }) =>
      words !== undefined &&
      !back.has(id) &&
      !isHidden.subarray(words[0], words[1] + 1).includes(0),
  );
  const isOut = (word: number): boolean => {
    const cut = snap.removals[cutOf[word] ?? -1];
    return cut !== undefined && !back.has(cut.id);
  };
  const waiting = (word: number) => cuts[waitingOf[word] ?? -1];
  return {
    waiting,
    kept: (word) => !isOut(word) && !waiting(word),
    folded: (word) => foldedCuts[cutOf[word] ?? -1] === true,
    comesBack: (removalId) => back.has(removalId),
    isFolded: ({ words }) => words !== undefined && foldedCuts[cutOf[words[0]] ?? -1] === true,
  };
}

/** Takes a range out of the folded ones. */
export function unfold(m: TranscriptModel, [first, last]: Span): void {
  m.hidden = m.hidden.flatMap(([from, to]): Span[] => {
    if (!overlaps([from, to], [first, last])) return [[from, to]];
    const left: Span[] = from < first ? [[from, first - 1]] : [];
    return to > last ? [...left, [last + 1, to]] : left;
  });
}

// ---- Selection

export function selection({ sel }: TranscriptModel): { first: number; last: number } | null {
  if (!sel) return null;
  return { first: Math.min(sel.anchor, sel.focus), last: Math.max(sel.anchor, sel.focus) };
}

export function selectedSpan(m: TranscriptModel): Span | null {
  const range = selection(m);
  return range && [range.first, range.last];
}

const held = ({ snap }: TranscriptModel, word: number): number =>
  Math.min(snap.words.length - 1, Math.max(0, word));

export function select(m: TranscriptModel, word: number, { extend = false } = {}): void {
  const focus = held(m, word);
  m.sel = { anchor: extend && m.sel ? m.sel.anchor : focus, focus };
}

export function selectRange(m: TranscriptModel, first: number, last: number): void {
  m.sel = { anchor: held(m, first), focus: held(m, last) };
}

export function clearSelection(m: TranscriptModel): void {
  m.sel = null;
}

/** An infinite `delta` goes to the first or the last word. Folded words are stepped over. */
export function move(m: TranscriptModel, delta: number, { extend = false } = {}) {
  const end = m.snap.words.length - 1;
  const start = delta > 0 ? 0 : end;
  const from = m.sel || !Number.isFinite(delta) ? (m.sel?.focus ?? start) + delta : start;
  const wanted = Math.min(end, Math.max(0, from));
  const { folded } = wordStates(m);
  const seek = (step: number): number | null => {
    let at = wanted;
    while (at >= 0 && at <= end && folded(at)) at += step;
    return at >= 0 && at <= end ? at : null;
  };
  const step = delta > 0 ? 1 : -1;
  const target = seek(step) ?? seek(-step);
  if (target !== null) select(m, target, { extend });
  return selection(m);
}

/** Says what is selected, for the line under the transcript. */
export function selectionText(m: TranscriptModel): string {
  const range = selectedSpan(m);
  if (!range) return "Select words with the mouse, or with the arrow keys.";
  const { words } = m.snap;
  const [first, last] = range;
  const at = clockText(words[first]?.start);
  return `${counted(last - first + 1, "word")} selected, at ${at}: ${quoted(m, range)}`;
}

const QUOTED_WORDS = 8;

/** In quotes. The middle of a long passage is left out. */
export function quoted({ snap }: TranscriptModel, [first, last]: Span): string {
  const said = (from: number, to: number) =>
    snap.words
      .slice(from, to)
      .map(({ w }) => w)
      .join(" ");
  if (last - first < QUOTED_WORDS) return `“${said(first, last + 1)}”`;
  return `“${said(first, first + 5)} … ${said(last - 1, last + 1)}”`;
}
