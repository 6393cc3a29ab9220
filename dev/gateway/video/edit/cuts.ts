/**
 * NAME     cuts: what an edit keeps of its recording
 * PURPOSE  One list of whole frames. The project, the captions and the movie are all made from it.
 * NOTES    A removal keeps its id when the edit is made again, so that a change by hand still finds it.
 */
import type { Rational } from "#main/editing/fcp/media-time.ts";
import type { SpanWire } from "#main/shared/render-spec-wire.ts";
import type { Span } from "../hearing/sound.ts";
import { FILLERS, plainWord, retakesIn, type Word } from "./words.ts";

/** Frames of the recording. `to` is not included. */
export interface Kept {
  from: number;
  to: number;
}

/** In seconds of the recording. */
export interface Removal {
  id: string;
  from: number;
  to: number;
  kind: "pause" | "filler" | "retake" | "cut";
  why: string;
  /** Inclusive. */
  words?: [number, number];
}

export interface Choices {
  clarity: string;
  pauses: boolean;
  fillers: boolean;
  retakes: boolean;
}

/** What the user changed. It outlasts every later change in words. */
export interface HandEdits {
  /** Ids of removals that were brought back. */
  restored: string[];
  /** How much of a pause stays, in seconds, by its id. */
  tightened: Record<string, number>;
  cut: { first: number; last: number; why: string }[];
}

export interface Recording {
  duration: number;
  /** The quiet frame edge near a moment, by `edgeKey`, as the app measured it. */
  edges: Readonly<Record<string, number>>;
  rate: Rational;
  words: readonly Word[];
  silences: readonly Span[];
  /** Of each second of the voice's own file, in dB. Null where nobody speaks. */
  loudness: readonly (number | null)[];
  /** The loudest moment of that file, in dB. */
  loudest: number;
}

/** How much of a pause stays, in seconds. */
export const PAUSE_LEFT: ReadonlyMap<string, number> = new Map([
  ["light", 0.6],
  ["medium", 0.4],
  ["heavy", 0.2],
]);
const MIN_KEPT_S = 0.2;

export function removalsOf(
  { words, silences }: Recording,
  { clarity, pauses, fillers, retakes }: Choices,
  { restored, tightened, cut }: HandEdits,
): Removal[] {
  const left = PAUSE_LEFT.get(clarity);
  const removals: Removal[] = [];
  for (const [from, to] of silences) {
    const id = `pause-${Math.round(from * 1000)}`;
    const stays = tightened[id] ?? (pauses ? left : undefined);
    if (stays === undefined || to - from <= stays) continue;
    removals.push({
      id,
      from: from + stays / 2,
      to: to - stays / 2,
      kind: "pause",
      why: "a long pause",
    });
  }
  for (const [at, { w, start, end }] of words.entries()) {
    if (left === undefined || !fillers || !FILLERS.has(plainWord(w))) continue;
    const id = `filler-${at}`;
    removals.push({ id, from: start, to: end, kind: "filler", why: "a filler", words: [at, at] });
  }
  for (const { first, last } of left !== undefined && retakes ? retakesIn(words) : []) {
    // With the pause before the next try.
    const [from, to] = [words[first]?.start ?? 0, words[last + 1]?.start ?? 0];
    const id = `retake-${first}`;
    const why = "said again";
    removals.push({ id, from, to, kind: "retake", why, words: [first, last] });
  }
  for (const { first, last, why } of cut) {
    const [from, to] = [words[first]?.start, words[last]?.end];
    if (from === undefined || to === undefined) continue;
    removals.push({ id: `cut-${first}-${last}`, from, to, kind: "cut", why, words: [first, last] });
  }
  return removals
    .filter(({ id }) => !restored.includes(id))
    .toSorted((a, b) => a.from - b.from || a.to - b.to);
}

export const edgeKey = (seconds: number): string => seconds.toFixed(3);

export function keptOf({ duration, rate, edges }: Recording, removals: readonly Removal[]): Kept[] {
  const frameAt = (seconds: number) =>
    edges[edgeKey(seconds)] ?? Math.round((seconds * rate.num) / rate.den);
  const frames = Math.floor((duration * rate.num) / rate.den);
  const kept: Kept[] = [];
  let at = 0;
  for (const { from, to } of removals) {
    if (frameAt(from) > at) kept.push({ from: at, to: frameAt(from) });
    at = Math.max(at, frameAt(to));
  }
  if (at < frames) kept.push({ from: at, to: frames });
  const shortest = frameAt(MIN_KEPT_S);
  const long = kept.filter(({ from, to }) => to - from >= shortest);
  return long.length > 0 ? long : [{ from: 0, to: frames }];
}

/** What one edit keeps and another doesn't. */
export function without(kept: readonly Kept[], others: readonly Kept[]): Kept[] {
  return others.reduce<Kept[]>(
    (left, { from, to }) =>
      left
        .flatMap((span) => [
          { from: span.from, to: Math.min(span.to, from) },
          { from: Math.max(span.from, to), to: span.to },
        ])
        .filter((span) => span.to > span.from),
    [...kept],
  );
}

/** The frame of the edit at which a frame of the recording plays, or null when it was cut. */
export function editFrame(kept: readonly Kept[], frame: number): number | null {
  let before = 0;
  for (const { from, to } of kept) {
    if (frame >= from && frame < to) return before + frame - from;
    before += to - from;
  }
  return null;
}

/** Where a stretch of the recording plays in the edit, or null when all of it was cut. */
export function editSpan(kept: readonly Kept[], from: number, to: number): SpanWire | null {
  const played = without([{ from, to }], without([{ from, to }], kept));
  const [first] = played;
  const start = first ? editFrame(kept, first.from) : null;
  return start === null ? null : { start, end: start + lengthOf(played) };
}

export function lengthOf(kept: readonly Kept[]): number {
  return kept.reduce((sum, { from, to }) => sum + to - from, 0);
}
