/**
 * NAME     luma: measures the brightness of single frames
 * PURPOSE  The check of a rendered movie finds black, frozen and flashing frames in these numbers.
 */
import type { FrameDeps, Refused } from "./decode-run.ts";
import { BLACK_LUMA, LUMA_VERSION } from "./measures.ts";
import { MAX_PLAN_FRAMES } from "./signature-plan.ts";
import {
  frameDurationText,
  type FrameReadOptions,
  lumaOf,
  pagesOf,
  readSmall,
} from "./signatures.ts";
import { sortedFrames } from "./timing.ts";

export interface LumaStats {
  /** From 0 to 255. */
  mean: number;
  /** The 5th and the 95th percentile. */
  lo: number;
  hi: number;
  /** The share of black pixels. */
  black: number;
}

export interface LumaSample extends LumaStats {
  frame: number;
  /** The change since the sample before, 0 for the first. */
  diff: number;
}

export interface LumaRead {
  ok: true;
  /** "num/den", in seconds. */
  frameDuration: string;
  samples: LumaSample[];
}

const LUMA_PAGE = 20_000;

/** Takes a whole plan of frames. Only the numbers are kept. */
export async function sampleLuma(
  file: string,
  frames: readonly number[],
  deps: FrameDeps,
  options: FrameReadOptions,
): Promise<LumaRead | Refused> {
  const samples: LumaSample[] = [];
  let before: Uint8Array | null = null;
  const wanted = sortedFrames(frames, MAX_PLAN_FRAMES);
  const read = await readSmall(file, wanted, deps, options, ({ frame, rgba }) => {
    const luma = lumaOf(rgba);
    samples.push({ frame, ...lumaStats(luma), diff: before ? lumaDiff(before, luma) : 0 });
    before = luma;
  });
  return read.ok ? { ok: true, frameDuration: read.frameDuration, samples } : read;
}

export function lumaStats(luma: Uint8Array): LumaStats {
  if (luma.length === 0) throw new RangeError("no luma");
  const histogram = new Uint32Array(256);
  let sum = 0;
  for (const value of luma) {
    histogram[value] = (histogram[value] ?? 0) + 1;
    sum += value;
  }
  const percentile = (share: number): number => {
    const wanted = Math.ceil(share * luma.length);
    let count = 0;
    const found = histogram.findIndex((pixels) => (count += pixels) >= wanted);
    return found < 0 ? 255 : found;
  };
  const black = histogram.subarray(0, BLACK_LUMA + 1).reduce((total, pixels) => total + pixels, 0);
  return {
    mean: rounded(sum / luma.length, 100),
    lo: percentile(0.05),
    hi: percentile(0.95),
    black: rounded(black / luma.length, 1000),
  };
}

/** The mean difference of two pictures' pixels, from 0 to 255. */
export function lumaDiff(before: Uint8Array, after: Uint8Array): number {
  let sum = 0;
  for (const [i, value] of after.entries()) sum += Math.abs(value - (before[i] ?? 0));
  return after.length > 0 ? rounded(sum / after.length, 100) : 0;
}

const rounded = (value: number, parts: number): number => Math.round(value * parts) / parts;

/** The read as the video engine's facts. */
export function packLuma({ frameDuration, samples }: Omit<LumaRead, "ok">): object[] {
  const fd = frameDurationText(frameDuration);
  return pagesOf(samples, LUMA_PAGE).map((page) => ({
    v: LUMA_VERSION,
    fd,
    frames: page.map(({ frame }) => frame),
    mean: page.map(({ mean }) => mean),
    lo: page.map(({ lo }) => lo),
    hi: page.map(({ hi }) => hi),
    black: page.map(({ black }) => black),
    diff: page.map(({ diff }) => diff),
  }));
}
