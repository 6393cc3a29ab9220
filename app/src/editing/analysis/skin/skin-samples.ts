/**
 * NAME     skin-samples: takes evenly spread colours from a face
 * PURPOSE  The video engine fits a person's skin colour to them, without seeing the picture.
 * SCOPE    Pure.
 */
import { lumaOf, rgbToHsv } from "./colour-mirrors.ts";
import type { PixelBox, SampledFrame } from "./sample-frames.ts";

/** Lists of equal length, with one entry for each sample. */
export interface SkinSampleSet {
  /** Where the sample lies in the face's box, from 0 to 1. */
  u: number[];
  v: number[];
  /** Hue in degrees, saturation from 0 to 1, and luma in 8-bit levels. */
  h: number[];
  s: number[];
  y: number[];
}

const MAX_SAMPLES = 3000;

/** Samples the ellipse inside `box`. The grid widens until there are at most `max` samples. */
export function skinSamples(
  frame: SampledFrame,
  box: PixelBox,
  { max = MAX_SAMPLES }: { max?: number } = {},
): SkinSampleSet {
  const limit = Number.isInteger(max) && max > 0 ? max : MAX_SAMPLES;
  const { k, x0, y0 } = frame;
  const face = { x: box.x * k - x0, y: box.y * k - y0, w: box.w * k, h: box.h * k };
  if (face.w <= 1 || face.h <= 1) return concatSamples([]);
  let step = Math.max(1, Math.floor(Math.sqrt(((Math.PI / 4) * face.w * face.h) / limit)));
  for (;;) {
    const samples = sampleGrid(frame, face, step);
    if (samples.u.length <= limit) return samples;
    step++;
  }
}

export function concatSamples(sets: readonly SkinSampleSet[]): SkinSampleSet {
  return {
    u: sets.flatMap(({ u }) => u),
    v: sets.flatMap(({ v }) => v),
    h: sets.flatMap(({ h }) => h),
    s: sets.flatMap(({ s }) => s),
    y: sets.flatMap(({ y }) => y),
  };
}

function sampleGrid(
  { width, height, data }: SampledFrame,
  face: PixelBox,
  step: number,
): SkinSampleSet {
  const samples = concatSamples([]);
  for (let y = Math.max(0, Math.floor(face.y)); y < Math.min(height, face.y + face.h); y += step)
    for (let x = Math.max(0, Math.floor(face.x)); x < Math.min(width, face.x + face.w); x += step) {
      const u = (x + 0.5 - face.x) / face.w;
      const v = (y + 0.5 - face.y) / face.h;
      if ((u - 0.5) ** 2 + (v - 0.5) ** 2 > 0.25) continue;
      const at = (y * width + x) * 4;
      const [r, g, b] = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
      const { h, s } = rgbToHsv(r, g, b);
      samples.u.push(rounded(u, 1000));
      samples.v.push(rounded(v, 1000));
      samples.h.push(rounded(h, 10));
      samples.s.push(rounded(s, 1000));
      samples.y.push(rounded(lumaOf(r, g, b), 10));
    }
  return samples;
}

function rounded(value: number, per: number): number {
  return Math.round(value * per) / per;
}
