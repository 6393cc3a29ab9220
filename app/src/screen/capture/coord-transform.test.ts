/*
 * Sends one box from picture to screen and back, with unequal scales and an offset origin.
 */
import { expect, test } from "vitest";
import { dipBoundsToImagePx, imageBoundsToDip } from "./coord-transform.ts";

test("converts a box between a screenshot and a scaled display that does not start at 0", () => {
  // One image pixel is 3 / 1.5 = 2 points, so x is 1440 + 200 = 1640.
  const frame = { resizeScale: 3, scaleFactor: 1.5, displayBounds: { x: 1440, y: -300 } };
  const inImage = { x: 100, y: 50, w: 40, h: 10 };
  const onDesktop = { x: 1640, y: -200, w: 80, h: 20 };
  expect(imageBoundsToDip(inImage, frame)).toEqual(onDesktop);
  expect(dipBoundsToImagePx(onDesktop, frame)).toEqual(inImage);
});
