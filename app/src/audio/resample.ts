/**
 * NAME     resample: converts between float and 16-bit samples, and between sample rates
 * PURPOSE  Audio captured at 24 or 48 kHz must reach the recognisers at 16 kHz without aliasing.
 * SCOPE    float32ToPcm16, pcm16ToFloat32, resamplePcm16. For whole utterances, not for an audio thread.
 */
import { BYTES_PER_SAMPLE, FULL_SCALE, samplesOf } from "./pcm.ts";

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

/** Goes through a 32-bit float so that summation error cannot change how a half rounds. */
function toSample(value: number): number {
  const held = Math.min(1, Math.max(-1, Math.fround(value)));
  return Math.round(held * (held < 0 ? -LOWEST : HIGHEST));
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

  const input = pcm16ToFloat32(pcm);
  const ratio = toRate / fromRate;
  const output = new Int16Array(Math.floor(input.length * ratio));
  const kernel = lowPass(Math.min(1, ratio) * PASS);
  const step = fromRate / toRate;
  for (let i = 0; i < output.length; i++) {
    const at = i * step;
    const centre = Math.floor(at);
    const { weights, gain } = kernel.at(Math.round((at - centre) * PHASES));
    const first = centre - kernel.half + 1;
    const isInside = first >= 0 && first + weights.length <= input.length;
    output[i] = toSample(
      isInside ? weigh(input, first, weights) / gain : weighAtEnd(input, first, weights),
    );
  }
  return Buffer.from(output.buffer);
}

/** Uses two independent accumulators for speed. A kernel always has an even number of weights. */
function weigh(input: Float32Array, first: number, weights: Float64Array): number {
  let even = 0;
  let odd = 0;
  for (let j = 0; j < weights.length; j += 2) {
    even += (input[first + j] ?? 0) * (weights[j] ?? 0);
    odd += (input[first + j + 1] ?? 0) * (weights[j + 1] ?? 0);
  }
  return even + odd;
}

/** Normalises by the weights actually used, so a constant signal stays constant up to both ends. */
function weighAtEnd(input: Float32Array, first: number, weights: Float64Array): number {
  let sum = 0;
  let gain = 0;
  for (let j = Math.max(0, -first); j < weights.length && first + j < input.length; j++) {
    const weight = weights[j] ?? 0;
    sum += (input[first + j] ?? 0) * weight;
    gain += weight;
  }
  return gain === 0 ? 0 : sum / gain;
}

interface Phase {
  weights: Float64Array;
  gain: number;
}

/** A Blackman-windowed sinc. A pair of rates uses few phases, so each is computed on first use. */
function lowPass(cutoff: number): { half: number; at(phase: number): Phase } {
  const half = Math.ceil(ZERO_CROSSINGS / cutoff);
  const phases: Phase[] = [];

  function make(phase: number): Phase {
    const weights = new Float64Array(2 * half);
    let gain = 0;
    for (let j = 0; j < weights.length; j++) {
      const distance = phase / PHASES - (j - half + 1);
      const out = Math.abs(distance) / half;
      if (out >= 1) continue;
      const window = 0.42 + 0.5 * Math.cos(Math.PI * out) + 0.08 * Math.cos(2 * Math.PI * out);
      const weight = sinc(cutoff * distance) * window;
      weights[j] = weight;
      gain += weight;
    }
    return { weights, gain };
  }
  return { half, at: (phase) => (phases[phase] ??= make(phase)) };
}

function sinc(x: number): number {
  return x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x);
}
