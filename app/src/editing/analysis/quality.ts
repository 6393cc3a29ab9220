/**
 * NAME     quality: measures how steady, sharp and well exposed a clip is
 * PURPOSE  The video engine picks moments by these numbers, without seeing the clip.
 * SCOPE    qualityTrack and its measures. Pure. It also runs on worker threads, so it imports nothing of the platform.
 * NOTES    Motion is in frame widths a second, so that it does not depend on the size of the pictures.
 */
import { median } from "#page/lib/common/numbers.ts";
import type { Rational } from "../fcp/media-time.ts";
import { phaseCorrelate, subjectMotion } from "./picture-motion.ts";
import { movingAverage, rmsOf } from "./signal.ts";

export { phaseCorrelate, type Shift, subjectMotion } from "./picture-motion.ts";

type Grey = ArrayLike<number>;

/** The camera's angular velocity in rad/s. */
export interface Gyro {
  /** Samples a second. */
  rate: number;
  x?: ArrayLike<number>;
  y?: ArrayLike<number>;
  z?: ArrayLike<number>;
}

/** Times are in seconds. */
export interface QualityInput {
  /** The length of a frame. */
  fd: Rational | null;
  w: number;
  h: number;
  duration_s: number;
  /** Two frames in a row. */
  pairs?: readonly { t: number; a: Grey; b: Grey }[];
  crops?: readonly { t: number; crop: Grey }[];
  cw: number;
  ch: number;
  gyro?: Gyro | null;
}

export interface QualityTrack {
  v: 1;
  /** Values a second of the series up to `covered`, which have `n` values each. */
  rate: number;
  n: number;
  /** The length of a frame in seconds, as "num/den". */
  fps: string;
  pan: Float64Array;
  /** In rad/s when it comes from the gyro. */
  jitter: Float64Array;
  jitter_from: "image" | "gyro";
  jitter_rms: number;
  /** What moves besides the camera, from 0 to 1. */
  subject: Float64Array;
  /** The shares of pixels without detail. */
  clipLo: Float64Array;
  clipHi: Float64Array;
  black: Uint8Array;
  covered: Uint8Array;
  /** Values a second of `sharp` and `bright`. */
  sharp_rate: number;
  sharp: Float64Array;
  bright: Float64Array;
  sharp_median: number;
  bright_median: number;
  handling: Handling;
}

/** How much to leave out at either end, where the camera was picked up or put down. */
export interface Handling {
  head_s: number;
  tail_s: number;
}

export const QUALITY_RATE = 2;
const SHARP_RATE = 1;
const BANDS = 5;
export const CLIP_LO = 5;
export const CLIP_HI = 250;
const HANDLING_S = 2;
const HANDLING_FLOOR = 0.15;

export function qualityTrack(input: QualityInput): QualityTrack {
  const { fd, duration_s, pairs = [], gyro } = input;
  if (!fd || !(fd.num > 0) || !(fd.den > 0))
    throw new RangeError("the frame duration is needed (it is never assumed)");
  const n = Math.max(1, Math.ceil(duration_s * QUALITY_RATE));
  const series = () => new Float64Array(n);
  const [vx, vy, subject, clipLo, clipHi] = [series(), series(), series(), series(), series()];
  const [black, covered, isMeasured] = [new Uint8Array(n), new Uint8Array(n), new Uint8Array(n)];
  const { w, h } = input;
  for (const { t, a, b } of pairs) {
    const k = Math.min(n - 1, Math.max(0, Math.round(t * QUALITY_RATE)));
    const { dx, dy } = phaseCorrelate(a, b, w, h);
    const widthsPerSecond = fd.den / fd.num / w;
    vx[k] = dx * widthsPerSecond;
    vy[k] = dy * widthsPerSecond;
    subject[k] = subjectMotion(a, b, w, h, dx, dy);
    const exposure = exposureOf(a, w, h);
    clipLo[k] = exposure.clipLo;
    clipHi[k] = exposure.clipHi;
    black[k] = Number(exposure.black);
    covered[k] = Number(exposure.covered);
    isMeasured[k] = 1;
  }
  for (let k = 1; k < n; k++) {
    if (isMeasured[k]) continue; // a gap keeps the velocity before it, so that the path stays whole
    vx[k] = vx[k - 1] ?? 0;
    vy[k] = vy[k - 1] ?? 0;
  }

  const [x, y] = [splitPath(vx), splitPath(vy)];
  const hasGyro = gyro !== null && gyro !== undefined && gyro.rate > 0;
  const jitter = hasGyro
    ? gyroJitter(gyro, QUALITY_RATE, n / QUALITY_RATE)
    : lengthsOf(x.jitter, y.jitter);
  const speed = lengthsOf(vx, vy);
  return {
    v: 1,
    rate: QUALITY_RATE,
    n,
    fps: `${fd.num}/${fd.den}`,
    pan: lengthsOf(x.pan, y.pan),
    jitter,
    jitter_from: hasGyro ? "gyro" : "image",
    jitter_rms: rmsOf(jitter),
    subject,
    clipLo,
    clipHi,
    black,
    covered,
    sharp_rate: SHARP_RATE,
    ...sharpnessOf(input),
    handling: handlingSpikes(speed.map((value, k) => value + (subject[k] ?? 0))),
  };
}

function lengthsOf(x: Float64Array, y: Float64Array): Float64Array {
  return x.map((value, k) => Math.hypot(value, y[k] ?? 0));
}

function sharpnessOf({
  duration_s,
  crops = [],
  cw,
  ch,
}: QualityInput): Pick<QualityTrack, "sharp" | "bright" | "sharp_median" | "bright_median"> {
  const count = Math.max(1, Math.ceil(duration_s * SHARP_RATE));
  const [sharp, bright] = [new Float64Array(count), new Float64Array(count)];
  for (const { t, crop } of crops) {
    const k = Math.min(count - 1, Math.max(0, Math.round(t * SHARP_RATE)));
    sharp[k] = laplacianVariance(crop, cw, ch);
    bright[k] = exposureOf(crop, cw, ch).mean;
  }
  const medianOf = (values: Float64Array) => (crops.length > 0 ? median(values) : 0);
  return { sharp, bright, sharp_median: medianOf(sharp), bright_median: medianOf(bright) };
}

/** Higher for a sharper picture. */
export function laplacianVariance(picture: Grey, w: number, h: number): number {
  let [sum, squares, count] = [0, 0, 0];
  for (let y = 1; y < h - 1; y++) {
    for (let x = 1; x < w - 1; x++) {
      const i = y * w + x;
      const beside = (picture[i - 1] ?? 0) + (picture[i + 1] ?? 0);
      const value = beside + (picture[i - w] ?? 0) + (picture[i + w] ?? 0) - 4 * (picture[i] ?? 0);
      sum += value;
      squares += value * value;
      count += 1;
    }
  }
  return count > 0 ? squares / count - (sum / count) ** 2 : 0;
}

export interface Exposure {
  mean: number;
  sd: number;
  clipLo: number;
  clipHi: number;
  black: boolean;
  /** Something lies over the lens: dim and without detail, but not black. */
  covered: boolean;
}

const LIT = 40;

export function exposureOf(picture: Grey, w: number, h: number): Exposure {
  const count = w * h;
  let [sum, squares, low, high, lit] = [0, 0, 0, 0, 0];
  for (let i = 0; i < count; i++) {
    const value = picture[i] ?? 0;
    sum += value;
    squares += value * value;
    if (value <= CLIP_LO) low += 1;
    if (value >= CLIP_HI) high += 1;
    if (value > LIT) lit += 1;
  }
  const mean = sum / count;
  const sd = Math.sqrt(Math.max(0, squares / count - mean * mean));
  const black = mean < 16 && lit / count < 0.01;
  const covered = !black && sd < 6 && mean < 90;
  return { mean, sd, clipLo: low / count, clipHi: high / count, black, covered };
}

/** Splits a velocity into what lasts about a second and the rest. */
export function splitPath(
  velocity: ArrayLike<number>,
  rate = QUALITY_RATE,
): { pan: Float64Array; jitter: Float64Array; jitterRms: number } {
  const pan = movingAverage(velocity, Math.max(1, Math.round(rate)) + 1);
  const jitter = pan.map((value, k) => (velocity[k] ?? 0) - value);
  return { pan, jitter, jitterRms: rmsOf(jitter) };
}

/** One value for each `1 / outRate` seconds. */
export function gyroJitter(gyro: Gyro, outRate: number, duration_s: number): Float64Array {
  const { rate, x = [], y = [], z = [] } = gyro;
  if (!(rate > 0)) throw new RangeError("the gyro rate is needed");
  const length = Math.min(x.length, y.length, z.length);
  const shakes = [x, y, z].map((axis) => {
    const own = Float64Array.from({ length }, (_, i) => axis[i] ?? 0);
    const slow = movingAverage(own, Math.round(rate) + 1);
    return own.map((value, i) => value - (slow[i] ?? 0));
  });
  const windows = Math.max(1, Math.round(duration_s * outRate));
  return Float64Array.from({ length: windows }, (_, k) => {
    const from = Math.floor((k / outRate) * rate);
    const to = Math.min(length, Math.floor(((k + 1) / outRate) * rate));
    if (to <= from) return 0;
    const squares = shakes.map((axis) => rmsOf(axis.subarray(from, to)) ** 2);
    return Math.sqrt(squares.reduce((sum, square) => sum + square, 0));
  });
}

export function handlingSpikes(
  motion: ArrayLike<number>,
  rate = QUALITY_RATE,
  floor = HANDLING_FLOOR,
): Handling {
  const values = Array.from(motion);
  const edge = Math.round(HANDLING_S * rate);
  if (values.length < 2 * edge + 1) return { head_s: 0, tail_s: 0 };
  const limit = Math.max(floor, 3 * median(values.slice(edge, -edge)));
  const isSpike = (value: number) => value > limit;
  const head = values.slice(0, edge).findLastIndex(isSpike) + 1;
  const tail = values.slice(-edge).findIndex(isSpike);
  return { head_s: head / rate, tail_s: (tail < 0 ? 0 : edge - tail) / rate };
}

export interface SharpnessItem {
  id: string;
  camera?: string | null;
  bright: number;
  sharp: number;
}

/** Ranks clips from 0 to 1 among those of the same camera and brightness. A dark clip is never as sharp. */
export function rankSharpness(
  items: readonly SharpnessItem[],
): Map<string, { rank: number; band: number }> {
  const groups = new Map<string, { item: SharpnessItem; band: number }[]>();
  for (const item of items) {
    const band = Math.min(BANDS - 1, Math.max(0, Math.floor((item.bright / 256) * BANDS)));
    const key = `${item.camera ?? ""}\n${band}`;
    groups.set(key, [...(groups.get(key) ?? []), { item, band }]);
  }
  const ranked = [...groups.values()].flatMap((group) => {
    const sorted = group.toSorted((a, b) => a.item.sharp - b.item.sharp);
    return sorted.map(({ item, band }, place) => {
      const rank = sorted.length > 1 ? place / (sorted.length - 1) : 1;
      return [item.id, { rank, band }] as const;
    });
  });
  return new Map(ranked);
}
