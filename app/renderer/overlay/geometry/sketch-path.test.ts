/*
 * Pins down the sketch geometry with small worked inputs. The tables cover how many samples a
 * curve chain yields, how a path is scaled into a box or refused with an empty string, and how it
 * splits into strokes.
 */
import { expect, test } from "vitest";
import type { Pair } from "#page/lib/common/geometry.ts";
import { bezierChainSample, sketchPathTransform, splitSubpaths } from "./sketch-path.ts";

// Each whole segment gives 12 samples and the chain adds its end, so 7 points give 2 * 12 + 1 =
// 25. A fifth point completes no segment and is dropped; 3 points fall back to the first two.
test.each([
  { given: 3, length: 2, last: 1 },
  { given: 4, length: 13, last: 3 },
  { given: 5, length: 13, last: 3 },
  { given: 7, length: 25, last: 6 },
])("a chain of $given points gives $length", ({ given, length, last }) => {
  const chain = Array.from({ length: given }, (_, i): Pair => [10 * i, i * i]);
  const sampled = bezierChainSample(chain);
  expect([sampled.length, sampled[0], sampled.at(-1)]).toEqual([length, chain[0], chain[last]]);
});

// The box doubles x and keeps y before shifting by 10 and 20, so 100 100 becomes 210 120. In
// "01100" the two flags are glued to the 100 that follows.
test.each([
  ["M 0 0 L 100 100", "M 10 20 L 210 120"],
  ["m10,10 20-0.001", "m 30 30 40 0"],
  ["M0 50A50 50 30 01100 50h5V.5z", "M 10 70 A 100 50 30 0 1 210 70 h 10 V 20.5 z"],
  ["L 0 0", ""],
  ["M 1e3 0", ""],
  ["M 0 0 L", ""],
  ["M 0 0 L 5", ""],
  ["M 0 0 Z 5 5", ""],
  ["M 0 0 X 5 5", ""],
])("scales %s", (d, expected) => {
  expect(sketchPathTransform(d, { x: 10, y: 20, w: 200, h: 100 })).toBe(expected);
});

// Z returns to the subpath's start, so "m 5 5" after it opens at 15 15.
test.each([
  ["M 0 0 L 5 5 M 10 10 20 20", ["M 0 0 L 5 5", "M 10 10 L 20 20"]],
  ["m 10 10 5 0 v 5 Z m 5 5 h 1", ["M 10 10 l 5 0 v 5 Z", "M 15 15 h 1"]],
  ["M 1 1 c 0 0 9 9 2 3 H 7 m 1 1", ["M 1 1 c 0 0 9 9 2 3 H 7", "M 8 5"]],
  ["M 0 0 L 5 M 1 1", ["M 0 0 L 5 M 1 1"]],
  ["", []],
])("splits %s", (d, expected) => {
  expect(splitSubpaths(d)).toEqual(expected);
});
