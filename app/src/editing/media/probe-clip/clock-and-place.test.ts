/*
 * Tables of literal inputs run against the filename clock, the position reader and the drop-frame
 * count, with malformed names and places expected to give null.
 */
import { expect, test } from "vitest";
import { filenameClock, iso6709, ltcFrames } from "./clock-and-place.ts";

// The third name has no separator before its digits. The fourth fails on month 13, and its later
// valid stamp is not tried.
test.each([
  ["clip_20260913_081422123.mp4", "2026-09-13T08:14:22.123"],
  ["DJI_20260913081422_0001_D.MP4", "2026-09-13T08:14:22"],
  ["IMG20260913081422.mov", null],
  ["x_20261313081422_20260914091500.mp4", null],
])("the clock in %s", (name, clock) => {
  expect(filenameClock(`/card/${name}`)).toBe(clock);
});

test.each([
  ["+38.7071-009.1355+012.000/", { lat: 38.7071, lon: -9.1355, alt: 12 }],
  ["+3842.426-00908.130/", { lat: 38.7071, lon: -9.1355, alt: null }],
  ["+384225.6-0090846.8+12CRSWGS_84/", { lat: 38.7071111, lon: -9.1463333, alt: 12 }],
  ["+38.7071-9.1355/", null],
  ["+91.0000+000.0000/", null],
])("the place %s", (text, place) => {
  expect(iso6709(text)).toEqual(place);
});

// The first label is 108,000 at 30 a second, less 2 for each of 54 minutes.
test.each([
  [{ h: 1, m: 0, s: 0, f: 0 }, { num: 30_000, den: 1001 }, 107_892],
  [{ h: 0, m: 1, s: 0, f: 2 }, { num: 30_000, den: 1001 }, 1800],
  [{ h: 0, m: 1, s: 0, f: 4 }, { num: 60_000, den: 1001 }, 3600],
])("counts the frames up to a drop-frame label: %j", (label, rate, frames) => {
  expect(ltcFrames({ ...label, ...rate, drop: true })).toBe(frames);
});
