import { expect, test } from "vitest";
import { computeNotchGeometry } from "./notch-geometry.ts";

const display = (x: number, y: number, width: number, height: number, menuBar: number) => ({
  bounds: { x, y, width, height },
  workArea: { x, y: y + menuBar, width, height: height - menuBar },
});

test.each([
  { said: "beside a notch", on: display(0, 0, 1512, 982, 38), pill: [658, 0, 196, 50, true] },
  { said: "in a menu bar", on: display(0, 0, 1920, 1080, 25), pill: [855, 0, 210, 28, false] },
  {
    said: "left of the main one",
    on: display(-1440, 0, 1440, 900, 0),
    pill: [-825, 0, 210, 28, false],
  },
  {
    said: "above the main one",
    on: display(0, -900, 1440, 900, 25),
    pill: [615, -900, 210, 28, false],
  },
])("places the pill on a display $said", ({ on, pill }) => {
  const { x, y, width, height, hasNotch } = computeNotchGeometry(on) ?? {};
  expect([x, y, width, height, hasNotch]).toEqual(pill);
});
