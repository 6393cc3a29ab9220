/*
 * Makes a ten-second movie with ffmpeg that lacks frames for part of each second, and checks that
 * probeRecording still reports 60 frames a second.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { probeRecording } from "./index.ts";

const folder = testFolder();

test("a screen recording, which has new frames only while something moves, can be edited", async () => {
  const file = folder("Screen Recording.mov");
  const picture = "-f lavfi -i testsrc=size=320x180:rate=60:duration=10";
  // Drops the first 0.3 seconds of each second; vfr keeps the gaps instead of filling them with
  // repeated frames.
  const still = "-vf select=gte(mod(t\\,1)\\,0.3) -vsync vfr -video_track_timescale 600";
  ffmpeg(
    `${picture} -f lavfi -i sine=duration=10 ${still} -c:v libx264 -preset ultrafast -c:a aac FILE`,
    file,
  );
  expect(await probeRecording(file, { platform: mediaFramework })).toMatchObject({ fps: "60/1" });
});
