import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { jpegInfo } from "../frames/index.ts";
import { createBrollNeeds, resolveLibrary } from "./index.ts";
import { inventoryLibrary } from "./inventory.ts";

const folder = testFolder();
const probe = async () => ({
  duration_s: 8,
  fps: "25/1",
  width: 1920,
  height: 1080,
  audio_tracks: 1,
});

function fill(...paths: string[]): void {
  for (const path of paths) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, "");
  }
}

async function clipsOf(from: "event" | "folders", file: string, ...picked: string[]) {
  const library = folder("Lib.fcpbundle");
  const answer = await resolveLibrary(
    { from, file, library },
    { probe, pickFolders: async () => picked },
  );
  return answer.ok ? answer.clips.map((clip) => `${clip.id} ${clip.file}`) : answer.error;
}

test("a recording's own event gives its other clips, each once, and nothing of the library's stores", async () => {
  const media = (...names: string[]) => folder("Lib.fcpbundle", "Trip", "Original Media", ...names);
  const talk = folder("Card", "Talk.mov");
  const away = folder("Card", "Harbour.mov");
  const stored = folder("Lib.fcpbundle", "Trip", "CurrentVersion.fcpevent", "proxy.mov");
  fill(media("Boat.mp4"), media("notes.txt"), media("C0004.mov"), talk, away, stored);
  const links = { "Away.mov": away, "Away again.mov": away, "Talk.mov": talk, "Proxy.mov": stored };
  for (const [name, to] of Object.entries(links)) symlinkSync(to, media(name));
  symlinkSync(folder("Card"), media("Card"));

  const others = [`b1 ${media("Away again.mov")}`, `b2 ${media("Boat.mp4")}`];
  expect(await clipsOf("event", media("C0004.mov"))).toEqual([
    ...others,
    `b3 ${media("Talk.mov")}`,
  ]);
  // Left in its place when it was imported, and found by its link.
  expect(await clipsOf("event", talk)).toEqual([...others, `b3 ${media("C0004.mov")}`]);
  // A library that was picked stands for its events. One inside a picked folder stays closed.
  expect(await clipsOf("folders", talk, folder("Lib.fcpbundle"))).toHaveLength(3);
  expect(await clipsOf("folders", away, folder())).toEqual([`b1 ${talk}`]);
});

test("no folder is guessed, and one without clips is named", async () => {
  const talk = folder("Talk.mov");
  fill(talk, folder("Papers", "letter.txt"));
  symlinkSync(folder("Papers"), folder("Link"));
  expect(await clipsOf("event", talk)).toBe("cancelled");
  expect(await clipsOf("folders", talk, folder("Link"))).toBe("that folder could not be read");
  expect(await clipsOf("folders", talk, folder("Papers"))).toBe(
    "no video clip in “Papers” could be read",
  );
});

test("the engine sees a clip's pictures without its path, and the chooser the nearest one", async () => {
  const file = folder("Sails.mov");
  ffmpeg("-f lavfi -i testsrc2=s=640x360:r=25:d=5.2 -c:v libx264 -pix_fmt yuv420p", file);
  const needs = createBrollNeeds({ platform: mediaFramework });
  const tiles = ["T1", "T2", "T3", "T4", "T5", "T6"].map((id) => ({ id }));
  const need = { clip: "b1", file, duration_s: 5.2, fps: "25/1", width: 640, height: 360, tiles };
  const job = { jobId: "job-1", signal: new AbortController().signal };

  const fact = await needs.drawSheet(need, job);
  expect(fact.tiles.map(({ at_s }) => at_s)).toEqual([0.433, 1.3, 2.167, 3.033, 3.9, 4.767]);
  expect(fact.bytes).toBeLessThanOrEqual(90_000);
  expect(jpegInfo(Buffer.from(fact.b64, "base64"))).toMatchObject({ width: fact.width });
  expect(JSON.stringify(fact)).not.toContain("Sails");
  const lefts = [0, 1.4, 99].map((at_s) => needs.thumb("job-1", "b1", at_s)?.crop);
  expect(new Set(lefts.map((crop) => `${crop?.left} ${crop?.top}`)).size).toBe(3);
  expect(needs.thumb("job-2", "b1", 0)).toBeNull();

  await expect(needs.drawSheet({ ...need, tiles: tiles.slice(1) }, job)).rejects.toThrow(
    "other tiles",
  );
  await expect(needs.drawSheet({ ...need, file: "/etc/passwd" }, job)).rejects.toThrow(
    "not a clip",
  );
});

test("what the user deleted from a drive is no cutaway", async () => {
  const [talk, boat] = [folder("Drive", "Talk.mov"), folder("Drive", "Boat.mp4")];
  fill(talk, boat, folder("Drive", "$RECYCLE.BIN", "S-1-5-21-1004", "$R4K7QZ2.MP4"));
  expect(await clipsOf("folders", talk, folder("Drive"))).toEqual([`b1 ${boat}`]);
});

test("a movie that an earlier edit made of the recording is none of its cutaways", async () => {
  const main = folder("Movies", "Talk.mov");
  const made = folder("Movies", "Ottervale", "Talk", "Talk (Ottervale r1).mov");
  fill(main, folder("Movies", "Harbour.mov"), made);
  const { clips } = await inventoryLibrary({ roots: [folder("Movies")], main }, probe);
  expect(clips.map(({ name }) => name)).toEqual(["Harbour.mov"]);
});
