/**
 * NAME     texture-report: tells how much of the skin's own texture a touch-up keeps
 * PURPOSE  Grain that is added looks like texture. It is told apart, since it has nothing to do with the skin's own.
 * SCOPE    Pure.
 */
import { round3 } from "#page/lib/common/numbers.ts";
import { gauss } from "./filters.ts";
import { planes, type Region } from "./masks.ts";
import type { SampledFrame } from "./sample-frames.ts";
import type { RetouchResult } from "./simulate-retouch.ts";

export const TEXTURE_LABELS = {
  sourceKept: "the skin's own texture that is left (1: all of it)",
  energy: "all fine detail, compared with before",
  added: "fine detail that is not the skin's own, such as grain",
} as const;

export interface TextureReport {
  pixels: number;
  /** Null, like the other two, where the skin has no fine detail. */
  sourceKept: number | null;
  energy: number | null;
  added: number | null;
  labels: typeof TEXTURE_LABELS;
}

const FINE_SIGMA = 0.8;

/** `pick` chooses the pixels, by their place in the frame. */
export function textureReport(
  frame: SampledFrame,
  { data, roi }: RetouchResult,
  pick: (x: number, y: number) => boolean,
  { sigma = FINE_SIGMA }: { sigma?: number } = {},
): TextureReport {
  const fine = sigma > 0 ? sigma : FINE_SIGMA;
  const before = fineBand(frame, roi, fine);
  const after = fineBand({ ...frame, data }, roi, fine);
  let [pixels, ss, sr, rr] = [0, 0, 0, 0];
  for (const [i, s] of before.entries()) {
    if (!pick(roi.x + (i % roi.width), roi.y + Math.floor(i / roi.width))) continue;
    const r = after[i] ?? 0;
    pixels += 1;
    ss += s * s;
    sr += s * r;
    rr += r * r;
  }
  const labels = TEXTURE_LABELS;
  if (!(ss > 0)) return { pixels, sourceKept: null, energy: null, added: null, labels };
  const [kept, energy] = [sr / ss, rr / ss];
  const added = Math.max(0, energy - kept ** 2);
  return {
    pixels,
    sourceKept: round3(kept),
    energy: round3(energy),
    added: round3(added),
    labels,
  };
}

function fineBand(frame: SampledFrame, roi: Region, sigma: number): Float32Array {
  const { Y } = planes(frame, roi);
  const soft = gauss(Y, roi.width, roi.height, sigma);
  return Y.map((value, i) => value - (soft[i] ?? 0));
}
