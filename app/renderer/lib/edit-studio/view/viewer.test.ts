/*
 * Checks that timecode undoes floating-point loss close to a whole second or frame, yet doesn't
 * round up from further off.
 */
import { expect, test } from "vitest";
import { timecode } from "./viewer.ts";

test.each([
  [1.99999999, "25", "00:00:01:24"],
  [1.999999999, "25", "00:00:02:00"],
  [0.03999999, "25", "00:00:00:01"],
  [0.99, "30000/1001", "00:00:00:29"],
  [-3, "", "00:00:00:00"],
])("%s seconds at %s frames a second is %s", (seconds, fps, expected) => {
  expect(timecode(seconds, { source: { fps } })).toBe(expected);
});
