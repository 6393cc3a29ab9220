/**
 * NAME     speech: what is said in a clip, and how its sound is lined up with another camera's
 */
import type { SoundWindow, Transcript } from "#main/shared/video-wire.ts";
import { sentencesOf, wordsOf } from "../edit/words.ts";
import type { Shot, Spans } from "./clips.ts";

const LONGEST_S = 10;
const MAX_QUOTES = 3;

/** A moment of the joined spans, in the clip's own seconds. */
function inClip(spans: Readonly<Spans>, moment: number): number {
  let before = 0;
  for (const [from, to] of spans) {
    if (moment <= before + to - from) return from + moment - before;
    before += to - from;
  }
  return spans.at(-1)?.[1] ?? 0;
}

/** A moment for each sentence that is short enough to be shown whole. */
export function quotesOf(
  clip: { id: string; duration: number },
  spans: Readonly<Spans>,
  transcript: Transcript,
): Shot[] {
  const words = wordsOf(transcript);
  return sentencesOf(words)
    .flatMap(({ first, last }, at): Shot[] => {
      const [start, end] = [words[first]?.start ?? 0, words[last]?.end ?? 0];
      const from = Math.max(0, inClip(spans, start) - 0.2);
      const to = Math.min(clip.duration, inClip(spans, end) + 0.3);
      if (to - from > LONGEST_S || to <= from) return [];
      const said = words.slice(first, last + 1).map(({ w }) => w);
      const shot = { id: `${clip.id}.q${at + 1}`, clip: clip.id, from, to };
      return [{ ...shot, score: 1, energy: 0.5, said: said.join(" ") }];
    })
    .slice(0, MAX_QUOTES);
}

const SPEECH_DB = -20;
const MOST_DB = 12;

/** What brings a stretch of speech to the film's own level. */
export function gainFor(windows: readonly SoundWindow[]): number {
  const levels = windows.flatMap((window) => window.levels).toSorted((a, b) => b - a);
  const loud = levels[Math.floor(levels.length / 4)] ?? SPEECH_DB;
  return Math.max(-MOST_DB, Math.min(MOST_DB, Math.round(SPEECH_DB - loud)));
}

/** A camera's clock is further off than this only by whole hours, which nothing here mends. */
const MAX_OFF_S = 30;
/** How much of each clip's beginning is compared. */
export const COMPARED_S = 120;
const ENVELOPE_RATE = 100;
const ALIKE = 0.4;

/**
 * How much later the second clip began than the first, by what both heard. Null when they heard different things.
 * Takes their onset envelopes. `nominal` is what their clocks say.
 */
export function lagBetween(first: string, second: string, nominal: number): number | null {
  const [a, b] = [first, second].map((env) => {
    const values = [...Buffer.from(env, "base64")];
    const mean = values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length);
    return values.map((value) => value - mean);
  });
  if (!a || !b) return null;
  const rate = ENVELOPE_RATE;
  let best = { lag: 0, match: 0 };
  const middle = Math.round(nominal * rate);
  for (let lag = middle - MAX_OFF_S * rate; lag <= middle + MAX_OFF_S * rate; lag += 1) {
    const from = Math.max(0, lag);
    const to = Math.min(a.length, lag + b.length);
    if (to - from < 5 * rate) continue;
    let [both, own, other] = [0, 0, 0];
    for (let at = from; at < to; at += 1) {
      const [x = 0, y = 0] = [a[at], b[at - lag]];
      both += x * y;
      own += x * x;
      other += y * y;
    }
    const match = own > 0 && other > 0 ? both / Math.sqrt(own * other) : 0;
    if (match > best.match) best = { lag, match };
  }
  return best.match >= ALIKE ? best.lag / rate : null;
}
