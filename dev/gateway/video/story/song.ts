/**
 * NAME     song: finds the beat of a song in its measures
 * PURPOSE  A film to a song is cut on its beats. The sound itself never leaves the computer.
 */
import {
  BANDS,
  FRAME_HZ,
  type MusicFeatures,
  ONSET_HZ,
} from "#main/editing/analysis/song/format.ts";
import type { SongFact } from "#main/shared/story-wire.ts";
import type { Storyboard } from "#main/shared/video-wire.ts";

export interface Beat {
  bpm: number;
  /** The first beat, in seconds of the song. */
  first: number;
}

const SLOWEST_BPM = 70;
const FASTEST_BPM = 180;
const BEATS_PER_BAR = 4;
const BARS_PER_PHRASE = 4;

function beatOf({ onset }: Pick<MusicFeatures, "onset">): Beat | null {
  const raw = [...Buffer.from(onset, "base64")];
  const mean = raw.reduce((sum, value) => sum + value, 0) / Math.max(1, raw.length);
  const rises = raw.map((value) => Math.max(0, value - mean));
  const [shortest, longest] = [FASTEST_BPM, SLOWEST_BPM].map((bpm) => (60 * ONSET_HZ) / bpm);
  if (!shortest || !longest || raw.length < longest * 4) return null;

  /** How much falls on the beats of a grid. Between two values it is read in proportion. */
  const onGrid = (period: number, phase: number) => {
    let [sum, count] = [0, 0];
    for (let at = phase; at < rises.length - 1; at += period, count += 1) {
      const whole = Math.floor(at);
      const part = at - whole;
      sum += (rises[whole] ?? 0) * (1 - part) + (rises[whole + 1] ?? 0) * part;
    }
    return sum / Math.max(1, count);
  };
  let best = { period: 0, phase: 0, match: 0 };
  const search = (from: number, to: number, step: number) => {
    for (let period = from; period <= to; period += step)
      for (let phase = 0; phase < period; phase += 1) {
        const match = onGrid(period, phase);
        if (match > best.match) best = { period, phase, match };
      }
  };
  search(shortest, longest, 0.25);
  if (best.match === 0) return null;
  const { period } = best;
  search(period - 0.25, period + 0.25, 0.01);
  return { bpm: (60 * ONSET_HZ) / best.period, first: best.phase / ONSET_HZ };
}

export interface Song {
  file: string;
  duration: number;
  channels: number;
  rate: number;
  beat: Beat | null;
  /** How loud each second is, in steps of half a dB. */
  levels: number[];
}

export function songOf({ features, ...song }: SongFact): Song {
  const bands = [...Buffer.from(features.bands, "base64")];
  const perSecond = BANDS * FRAME_HZ;
  const levels = Array.from({ length: Math.ceil(bands.length / perSecond) }, (_, at) => {
    const part = bands.slice(at * perSecond, (at + 1) * perSecond);
    return Math.round(part.reduce((sum, value) => sum + value, 0) / part.length);
  });
  return {
    file: song.file,
    duration: song.duration_s,
    channels: song.audio_channels ?? 2,
    rate: song.audio_rate ?? 48_000,
    beat: beatOf(features),
    levels,
  };
}

/** The song's clock over a film of that length. Its sections change every four bars at most. */
export function songClock({ beat, levels }: Song, length: number): Storyboard["clock"] {
  if (!beat) return { kind: "song", length_s: length };
  const { bpm, first } = beat;
  const bar = (BEATS_PER_BAR * 60) / bpm;
  const bars = Math.max(1, Math.round(length / bar));
  const phrase = BARS_PER_PHRASE * bar;
  const loudness = Array.from({ length: Math.ceil(bars / BARS_PER_PHRASE) }, (_, at) => {
    const part = levels.slice(...[at, at + 1].map((one) => Math.round(first + one * phrase)));
    return part.reduce((sum, value) => sum + value, 0) / Math.max(1, part.length);
  });
  const middle = (Math.min(...loudness) + Math.max(...loudness)) / 2;
  const sections: { label: string; s: number; e: number }[] = [];
  for (const [at, level] of loudness.entries()) {
    const label = level >= middle ? "full" : "calm";
    const last = sections.at(-1);
    const [s, e] = [at * phrase, Math.min(length, (at + 1) * phrase)];
    if (last?.label === label) last.e = e;
    else if (e > s) sections.push({ label, s, e });
  }
  return { kind: "song", length_s: length, bpm, bars, sections };
}
