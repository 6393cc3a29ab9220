/**
 * NAME     measure: measures the attacks, the harmony and the loudness of a song
 * PURPOSE  The video engine cuts to the beat and fits sounds to the key, without hearing the song.
 * SCOPE    Pure. It also runs on worker threads, so it imports nothing of the platform.
 */
import { hann, rmsOf } from "../signal.ts";
import {
  BAND_EDGES_HZ,
  BAND_FLOOR_DB,
  BANDS,
  CHROMA_BINS,
  FRAME_HZ,
  ONSET_HZ,
  SAMPLE_RATE,
  type SongMeasures,
} from "./format.ts";

const ONSET_N = 1024;
const ONSET_BAND_LO_HZ = 30;
const ONSET_BANDS_PER_OCTAVE = 4;
const ONSET_FLOOR_DB = -80;
/** In frames. A rise is measured over 20 ms. */
const ONSET_LAG = 2;
/** In frames. A window reaches an attack before its centre does. */
const ONSET_DELAY = 1;
/** The same music at another level gives the same onsets. */
const ONSET_REF_RMS = 0.1;
const SILENT_RMS = 1e-6;

const CHROMA_N = 4096;
const CHROMA_LO_HZ = 55;
const CHROMA_HI_HZ = 5000;
/** A quieter frame has no harmony. */
const CHROMA_GATE_DB = -70;
const INNER_EDGES_HZ = BAND_EDGES_HZ.slice(1, -1);
const A4 = { hz: 440, note: 69 };

/** Takes samples from -1 to 1 at `SAMPLE_RATE`, in one channel. */
export function musicFeaturesFromPcm(x: Float32Array | Float64Array): SongMeasures {
  const duration = x.length / SAMPLE_RATE;
  return {
    duration_s: Math.round(duration * 1e6) / 1e6,
    onset: onsetsOf(x, countOf(duration, ONSET_HZ)),
    ...harmonyOf(x, countOf(duration, FRAME_HZ)),
  };
}

function countOf(duration: number, rate: number): number {
  return Math.floor(duration * rate + 1e-9) + 1;
}

// ---- Attacks

function onsetsOf(x: ArrayLike<number>, count: number): Float64Array {
  const analyser = createAnalyser(ONSET_N);
  const rms = rmsOf(x);
  const gain = rms > SILENT_RMS ? ONSET_REF_RMS / rms : 1;
  const { bandOf, bands } = quarterOctaves();

  const onsets = new Float64Array(count);
  const sums = new Float64Array(bands);
  const levels = Array.from({ length: ONSET_LAG + 1 }, () => new Float64Array(bands));
  for (let i = 0; i + ONSET_DELAY < count; i++) {
    const power = spectrumAt(x, Math.round((i * SAMPLE_RATE) / ONSET_HZ), analyser);
    sums.fill(0);
    for (let bin = 1; bin < power.length; bin++) {
      const band = bandOf[bin] ?? -1;
      if (band >= 0) sums[band] = (sums[band] ?? 0) + (power[bin] ?? 0);
    }
    const now = levels[i % levels.length] ?? sums;
    const before = levels[(i + 1) % levels.length] ?? sums;
    let rise = 0;
    for (let band = 0; band < bands; band++) {
      const level = Math.max(ONSET_FLOOR_DB, powerDb((sums[band] ?? 0) * gain ** 2, analyser));
      now[band] = level;
      rise += Math.max(0, level - (before[band] ?? 0));
    }
    if (i >= ONSET_LAG) onsets[i + ONSET_DELAY] = rise / bands;
  }
  return onsets;
}

/** Low quarter octaves that hold no bin are left out. A bin below them has the band -1. */
function quarterOctaves(): { bandOf: Int16Array; bands: number } {
  const bandOf = new Int16Array(ONSET_N / 2 + 1).fill(-1);
  let bands = 0;
  let last = -1;
  for (let bin = 1; bin < bandOf.length; bin++) {
    const octaves = Math.log2((bin * SAMPLE_RATE) / ONSET_N / ONSET_BAND_LO_HZ);
    if (octaves < 0) continue;
    const quarter = Math.floor(ONSET_BANDS_PER_OCTAVE * octaves);
    if (quarter !== last) bands++;
    last = quarter;
    bandOf[bin] = bands - 1;
  }
  return { bandOf, bands };
}

// ---- Harmony and loudness

function harmonyOf(x: ArrayLike<number>, count: number): Pick<SongMeasures, "chroma" | "bands"> {
  const analyser = createAnalyser(CHROMA_N);
  const frequencies = Float64Array.from(
    { length: CHROMA_N / 2 + 1 },
    (_, bin) => (bin * SAMPLE_RATE) / CHROMA_N,
  );
  const bandOf = frequencies.map((hz) => INNER_EDGES_HZ.filter((edge) => edge <= hz).length);
  const pitches = frequencies.map((hz) =>
    hz >= CHROMA_LO_HZ && hz <= CHROMA_HI_HZ ? 12 * Math.log2(hz / A4.hz) + A4.note : 0,
  );

  const chroma = new Float64Array(count * CHROMA_BINS);
  const bands = new Float64Array(count * BANDS);
  const sums = new Float64Array(BANDS);
  for (let frame = 0; frame < count; frame++) {
    const power = spectrumAt(x, Math.round((frame * SAMPLE_RATE) / FRAME_HZ), analyser);
    sums.fill(0);
    for (let bin = 1; bin < power.length; bin++) {
      const band = bandOf[bin] ?? 0;
      sums[band] = (sums[band] ?? 0) + (power[bin] ?? 0);
    }
    let total = 0;
    for (const [band, sum] of sums.entries()) {
      total += sum;
      bands[frame * BANDS + band] = Math.max(BAND_FLOOR_DB, powerDb(sum, analyser));
    }
    if (powerDb(total, analyser) <= CHROMA_GATE_DB) continue;
    addPeaks(chroma.subarray(frame * CHROMA_BINS, (frame + 1) * CHROMA_BINS), power, pitches);
  }
  return { chroma, bands };
}

/** Only peaks count, so that drums and noise hardly do. */
function addPeaks(classes: Float64Array, power: Float64Array, pitches: Float64Array): void {
  for (let bin = 2; bin < power.length - 2; bin++) {
    const pitch = pitches[bin] ?? 0;
    const own = power[bin] ?? 0;
    if (pitch === 0 || own <= (power[bin - 1] ?? 0) || own < (power[bin + 1] ?? 0)) continue;
    const note = Math.floor(pitch);
    const magnitude = Math.sqrt(own);
    const [low, high] = [note % CHROMA_BINS, (note + 1) % CHROMA_BINS];
    classes[low] = (classes[low] ?? 0) + magnitude * (note + 1 - pitch);
    classes[high] = (classes[high] ?? 0) + magnitude * (pitch - note);
  }
  const top = Math.max(...classes);
  if (top > 0) for (const [i, value] of classes.entries()) classes[i] = value / top;
}

// ---- Spectra

interface Analyser {
  n: number;
  window: Float64Array;
  /** The sum of the window's squares. */
  sumW2: number;
  re: Float64Array;
  im: Float64Array;
  power: Float64Array;
  transform: Transform;
}

type Transform = (re: Float64Array, im: Float64Array) => void;

function createAnalyser(n: number): Analyser {
  const window = hann(n);
  return {
    n,
    window,
    sumW2: window.reduce((sum, weight) => sum + weight ** 2, 0),
    re: new Float64Array(n),
    im: new Float64Array(n),
    power: new Float64Array(n / 2 + 1),
    transform: fftPlan(n),
  };
}

/** Returns the power of each bin, in a buffer that the next call overwrites. */
function spectrumAt(x: ArrayLike<number>, centre: number, analyser: Analyser): Float64Array {
  const { n, window, re, im, power, transform } = analyser;
  const start = centre - n / 2;
  for (let i = 0; i < n; i++) {
    const at = start + i;
    re[i] = at >= 0 && at < x.length ? (x[at] ?? 0) * (window[i] ?? 0) : 0;
  }
  im.fill(0);
  transform(re, im);
  for (let bin = 0; bin < power.length; bin++) {
    const [real, imaginary] = [re[bin] ?? 0, im[bin] ?? 0];
    power[bin] = real * real + imaginary * imaginary;
  }
  return power;
}

/** A sine at full scale reads 0 dB. */
function powerDb(sum: number, { n, sumW2 }: Pick<Analyser, "n" | "sumW2">): number {
  return sum > 0 ? 10 * Math.log10((4 * sum) / (n * sumW2)) : -Infinity;
}

/** Prepares the forward transform for one size, which a song needs thousands of times. */
function fftPlan(n: number): Transform {
  const half = n / 2;
  const cos = Float64Array.from({ length: half }, (_, k) => Math.cos((2 * Math.PI * k) / n));
  const sin = Float64Array.from({ length: half }, (_, k) => -Math.sin((2 * Math.PI * k) / n));
  const reversed = new Uint32Array(n);
  for (let i = 1; i < n; i++) reversed[i] = ((reversed[i >> 1] ?? 0) >> 1) + (i % 2) * half;

  return (re, im) => {
    for (let i = 0; i < n; i++) {
      const j = reversed[i] ?? 0;
      if (j <= i) continue;
      const [real, imaginary] = [re[i] ?? 0, im[i] ?? 0];
      re[i] = re[j] ?? 0;
      im[i] = im[j] ?? 0;
      re[j] = real;
      im[j] = imaginary;
    }
    for (let span = 2; span <= n; span *= 2) {
      const [reach, step] = [span / 2, n / span];
      for (let start = 0; start < n; start += span) {
        for (let k = 0; k < reach; k++) {
          const [a, b] = [start + k, start + k + reach];
          const [wRe, wIm] = [cos[k * step] ?? 0, sin[k * step] ?? 0];
          const [bRe, bIm] = [re[b] ?? 0, im[b] ?? 0];
          const real = bRe * wRe - bIm * wIm;
          const imaginary = bRe * wIm + bIm * wRe;
          const [aRe, aIm] = [re[a] ?? 0, im[a] ?? 0];
          re[a] = aRe + real;
          im[a] = aIm + imaginary;
          re[b] = aRe - real;
          im[b] = aIm - imaginary;
        }
      }
    }
  };
}
