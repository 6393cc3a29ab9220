/*
 * Checks that a size is read from a whole JPEG and that the same bytes, cut to 99, give null.
 */
import { expect, test } from "vitest";
import { jpeg } from "#dev/test-kit/video/jpeg-header.ts";
import { jpegInfo } from "./index.ts";

test("a JPEG that was cut short has no size", () => {
  const whole = jpeg([640, 360], 100);
  expect(jpegInfo(whole)).toEqual({ width: 640, height: 360, components: 3 });
  expect(jpegInfo(whole.subarray(0, 99))).toBeNull();
});
