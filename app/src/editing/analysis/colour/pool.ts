/**
 * NAME     pool: samples the pixels of many frames evenly and measures their colour
 * PURPOSE  A grade is fitted to a recording's colour as a few numbers; its pictures stay on the computer.
 * SCOPE    Pure. `checkStats` also reads records that come from outside.
 * NOTES    Black bars and captions are left out.
 */
import { isRecord } from "#main/shared/values.ts";
import { round3 } from "#page/lib/common/numbers.ts";
import { displayToLab } from "./lab.ts";
import type { Matrix3, Vec3 } from "./matrix.ts";

/** A picture as interleaved pixels, top row first. Only red, green and blue are read. */
export interface FrameRecord {
  width: number;
  height: number;
  data: ArrayLike<number>;
  /** When absent, it is 4 if `data` has that length, else 3. */
  channels?: 3 | 4;
  /** The value of full intensity. Defaults to 255. */
  scale?: number;
}

export interface PixelPool {
  /** Display colours from 0 to 1, three values a pixel. */
  rgb: Float32Array;
  n: number;
  /** How many frames contributed, and how many were left out as flat. */
  used: number;
  skipped: number;
}

/** CIELAB statistics. A list of three is always L*, a*, b*. */
export interface ColourStats {
  v: number;
  n: number;
  frames: number;
  mean: Vec3;
  cov: Matrix3;
  sd: Vec3;
  /** L* at 5, 25, 50, 75 and 95 % of the pixels. */
  lq: number[];
  chroma: number;
}

export interface PoolOptions {
  maxPixels?: number;
  /** Rows to leave out, such as burned-in captions, as shares of the height. */
  skipBand?: { top: number; bottom: number } | null;
}

export const STATS_VERSION = 1;

/** Enough for a mean within a tenth of a unit, and few enough to grade without a stall. */
const MAX_POOL = 12_000;
const FLAT_SD = 0.02;
const FLAT_TEST_PIXELS = 4000;
/** Of full intensity. */
const BAR_LEVEL = 0.1;
/** In a black row, a few bright pixels are noise, or the edge of what was cut off. */
const BAR_SHARE = 0.02;
const QUANTILES = [0.05, 0.25, 0.5, 0.75, 0.95];

export function pooledPixels(
  frames: readonly (FrameRecord | null)[],
  { maxPixels, skipBand }: PoolOptions = {},
): PixelPool {
  const whole = frames.filter(isPicture);
  const shown = shownArea(whole);
  const kept = whole.filter((frame) => !isFlat(frame));
  const cap = Math.min(2_000_000, Math.max(1000, maxPixels || MAX_POOL));
  const areas = kept.map((frame) => areaOf(frame, shown, skipBand));
  const total = areas.reduce((sum, { rows, columns }) => sum + columns.length * rows.length, 0);
  const stride = Math.max(1, Math.ceil(total / cap));

  const rgb = new Float32Array(Math.ceil(total / stride) * 3);
  let n = 0;
  let start = 0;
  for (const [index, frame] of kept.entries()) {
    const { width, data, scale = 255 } = frame;
    const { rows, columns } = areas[index]!;
    const channels = channelsOf(frame);
    const end = start + columns.length * rows.length;
    for (let counter = Math.ceil(start / stride) * stride; counter < end; counter += stride) {
      const place = counter - start;
      const row = rows[Math.floor(place / columns.length)] ?? 0;
      const pixel = (row * width + (columns[place % columns.length] ?? 0)) * channels;
      rgb[n * 3] = (data[pixel] ?? 0) / scale;
      rgb[n * 3 + 1] = (data[pixel + 1] ?? 0) / scale;
      rgb[n * 3 + 2] = (data[pixel + 2] ?? 0) / scale;
      n++;
    }
    start = end;
  }
  return { rgb, n, used: kept.length, skipped: whole.length - kept.length };
}

/** Throws a RangeError for an empty pool. `change` is applied to each colour first. */
export function labStats(
  { rgb, n, used }: Pick<PixelPool, "rgb" | "n"> & { used?: number },
  change: (lab: Vec3) => Vec3 = (lab) => lab,
): ColourStats {
  if (!(n > 0)) throw new RangeError("no pixels to measure");
  const light = new Float64Array(n);
  const lab: Vec3 = [0, 0, 0];
  let [sumL, sumA, sumB, sumChroma] = [0, 0, 0, 0];
  let [LL, LA, LB, AA, AB, BB] = [0, 0, 0, 0, 0, 0];
  for (let i = 0; i < n; i++) {
    displayToLab(rgb[i * 3] ?? 0, rgb[i * 3 + 1] ?? 0, rgb[i * 3 + 2] ?? 0, lab);
    const [L, a, b] = change(lab);
    light[i] = L;
    sumL += L;
    sumA += a;
    sumB += b;
    sumChroma += Math.sqrt(a * a + b * b);
    LL += L * L;
    LA += L * a;
    LB += L * b;
    AA += a * a;
    AB += a * b;
    BB += b * b;
  }
  const [mL, mA, mB] = [sumL / n, sumA / n, sumB / n];
  const [varL, varA, varB] = [LL / n - mL * mL, AA / n - mA * mA, BB / n - mB * mB];
  const covLA = round3(LA / n - mL * mA);
  const covLB = round3(LB / n - mL * mB);
  const covAB = round3(AB / n - mA * mB);
  light.sort();
  return {
    v: STATS_VERSION,
    n,
    frames: used ?? 0,
    mean: [round3(mL), round3(mA), round3(mB)],
    cov: [round3(varL), covLA, covLB, covLA, round3(varA), covAB, covLB, covAB, round3(varB)],
    sd: [round3(spread(varL)), round3(spread(varA)), round3(spread(varB))],
    lq: QUANTILES.map((share) => round3(light[Math.round(share * (n - 1))] ?? 0)),
    chroma: round3(sumChroma / n),
  };
}

/** Lists what is wrong with a record, as sentences. An empty list means that it can be used. */
export function checkStats(stats: unknown): string[] {
  if (!isRecord(stats) || stats["v"] !== STATS_VERSION) return ["not colour statistics"];
  const { mean, cov, n } = stats;
  const problems: string[] = [];
  if (!isNumberList(mean, 3)) problems.push("mean must be three numbers");
  else if (!isLabColour(mean)) problems.push("mean is not a Lab colour");
  if (!isNumberList(cov, 9)) problems.push("cov must be nine numbers");
  else if (!isLabCovariance(cov)) problems.push("cov is not a covariance");
  if (!Number.isInteger(n) || Number(n) <= 0) problems.push("n must be a pixel count");
  return problems;
}

/** The spread that belongs to a variance. Rounding can leave a variance just below 0. */
export function spread(variance: number): number {
  return Math.sqrt(Math.max(0, variance));
}

function isPicture(frame: FrameRecord | null): frame is FrameRecord {
  return frame !== null && frame.width > 0 && frame.height > 0;
}

/** True for title cards, fades and black: they say nothing about the recording's colour. */
function isFlat(frame: FrameRecord): boolean {
  const { width, height, data } = frame;
  const [channels, scale] = [channelsOf(frame), frame.scale ?? 255];
  const pixels = width * height;
  const step = Math.max(1, Math.floor(pixels / FLAT_TEST_PIXELS));
  let [sum, squares, count] = [0, 0, 0];
  for (let i = 0; i < pixels; i += step) {
    const at = i * channels;
    const [r, g, b] = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
    const y = (0.2126 * r + 0.7152 * g + 0.0722 * b) / scale;
    sum += y;
    squares += y * y;
    count++;
  }
  return spread(squares / count - (sum / count) ** 2) < FLAT_SD;
}

/** The rows and columns of a picture that count. */
interface Area {
  rows: readonly number[];
  columns: readonly number[];
}

/** Leaves out the edges that are black in every picture, such as the bars above and below a film. */
function shownArea(
  frames: readonly FrameRecord[],
): (Area & { width: number; height: number }) | null {
  const [first] = frames;
  if (!first) return null;
  const { width, height } = first;
  const lit = new Uint8Array(width * height);
  for (const frame of frames) {
    if (frame.width !== width || frame.height !== height) continue;
    const [channels, level] = [channelsOf(frame), BAR_LEVEL * (frame.scale ?? 255)];
    for (let i = 0; i < lit.length; i++) {
      const at = i * channels;
      const [r, g, b] = [frame.data[at] ?? 0, frame.data[at + 1] ?? 0, frame.data[at + 2] ?? 0];
      if (r > level || g > level || b > level) lit[i] = 1;
    }
  }
  const inRow = new Uint32Array(height);
  const inColumn = new Uint32Array(width);
  lit.forEach((isLit, i) => {
    inRow[Math.floor(i / width)]! += isLit;
    inColumn[i % width]! += isLit;
  });
  const between = (counts: Uint32Array, length: number) => {
    const isShown = (count: number) => count > BAR_SHARE * length;
    return range(Math.max(0, counts.findIndex(isShown)), counts.findLastIndex(isShown) + 1);
  };
  return { width, height, rows: between(inRow, width), columns: between(inColumn, height) };
}

function areaOf(
  { width, height }: FrameRecord,
  shown: ReturnType<typeof shownArea>,
  skipBand: PoolOptions["skipBand"],
): Area {
  const isSame = shown?.width === width && shown.height === height;
  const { rows, columns } = isSame ? shown : { rows: range(0, height), columns: range(0, width) };
  if (!Number.isFinite(skipBand?.top) || !Number.isFinite(skipBand?.bottom))
    return { rows, columns };
  const top = Math.floor(share(skipBand?.top) * height);
  const bottom = Math.ceil(share(skipBand?.bottom) * height);
  return { rows: rows.filter((row) => row < top || row >= bottom), columns };
}

function range(from: number, end: number): number[] {
  return Array.from({ length: Math.max(0, end - from) }, (_, i) => from + i);
}

function share(value = 0): number {
  return Math.min(1, Math.max(0, value));
}

function channelsOf({ width, height, data, channels }: FrameRecord): number {
  return channels ?? (data.length === width * height * 4 ? 4 : 3);
}

function isNumberList(value: unknown, length: number): value is number[] {
  return Array.isArray(value) && value.length === length && value.every(Number.isFinite);
}

function isLabColour([L = 0, a = 0, b = 0]: number[]): boolean {
  return L >= 0 && L <= 100 && Math.abs(a) <= 128 && Math.abs(b) <= 128;
}

function isLabCovariance(cov: number[]): boolean {
  const [L = 0, a = 0, b = 0] = [cov[0], cov[4], cov[8]];
  return L >= 0 && a >= 0 && b >= 0 && L <= 10_000 && a <= 20_000 && b <= 20_000;
}
