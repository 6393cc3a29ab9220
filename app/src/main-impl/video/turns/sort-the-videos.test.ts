import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, standInEditing } from "#dev/test-kit/routing-rig.ts";

const FINDER = "com.apple.finder";

test.each([
  ["Sort the videos by size", FINDER, false],
  ["Sort these videos by name", FINDER, false],
  ["Sort the videos by date", "com.apple.Safari", false],
  ["Sort my videos by date", "com.apple.Photos", false],
  ["Sort my clips from the trip", FINDER, true],
])("“%s”, said over %s, is for the video team: %s", (words, app, isVideo) => {
  const neighbours = { editing: standInEditing() };
  const { video } = createRoutingRig({ clock: createTestClock(), neighbours });
  expect(video.isVideoTurn(words, { app })).toBe(isVideo);
});
