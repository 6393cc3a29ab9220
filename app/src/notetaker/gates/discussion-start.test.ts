/*
 * Checks when an ended discussion may be continued, with the times on both sides of each limit.
 */
import { expect, test } from "vitest";
import { pendingResume, resumeAskLive, resumeHolds, resumeLive } from "./discussion-start.ts";

test("resuming is switched off", () => {
  expect(pendingResume("silence", 1, "zoom", { onMic: true })).toBeNull();
});

test("a discussion can only be resumed within its time and while its call goes on", () => {
  // Overrides the constant that switches resuming off; without it pendingResume returns null and
  // the time checks would have no offer to test.
  const offered = { onMic: true, offered: true };
  const resume = pendingResume("silence", 1000, "zoom", offered);
  expect(pendingResume("call-ended", 1000, "zoom", offered)).toBeNull();
  expect(pendingResume("silence", 1000, "zoom", { ...offered, onMic: false })).toBeNull();
  // The offer from 1000 lasts 600,000 ms inclusive, so 601,000 still counts and 601,001 does not.
  expect([999, 1000, 601_000, 601_001].map((now) => resumeLive(resume, now))).toEqual([
    false,
    true,
    true,
    false,
  ]);
  expect([resumeHolds(resume, ["teams", "zoom"]), resumeHolds(resume, [])]).toEqual([true, false]);
  // An askedAt of 0 means no request, 4 lies before the request at 5, and 30,005 is exactly 30,000
  // ms after it, which is already too late.
  expect([resumeAskLive(0, 1), resumeAskLive(5, 4), resumeAskLive(5, 30_005)]).toEqual([
    false,
    false,
    false,
  ]);
});
