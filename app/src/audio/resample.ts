/**
 * NAME     resample: converts between float and 16-bit samples, and between sample rates
 * PURPOSE  Audio captured at 24 or 48 kHz must reach the recognisers at 16 kHz without aliasing.
 * SCOPE    float32ToPcm16, pcm16ToFloat32, resamplePcm16. For whole utterances, not for an audio thread.
 */
import { BYTES_PER_SAMPLE, FULL_SCALE, samplesOf } from "./pcm.ts";
import { type Weigher, weigherFor } from "./weigh.ts";

/** How far the sinc reaches to each side. */
const ZERO_CROSSINGS = 8;
/** End of the pass band, as a fraction of the lower Nyquist frequency. */
const PASS = 0.92;
/** Number of fractional positions between two samples. */
const PHASES = 512;
const [LOWEST, HIGHEST] = [-FULL_SCALE, FULL_SCALE - 1];

export function float32ToPcm16(samples: ArrayLike<number> | null | undefined): Buffer {
  const floats = samples ?? [];
  const pcm = new Int16Array(floats.length);
  for (let i = 0; i < floats.length; i++) pcm[i] = toSample(floats[i] || 0);
  return Buffer.from(pcm.buffer);
}

/**
 * Goes through a 32-bit float so that summation error cannot change how a half rounds. `Math.round` would give the same
 * but takes several times as long.
 */
function toSample(value: number): number {
  const held = Math.min(1, Math.max(-1, Math.fround(value)));
  return Math.floor(held * (held < 0 ? -LOWEST : HIGHEST) + 0.5);
}

export function pcm16ToFloat32(pcm: Uint8Array): Float32Array<ArrayBuffer> {
  const samples = samplesOf(pcm);
  const floats = new Float32Array(samples.length);
  for (let i = 0; i < samples.length; i++) floats[i] = (samples[i] ?? 0) / -LOWEST;
  return floats;
}

/** Mono only. Always returns a new buffer, even when the rates are equal. */
export function resamplePcm16(pcm: Uint8Array, fromRate: number, toRate: number): Buffer {
  if (!(pcm instanceof Uint8Array))
    throw new TypeError("resamplePcm16: the samples must be a byte buffer");
  if (!(fromRate > 0 && toRate > 0)) throw new RangeError("resamplePcm16: rates must be positive");
  if (fromRate === toRate)
    return Buffer.from(pcm.subarray(0, pcm.byteLength - (pcm.byteLength % BYTES_PER_SAMPLE)));

  const count = Math.floor(pcm.byteLength / BYTES_PER_SAMPLE);
  const ratio = toRate / fromRate;
  const output = new Int16Array(Math.floor(count * ratio));
  if (output.length === 0) return Buffer.alloc(0);
  const cutoff = Math.min(1, ratio) * PASS;
  const half = Math.ceil(ZERO_CROSSINGS / cutoff);
  const weigher = weigherFor(2 * half, (PHASES + 1) * 2 * half);
  const gains = new Float64Array(PHASES + 1);
  const run: Run = { count, step: fromRate / toRate, cutoff, half, weigher, gains };
  for (let done = 0; done < output.length;) {
    const loaded = Math.floor(done * run.step) - half + 1;
    load(weigher.samples, pcm, loaded);
    done = resampleLoaded(run, loaded, output, done);
  }
  weigher.samples.fill(0); // the array is kept, and the user's speech must not be
  return Buffer.from(output.buffer);
}

interface Run {
  /** How many samples the input has. */
  count: number;
  /** Input samples per output sample. */
  step: number;
  cutoff: number;
  /** How many samples the filter reaches to each side. */
  half: number;
  weigher: Weigher;
  /** The sum of each phase's weights; 0 for a phase that was not needed yet. */
  gains: Float64Array;
}

/**
 * Makes the outputs from `start` on that the loaded samples are enough for, and returns the position of the next. Called
 * for each load, this is soon optimised by the compiler, unlike one long loop.
 */
function resampleLoaded(run: Run, loaded: number, output: Int16Array, start: number): number {
  const { count, step, half, gains } = run;
  const { samples, weights, weigh } = run.weigher;
  const taps = 2 * half;
  let i = start;
  for (; i < output.length; i++) {
    const at = i * step;
    const centre = Math.floor(at);
    const first = centre - half + 1;
    if (first + taps > loaded + samples.length) break;
    const phase = Math.round((at - centre) * PHASES);
    const row = phase * taps;
    // A pair of rates uses few phases.
    if (!gains[phase]) gains[phase] = lowPass(weights.subarray(row, row + taps), run.cutoff, phase);
    const isInside = first >= 0 && first + taps <= count;
    // Normalised by the weights actually used, so a constant signal stays constant up to both ends.
    const gain = isInside
      ? (gains[phase] ?? 1)
      : sumOf(weights.subarray(row + Math.max(0, -first), row + Math.min(taps, count - first)));
    output[i] = gain === 0 ? 0 : toSample(weigh(first - loaded, row, taps) / gain / FULL_SCALE);
  }
  return i;
}

/** Fills `target` with the samples from number `first` on, which may be negative, and with silence beyond both ends. */
function load(target: Float32Array, pcm: Uint8Array, first: number): void {
  const from = Math.max(0, first);
  const bytes = pcm.subarray(from * BYTES_PER_SAMPLE, (first + target.length) * BYTES_PER_SAMPLE);
  target.fill(0);
  target.set(samplesOf(bytes), from - first);
}

/** Fills in the weights of a Blackman-windowed sinc, and returns their sum. */
function lowPass(weights: Float64Array, cutoff: number, phase: number): number {
  const half = weights.length / 2;
  for (let j = 0; j < weights.length; j++) {
    const distance = phase / PHASES - (j - half + 1);
    const out = Math.abs(distance) / half;
    const window = 0.42 + 0.5 * Math.cos(Math.PI * out) + 0.08 * Math.cos(2 * Math.PI * out);
    weights[j] = out < 1 ? sinc(cutoff * distance) * window : 0;
  }
  return sumOf(weights);
}

function sinc(x: number): number {
  return x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x);
}

function sumOf(values: Float64Array): number {
  return values.reduce((sum, value) => sum + value, 0);
}
