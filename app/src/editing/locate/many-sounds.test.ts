/*
 * Builds one folder of forty takes, each a video with a sound file of the same stem, and has
 * locateRecording look up each video in turn. A take counts as found when the first companion in
 * the answer is its own sound.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { locateRecording } from "./index.ts";

const folder = testFolder();

test("a recording's own separate sound is found among those of a whole day", async () => {
  const takes = Array.from({ length: 40 }, (_, at) => `C${String(at + 1).padStart(4, "0")}`);
  const media = folder("Films.fcpbundle", "Interviews", "Original Media");
  const files = takes
    .flatMap((take) => [`${take}.mp4`, `${take}.wav`])
    .map((name) => join(media, name));
  for (const file of files) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, "x");
  }
  // No take is as long as another.
  const probe = async (file: string) => ({
    duration_s: 100 * 1.3 ** takes.findIndex((take) => file.includes(take)),
  });
  const found = [];
  for (const take of takes) {
    const recording = join(media, `${take}.mp4`);
    // `probe` gives both files of a take one length: C0001 lasts 100 s, C0002 130 s.
    const answer = await locateRecording({ recording }, { probe, movies: folder() });
    if (answer.status === "located" && answer.companions[0]?.name === `${take}.wav`)
      found.push(take);
  }
  // Comparing whole lists makes a failure show which takes were missed.
  expect(found).toEqual(takes);
});
