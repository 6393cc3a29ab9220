/**
 * NAME     render-loudness: measures how loud a finished movie is, and judges it by where it is to be heard
 * PURPOSE  A movie that plays too quietly or clips is told to the user, with its numbers.
 * SCOPE    A meter for 16-bit samples in pieces of any size, the targets, and the check in words. Pure.
 * NOTES    Integrated loudness by ITU-R BS.1770, for any sample rate. The true peak's filters are our own.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { SoundWindow } from "./render-qc.ts";

const ABS_GATE = -70;
const REL_GATE = -10;
const OFFSET = -0.691;
const TOLERANCE_LU = 1;
const EPSILON = 1e-9;
const FULL_SCALE = 32_768;
const SEGMENTS_PER_BLOCK = 4;
const MIN_SOUND_S = 0.4;

const TP_TAPS = 16;
const TP_HALF = 8;
const TP_BLOCK = 64;
const TP_PHASES = [1, 2, 3].map(inBetween);
/** The most that a point between samples can be, for samples of up to 1. */
const TP_GAIN = Math.max(
  ...TP_PHASES.map((taps) => taps.reduce((sum, tap) => sum + Math.abs(tap), 0)),
);

/** The filters are symmetric, and the last mirrors the first: half of each tells it all. */
const [QUARTER = [], HALF_WAY_TAPS = []] = TP_PHASES;
const HALF_WAY = Float64Array.from(HALF_WAY_TAPS.slice(0, TP_HALF));
const mirrored = (k: number): number => QUARTER[TP_TAPS - 1 - k] ?? 0;
const QUARTER_EVEN = HALF_WAY.map((_, k) => ((QUARTER[k] ?? 0) + mirrored(k)) / 2);
const QUARTER_ODD = HALF_WAY.map((_, k) => ((QUARTER[k] ?? 0) - mirrored(k)) / 2);

export const DEFAULT_LEVEL = "social";
/** Integrated loudness in LUFS, and the highest true peak in dBTP. */
export const DELIVERY = {
  social: { lufs: -14, true_peak_dbtp: -1.5 },
  youtube: { lufs: -14, true_peak_dbtp: -1.5 },
  instagram: { lufs: -14, true_peak_dbtp: -1.5 },
  podcast: { lufs: -16, true_peak_dbtp: -1 },
  broadcast: { lufs: -23, true_peak_dbtp: -1 },
  "broadcast-us": { lufs: -24, true_peak_dbtp: -2 },
  streaming: { lufs: -27, true_peak_dbtp: -2 },
} as const;
const TARGETS: ReadonlyMap<unknown, (typeof DELIVERY)[keyof typeof DELIVERY]> = new Map(
  Object.entries(DELIVERY),
);

export interface Measured {
  /** Minus infinity for silence. */
  integrated_lufs: number;
  true_peak_dbtp: number;
  sample_peak_dbfs: number;
  duration_s: number;
}

export interface RenderMeter {
  /** Interleaved. */
  push: (samples: Int16Array) => void;
  result: () => Measured;
}

interface Biquad {
  b: [number, number, number];
  a: [number, number, number];
}

/** The standard's two filters, for any rate. */
export function kWeighting(rate: number): [highShelf: Biquad, highPass: Biquad] {
  if (!isNumber(rate) || rate < 8000) {
    throw new RangeError("loudness: the sample rate must be at least 8 kHz");
  }
  const K = Math.tan((Math.PI * 1681.974450955533) / rate);
  const Vh = 10 ** (3.999843853973347 / 20);
  const Vb = Vh ** 0.4996667741545416;
  const q = K / 0.7071752369554196;
  const a0 = 1 + q + K * K;
  const shelf: Biquad = {
    b: [(Vh + Vb * q + K * K) / a0, (2 * (K * K - Vh)) / a0, (Vh - Vb * q + K * K) / a0],
    a: [1, (2 * (K * K - 1)) / a0, (1 - q + K * K) / a0],
  };
  const K1 = Math.tan((Math.PI * 38.13547087602444) / rate);
  const q1 = K1 / 0.5003270373238773;
  const a1 = 1 + q1 + K1 * K1;
  const pass: Biquad = {
    b: [1, -2, 1],
    a: [1, (2 * (K1 * K1 - 1)) / a1, (1 - q1 + K1 * K1) / a1],
  };
  return [shelf, pass];
}

export function createRenderMeter({
  rate,
  channels,
}: {
  rate: number;
  channels: number;
}): RenderMeter {
  if (!Number.isInteger(channels) || channels < 1 || channels > 8) {
    throw new RangeError("loudness: 1 to 8 channels");
  }
  const filter = kWeighting(rate);
  const perSegment = Math.round(rate / 10);
  const heard = Array.from({ length: channels }, () => ({
    state: new Float64Array(6),
    sum: 0,
    /** The last samples, and then the next ones. New memory for each push would hold up the app. */
    samples: new Float32Array(TP_TAPS),
    tail: 0,
  }));
  const segments: number[] = [];
  let [counted, frames, samplePeak, truePeak] = [0, 0, 0, 0];

  function push(samples: Int16Array): void {
    if (!(samples instanceof Int16Array)) throw new TypeError("loudness: 16-bit samples expected");
    const count = Math.floor(samples.length / channels);
    const runs = heard.map((one, channel) => {
      const length = one.tail + count;
      if (one.samples.length < length) {
        const longer = new Float32Array(length);
        longer.set(one.samples.subarray(0, one.tail));
        one.samples = longer;
      }
      const run = one.samples.subarray(0, length);
      const largest = copyChannel(samples, { channel, channels }, run.subarray(one.tail));
      samplePeak = Math.max(samplePeak, largest);
      return run;
    });
    for (let from = 0; from < count;) {
      const to = Math.min(count, from + perSegment - counted);
      for (const [channel, one] of heard.entries()) {
        const run = runs[channel]?.subarray(one.tail + from, one.tail + to);
        if (run) one.sum = addEnergy(run, filter, one.state, one.sum);
      }
      counted += to - from;
      from = to;
      if (counted < perSegment) continue;
      segments.push(heard.reduce((all, { sum }) => all + sum, 0));
      counted = 0;
      for (const one of heard) {
        one.sum = 0;
        // Silence after sound would leave numbers that are slow to reckon with.
        one.state.forEach((value, at) => Math.abs(value) < 1e-30 && (one.state[at] = 0));
      }
    }
    frames += count;
    truePeak = Math.max(truePeak, samplePeak);
    for (const [channel, one] of heard.entries()) {
      const run = runs[channel];
      if (!run) continue;
      truePeak = peakBetween(run, truePeak);
      one.tail = Math.min(run.length, TP_TAPS - 1);
      run.copyWithin(0, run.length - one.tail);
    }
  }

  return {
    push,
    result: () => ({
      integrated_lufs: rounded(integrated(segments, perSegment), 2),
      true_peak_dbtp: rounded(toDb(Math.max(truePeak, samplePeak)), 2),
      sample_peak_dbfs: rounded(toDb(samplePeak), 2),
      duration_s: rounded(frames / rate, 3),
    }),
  };
}

/** Returns the largest sample of the channel. */
function copyChannel(
  samples: Int16Array,
  { channel, channels }: { channel: number; channels: number },
  to: Float32Array,
): number {
  let largest = 0;
  for (let frame = 0, at = channel; frame < to.length; frame += 1, at += channels) {
    const value = (samples[at] ?? 0) / FULL_SCALE;
    to[frame] = value;
    if (value > largest) largest = value;
    else if (-value > largest) largest = -value;
  }
  return largest;
}

/** Runs both filters over one channel. `state` holds the last two values before, between and after them. */
function addEnergy(
  run: Float32Array,
  [shelf, pass]: [Biquad, Biquad],
  state: Float64Array,
  energy: number,
): number {
  const [b0, b1, b2] = shelf.b;
  const [, a1, a2] = shelf.a;
  const [d0, d1, d2] = pass.b;
  const [, c1, c2] = pass.a;
  let [x1 = 0, x2 = 0, y1 = 0, y2 = 0, z1 = 0, z2 = 0] = state;
  let sum = energy;
  for (let at = 0; at < run.length; at += 1) {
    const x = run[at] ?? 0;
    const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    const z = d0 * y + d1 * y1 + d2 * y2 - c1 * z1 - c2 * z2;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
    z2 = z1;
    z1 = z;
    sum += z * z;
  }
  state.set([x1, x2, y1, y2, z1, z2]);
  return sum;
}

function integrated(segments: readonly number[], perSegment: number): number {
  const powers = segments.slice(SEGMENTS_PER_BLOCK - 1).map((_, at) => {
    const block = segments.slice(at, at + SEGMENTS_PER_BLOCK);
    return block.reduce((all, part) => all + part, 0) / (SEGMENTS_PER_BLOCK * perSegment);
  });
  const heard = powers.filter((power) => loudnessOf(power) > ABS_GATE);
  if (heard.length === 0) return -Infinity;
  const gate = loudnessOf(mean(heard)) + REL_GATE;
  const loud = heard.filter((power) => loudnessOf(power) > gate);
  return loud.length > 0 ? loudnessOf(mean(loud)) : -Infinity;
}

const mean = (values: readonly number[]): number =>
  values.reduce((all, value) => all + value, 0) / values.length;
const loudnessOf = (power: number): number =>
  power > 0 ? OFFSET + 10 * Math.log10(power) : -Infinity;
const toDb = (peak: number): number => (peak > 0 ? 20 * Math.log10(peak) : -Infinity);
const rounded = (value: number, decimals: number): number =>
  Number.isFinite(value) ? Math.round(value * 10 ** decimals) / 10 ** decimals + 0 : value;

/** The filter for the point `phase` quarters of the way to the next sample. */
function inBetween(phase: number): number[] {
  const taps = Array.from({ length: TP_TAPS }, (_, k) => {
    const d = k - (TP_HALF - 1) - phase / 4;
    return (
      (Math.sin(Math.PI * d) / (Math.PI * d)) * (0.5 + 0.5 * Math.cos((Math.PI * d) / TP_HALF))
    );
  });
  const sum = taps.reduce((all, tap) => all + tap, 0);
  return taps.map((tap) => tap / sum);
}

/** The largest point between samples, or `best`. Blocks that can't beat it are skipped. */
function peakBetween(run: Float32Array, best: number): number {
  const blocks = Math.ceil(run.length / TP_BLOCK);
  const largest = new Float64Array(blocks);
  for (let at = 0; at < run.length; at += 1) {
    const block = Math.floor(at / TP_BLOCK);
    largest[block] = Math.max(largest[block] ?? 0, Math.abs(run[at] ?? 0));
  }
  let peak = best;
  for (let block = 0; block < blocks; block += 1) {
    const near = Math.max(largest[block - 1] ?? 0, largest[block] ?? 0, largest[block + 1] ?? 0);
    if (near * TP_GAIN <= peak) continue;
    const first = Math.max(TP_HALF - 1, block * TP_BLOCK);
    const last = Math.min(run.length - TP_HALF - 1, (block + 1) * TP_BLOCK - 1);
    for (let m = first; m <= last; m += 1) {
      let [half, even, odd] = [0, 0, 0];
      for (let k = 0; k < TP_HALF; k += 1) {
        const before = run[m - (TP_HALF - 1) + k] ?? 0;
        const after = run[m + TP_HALF - k] ?? 0;
        half += (HALF_WAY[k] ?? 0) * (before + after);
        even += (QUARTER_EVEN[k] ?? 0) * (before + after);
        odd += (QUARTER_ODD[k] ?? 0) * (before - after);
      }
      // The points at one and at three quarters are even + odd and even - odd.
      const point = Math.max(Math.abs(half), Math.abs(even) + Math.abs(odd));
      if (point > peak) peak = point;
    }
  }
  return peak;
}

export function measurePcm(
  samples: Int16Array,
  format: { rate: number; channels: number },
): Measured {
  const meter = createRenderMeter(format);
  meter.push(samples);
  return meter.result();
}

/** How much sound is measured between two pauses: a few milliseconds of work. */
const PIECE_S = 0.25;

/** Measures one movie's windows as one stream. `pause` lets other work in between. */
export async function measureWindows(
  windows: readonly SoundWindow[],
  pause: () => Promise<unknown> = async () => {},
): Promise<Measured> {
  const [first] = windows;
  if (!first) throw new Error("loudness: no sound to measure");
  const { sampleRate: rate, channels } = first;
  const meter = createRenderMeter({ rate, channels });
  for (const window of windows) {
    if (window.sampleRate !== rate || window.channels !== channels) {
      throw new Error("loudness: the windows differ in format");
    }
    const size = PIECE_S * rate * channels;
    for (let at = 0; at < window.pcm.length; at += size) {
      meter.push(window.pcm.subarray(at, at + size));
      await pause();
    }
  }
  return meter.result();
}

export function targetFor(level: unknown) {
  const asked = TARGETS.get(level);
  return {
    level: asked ? String(level) : DEFAULT_LEVEL,
    asked: asked !== undefined,
    ...(asked ?? DELIVERY[DEFAULT_LEVEL]),
  };
}

export interface LoudnessCheck {
  id: "loudness";
  what: "loudness";
  target_lufs: number;
  ceiling_dbtp: number;
  /** Null when the edit names none. */
  level: string | null;
  status: "passed" | "failed" | "unmeasured";
  lufs: number | null;
  true_peak_dbtp: number | null;
  why?: string;
  /** The peaks are too high as well. */
  peak_over?: true;
}

export function judgeLoudness(
  measured: Partial<Measured> | null | undefined,
  level?: unknown,
  why?: string,
): LoudnessCheck {
  const target = targetFor(level);
  const base = {
    id: "loudness",
    what: "loudness",
    target_lufs: target.lufs,
    ceiling_dbtp: target.true_peak_dbtp,
    level: target.asked ? target.level : null,
  } as const;
  const { integrated_lufs: lufs, true_peak_dbtp: peak, duration_s: seconds } = measured ?? {};
  const oneDecimal = (value: number) => rounded(value, 1);
  if (lufs === -Infinity && isNumber(seconds) && seconds >= MIN_SOUND_S) {
    const heard = isNumber(peak) ? oneDecimal(peak) : null;
    return { ...base, status: "failed", why: "silent", lufs: null, true_peak_dbtp: heard };
  }
  if (!isNumber(lufs) || !isNumber(peak)) {
    const reason = why ? why : "not-measured";
    return { ...base, status: "unmeasured", why: reason, lufs: null, true_peak_dbtp: null };
  }
  const found = { lufs: oneDecimal(lufs), true_peak_dbtp: oneDecimal(peak) };
  const isOver = peak > target.true_peak_dbtp + EPSILON;
  const isQuiet = lufs < target.lufs - TOLERANCE_LU - EPSILON;
  const isLoud = lufs > target.lufs + TOLERANCE_LU + EPSILON;
  if (!isQuiet && !isLoud && !isOver) return { ...base, status: "passed", ...found };
  const fault = isQuiet ? "too-quiet" : isLoud ? "too-loud" : "true-peak";
  const more = isOver && fault !== "true-peak" ? { peak_over: true as const } : {};
  return { ...base, status: "failed", why: fault, ...found, ...more };
}

/** Null when there is nothing to say. */
export function loudnessLine(check: unknown): string | null {
  if (!isRecord(check) || check["id"] !== "loudness") return null;
  const { status, why, lufs, true_peak_dbtp, ceiling_dbtp, target_lufs, level, peak_over } = check;
  if (status === "unmeasured") return "I couldn't measure how loud the finished movie is.";
  if (status !== "failed") return null;
  if (why === "silent") return "The finished movie's sound is silent.";
  const plain = (value: unknown) => String(rounded(Number(value), 1));
  const peaks = `peaks reach ${plain(true_peak_dbtp)} dBTP, over the ${plain(ceiling_dbtp)} dBTP ceiling.`;
  if (why === "true-peak") return `The finished movie's ${peaks}`;
  const target = `${plain(target_lufs)} LUFS ${level ? "you asked for" : "the web plays at"}`;
  const side = why === "too-quiet" ? "under" : "over";
  const line = `The finished movie measures ${plain(lufs)} LUFS, ${side} the ${target}.`;
  return peak_over ? `${line} Its ${peaks}` : line;
}
