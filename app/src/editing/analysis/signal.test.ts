import { expect, test } from "vitest";
import { fft, fft2, hann, movingAverage, packSeries, unpackSeries } from "./signal.ts";

test("finds a tone at its frequency, and gives the signal back", () => {
  const tone = Float64Array.from({ length: 64 }, (_, i) =>
    Math.cos((2 * Math.PI * 5 * i) / 64 + 1),
  );
  const [re, im] = [tone.slice(), new Float64Array(64)];
  fft(re, im);
  const strong = [...re.keys()].filter((bin) => Math.hypot(re[bin] ?? 0, im[bin] ?? 0) > 1e-9);
  expect(strong).toEqual([5, 59]);
  expect(Math.atan2(im[5] ?? 0, re[5] ?? 0)).toBeCloseTo(1);
  fft(re, im, true);
  expect(Math.max(...re.map((value, i) => Math.abs(value - Number(tone[i]))))).toBeLessThan(1e-12);
  expect(() => fft(new Float64Array(6), new Float64Array(6))).toThrow("a power of two");
});

test("transforms the rows and the columns of a grid", () => {
  const grid = Float64Array.from(
    { length: 32 },
    (_, i) => Math.cos((2 * Math.PI * (i % 8)) / 8) * (i < 8 ? 1 : 0),
  );
  const [re, im] = [grid.slice(), new Float64Array(32)];
  fft2(re, im, 8, 4);
  expect([...re.keys()].filter((i) => Math.abs(re[i] ?? 0) > 1e-9)).toEqual([
    1, 7, 9, 15, 17, 23, 25, 31,
  ]);
  fft2(re, im, 8, 4, true);
  expect(Math.max(...re.map((value, i) => Math.abs(value - Number(grid[i]))))).toBeLessThan(1e-12);
});

test("averages shrink at the ends", () => {
  expect([...movingAverage([1, 2, 3, 4], 3)]).toEqual([1.5, 2, 3, 3.5]);
  expect([...hann(4)].map((weight) => weight.toFixed(3))).toEqual([
    "0.000",
    "0.500",
    "1.000",
    "0.500",
  ]);
});

test.each([
  { name: "runs", x: [0, 0, 0, 1], text: "AwAB/w==", back: [0, 0, 0, 1] },
  {
    name: "a run that is too long for one byte",
    x: Array<number>(300).fill(0),
    text: "/wAtAA==",
    back: Array<number>(300).fill(0),
  },
  {
    name: "values beyond the range",
    x: [Number.NaN, Infinity, -5, 5],
    text: "AwAB/w==",
    back: [0, 0, 0, 1],
  },
  { name: "nothing", x: [], text: "", back: [] },
])("packs $name", ({ x, text, back }) => {
  expect(packSeries(x, 0, 1)).toBe(text);
  expect(unpackSeries(text, 0, 1)).toEqual(back);
});
