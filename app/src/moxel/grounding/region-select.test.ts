/*
 * Checks the rounding, padding and clamping of strokesBounds on worked boxes, then that
 * isUsableRegion judges the drawn size, not the padded one.
 */
import { expect, test } from "vitest";
import { isUsableRegion, strokesBounds } from "./region-select.ts";

const drawn = [
  [10.5, 20.25],
  [50.25, 80.5],
];

// With a pad of 14, left becomes -3.5 and is clamped to 0, while right becomes 64.25 and rounds up
// to 65, so w is 65.
test.each([
  { when: "as it was drawn", options: {}, box: { x: 10, y: 20, w: 41, h: 61 } },
  { when: "widened past the top left", options: { pad: 14 }, box: { x: 0, y: 6, w: 65, h: 89 } },
  { when: "cut at the picture's edge", options: { maxW: 40 }, box: { x: 10, y: 20, w: 30, h: 61 } },
])("the box $when", ({ options, box }) => {
  const whole = { ...box, rawW: 39.75, rawH: 60.25 };
  expect(strokesBounds(drawn, options)).toEqual(whole);
  const asStrokes = [[...drawn, [Number.NaN, 4]], { x: 11, y: 21 }];
  expect(strokesBounds(asStrokes, options)).toEqual(whole);
});

test("rejects a single point, invalid input, and a tap however much it is padded", () => {
  expect(strokesBounds([[4, 4]])).toBeNull();
  expect(strokesBounds({ length: 4 })).toBeNull();
  const tap = strokesBounds(
    [
      [40, 40],
      [41, 40],
    ],
    { pad: 14 },
  );
  // From 26 to 55 is 29, above the minimum side of 16, but the drawn width is only 1.
  expect(tap?.w).toBe(29);
  expect(isUsableRegion(tap)).toBe(false);
});
