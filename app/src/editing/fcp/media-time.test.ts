/*
 * Checks the exact time arithmetic without Final Cut, since it only feeds values to pure
 * functions. Tables first pin down which texts, numbers, records and scripted times are read and
 * which give null. Further tests cover comparison in frames and the frame duration and length
 * expected of an edit. A property test then joins the two: it turns neighbouring frame counts into
 * times and measures the gap between them.
 */
import fc from "fast-check";
import { describe, expect, test } from "vitest";
import {
  expectedDuration,
  expectedFrameDuration,
  framesApart,
  mediaTime,
  rational,
  sameRational,
  withinFrames,
} from "./media-time.ts";

describe("reads", () => {
  // The refusals come from different rules. "1/0s" fits the text pattern but has a zero
  // denominator, "1234567890123456/1" has sixteen digits where fifteen are the limit, and 2 ** 53
  // is one past the largest safe integer.
  test.each([
    { given: "1001/30000s", read: { num: 1001, den: 30000 } },
    { given: "2002/60000", read: { num: 1001, den: 30000 } },
    { given: { num: 2, den: -4 }, read: { num: -1, den: 2 } },
    { given: " 12s ", read: { num: 12, den: 1 } },
    { given: "0/5s", read: { num: 0, den: 1 } },
    { given: -7, read: { num: -7, den: 1 } },
    ...["1/0s", "1.5s", "1/25S", "+1/25s", "1 /25s", "1/-25s", "", "1234567890123456/1", "1ss"].map(
      (given) => ({ given, read: null }),
    ),
    ...[1.5, Infinity, 2 ** 53, true, [1], { num: "1", den: 25 }, null].map((given) => ({
      given,
      read: null,
    })),
  ])("$given as $read", ({ given, read }) => {
    expect(rational(given)).toEqual(read);
  });

  // Flags 3 has the valid bit (1) and none of 4, 8 or 16. Flags 0 lacks the valid bit, while 5, 9
  // and 17 each add one of the excluded bits to it. A time without flags is still read.
  test.each([
    { time: { value: 1001, timescale: 30000, flags: 3 }, read: { num: 1001, den: 30000 } },
    { time: { value: 50, timescale: 25 }, read: { num: 2, den: 1 } },
    ...[0, 5, 9, 17].map((flags) => ({ time: { value: 1, timescale: 25, flags }, read: null })),
    { time: { value: 1, timescale: 0 }, read: null },
  ])("$time as $read", ({ time, read }) => {
    expect(mediaTime(time)).toEqual(read);
  });
});

test("a length is compared in whole frames, with the boundary included", () => {
  expect(withinFrames("241/25", "240/25", "1/25")).toBe(true);
  expect(withinFrames("242/25", "240/25", "1/25")).toBe(false);
  expect(withinFrames("241/25", "240/25", "1/25", 0)).toBe(false);
  for (const frames of [-1, 1.5]) expect(withinFrames(1, 1, "1/25", frames)).toBe(false);
  expect(withinFrames(1, 1, 0)).toBe(false);
  expect(framesApart(10, 9, "1/25")).toBe(25);
  expect(framesApart("1/50", 0, "1/25")).toBe(0.5);
  expect(sameRational("1/25s", { num: 2, den: 50 })).toBe(true);
  expect(sameRational(null, null)).toBe(false);
});

// A field that is present decides even when it can't be used: "soon" gives null and does not fall
// back to rate 25, and a duration of -1 does not fall back to 250 frames.
test("what an edit was made at", () => {
  expect(expectedFrameDuration({ rate: "30000/1001" })).toEqual({ num: 1001, den: 30000 });
  expect(expectedFrameDuration({ frameDuration: "soon", rate: 25 })).toBeNull();
  expect(expectedFrameDuration({ rate: 0 })).toBeNull();
  const frame = { num: 1, den: 25 };
  expect(expectedDuration({ durationFrames: 250 }, frame)).toEqual({ num: 10, den: 1 });
  expect(expectedDuration({ duration: -1, durationFrames: 250 }, frame)).toBeNull();
  expect(expectedDuration({ durationFrames: 3 }, null)).toBeNull();
});

test("frames stay exact over ten hours at every usual rate", () => {
  const rates = [
    [24000, 1001],
    [24, 1],
    [25, 1],
    [30000, 1001],
    [30, 1],
    [48, 1],
    [50, 1],
    [60000, 1001],
    [60, 1],
    [120000, 1001],
    [120, 1],
  ];
  // 36,000 seconds at 120 frames each make 4,320,000 frames, so slower rates are tested well past
  // ten hours.
  fc.assert(
    fc.property(fc.constantFrom(...rates), fc.nat(36_000 * 120), (rate, frames) => {
      const [num = 1, den = 1] = rate;
      const frame = `${den}/${num}`;
      // A rate is turned upside down to give its frame duration: 24000/1001 a second becomes
      // 1001/24000 of a second.
      const at = expectedDuration({ durationFrames: frames }, { num: den, den: num });
      const next = expectedDuration({ durationFrames: frames + 1 }, { num: den, den: num });
      expect(framesApart(next, at, frame)).toBe(1);
      expect(withinFrames(next, at, frame, 0)).toBe(false);
      expect(withinFrames(next, at, frame, 1)).toBe(true);
    }),
  );
});
