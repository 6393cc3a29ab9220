/**
 * NAME     spectra: sums up a sound's spectrum for each half second
 * PURPOSE  Speech, wind and music differ in where their energy lies, and in how it changes.
 * SCOPE    spectraOf and tonality. Pure.
 */
import { fft, hann } from "../signal.ts";
import type { DecodedSound } from "./decode-sound.ts";
import { WINDOW_SAMPLES } from "./measures.ts";

export interface WindowSpectrum {
  /** The share of all energy that lies below 190 Hz. */
  low: number;
  /** The share of the energy above 150 Hz that lies below 1 kHz, as a voice's does. */
  voice: number;
  /** How alike the two channels are below 190 Hz, from 0 to 1. Null where there is only one. */
  lowCoherence: number | null;
  /** How much the energy below 190 Hz changes: 1 for noise, less for tones, more for beats. */
  lowChange: number;
}

export interface Spectra {
  windows: WindowSpectrum[];
  /** The loudness from 300 to 3400 Hz, at `ENVELOPE_RATE` values a second. */
  envelope: Float64Array;
}

const FRAME = 512;
const HOP = 256;
export const ENVELOPE_RATE = 62.5;
const LOW_BINS = [1, 6] as const;
const VOICE_BINS = [5, 32] as const;
const SPEECH_BINS = [10, 109] as const;
const LAST_BIN = FRAME / 2 - 1;
/** The mean change of noise between two frames that share no sample, as a natural logarithm. */
const NOISE_CHANGE = 2 * Math.LN2;

export function spectraOf({ mono, left, right }: Omit<DecodedSound, "ok" | "rate">): Spectra {
  const hasTwo = left !== undefined && right !== undefined && !isSame(left, right);
  const frames = Math.max(0, Math.ceil((mono.length - HOP) / HOP));
  const envelope = new Float64Array(frames);
  const windows = Array.from({ length: Math.ceil(mono.length / WINDOW_SAMPLES) }, newSums);
  /** Of the last two frames. */
  const lows: Float64Array[] = [];
  const [re, im] = [new Float64Array(FRAME), new Float64Array(FRAME)];
  const weights = hann(FRAME);
  for (let frame = 0; frame < frames; frame++) {
    const start = frame * HOP;
    const window = windows[Math.floor(start / WINDOW_SAMPLES)];
    if (!window) break;
    // Both channels share one transform: the left one is its real input, the right one its imaginary input.
    for (let i = 0; i < FRAME; i++) {
      const weight = (weights[i] ?? 0) / 32_768;
      re[i] = ((hasTwo ? left : mono)[start + i] ?? 0) * weight;
      im[i] = hasTwo ? (right[start + i] ?? 0) * weight : 0;
    }
    fft(re, im);
    const power = hasTwo ? splitChannels(window, re, im) : powerOf(re, im);
    window.frames += 1;
    window.total += sum(power, 1, LAST_BIN);
    window.low += sum(power, ...LOW_BINS);
    window.voice += sum(power, ...VOICE_BINS);
    window.aboveLow += sum(power, VOICE_BINS[0], LAST_BIN);
    envelope[frame] = Math.sqrt(sum(power, ...SPEECH_BINS));

    const low = power.slice(1, LOW_BINS[1]).map((energy) => Math.log(1e-12 + energy));
    const before = lows[frame % 2];
    lows[frame % 2] = low;
    if (before) window.lowChange += meanDistance(before, low) / NOISE_CHANGE;
  }
  return { windows: windows.map((window) => spectrumOf(window, hasTwo)), envelope };
}

/** The Mac's converter writes two channels for a clip with one. */
function isSame(left: Int16Array, right: Int16Array): boolean {
  return left.every((sample, i) => sample === right[i]);
}

type Sums = Record<
  "frames" | "total" | "low" | "voice" | "aboveLow" | "lowChange" | ChannelSum,
  number
>;
/** Below 190 Hz: the energy of each channel, and what they share. */
type ChannelSum = "leftLow" | "rightLow" | "sharedRe" | "sharedIm";

function newSums(): Sums {
  const channels = { leftLow: 0, rightLow: 0, sharedRe: 0, sharedIm: 0 };
  return { frames: 0, total: 0, low: 0, voice: 0, aboveLow: 0, lowChange: 0, ...channels };
}

function powerOf(re: Float64Array, im: Float64Array): Float64Array {
  return re.subarray(0, re.length / 2).map((real, bin) => real ** 2 + (im[bin] ?? 0) ** 2);
}

/** Returns the power of the two channels' average. */
function splitChannels(sums: Sums, re: Float64Array, im: Float64Array): Float64Array {
  const power = new Float64Array(FRAME / 2);
  for (let bin = 1; bin < power.length; bin++) {
    const mirror = FRAME - bin;
    const [a, b, c, d] = [re[bin] ?? 0, im[bin] ?? 0, re[mirror] ?? 0, im[mirror] ?? 0];
    const [leftRe, leftIm, rightRe, rightIm] = [(a + c) / 2, (b - d) / 2, (b + d) / 2, (c - a) / 2];
    power[bin] = ((leftRe + rightRe) / 2) ** 2 + ((leftIm + rightIm) / 2) ** 2;
    if (bin > LOW_BINS[1]) continue;
    sums.leftLow += leftRe ** 2 + leftIm ** 2;
    sums.rightLow += rightRe ** 2 + rightIm ** 2;
    sums.sharedRe += leftRe * rightRe + leftIm * rightIm;
    sums.sharedIm += leftIm * rightRe - leftRe * rightIm;
  }
  return power;
}

function spectrumOf(sums: Sums, hasTwo: boolean): WindowSpectrum {
  const { frames, total, leftLow, rightLow, sharedRe, sharedIm } = sums;
  const shared = (sharedRe ** 2 + sharedIm ** 2) / (leftLow * rightLow || 1);
  return {
    low: sums.low / (total || 1),
    voice: sums.voice / (sums.aboveLow || 1),
    lowCoherence: hasTwo ? shared : null,
    lowChange: sums.lowChange / (frames || 1),
  };
}

function meanDistance(a: Float64Array, b: Float64Array): number {
  return a.reduce((total, value, i) => total + Math.abs(value - (b[i] ?? 0)), 0) / a.length;
}

function sum(values: Float64Array, from: number, to: number): number {
  let total = 0;
  for (let i = from; i <= to; i++) total += values[i] ?? 0;
  return total;
}

// ---- Tones

const TONE_FRAME = 2048;
const TONE_HOP = 1024;
/** Notes last a quarter of a second and more. The pitch of a voice has moved on by then. */
const TONE_LAG = 4;
/** From 200 to 2500 Hz. */
const TONE_BINS = [26, 320] as const;
const TONE_NEAR = 9;

/** How well the tones of each half second hold for a quarter of a second: 0 for none, up to 1. */
export function tonality(mono: Int16Array): Float64Array {
  const count = Math.ceil(mono.length / WINDOW_SAMPLES);
  const [sums, frames] = [new Float64Array(count), new Float64Array(count)];
  const weights = hann(TONE_FRAME);
  const earlier: Float64Array[] = [];
  for (let start = 0, frame = 0; start + TONE_FRAME <= mono.length; start += TONE_HOP, frame++) {
    const re = weights.map((weight, i) => (weight * (mono[start + i] ?? 0)) / 32_768);
    const im = new Float64Array(TONE_FRAME);
    fft(re, im);
    const tones = tonesOf(powerOf(re, im));
    const before = earlier[frame % TONE_LAG];
    earlier[frame % TONE_LAG] = tones;
    if (!before) continue;
    const window = Math.floor(start / WINDOW_SAMPLES);
    sums[window] =
      (sums[window] ?? 0) + tones.reduce((all, tone, i) => all + tone * (before[i] ?? 0), 0);
    frames[window] = (frames[window] ?? 0) + 1;
  }
  return sums.map((sum, window) => Math.max(0, sum / (frames[window] || 1)));
}

/** What stands out from the spectrum around it, as a vector of length 1 with a mean of 0. */
function tonesOf(power: Float64Array): Float64Array {
  const levels = power.slice(...TONE_BINS).map((energy) => Math.log(1e-9 + energy));
  const running = new Float64Array(levels.length + 1);
  for (const [i, level] of levels.entries()) running[i + 1] = (running[i] ?? 0) + level;
  const peaks = levels.map((level, i) => {
    const [from, to] = [Math.max(0, i - TONE_NEAR), Math.min(levels.length, i + TONE_NEAR + 1)];
    const around = ((running[to] ?? 0) - (running[from] ?? 0)) / (to - from);
    return Math.max(0, level - around - 1);
  });
  const mean = peaks.reduce((all, peak) => all + peak, 0) / peaks.length;
  const length = Math.sqrt(peaks.reduce((all, peak) => all + (peak - mean) ** 2, 0)) || 1;
  return peaks.map((peak) => (peak - mean) / length);
}
