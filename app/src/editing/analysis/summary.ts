/**
 * NAME     summary: packs what was measured of a clip into 8 KB of JSON
 * PURPOSE  The video engine plans a film from the summaries of up to 2,000 clips.
 * SCOPE    packClipSummary and unpackClipSummary. Pure. It also runs on worker threads.
 * NOTES    The engine reads this format, so any change needs a new version. A long clip has fewer values a second.
 */
import type { QualityTrack } from "./quality.ts";
import { packSeries, unpackSeries } from "./signal.ts";
import type { SoundSummary } from "./sound/index.ts";

export interface PackedSeries {
  lo: number;
  hi: number;
  d: string;
}

type Packed<T, K extends keyof T> = Omit<T, K> & Record<K, PackedSeries>;

type QualitySeries =
  | "pan"
  | "jitter"
  | "subject"
  | "clipLo"
  | "clipHi"
  | "black"
  | "covered"
  | "sharp"
  | "bright";
type SoundSeries = "speech" | "wind" | "music" | "level";

export interface ClipSignatures {
  /** One picture a second, 16 hexadecimal digits each. */
  dhash: readonly string[];
  /** 32-bit numbers in rising order. */
  peaks: readonly number[];
}

export interface ClipSummary {
  v: 1;
  clip: string;
  q?: Packed<Omit<QualityTrack, "v" | "n">, QualitySeries>;
  s?: Packed<SoundSummary, SoundSeries> & { level_rate: number };
  sig?: { dhash_rate: number; dhash: string; peaks: string };
  /** Size of the JSON text without this field. */
  bytes: number;
}

export interface ClipMeasures {
  clip: string;
  quality?: Omit<QualityTrack, "v" | "n"> | null;
  sound?: SoundSummary | null;
  signatures?: ClipSignatures | null;
}

export const SUMMARY_VERSION = 1;
export const SUMMARY_MAX_BYTES = 8192;
/** What the `bytes` field itself takes. */
const BYTES_FIELD = 16;
const STEPS = 24;
const LEVEL_RATE = 10;
const MAX_BURSTS = 64;
const MIN_PEAKS = 16;
const HASH_DIGITS = 16;

export function packClipSummary(measures: ClipMeasures): ClipSummary {
  for (let step = 0; step < STEPS; step++) {
    const summary = summaryAt(step, measures);
    const bytes = Buffer.byteLength(JSON.stringify(summary));
    if (bytes + BYTES_FIELD <= SUMMARY_MAX_BYTES) return { ...summary, bytes };
  }
  throw new RangeError("the summary does not fit in 8 KB");
}

/** How many values become one at a step, and how many sound hashes are kept. */
interface Thinning {
  level: number;
  /** For series with two values a second. */
  half: number;
  /** For series with one value a second. */
  whole: number;
  peaks: number;
}

function summaryAt(
  step: number,
  { clip, quality, sound, signatures }: ClipMeasures,
): Omit<ClipSummary, "bytes"> {
  const thin: Thinning = {
    level: step === 0 ? 1 : 5 * 2 ** Math.max(0, step - 2),
    half: step < 2 ? 1 : 2 ** (step - 1),
    whole: step < 3 ? 1 : 2 ** (step - 2),
    peaks: Math.max(MIN_PEAKS, 256 >> Math.max(0, step - 2)),
  };
  return {
    v: SUMMARY_VERSION,
    clip,
    ...(quality && { q: packQuality(quality, thin) }),
    ...(sound && { s: packSound(sound, thin) }),
    ...(signatures && { sig: packSignatures(signatures, thin) }),
  };
}

function packQuality(
  track: NonNullable<ClipMeasures["quality"]>,
  { half, whole }: Thinning,
): NonNullable<ClipSummary["q"]> {
  const clear = track.sharp.map((value) => Math.log10(1 + Math.max(0, value)));
  return {
    rate: track.rate / half,
    fps: track.fps,
    jitter_from: track.jitter_from,
    jitter_rms: rounded(track.jitter_rms, 4),
    handling: track.handling,
    sharp_median: rounded(track.sharp_median, 2),
    bright_median: rounded(track.bright_median, 1),
    pan: packed(means(track.pan, half), 0, 2),
    jitter: packed(means(track.jitter, half), 0, track.jitter_from === "gyro" ? 4 : 2),
    subject: packed(means(track.subject, half), 0, 0.5),
    clipLo: packed(means(track.clipLo, half), 0, 1),
    clipHi: packed(means(track.clipHi, half), 0, 1),
    black: packed(peaksOf(track.black, half), 0, 1),
    covered: packed(peaksOf(track.covered, half), 0, 1),
    sharp_rate: track.sharp_rate / whole,
    sharp: packed(means(clear, whole), 0, 4),
    bright: packed(means(track.bright, whole), 0, 255),
  };
}

function packSound(sound: SoundSummary, { half, level }: Thinning): NonNullable<ClipSummary["s"]> {
  return {
    win_rate: sound.win_rate / half,
    level_rate: LEVEL_RATE / level,
    stereo: sound.stereo,
    dur_s: rounded(sound.dur_s, 3),
    speech: packed(means(sound.speech, half), 0, 1),
    wind: packed(means(sound.wind, half), 0, 1),
    music: packed(means(sound.music, half), 0, 1),
    level: packed(means(sound.level, level), -90, 0),
    bursts: sound.bursts.slice(0, MAX_BURSTS),
    clipped: rounded(sound.clipped, 5),
    hum: sound.hum,
    music_present: sound.music_present,
    speech_s: sound.speech_s,
  };
}

function packSignatures(
  { dhash, peaks }: ClipSignatures,
  { whole, peaks: most }: Thinning,
): NonNullable<ClipSummary["sig"]> {
  const kept = peaks.slice(0, most);
  const bytes = Buffer.alloc(kept.length * 4);
  for (const [i, peak] of kept.entries()) bytes.writeUInt32LE(peak, i * 4);
  return {
    dhash_rate: 1 / whole,
    dhash: dhash.filter((_, i) => i % whole === 0).join(""),
    peaks: bytes.toString("base64"),
  };
}

function packed(values: ArrayLike<number>, lo: number, hi: number): PackedSeries {
  return { lo, hi, d: packSeries(values, lo, hi) };
}

function means(values: ArrayLike<number>, factor: number): ArrayLike<number> {
  return thinned(values, factor, (run) => run.reduce((sum, one) => sum + one, 0) / run.length);
}

function peaksOf(values: ArrayLike<number>, factor: number): ArrayLike<number> {
  return thinned(values, factor, (run) => Math.max(...run));
}

function thinned(
  values: ArrayLike<number>,
  factor: number,
  sumUp: (run: number[]) => number,
): ArrayLike<number> {
  if (factor <= 1) return values;
  const all = Array.from(values);
  const count = Math.ceil(all.length / factor);
  return Array.from({ length: count }, (_, i) => sumUp(all.slice(i * factor, (i + 1) * factor)));
}

function rounded(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals;
}

type Unpacked<T, K extends string> = Omit<T, K> & Record<K, number[]>;

export interface UnpackedSummary {
  v: number;
  clip: string;
  q?: Unpacked<NonNullable<ClipSummary["q"]>, QualitySeries>;
  s?: Unpacked<NonNullable<ClipSummary["s"]>, SoundSeries>;
  sig?: { dhash_rate: number; dhash: string[]; peaks: number[] };
}

/** Reads the series back, at the rates that they were packed at. */
export function unpackClipSummary({ v, clip, q, s, sig }: ClipSummary): UnpackedSummary {
  const series = ({ d, lo, hi }: PackedSeries) => unpackSeries(d, lo, hi);
  return {
    v,
    clip,
    ...(q && {
      q: {
        ...q,
        pan: series(q.pan),
        jitter: series(q.jitter),
        subject: series(q.subject),
        clipLo: series(q.clipLo),
        clipHi: series(q.clipHi),
        black: series(q.black),
        covered: series(q.covered),
        sharp: series(q.sharp).map((value) => 10 ** value - 1),
        bright: series(q.bright),
      },
    }),
    ...(s && {
      s: {
        ...s,
        speech: series(s.speech),
        wind: series(s.wind),
        music: series(s.music),
        level: series(s.level),
      },
    }),
    ...(sig && { sig: { ...sig, ...unpackHashes(sig) } }),
  };
}

function unpackHashes({ dhash, peaks }: NonNullable<ClipSummary["sig"]>): {
  dhash: string[];
  peaks: number[];
} {
  const bytes = Buffer.from(peaks, "base64");
  const hashes = Math.floor(dhash.length / HASH_DIGITS);
  return {
    dhash: Array.from({ length: hashes }, (_, i) =>
      dhash.slice(i * HASH_DIGITS, (i + 1) * HASH_DIGITS),
    ),
    peaks: Array.from({ length: Math.floor(bytes.length / 4) }, (_, i) =>
      bytes.readUInt32LE(i * 4),
    ),
  };
}
