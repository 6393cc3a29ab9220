import { expect, test } from "vitest";
import { seededRandom, sketchArrow, sketchCircle, sketchLine, smoothPath } from "./hand-drawn.ts";

test("a seed always gives the numbers of mulberry32", () => {
  const random = seededRandom(1);
  expect([random(), random()]).toEqual([0.6270739405881613, 0.002735721180215478]);
});

test("a sketched line keeps its ends and strays no further than its roughness allows", () => {
  const line = sketchLine(0, 0, 100, 0, { segments: 10, roughness: 0.1, seed: 7 });
  expect([line[0], line[10], line.length]).toEqual([[0, 0], [100, 0], 11]);
  const stray = Math.max(...line.map(([, y]) => Math.abs(y)));
  expect(stray).toBeGreaterThan(0);
  expect(stray).toBeLessThanOrEqual(3);
  expect(sketchLine(0, 0, 9, 0, { segments: 3, roughness: 0 })).toEqual([
    [0, 0],
    [3, 0],
    [6, 0],
    [9, 0],
  ]);
});

test("an arrow's barbs are as long as asked and open backwards, 36° from the shaft", () => {
  const { headLeft, headRight } = sketchArrow(0, 0, 100, 0, { headSize: 20 });
  for (const barb of [headLeft, headRight]) {
    const [x = 0, y = 0] = barb.at(-1) ?? [];
    expect(Math.hypot(x - 100, y)).toBeCloseTo(20);
    expect(Math.abs(Math.atan2(y, 100 - x))).toBeCloseTo(Math.PI / 5);
  }
});

test("a closed ring is drawn once round, its joint smooth", () => {
  const path = smoothPath(sketchCircle(0, 0, 10, { segments: 8 }), true);
  expect(path.match(/C/g)).toHaveLength(8);
  expect(path).toMatch(/^M [-\d. ]+ C .* Z$/);
  expect(
    smoothPath([
      [0, 0],
      [NaN, 1],
      [3, 4],
    ]),
  ).toBe("M 0.00 0.00 L 3.00 4.00");
  expect(smoothPath([])).toBe("");
});
