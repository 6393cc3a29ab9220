/**
 * NAME     features: extracts voice features (log-mel, MFCC and a timbre vector)
 * PURPOSE  Lets far-side speakers be told apart locally.
 * SCOPE    logMelFrames for a neural embedder; voiceEmbedding, also in steps, and cosine as the fallback; the building blocks fft,
 *          melFilterbank and mfccFrames.
 * NOTES    Windows and filterbanks are cached.
 */
import { SAMPLE_RATE } from "./pcm.ts";
import { estimateF0, MAX_F0, MIN_F0 } from "./pitch.ts";
import { voicedFrames } from "./voiced-frames.ts";

const FRAME_LEN = 400;
const HOP = 160;
const N_FFT = 512;
const N_MELS = 26;
const N_COEF = 13;
const F_MIN_HZ = 20;

const LEAST_BAND_POWER = 1e-8;

/** Weights of the parts of the timbre vector. */
const WEIGHT_MEAN = 1;
const WEIGHT_STD = 0.5;
const WEIGHT_PITCH = 0.3;
/** Minimum number of voiced frames for an embedding. */
export const FEWEST_FRAMES = 3;

export interface MelOptions {
  sampleRate?: number;
  /** In samples, as is `hop`. */
  frameLen?: number;
  hop?: number;
  nFft?: number;
  nMels?: number;
}

/** In place, without scaling; the length is a power of two. */
export function fft(re: Float32Array, im: Float32Array): void {
  const n = re.length;
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) {
      swap(re, i, j);
      swap(im, i, j);
    }
  }
  for (let length = 2; length <= n; length *= 2) {
    const stepRe = Math.cos((-2 * Math.PI) / length);
    const stepIm = Math.sin((-2 * Math.PI) / length);
    const half = length / 2;
    for (let block = 0; block < n; block += length) {
      let turnRe = 1;
      let turnIm = 0;
      for (let a = block; a < block + half; a++) {
        const b = a + half;
        const aRe = re[a] ?? 0;
        const aIm = im[a] ?? 0;
        const bRe = re[b] ?? 0;
        const bIm = im[b] ?? 0;
        const xRe = bRe * turnRe - bIm * turnIm;
        const xIm = bRe * turnIm + bIm * turnRe;
        re[b] = aRe - xRe;
        im[b] = aIm - xIm;
        re[a] = aRe + xRe;
        im[a] = aIm + xIm;
        const next = turnRe * stepRe - turnIm * stepIm;
        turnIm = turnRe * stepIm + turnIm * stepRe;
        turnRe = next;
      }
    }
  }
}

function swap(values: Float32Array, i: number, j: number): void {
  const kept = values[i] ?? 0;
  values[i] = values[j] ?? 0;
  values[j] = kept;
}

const filterbanks = new Map<string, Float32Array[]>();

/** One row of weights over the power spectrum for each band, none of them empty. */
export function melFilterbank(
  nFft: number,
  sampleRate: number,
  nMels: number,
  fMin = F_MIN_HZ,
): Float32Array[] {
  const key = [nFft, sampleRate, nMels, fMin].join();
  const kept = filterbanks.get(key);
  if (kept) return kept;

  const bins = nFft / 2 + 1;
  const low = hzToMel(fMin);
  const high = hzToMel(sampleRate / 2);
  const edge = (i: number) =>
    ((nFft + 1) * melToHz(low + ((high - low) * i) / (nMels + 1))) / sampleRate;
  const filters = Array.from({ length: nMels }, (_, m) =>
    triangle(bins, edge(m), edge(m + 1), edge(m + 2)),
  );
  filterbanks.set(key, filters);
  return filters;
}

function triangle(bins: number, left: number, centre: number, right: number): Float32Array {
  const weights = new Float32Array(bins);
  let isEmpty = true;
  const end = Math.min(bins - 1, Math.floor(right));
  for (let k = Math.max(0, Math.ceil(left)); k <= end; k++) {
    const weight =
      k <= centre ? (k - left) / (centre - left || 1) : (right - k) / (right - centre || 1);
    if (weight <= 0) continue;
    weights[k] = weight;
    isEmpty = false;
  }
  // The band is narrower than the bin spacing.
  if (isEmpty) weights[Math.min(bins - 1, Math.max(0, Math.round(centre)))] = 1;
  return weights;
}

function hzToMel(hz: number): number {
  return 2595 * Math.log10(1 + hz / 700);
}

function melToHz(mel: number): number {
  return 700 * (10 ** (mel / 2595) - 1);
}

const windows = new Map<number, Float32Array>();

function hann(length: number): Float32Array {
  const kept = windows.get(length);
  if (kept) return kept;
  const made = Float32Array.from(
    { length },
    (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / (length - 1)),
  );
  windows.set(length, made);
  return made;
}

/** Returns the band energies of each voiced frame. */
export function logMelFrames(pcm: Uint8Array, options: MelOptions = {}): Float32Array[] {
  return [...logMelSteps(pcm, options)];
}

/** Yields one frame at a time, since a long sentence has thousands. */
function* logMelSteps(pcm: Uint8Array, options: MelOptions): Generator<Float32Array> {
  const sampleRate = options.sampleRate || SAMPLE_RATE;
  const frameLen = options.frameLen || FRAME_LEN;
  const hop = options.hop || HOP;
  const nFft = options.nFft || N_FFT;
  const filters = melFilterbank(nFft, sampleRate, options.nMels || N_MELS);
  const window = hann(frameLen);
  const re = new Float32Array(nFft);
  const im = new Float32Array(nFft);
  const power = new Float32Array(nFft / 2 + 1);

  for (const frame of voicedFrames(pcm, frameLen, hop)) {
    re.fill(0);
    im.fill(0);
    for (let i = 0; i < frameLen; i++) re[i] = (frame[i] ?? 0) * (window[i] ?? 0);
    fft(re, im);
    for (let k = 0; k < power.length; k++) power[k] = (re[k] ?? 0) ** 2 + (im[k] ?? 0) ** 2;
    yield Float32Array.from(filters, (filter) => {
      let sum = LEAST_BAND_POWER;
      for (let k = 0; k < power.length; k++) sum += (power[k] ?? 0) * (filter[k] ?? 0);
      return Math.log(sum);
    });
  }
}

function dct(values: ArrayLike<number>, nCoef: number): Float32Array {
  const n = values.length;
  return Float32Array.from({ length: nCoef }, (_, k) => {
    let sum = 0;
    for (let i = 0; i < n; i++)
      sum += (values[i] ?? 0) * Math.cos((Math.PI * k * (2 * i + 1)) / (2 * n));
    return sum;
  });
}

export function mfccFrames(
  pcm: Uint8Array,
  { nCoef = N_COEF, ...options }: MelOptions & { nCoef?: number } = {},
): Float32Array[] {
  return logMelFrames(pcm, options).map((bands) => dct(bands, nCoef));
}

/**
 * Returns a unit vector of 25 numbers: 12 for timbre, 12 for its variation, 1 for pitch. Null with too little speech.
 */
export function voiceEmbedding(pcm: Uint8Array, sampleRate = SAMPLE_RATE): number[] | null {
  return embeddingOf(mfccFrames(pcm, { sampleRate }), pcm, sampleRate);
}

/** As `voiceEmbedding`, with a call of `breathe` after each frame. */
export async function voiceEmbeddingInSteps(
  pcm: Uint8Array,
  breathe: () => Promise<void>,
): Promise<number[] | null> {
  const frames: Float32Array[] = [];
  for (const bands of logMelSteps(pcm, {})) {
    frames.push(dct(bands, N_COEF));
    await breathe();
  }
  return embeddingOf(frames, pcm, SAMPLE_RATE);
}

function embeddingOf(
  frames: readonly Float32Array[],
  pcm: Uint8Array,
  sampleRate: number,
): number[] | null {
  if (frames.length < FEWEST_FRAMES) return null;
  const means = new Float32Array(N_COEF - 1);
  const spreads = new Float32Array(N_COEF - 1);
  // The first coefficient only reflects loudness.
  for (let k = 1; k < N_COEF; k++) {
    let sum = 0;
    for (const frame of frames) sum += frame[k] ?? 0;
    const mean = sum / frames.length;
    let squares = 0;
    for (const frame of frames) squares += ((frame[k] ?? 0) - mean) ** 2;
    means[k - 1] = mean;
    spreads[k - 1] = Math.sqrt(squares / frames.length);
  }
  return l2norm([
    ...l2norm([...means]).map((value) => value * WEIGHT_MEAN),
    ...l2norm([...spreads]).map((value) => value * WEIGHT_STD),
    pitchTerm(estimateF0(pcm, sampleRate)),
  ]);
}

function pitchTerm(hz: number): number {
  if (!(hz > 0)) return 0;
  const height = Math.log(hz / MIN_F0) / Math.log(MAX_F0 / MIN_F0);
  return (0.3 + 0.7 * Math.min(1, Math.max(0, height))) * WEIGHT_PITCH;
}

/** Scales in place to unit length. A zero vector is left unchanged. */
export function l2norm(vector: number[]): number[] {
  let squares = 0;
  for (const value of vector) squares += value * value;
  const length = Math.sqrt(squares);
  if (length > 0) for (const [i, value] of vector.entries()) vector[i] = value / length;
  return vector;
}

/** Cosine similarity of two unit vectors. Vectors of different kinds score 0. */
export function cosine(
  a: readonly number[] | null | undefined,
  b: readonly number[] | null | undefined,
): number {
  if (!a || !b || a.length !== b.length) return 0;
  let product = 0;
  for (const [i, value] of a.entries()) product += value * (b[i] ?? 0);
  return product;
}
