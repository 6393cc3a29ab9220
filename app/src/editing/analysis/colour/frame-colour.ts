/**
 * NAME     frame-colour: reads a recording's colour from a few small pictures
 * PURPOSE  Grades are fitted to these numbers. The pictures themselves are dropped at once.
 * SCOPE    Rejects when no picture can be decoded at all. A single picture that fails is left out.
 */
import { round3 } from "#page/lib/common/numbers.ts";
import {
  MAX_REQUESTS,
  type SamplerDeps,
  type Size,
  isSampled,
  sampleFrames,
} from "../skin/sample-frames.ts";
import type { CubeLattice } from "./cube.ts";
import {
  type ColourStats,
  type FrameRecord,
  type PixelPool,
  type PoolOptions,
  labStats,
  pooledPixels,
} from "./pool.ts";
import { type ColourSignature, frameSignature } from "./signature.ts";

export interface ClipSource extends Size {
  duration_s: number;
}

export interface PairedClip {
  file: string;
  source: Size;
  times: readonly number[];
  lut?: CubeLattice | undefined;
}

export interface SignaturePair {
  t_a: number;
  t_b: number;
  a: ColourSignature;
  b: ColourSignature;
}

export const COLOUR_FRAMES = 12;
export const COLOUR_MAX_SIDE = 320;

const MAX_TIMES = 240;
const MAX_PAIRS = 2 * MAX_REQUESTS;
const EDGE = 0.03;
const NO_PICTURES = {
  ok: false,
  why: "no usable pictures (all flat, dark or unreadable)",
} as const;

/** Spreads the times evenly. The first and the last 3 % are often fades, so they are left out. */
export function sampleTimes(duration_s: number, count = COLOUR_FRAMES): number[] {
  if (!(duration_s > 0)) throw new RangeError("the length is needed");
  const times = Math.min(MAX_TIMES, Math.max(1, Math.round(count)));
  const span = duration_s * (1 - 2 * EDGE);
  return Array.from({ length: times }, (_, i) =>
    round3(duration_s * EDGE + (span * (i + 0.5)) / times),
  );
}

export async function readColour(
  file: string,
  deps: SamplerDeps,
  {
    source,
    frames,
    skipBand,
  }: { source: ClipSource; frames?: number } & Pick<PoolOptions, "skipBand">,
): Promise<{ ok: true; stats: ColourStats; pool: PixelPool } | { ok: false; why: string }> {
  const times = sampleTimes(source.duration_s, frames || COLOUR_FRAMES);
  const pictures = await framesAt(file, times, deps, source);
  const pool = pooledPixels(pictures, { skipBand: skipBand ?? null });
  return pool.n > 0 ? { ok: true, stats: labStats(pool), pool } : NO_PICTURES;
}

/** Returns one entry for each time: null where there is no picture. */
export async function framesAt(
  file: string,
  times: readonly number[],
  deps: SamplerDeps,
  source: Size,
): Promise<(FrameRecord | null)[]> {
  const frames: (FrameRecord | null)[] = [];
  for (let from = 0; from < times.length; from += MAX_REQUESTS) {
    const requests = times
      .slice(from, from + MAX_REQUESTS)
      .map((t) => ({ t, max: COLOUR_MAX_SIDE }));
    for (const frame of await sampleFrames(file, requests, deps, { source }))
      frames.push(
        isSampled(frame)
          ? { width: frame.width, height: frame.height, data: frame.data, channels: 4 }
          : null,
      );
  }
  return frames;
}

/** Measures two clips at the same moments. A moment that either clip cannot show is left out. */
export async function readPairedColour(
  a: PairedClip,
  b: PairedClip,
  deps: SamplerDeps,
): Promise<SignaturePair[]> {
  if (a.times.length === 0 || a.times.length !== b.times.length)
    throw new RangeError("paired times must be two lists of the same length");
  if (a.times.length > MAX_PAIRS) throw new RangeError(`at most ${MAX_PAIRS} synced instants`);
  const framesA = await framesAt(a.file, a.times, deps, a.source);
  const framesB = await framesAt(b.file, b.times, deps, b.source);
  const pairs: SignaturePair[] = [];
  for (const [i, t_a] of a.times.entries()) {
    const signA = frameSignature([framesA[i] ?? null], { lut: a.lut });
    const signB = frameSignature([framesB[i] ?? null], { lut: b.lut });
    const t_b = b.times[i];
    if (signA && signB && t_b !== undefined) pairs.push({ t_a, t_b, a: signA, b: signB });
  }
  return pairs;
}

export async function readEventColour(
  file: string,
  deps: SamplerDeps,
  {
    source,
    times,
    frames,
    lut,
  }: {
    source: ClipSource;
    times?: readonly number[];
    frames?: number;
    lut?: CubeLattice | undefined;
  },
): Promise<{ ok: true; sig: ColourSignature } | { ok: false; why: string }> {
  const chosen = times?.length ? times : sampleTimes(source.duration_s, frames || COLOUR_FRAMES);
  const sig = frameSignature(await framesAt(file, chosen, deps, source), { lut });
  return sig ? { ok: true, sig } : NO_PICTURES;
}
