import { expect, test } from "vitest";
import { type MaskEllipse, ellipseWeight, faceRoi, maskWeights, planes } from "./masks.ts";
import type { SampledFrame } from "./sample-frames.ts";

const upright: MaskEllipse = { cx: 200, cy: 100, rx: 20, ry: 60, rot: 0, feather: 8 };

test.each([
  { name: "the centre", x: 200, y: 100, weight: 1 },
  { name: "the edge", x: 220, y: 100, weight: 0.5 },
  { name: "a point outside the soft band", x: 225, y: 100, weight: 0 },
  { name: "the long axis of a turned ellipse", rot: 90, x: 250, y: 100, weight: 1 },
  { name: "a point just inside a hard edge", feather: 0, x: 219, y: 100, weight: 1 },
  { name: "an ellipse without a width", rx: 0, x: 200, y: 100, weight: 0 },
])("weighs $name", ({ x, y, weight, ...change }) => {
  expect(ellipseWeight({ ...upright, ...change }, x, y)).toBeCloseTo(weight);
});

/** A crop at half size: left half orange, right half blue. */
const frame: SampledFrame = {
  t: 0,
  at_s: 0,
  width: 60,
  height: 80,
  k: 0.5,
  x0: 70,
  y0: 10,
  full: { width: 400, height: 200 },
  data: Uint8Array.from({ length: 60 * 80 * 4 }, (_, i) => {
    const colour = Math.floor(i / 4) % 60 < 30 ? [224, 144, 96, 255] : [40, 60, 200, 255];
    return colour[i % 4] ?? 0;
  }),
};

test("places a face in a cropped and scaled picture, and keeps only its skin", () => {
  const roi = faceRoi(frame, { face: upright });
  expect(roi).toEqual({ x: 16, y: 6, width: 28, height: 68 });
  const { shape, weight } = maskWeights(frame, roi, [upright], {
    ok: true,
    h: [10, 40],
    s: [0.3, 0.7],
    y: [90, 220],
  });
  const middle = 34 * roi.width;
  expect([shape[middle + 12], shape[middle + 16]]).toEqual([1, 1]);
  expect([weight[middle + 12], weight[middle + 16]]).toEqual([1, 0]);
  const { Cb, Cr } = planes(frame, roi);
  expect([Number(Cr[middle + 12]) > 0, Number(Cb[middle + 16]) > 0]).toEqual([true, true]);
  expect(faceRoi(frame, { face: { ...upright, cx: 0 } }).width).toBe(0);
});
