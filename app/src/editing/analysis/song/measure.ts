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
  const { spectrumAt, powerDb } = createSpectra(x, ONSET_N, ONSET_HZ);
  const rms = rmsOf(x);
  const gain = rms > SILENT_RMS ? ONSET_REF_RMS / rms : 1;
  const { bandOf, bands } = quarterOctaves();

  const onsets = new Float64Array(count);
  const sums = new Float64Array(bands);
  const levels = Array.from({ length: ONSET_LAG + 1 }, () => new Float64Array(bands));
  for (let i = 0; i + ONSET_DELAY < count; i++) {
    const power = spectrumAt(i);
    sums.fill(0);
    for (let bin = 1; bin < power.length; bin++) {
      const band = bandOf[bin] ?? -1;
      if (band >= 0) sums[band] = (sums[band] ?? 0) + (power[bin] ?? 0);
    }
    const now = levels[i % levels.length] ?? sums;
    const before = levels[(i + 1) % levels.length] ?? sums;
    let rise = 0;
    for (let band = 0; band < bands; band++) {
      const level = Math.max(ONSET_FLOOR_DB, powerDb((sums[band] ?? 0) * gain ** 2));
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
  const { spectrumAt, powerDb } = createSpectra(x, CHROMA_N, FRAME_HZ);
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
    const power = spectrumAt(frame);
    sums.fill(0);
    for (let bin = 1; bin < power.length; bin++) {
      const band = bandOf[bin] ?? 0;
      sums[band] = (sums[band] ?? 0) + (power[bin] ?? 0);
    }
    let total = 0;
    for (const [band, sum] of sums.entries()) {
      total += sum;
      bands[frame * BANDS + band] = Math.max(BAND_FLOOR_DB, powerDb(sum));
    }
    if (powerDb(total) <= CHROMA_GATE_DB) continue;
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

interface Spectra {
  /** Returns the power of each bin, in a buffer that later calls overwrite. Ask for the frames in order. */
  spectrumAt: (frame: number) => Float64Array;
  /** Returns a level for a sum of power. A sine at full scale reads 0 dB. */
  powerDb: (sum: number) => number;
}

/** Two frames share one transform: one is its real input, the other its imaginary input. */
function createSpectra(x: ArrayLike<number>, n: number, framesPerS: number): Spectra {
  const window = hann(n);
  const sumW2 = window.reduce((sum, weight) => sum + weight ** 2, 0);
  const transform = fftPlan(n);
  const [re, im] = [new Float64Array(n), new Float64Array(n)];
  const [even, odd] = [new Float64Array(n / 2 + 1), new Float64Array(n / 2 + 1)];

  const fill = (input: Float64Array, frame: number) => {
    const start = Math.round((frame * SAMPLE_RATE) / framesPerS) - n / 2;
    for (let i = 0; i < n; i++) {
      const at = start + i;
      input[i] = at >= 0 && at < x.length ? (x[at] ?? 0) * (window[i] ?? 0) : 0;
    }
  };
  return {
    spectrumAt(frame) {
      if (frame % 2 === 1) return odd;
      fill(re, frame);
      fill(im, frame + 1);
      transform(re, im);
      for (let bin = 0; bin < even.length; bin++) {
        const mirror = (n - bin) % n;
        const a = re[bin] ?? 0;
        const b = im[bin] ?? 0;
        const c = re[mirror] ?? 0;
        const d = im[mirror] ?? 0;
        even[bin] = ((a + c) ** 2 + (b - d) ** 2) / 4;
        odd[bin] = ((b + d) ** 2 + (c - a) ** 2) / 4;
      }
      return even;
    },
    powerDb: (sum) => (sum > 0 ? 10 * Math.log10((4 * sum) / (n * sumW2)) : -Infinity),
  };
}

type Transform = (re: Float64Array, im: Float64Array) => void;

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
          const a = start + k;
          const b = a + reach;
          const wRe = cos[k * step] ?? 0;
          const wIm = sin[k * step] ?? 0;
          const bRe = re[b] ?? 0;
          const bIm = im[b] ?? 0;
          const real = bRe * wRe - bIm * wIm;
          const imaginary = bRe * wIm + bIm * wRe;
          const aRe = re[a] ?? 0;
          const aIm = im[a] ?? 0;
          re[a] = aRe + real;
          im[a] = aIm + imaginary;
          re[b] = aRe - real;
          im[b] = aIm - imaginary;
        }
      }
    }
  };
}
