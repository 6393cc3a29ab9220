import { expect, test } from "vitest";
import { regionBoxToDip } from "./region-box.ts";

const box = { x: 101, y: 51, w: 200, h: 99 };

test.each([
  { name: "rounds outward", box, scale: 2, points: { x: 50, y: 25, w: 101, h: 50 } },
  { name: "takes a scale of 0 as 1", box, scale: 0, points: box },
  { name: "refuses an empty box", box: { ...box, w: 0 }, scale: 2, points: null },
])("$name", ({ box: pixels, scale, points }) => {
  expect(regionBoxToDip(pixels, scale)).toEqual(points);
});
