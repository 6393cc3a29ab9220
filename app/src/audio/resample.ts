/**
 * NAME     resample: samples as floats and back, and from one rate to another
 * PURPOSE  what was captured at 24 or 48 kHz reaches the recognisers at 16, without tones that nobody made
 * SCOPE    float32ToPcm16, pcm16ToFloat32, resamplePcm16; for whole utterances, not for an audio thread
 */
import { BYTES_PER_SAMPLE, FULL_SCALE, samplesOf } from "./pcm.ts";

/** How far the sinc reaches to each side. */
const ZERO_CROSSINGS = 8;
/** Where the pass band ends, against the lower of the two rates' limits. */
const PASS = 0.92;
/** A place between two samples is taken to the nearest of so many. */
const PHASES = 512;
const [LOWEST, HIGHEST] = [-FULL_SCALE, FULL_SCALE - 1];

export function float32ToPcm16(samples: ArrayLike<number> | null | undefined): Buffer {
  const floats = samples ?? [];
  const pcm = new Int16Array(floats.length);
  for (let i = 0; i < floats.length; i++) pcm[i] = toSample(floats[i] || 0);
  return Buffer.from(pcm.buffer);
}

/** By way of a 32-bit float, so that the last bit of a sum never tips a half. */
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

/** One channel. The answer is always new, also when the rates are equal. */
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

/** In two sums, which need not wait for each other; a kernel's weights are even in number. */
function weigh(input: Float32Array, first: number, weights: Float64Array): number {
  let even = 0;
  let odd = 0;
  for (let j = 0; j < weights.length; j += 2) {
    even += (input[first + j] ?? 0) * (weights[j] ?? 0);
    odd += (input[first + j + 1] ?? 0) * (weights[j + 1] ?? 0);
  }
  return even + odd;
}

/** Against the weights really used, so that a steady level is steady up to both ends. */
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

/** A sinc under a Blackman window. Two rates meet at few phases, so each is made when first met. */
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
