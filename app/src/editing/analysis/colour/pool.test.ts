import { expect, test } from "vitest";
import { type FrameRecord, checkStats, labStats, pooledPixels } from "./pool.ts";

/** `levels` returns the grey level of a row and column. */
function grey(
  width: number,
  height: number,
  levels: (row: number, column: number) => number,
): FrameRecord {
  const data = new Uint8Array(width * height * 4).fill(255);
  for (let i = 0; i < width * height; i++)
    data.fill(levels(Math.floor(i / width), i % width), i * 4, i * 4 + 3);
  return { width, height, data };
}

const ramp = (_row: number, column: number) => column * 2;

test("samples every frame evenly, and never more than the cap", () => {
  const bright = grey(100, 90, (_row, column) => 128 + column);
  const { rgb, n, used, skipped } = pooledPixels(
    [grey(100, 90, ramp), null, bright, grey(100, 90, () => 16)],
    {
      maxPixels: 1000,
    },
  );
  expect({ used, skipped }).toEqual({ used: 2, skipped: 1 });
  expect(n).toBeGreaterThan(900);
  expect(n).toBeLessThanOrEqual(1000);
  const dark = [...rgb].filter((value) => value < 0.5).length / rgb.length;
  expect(dark).toBeCloseTo(0.32, 1);
});

test("leaves the caption band out of the colour, but not out of the test for flat frames", () => {
  const captions = grey(20, 100, (row, column) => (row >= 80 && row < 90 ? column * 12 : 77));
  const { rgb, n, used } = pooledPixels([captions], { skipBand: { top: 0.8, bottom: 0.9 } });
  expect({ n, used }).toEqual({ n: 1800, used: 1 });
  expect(new Set(rgb)).toEqual(new Set([Math.fround(77 / 255)]));
});

test("measures the mean, the spread and the quantiles of a known pool", () => {
  // Half black and half white: L* is 0 or 100.
  const stats = labStats({
    rgb: Float32Array.of(0, 0, 0, 1, 1, 1, 0, 0, 0, 1, 1, 1),
    n: 4,
    used: 2,
  });
  expect(stats).toMatchObject({ n: 4, frames: 2, lq: [0, 0, 100, 100, 100] });
  expect(stats.mean[0]).toBeCloseTo(50);
  expect(stats.sd[0]).toBeCloseTo(50);
  expect(checkStats(stats)).toEqual([]);
  expect(() => labStats(pooledPixels([grey(9, 9, () => 0)]))).toThrow("no pixels to measure");
});

test.each([
  { change: { v: 99, n: 0 }, expected: ["not colour statistics"] },
  { change: { mean: [101, 0, 0] }, expected: ["mean is not a Lab colour"] },
  {
    change: { mean: [50, "0", 0], n: 1.5 },
    expected: ["mean must be three numbers", "n must be a pixel count"],
  },
  { change: { cov: [1, 0, 0, 0, -1, 0, 0, 0, 1] }, expected: ["cov is not a covariance"] },
  { change: { cov: [1, 0, 0, 0, 1, 0, 0, 0] }, expected: ["cov must be nine numbers"] },
])("reports $expected", ({ change, expected }) => {
  const stats = labStats({ rgb: Float32Array.of(0.2, 0.4, 0.6), n: 1 });
  expect(checkStats({ ...stats, ...change })).toEqual(expected);
});
