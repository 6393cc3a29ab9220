import { expect, test } from "vitest";
import { boxMean, gauss, gaussMasked, guided, noiseSigma } from "./filters.ts";

const [w, h] = [40, 30];
const plane = (value: (x: number, y: number) => number) =>
  Float32Array.from({ length: w * h }, (_, i) => value(i % w, Math.floor(i / w)));

let random = 1;
/** Normal noise with a spread of 1. */
function noise(): number {
  let sum = -6;
  for (let i = 0; i < 12; i++) {
    random = (random * 48_271) % 2_147_483_647;
    sum += random / 2_147_483_647;
  }
  return sum;
}

const step = (x: number) => (x < 20 ? 50 : 150);

test("a blur spreads a point evenly and keeps its sum", () => {
  const blurred = gauss(
    plane((x, y) => (x === 20 && y === 15 ? 100 : 0)),
    w,
    h,
    2,
  );
  expect(blurred.reduce((sum, value) => sum + value, 0)).toBeCloseTo(100, 2);
  expect(blurred[15 * w + 22]).toBeCloseTo(Number(blurred[17 * w + 20]), 4);
  expect(Number(blurred[15 * w + 22]) / Number(blurred[15 * w + 20])).toBeCloseTo(
    Math.exp(-0.5),
    3,
  );
});

test("a masked blur takes nothing from outside the mask", () => {
  const masked = gaussMasked(
    plane(step),
    plane((x) => (x < 20 ? 1 : 0)),
    w,
    h,
    3,
  );
  expect(masked[15 * w + 19]).toBeCloseTo(50, 3);
  expect(masked[15 * w + 39]).toBe(150);
});

test("a box is cut at the edges", () => {
  const means = boxMean(
    plane((x, y) => x + 100 * y),
    w,
    h,
    1,
  );
  expect([means[0], means[w + 1], means[w * h - 1]]).toEqual([50.5, 101, 2888.5]);
});

test("the guided filter removes noise and keeps an edge", () => {
  const noisy = plane((x) => step(x) + 3 * noise());
  const smooth = guided(noisy, w, h, 3, 100);
  expect(noiseSigma(smooth, w, h)).toBeLessThan(1);
  expect(Number(smooth[15 * w + 20]) - Number(smooth[15 * w + 19])).toBeGreaterThan(80);
});

test("finds the noise of a picture with an edge, and refuses to guess from a few pixels", () => {
  const sigma = noiseSigma(
    plane((x) => step(x) + 3 * noise()),
    w,
    h,
  );
  expect(sigma).toBeGreaterThan(2.5);
  expect(sigma).toBeLessThan(3.5);
  expect(noiseSigma(new Float32Array(81), 9, 9)).toBeNull();
});
