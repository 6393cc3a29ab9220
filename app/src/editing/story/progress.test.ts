/*
 * Checks the wording and rounding of the progress and summary lines, with a clock that the test
 * moves by hand.
 */
import { expect, test } from "vitest";
import { createProgress, progressLine, summaryLine } from "./progress.ts";

test("estimates the time left from the clips that were really read", () => {
  let now = 0;
  const progress = createProgress({ total: 10, now: () => now });
  expect(progressLine(progress.snapshot())).toBe("Reading 0 of 10 clips · nothing leaves your Mac");
  progress.start();
  // One clip took 90 s and nine are left: 810 s, or 13.5 minutes, shown as 14. The cached clip
  // adds no timing, so eight left make 720 s.
  now = 90_000;
  progress.finish(false);
  expect(progressLine(progress.snapshot())).toBe(
    "Reading 1 of 10 clips · about 14 min · nothing leaves your Mac",
  );
  progress.start();
  progress.finish(true);
  expect(progress.snapshot()).toMatchObject({ cached: 1, per_clip_ms: 90_000, eta_s: 720 });
  progress.setTotal(1);
  expect(progress.snapshot()).toMatchObject({ total: 2, left: 0, eta_s: 0 });
});

// Minutes are rounded before they are split into hours: 3570 s is 59.5, so 60, and reads as 1 h.
test.each([
  [59, "under a minute"],
  [3570, "about 1 h"],
  [5000, "about 1 h 23 min"],
])("%i s left reads: %s", (eta_s, words) => {
  const snapshot = { done: 1200, total: 1201, cached: 0, left: 1, per_clip_ms: 1, eta_s };
  const line = `Reading 1,200 of 1,201 clips · 2 cameras · ${words} · nothing leaves your Mac`;
  expect(progressLine(snapshot, { cameras: 2 })).toBe(line);
});

const none = { chapters_joined: 0, proxies: 0, duplicates: 0 };

// 3599 s also rounds to 60 minutes, hence "1 h 0 m".
test.each([
  [{ ...none, clips: 1, seconds: 3599 }, 1, "1 clip · 1 h 0 m · 1 camera."],
  [
    { ...none, clips: 1500, seconds: 60, duplicates: 1 },
    0,
    "1,500 clips · 1 min. 1 exact copy set aside.",
  ],
])("sums a pile up: %#", (counts, cameras, line) => {
  expect(summaryLine(counts, cameras)).toBe(line);
});
