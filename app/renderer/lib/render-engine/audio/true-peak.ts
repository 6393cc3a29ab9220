/**
 * NAME     true-peak: finds and limits the peaks that lie between samples
 * PURPOSE  A player's converter, and the encoder, bring these peaks out. They would clip.
 * SCOPE    truePeakEnvelope, TruePeakLimiter
 * NOTES    Values that are rounded to single precision are so in every exporter of a render spec.
 */
import { RATE } from "./levels.ts";

const TAPS = 48;
/** How many frames the envelope needs on either side. */
export const TRUE_PEAK_HALF = 24;
/** For a quarter, a half and three quarters of the way between two frames. */
const [QUARTER, MIDDLE, THREE_QUARTERS] = [1, 2, 3].map(interpolator) as [
  Float32Array,
  Float32Array,
  Float32Array,
];
/** About half a decibel. */
const BUSY_GAIN = 0.944;

function interpolator(phase: number): Float32Array {
  const taps = Float64Array.from({ length: TAPS }, (_, k) => {
    const t = k - (TRUE_PEAK_HALF - 1) - phase / 4;
    const sinc = t === 0 ? 1 : Math.sin(Math.PI * t) / (Math.PI * t);
    return sinc * (0.5 + 0.5 * Math.cos((Math.PI * t) / TRUE_PEAK_HALF));
  });
  const sum = taps.reduce((total, tap) => total + tap, 0);
  return Float32Array.from(taps, (tap) => tap / sum);
}

/** Returns the true peak around each of `count` frames of an interleaved stereo buffer. */
export function truePeakEnvelope(buffer: Float32Array, from: number, count: number): Float32Array {
  if (count <= 0) return new Float32Array();
  const between = new Float32Array(count + 1);
  for (let n = 0; n <= count; n++) {
    // Most of an export's work on sound is done here, so each sample is read once for all three.
    let left1 = 0;
    let left2 = 0;
    let left3 = 0;
    let right1 = 0;
    let right2 = 0;
    let right3 = 0;
    for (let k = 0, at = (from - TRUE_PEAK_HALF + n) * 2; k < TAPS; k++, at += 2) {
      const left = buffer[at]!;
      const right = buffer[at + 1]!;
      left1 += left * QUARTER[k]!;
      left2 += left * MIDDLE[k]!;
      left3 += left * THREE_QUARTERS[k]!;
      right1 += right * QUARTER[k]!;
      right2 += right * MIDDLE[k]!;
      right3 += right * THREE_QUARTERS[k]!;
    }
    between[n] = Math.max(
      Math.abs(left1),
      Math.abs(left2),
      Math.abs(left3),
      Math.abs(right1),
      Math.abs(right2),
      Math.abs(right3),
    );
  }
  const envelope = new Float32Array(count);
  for (let i = 0, at = from * 2; i < count; i++, at += 2) {
    const sample = Math.max(Math.abs(buffer[at]!), Math.abs(buffer[at + 1]!));
    envelope[i] = Math.max(sample, between[i]!, between[i + 1]!);
  }
  return envelope;
}

export interface LimiterOptions {
  /** In frames. */
  lookahead?: number;
  sampleRate?: number;
}

const RELEASE_S = 0.15;

/** Frames are given out `lookahead` and TRUE_PEAK_HALF frames late, until `finish`. */
export class TruePeakLimiter {
  /** Given out so far. */
  frames = 0;
  /** The input's largest true peak. */
  peakIn = 0;
  /** The lowest gain so far. */
  deepest = 1;
  busyFrames = 0;

  private readonly ceiling: number;
  private readonly lookahead: number;
  private readonly release: number;
  /** Frame `bufferAt` is the buffer's first. Silence stands before frame 0. */
  private buffer: Float32Array = new Float32Array(TRUE_PEAK_HALF * 2);
  private bufferAt = -TRUE_PEAK_HALF;
  private scanned = 0;
  private total = 0;
  private held = 1;
  private readonly least: SlidingMinimum;
  private readonly ring: Float32Array;
  private ringSum: number;
  private gains: number[] = [];

  constructor(ceiling: number, { lookahead = 240, sampleRate = RATE }: LimiterOptions = {}) {
    this.ceiling = Math.fround(ceiling);
    this.lookahead = Math.max(1, lookahead);
    this.release = Math.fround(1 - Math.exp(-1 / (RELEASE_S * sampleRate)));
    this.least = new SlidingMinimum(this.lookahead);
    this.ring = new Float32Array(this.lookahead + 1).fill(1);
    this.ringSum = this.lookahead + 1;
  }

  push(block: Float32Array): Float32Array {
    this.total += block.length / 2;
    return this.drain(block);
  }

  finish(): Float32Array {
    return this.drain(new Float32Array((this.lookahead + TRUE_PEAK_HALF) * 2));
  }

  private drain(block: Float32Array): Float32Array {
    const joined = new Float32Array(this.buffer.length + block.length);
    joined.set(this.buffer);
    joined.set(block, this.buffer.length);

    const end = this.bufferAt + joined.length / 2;
    const count = end - TRUE_PEAK_HALF - this.scanned;
    for (const peak of truePeakEnvelope(joined, this.scanned - this.bufferAt, count))
      this.scan(peak);

    const ready = Math.min(this.gains.length, this.total - this.frames);
    const out = joined.slice(
      (this.frames - this.bufferAt) * 2,
      (this.frames + ready - this.bufferAt) * 2,
    );
    for (let frame = 0; frame < ready; frame++) {
      const gain = this.gains[frame] ?? 1;
      out[frame * 2]! *= gain;
      out[frame * 2 + 1]! *= gain;
    }
    this.gains = this.gains.slice(ready);
    this.frames += ready;

    const kept = Math.min(this.frames, this.scanned - TRUE_PEAK_HALF);
    this.buffer = joined.slice((kept - this.bufferAt) * 2);
    this.bufferAt = kept;
    return out;
  }

  /** Takes the next frame's peak, and settles the gain of the frame `lookahead` before it. */
  private scan(peak: number): void {
    const frame = this.scanned++;
    const isReal = frame < this.total;
    if (isReal && peak > this.peakIn) this.peakIn = peak;
    const wanted = peak > this.ceiling ? Math.fround(this.ceiling / peak) : 1;
    const recovered = this.held + (1 - this.held) * this.release;
    this.held = Math.fround(Math.min(this.least.add(frame, wanted), recovered));

    const slot = frame % this.ring.length;
    this.ringSum += this.held - (this.ring[slot] ?? 1);
    this.ring[slot] = this.held;
    if (frame < this.lookahead) return;

    const gain = Math.fround(Math.min(1, this.ringSum / this.ring.length));
    this.gains.push(gain);
    if (frame - this.lookahead >= this.total) return;
    if (gain < this.deepest) this.deepest = gain;
    if (gain < BUSY_GAIN) this.busyFrames++;
  }
}

/** Keeps the least value of the last frames, in constant time for each. */
class SlidingMinimum {
  private readonly window: number;
  private items: { frame: number; value: number }[] = [];
  private first = 0;

  constructor(window: number) {
    this.window = window;
  }

  add(frame: number, value: number): number {
    const { items } = this;
    while (items.length > this.first && (items.at(-1)?.value ?? 0) >= value) items.pop();
    items.push({ frame, value });
    while ((items[this.first]?.frame ?? frame) < frame - this.window) this.first++;
    const least = items[this.first]?.value ?? value;
    if (this.first > 4096) {
      this.items = items.slice(this.first);
      this.first = 0;
    }
    return least;
  }
}
