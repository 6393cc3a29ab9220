/*
 * Checks rounding and both limits: 30% of 1366 is 410, raised to 440; 768 is cut to 600.
 */
import { expect, test } from "vitest";
import { panelWidth, viewWidth } from "./panel-size.ts";

test.each([
  [1366, 440, 316],
  [1920, 576, 413],
  [2560, 600, 431],
])("on %i points the box is %i wide and the band %i", (width, box, band) => {
  expect([panelWidth({ width }), viewWidth("status", { width }, 0)]).toEqual([box, band]);
});
