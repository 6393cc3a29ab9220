import { expect, test } from "vitest";
import { TranscriptView } from "./transcript-view.ts";

test.each([
  ["2026-11-03T15:30:00.000Z", "Today, 10:30 AM"],
  ["2026-11-03T04:30:00", "Yesterday, 11:30 PM"],
  ["2026-11-04T19:05:00.000Z", "Nov 4, 2:05 PM"],
  ["2025-10-28T18:05:00.000Z", "Oct 28, 2025, 2:05 PM"],
  ["no date", ""],
])("%s reads as %j in New York", (createdAt, when) => {
  const options = { now: Date.UTC(2026, 10, 3, 19), locale: "en-US", timeZone: "America/New_York" };
  expect(TranscriptView.sessionRow({ createdAt }, options).when).toBe(when);
});

test("a dictation mark at a turn's own time comes after it", () => {
  const [first, second] = [{ ts: 10 }, { startedAt: 20, ts: 99 }];
  expect(TranscriptView.withMarks([first, second], [20, NaN, 5])).toEqual([
    { mark: 5 },
    first,
    second,
    { mark: 20 },
  ]);
});
