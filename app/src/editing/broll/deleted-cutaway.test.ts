import { mkdirSync, writeFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { resolveLibrary } from "./index.ts";

const folder = testFolder();

test("what the user deleted from a drive is no cutaway", async () => {
  for (const name of ["Talk.mov", "Boat.mp4", "$RECYCLE.BIN/S-1-5-21-1004/$R4K7QZ2.MP4"]) {
    mkdirSync(dirname(folder("Drive", name)), { recursive: true });
    writeFileSync(folder("Drive", name), "");
  }
  const facts = { duration_s: 8, fps: "25/1", width: 1920, height: 1080, audio_tracks: 1 };
  const answer = await resolveLibrary(
    { from: "folders", file: folder("Drive", "Talk.mov"), library: null },
    { probe: async () => facts, pickFolders: async () => [folder("Drive")] },
  );
  expect(answer.ok && answer.clips.map(({ file }) => basename(file))).toEqual(["Boat.mp4"]);
});
