import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { inventoryLibrary } from "./inventory.ts";

const folder = testFolder();

test("a movie that an earlier edit made of the recording is none of its cutaways", async () => {
  const main = folder("Movies", "Talk.mov");
  const files = [
    main,
    folder("Movies", "Harbour.mov"),
    folder("Movies", "Ottervale", "Talk", "Talk (Ottervale r1).mov"),
  ];
  for (const file of files) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, "x");
  }
  const probe = async () => ({
    duration_s: 9,
    fps: "25/1",
    width: 1920,
    height: 1080,
    audio_tracks: 1,
  });
  const { clips } = await inventoryLibrary({ roots: [folder("Movies")], main }, probe);
  expect(clips.map(({ name }) => name)).toEqual(["Harbour.mov"]);
});
