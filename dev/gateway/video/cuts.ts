/**
 * NAME     cuts: what an edit keeps of its recording
 * PURPOSE  One list of whole frames. The project, the captions and the movie are all made from it.
 */
import type { Rational } from "#main/editing/fcp/media-time.ts";
import type { Span } from "./sound.ts";
import { FILLERS, plainWord, type Word } from "./words.ts";

/** Frames of the recording. `to` is not included. */
export interface Kept {
  from: number;
  to: number;
}

/** How much of a pause stays, in seconds. */
const PAUSE_LEFT: ReadonlyMap<string, number> = new Map([
  ["light", 0.6],
  ["medium", 0.4],
  ["heavy", 0.2],
]);
const MIN_KEPT_S = 0.2;

export interface CutInput {
  frames: number;
  rate: Rational;
  words: readonly Word[];
  silences: readonly Span[];
  clarity: string;
  pauses: boolean;
  fillers: boolean;
}

export function keptOf(input: CutInput): Kept[] {
  const { frames, rate, clarity } = input;
  const left = PAUSE_LEFT.get(clarity);
  if (left === undefined) return [{ from: 0, to: frames }];
  const cuts: Span[] = [];
  if (input.pauses) {
    for (const [from, to] of input.silences) {
      if (to - from > left) cuts.push([from + left / 2, to - left / 2]);
    }
  }
  if (input.fillers) {
    for (const { w, start, end } of input.words) {
      if (FILLERS.has(plainWord(w))) cuts.push([start, end]);
    }
  }

  const frameAt = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const kept: Kept[] = [];
  let at = 0;
  for (const [from, to] of cuts.toSorted((a, b) => a[0] - b[0])) {
    if (frameAt(from) > at) kept.push({ from: at, to: frameAt(from) });
    at = Math.max(at, frameAt(to));
  }
  if (at < frames) kept.push({ from: at, to: frames });
  const shortest = frameAt(MIN_KEPT_S);
  const long = kept.filter(({ from, to }) => to - from >= shortest);
  return long.length > 0 ? long : [{ from: 0, to: frames }];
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

export function lengthOf(kept: readonly Kept[]): number {
  return kept.reduce((sum, { from, to }) => sum + to - from, 0);
}
