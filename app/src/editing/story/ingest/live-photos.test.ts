import { mkdirSync, writeFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { composeFacts } from "../../media/probe-clip/index.ts";
import { ingestPile } from "./index.ts";

const folder = testFolder();

/** Returns the clips of a folder with these files. Each lasts as many seconds as is said, or 3. */
async function clipsOf(files: readonly string[], seconds: Record<string, number> = {}) {
  for (const [at, name] of files.entries()) {
    mkdirSync(dirname(folder("Trip", name)), { recursive: true });
    writeFileSync(folder("Trip", name), "x".repeat(at + 1));
  }
  const pile = await ingestPile(
    { storyId: "trip", sources: [folder("Trip")] },
    {
      userData: folder("data"),
      volumesRoot: folder("Volumes"),
      probe: async (file, { siblings }) => ({
        ...composeFacts({ file, siblings }),
        duration_s: seconds[basename(file)] ?? 3,
        duration_from: "avfoundation" as const,
      }),
    },
  );
  return pile.clips.map(({ file }) => basename(file));
}

test("the moving half of a Live Photo is no clip of a film", async () => {
  const photos = ["IMG_0001.HEIC", "IMG_0001.MOV", "IMG_0002.JPG", "IMG_0002.MOV"];
  const videos = ["IMG_0003.MOV", "IMG_0004.JPG", "IMG_0004.MOV"];
  // A short video has no photo beside it, and a long one may share its number with one.
  const seconds = { "IMG_0004.MOV": 45 };
  expect(await clipsOf([...photos, ...videos], seconds)).toEqual(["IMG_0003.MOV", "IMG_0004.MOV"]);
});

test("what the user deleted on a drive that Windows uses, too, is no clip of a film", async () => {
  const deleted = "$RECYCLE.BIN/S-1-5-21-1004/$R4K7QZ2.MP4";
  expect(await clipsOf(["Boat.mp4", deleted])).toEqual(["Boat.mp4"]);
});
