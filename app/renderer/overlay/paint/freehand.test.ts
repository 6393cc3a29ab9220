import { expect, test } from "vitest";
import type { Pair } from "#page/lib/common/geometry.ts";
import { catmullRomSample, freehandStroke } from "./freehand.ts";

const [a, b, c]: [Pair, Pair, Pair] = [
  [0, 0],
  [100, 0],
  [100, 80],
];

test.each<{ name: string; points: Pair[]; length: number; last: Pair }>([
  { name: "an open stroke", points: [a, b, c], length: 21, last: c },
  { name: "a stroke that repeats its start", points: [a, b, c, a], length: 31, last: a },
  { name: "a stroke that nearly closes", points: [a, b, [3, 4]], length: 31, last: a },
  { name: "two near points", points: [a, [3, 4]], length: 11, last: [3, 4] },
])("$name is sampled through its points", ({ points, length, last }) => {
  const run = catmullRomSample(points, 10);
  expect([run.length, run[10], run.at(-1)]).toEqual([length, points[1], last]);
});

test("the seed alone decides the wobble, and never moves the ends", () => {
  const drawn = (seed: number) => freehandStroke([a, b, c], { seed });
  expect(drawn(7)).toEqual(drawn(7));
  expect(drawn(8)).not.toEqual(drawn(7));
  expect([drawn(8)[0], drawn(8).at(-1)]).toEqual([a, c]);
  expect(freehandStroke([a, b, c], { roughness: 0 })).toEqual(catmullRomSample([a, b, c]));
});
