/*
 * Tests how a rendered movie is found by name, judged against its edit, and looked at on disk. The
 * two tables give plain objects to the pure functions, while the last group runs checkRender on a
 * real Trip.mov that its tests write in turn. There the clock's wait is cut short, and a hook
 * inside it can change the file between the two readings. The file's age is set through its
 * modification time, because the clock still tells the real time.
 */
import { appendFileSync, utimesSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import type { Clock } from "#main/shared/clock.ts";
import { checkRender, renderedMovie, renderVerdict, SETTLE_MS } from "./render-proof.ts";

const folder = testFolder();

test.each([
  [["Trip.mov", "Trip_1.MP4", "Trip - take two.m4v"], "Trip - take two.m4v"],
  [["Tripod.mov", "Trip (2).mov", "Trip.mkv", "My Trip.mov"], null],
])("of %j the timeline's movie is %s", (names, chosen) => {
  // Times rise from 100 in the order given, so the last name that fits is the newest. The first
  // sits exactly on `since` and still counts.
  const entries = names.map((name, i) => ({ name, isFile: true, size: 9, mtimeMs: 100 + i }));
  const old = { name: "Trip.mov", isFile: true, size: 9, mtimeMs: 50 };
  // The newest of all, so it would win if its size of 0 did not rule it out.
  const empty = { name: "Trip.mp4", isFile: true, size: 0, mtimeMs: 900 };
  const found = renderedMovie([old, ...entries, empty], { timeline: " Trip ", since: 100 });
  expect(found?.name ?? null).toBe(chosen);
});

const media = {
  fps: "30000/1001",
  duration_s: 10.01,
  width: 640,
  height: 360,
  audio_tracks: 1,
  video_tracks: 1,
};
/**
 * At this rate 10.01 s is exactly 300 frames. A reading of 10.043 s is about one frame off and
 * passes; 10.08 s is about two off and fails.
 */
const expected = { frameDuration: "1001/30000", duration: "10010/1000" };
test.each([
  [{}, {}, "verified", null],
  [{ duration_s: 10.043 }, {}, "verified", null],
  [{ duration_s: 10.08 }, {}, "failed", "duration-mismatch"],
  [{ fps: "2997/100" }, {}, "failed", "rate-mismatch"],
  [{ video_tracks: 0 }, {}, "failed", "no-picture"],
  [{ video_tracks: null }, {}, "verified", null],
  [{ audio_tracks: 0 }, {}, "failed", "no-sound"],
  [{ audio_tracks: 0 }, { audio: false }, "verified", null],
  [{}, { width: 1920, height: 1080 }, "failed", "size-mismatch"],
  [{}, { frameDuration: null }, "unverified", "no-expected-rate"],
])("a movie with %j for an edit with %j", (read, wants, status, why) => {
  expect(renderVerdict({ ...media, ...read }, { ...expected, ...wants })).toMatchObject({
    status,
    why,
  });
});

describe("a look at the folder", () => {
  /** `during`: what happens while the look waits. */
  const look = (seconds: number, { during = () => {}, ageMs = 0 } = {}) => {
    const clock: Clock = {
      now: Date.now,
      monotonic: () => 0,
      // The change has to come before the task, so that it falls between the two readings.
      after(_, task) {
        during();
        setImmediate(task);
        return () => undefined;
      },
      every: () => () => undefined,
    };
    // utimesSync takes seconds, not milliseconds.
    const written = (Date.now() - ageMs) / 1000;
    utimesSync(folder("Trip.mov"), written, written);
    const expect = { frameDuration: "1/25", duration: `${seconds}/1` };
    return checkRender(
      { dir: folder(), timeline: "Trip", since: 0, expect },
      { platform: mediaFramework, clock },
    );
  };
  const render = () =>
    ffmpeg(
      "-f lavfi -i testsrc=s=64x36:r=25:d=2 -f lavfi -i sine=d=2 -c:v libx264 -c:a aac",
      folder("Trip.mov"),
    );

  test("waits while the movie grows, and while a short one may still get its end", async () => {
    render();
    const grow = () => appendFileSync(folder("Trip.mov"), "more");
    expect(await look(2, { during: grow })).toMatchObject({ why: "still-writing" });
    // Replaces the movie that `grow` added bytes to.
    render();
    expect(await look(2)).toMatchObject({ status: "verified", file: folder("Trip.mov") });
    expect(await look(5)).toMatchObject({ status: "waiting", why: "settling" });
    expect(await look(5, { ageMs: SETTLE_MS + 1000 })).toMatchObject({
      status: "failed",
      why: "duration-mismatch",
    });
  });

  test("an unreadable movie fails only once it has settled", async () => {
    writeFileSync(folder("Trip.mov"), "half an index");
    expect(await look(2)).toMatchObject({ status: "waiting", why: "settling" });
    expect(await look(2, { ageMs: SETTLE_MS + 1000 })).toMatchObject({ why: "unreadable" });
  });
});
