/**
 * NAME     simulate-retouch: shows on one picture what a skin touch-up does, before an editor renders it
 * PURPOSE  Evens the skin at the size of spots and blotches, and leaves its pores as they are.
 * SCOPE    Pure. An approximation: each editor renders its own effects.
 */
import type { SkinRange } from "./colour-mirrors.ts";
import { boxMean, gaussMasked, guided } from "./filters.ts";
import { faceRoi, planes, type Region } from "./masks.ts";
import { normals } from "./normals.ts";
import type { SampledFrame } from "./sample-frames.ts";
import { type FaceShapes, maskOf } from "./skin-facts.ts";

/** Each from 0 to 1, but for the grain. */
export interface RetouchRecipe {
  /** How much of the spots and shadows goes. */
  smooth: number;
  /** How much of the uneven colour goes. */
  even: number;
  /** How much of the shine goes. */
  matte: number;
  /** How much the skin under the eyes is lifted to that around it. */
  under_eyes: number;
  /** Added, in 8-bit levels. */
  grain: number;
}

export interface RetouchResult {
  /** The whole picture, laid out like the frame's. */
  data: Uint8Array;
  /** What was changed. */
  roi: Region;
}

/** Sizes as shares of the face's smaller radius. */
const PORE = 0.02;
const SPOT = 0.07;
const WIDE = 0.2;
/** In levels squared: what varies less is flattened. */
const FLAT = 90;
/** Above the skin around it, in levels. */
const SHINE = 12;

export function simulateRetouch(
  frame: SampledFrame,
  shapes: FaceShapes,
  colour: SkinRange | null,
  recipe: RetouchRecipe,
  { seed = 1 }: { seed?: number } = {},
): RetouchResult {
  const roi = faceRoi(frame, shapes);
  const { width: w, height: h } = roi;
  const { weight } = maskOf(frame, roi, shapes, { set: "skin", colour });
  const eyes = maskOf(frame, roi, shapes, { set: "under_eyes", colour }).weight;
  const { Y, Cb, Cr } = planes(frame, roi);
  const radius = Math.min(shapes.face.rx, shapes.face.ry) * frame.k;
  const pixels = (share: number) => Math.max(1, Math.round(radius * share));
  const weights = boxMean(weight, w, h, pixels(WIDE));
  /** The skin's own mean around each pixel. A box takes as long for any size. */
  const meanAround = (plane: Float32Array) => {
    const skin = plane.map((value, i) => value * (weight[i] ?? 0));
    const sums = boxMean(skin, w, h, pixels(WIDE));
    return sums.map((sum, i) => sum / Math.max(0.0001, weights[i] ?? 0));
  };

  const soft = gaussMasked(Y, weight, w, h, Math.max(0.8, radius * PORE));
  const flat = guided(soft, w, h, pixels(SPOT), FLAT);
  const [around, evenCb, evenCr] = [meanAround(Y), meanAround(Cb), meanAround(Cr)];
  const grain = normals(seed);

  const data = frame.data.slice();
  for (let i = 0; i < weight.length; i += 1) {
    const own = weight[i] ?? 0;
    if (own <= 0) continue;
    const at = (plane: Float32Array) => plane[i] ?? 0;
    const lifted = Math.max(0, at(around) - at(flat)) * recipe.under_eyes * at(eyes);
    const shine = Math.max(0, at(flat) - at(around) - SHINE) * recipe.matte;
    const smoothed = (at(flat) - at(soft)) * recipe.smooth;
    const luma = at(Y) + own * (smoothed + lifted - shine + recipe.grain * grain());
    const blue = at(Cb) + own * recipe.even * (at(evenCb) - at(Cb));
    const red = at(Cr) + own * recipe.even * (at(evenCr) - at(Cr));
    const place = (roi.y + Math.floor(i / w)) * frame.width + roi.x + (i % w);
    data.set(rgbOf(luma, blue, red), place * 4);
  }
  return { data, roi };
}

/** Back from Rec. 709 luma and colour differences. */
function rgbOf(luma: number, blue: number, red: number): number[] {
  const [r, b] = [luma + 1.5748 * red, luma + 1.8556 * blue];
  const g = (luma - 0.2126 * r - 0.0722 * b) / 0.7152;
  return [r, g, b].map((value) => Math.min(255, Math.max(0, Math.round(value))));
}
