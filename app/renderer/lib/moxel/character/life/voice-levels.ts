/**
 * NAME     voice-levels: stores a line's loudness levels, and turns them into a rhythm
 * PURPOSE  Levels arrive in batches and in audio time; the face needs syllables in wall time.
 * SCOPE    Exports LevelStore, for the voice layer.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { LEVEL_OFFSET_DB } from "../../audio/voice-envelope/levels.ts";
import {
  HOP_MAX_MS,
  HOP_MIN_MS,
  HOP_MS,
  MAX_ENV,
  MAX_LEVEL,
} from "../../audio/voice-envelope/messages.ts";
import { type analyse, envAt } from "../../audio/voice-envelope/syllables.ts";

export interface EnvelopeLibrary {
  analyse: typeof analyse;
  HOP_MS?: number;
}

/** Times are wall-clock ms after the line's first sample. */
export interface Syllable {
  t: number;
  s: number;
  stress: boolean;
  /** It opens a phrase. */
  phrase: boolean;
}
export interface Pause {
  t0: number;
  t1: number;
}
export interface Rhythm {
  readonly nuclei: readonly Syllable[];
  readonly gaps: readonly Pause[];
  /** The loudness within 0..1. */
  levelAt(ms: number): number;
}
export interface MeasuredRhythm extends Rhythm {
  durMs: number;
}

/** Ten minutes of audio. A stamp decides where levels land, so the store needs a bound. */
const MAX_STORED = 5 * MAX_ENV;

export class LevelStore {
  #levels = new Uint8Array(0);
  #count = 0;
  #peak = 0;
  /** Wall-clock ms per level, from the first batch. */
  #hopMs: number | null = null;

  get isEmpty(): boolean {
    return this.#count === 0;
  }

  /** Places a batch `offsetMs` after the line's start, or else after the levels already held. */
  add(batch: ArrayLike<number>, offsetMs: number | undefined, hopMs = HOP_MS): void {
    this.#hopMs ??= clamp(hopMs, HOP_MIN_MS, HOP_MAX_MS);
    const first = offsetMs === undefined ? this.#count : Math.round(offsetMs / this.#hopMs);
    if (first >= MAX_STORED) return;
    const end = Math.min(first + batch.length, MAX_STORED);
    if (end > this.#levels.length) {
      const grown = new Uint8Array(Math.max(end, 2 * this.#levels.length));
      grown.set(this.#levels);
      this.#levels = grown;
    }
    for (let i = Math.max(0, first); i < end; i++) {
      const level = clamp(Math.round(batch[i - first] ?? 0) || 0, 0, MAX_LEVEL);
      this.#levels[i] = level;
      this.#peak = Math.max(this.#peak, level);
    }
    this.#count = Math.max(this.#count, end);
  }

  /** Analyses the levels from line time `fromMs` on. Returns null if the detectors throw. */
  measure(library: EnvelopeLibrary, fromMs = 0): MeasuredRhythm | null {
    const hopMs = this.#hopMs ?? HOP_MS;
    const first = clamp(Math.floor(fromMs / hopMs), 0, this.#count);
    const levels = this.#levels.subarray(first, this.#count);
    // The detectors are tuned in audio time, whatever the playback rate.
    const options = { hopMs: library.HOP_MS ?? HOP_MS, peakDb: this.#peak - LEVEL_OFFSET_DB };
    const found = attempt(() => library.analyse(levels, options));
    if (!found) return null;

    const lineTime = (audioMs: number) => (first + audioMs / options.hopMs) * hopMs;
    let phrasesPassed = 0;
    const nuclei = found.nuclei.map(({ t, s, stress }, i) => {
      const before = phrasesPassed;
      while ((found.phrases[phrasesPassed]?.t ?? Infinity) <= t) phrasesPassed++;
      return { t: lineTime(t), s, stress, phrase: i === 0 || phrasesPassed > before };
    });
    return {
      nuclei,
      gaps: found.gaps
        .filter(({ i0 }) => i0 > 0)
        .map(({ t0, t1 }) => ({ t0: lineTime(t0), t1: lineTime(t1) })),
      durMs: this.#count * hopMs,
      levelAt: (ms) => envAt(found.env, ms - first * hopMs, hopMs),
    };
  }
}
