/**
 * NAME     synth-voice: made-up syllables for a line without loudness levels
 * PURPOSE  Moxel never stands with a still face while sound plays.
 * SCOPE    Exports createSynth and synthSeed, for the voice layer. Pure.
 */
import { firstLate } from "./curves.ts";
import { between, createRandom } from "./random.ts";
import type { Pause, Rhythm, Syllable } from "./voice-levels.ts";

export interface SynthVoice extends Rhythm {
  /** Makes syllables until they reach this line time. */
  extendTo(ms: number): void;
}

export const SYNTH = Object.freeze({
  /** Syllables a second. */
  rate: 4.6,
  jitter: 0.25,
  /** The voiced share of a syllable's period. */
  duty: 0.85,
  stress: 1,
  amp: [0.5, 0.8],
  /** Syllables in a phrase, and the pause after it in ms. */
  phrase: [5, 11],
  gap: [180, 420],
  aheadMs: 600,
} as const);

/** Each line of a core gets its own syllables. */
export function synthSeed(coreSeed: number, gen: number | null): number {
  return (coreSeed ^ Math.imul((gen ?? 0) + 1, 2_654_435_761)) >>> 0;
}

export function createSynth(seed: number, startMs: number): SynthVoice {
  const random = createRandom(seed);
  const nuclei: (Syllable & { start: number; voicedMs: number })[] = [];
  const gaps: Pause[] = [];
  let reach = startMs;

  function addPhrase(): void {
    const [shortest, longest] = SYNTH.phrase;
    const length = shortest + Math.floor(random() * (longest - shortest + 1));
    const stressed = Math.floor(random() * length);
    let voicedUntil = reach;
    for (let i = 0; i < length; i++) {
      const period = (1000 / SYNTH.rate) * (1 - SYNTH.jitter + 2 * SYNTH.jitter * random());
      const [voicedMs, stress] = [period * SYNTH.duty, i === stressed];
      const s = stress ? SYNTH.stress : between(random, SYNTH.amp);
      nuclei.push({ start: reach, voicedMs, t: reach + voicedMs / 2, s, stress, phrase: i === 0 });
      voicedUntil = reach + voicedMs;
      reach += period;
    }
    reach += between(random, SYNTH.gap);
    gaps.push({ t0: voicedUntil, t1: reach });
  }

  return {
    nuclei,
    gaps,
    extendTo(ms) {
      while (reach < ms) addPhrase();
    },
    levelAt(ms) {
      const syllable = nuclei[firstLate(nuclei, ({ start }) => start > ms) - 1];
      if (!syllable || ms >= syllable.start + syllable.voicedMs) return 0;
      return syllable.s * Math.sin((Math.PI * (ms - syllable.start)) / syllable.voicedMs) ** 2;
    },
  };
}
