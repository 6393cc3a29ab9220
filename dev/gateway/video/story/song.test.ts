/*
 * Makes songs of a known tempo, reads their features with the real media tools and checks what
 * songOf and songClock find.
 */
import { expect, test } from "vitest";
import { runMediaTool, mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { makeSong } from "#dev/test-kit/video/footage-song.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { songFeatures } from "#main/editing/analysis/song/index.ts";
import { songClock, songOf } from "./song.ts";

const folder = testFolder();

test.each([{ bpm: 84 }, { bpm: 112 }, { bpm: 140 }])("finds the beat at $bpm", async ({ bpm }) => {
  const { file, first } = makeSong(folder(`${bpm}.m4a`), { bpm });
  const features = await songFeatures(file, {
    platform: mediaFramework,
    run: runMediaTool,
    tmpDir: folder(""),
  });
  const song = songOf({
    features,
    file,
    duration_s: 48,
    audio_channels: null,
    audio_rate: null,
  });
  expect(song.beat?.bpm).toBeCloseTo(bpm, 0);
  // Any beat of the grid may be reported as the first. So the distance to the true one is counted
  // in beats, and only its fraction has to be near zero.
  const beats = ((song.beat?.first ?? 0) - first) / (60 / bpm);
  expect(Math.abs(beats - Math.round(beats))).toBeLessThan(0.1);
  const { sections = [] } = songClock(song, 44);
  expect(sections.map(({ label }) => label)).toEqual(["calm", "full"]);
});
