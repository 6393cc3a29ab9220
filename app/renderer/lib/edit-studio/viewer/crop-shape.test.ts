/*
 * Checks barsBeside both ways: a crop of 960 by 1080, for one, fills half the width of a 16:9
 * frame, so 25% goes on either side.
 */
import { expect, test } from "vitest";
import { barsBeside } from "./crop-shape.ts";

test.each([
  { name: "half a wide picture, in a wide frame", w: 0.5, frame: { w: 16, h: 9 }, bars: "0% 25%" },
  { name: "a wide picture, in a square frame", w: 1, frame: { w: 9, h: 9 }, bars: "21.875% 0%" },
])("bars beside $name", ({ w, frame, bars }) => {
  const shape = barsBeside({ x: 0.25, y: 0, w, h: 1 }, { w: 1920, h: 1080 }, frame);
  expect(shape).toBe(`inset(${bars} ${bars})`);
});
