import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { composeFacts, type MediaFacts } from "../../media/probe-clip/index.ts";
import { ingestPile, joinCounterTakes, type PileRequest } from "./index.ts";

const folder = testFolder();
let written = 0;

/** Writes files of different sizes. */
function put(...names: string[]): void {
  for (const name of names) {
    mkdirSync(dirname(folder(name)), { recursive: true });
    writeFileSync(folder(name), "x".repeat((written += 1)));
  }
}

/** Reads a pile whose clips last 10 s each, unless `facts` says more by file name. */
async function ingest(
  sources: PileRequest["sources"],
  {
    facts = {},
    ...more
  }: { facts?: Record<string, Partial<MediaFacts> | Error> } & Partial<
    Parameters<typeof ingestPile>[1]
  > = {},
) {
  const probed: string[] = [];
  const pile = await ingestPile(
    { storyId: "trip", sources },
    {
      userData: folder("data"),
      volumesRoot: folder("Volumes"),
      async probe(file, { siblings }) {
        probed.push(basename(file));
        const own = facts[basename(file)];
        if (own instanceof Error) throw own;
        const known = { duration_s: 10, duration_from: "avfoundation" as const };
        return { ...composeFacts({ file, siblings }), ...known, ...own };
      },
      ...more,
    },
  );
  return { pile, probed };
}

const names = (clips: readonly { file: string }[]) => clips.map(({ file }) => basename(file));

test("reads clips, pairs their proxies and keeps the files of one recording together", async () => {
  put(
    "Trip/DCIM/100GOPRO/GX010001.MP4",
    "Trip/DCIM/100GOPRO/GX010002.MP4",
    "Trip/DCIM/100GOPRO/GX020001.MP4",
    "Trip/DCIM/100GOPRO/GL010001.LRV",
    "Trip/DCIM/100GOPRO/GL010002.LRV",
    "Trip/DCIM/100GOPRO/GX010001.THM",
    "Trip/PRIVATE/M4ROOT/CLIP/C0001.MP4",
    "Trip/PRIVATE/M4ROOT/SUB/C0001S03.MP4",
    "Trip/old/DJI_20260913081400_0001_D.MP4",
    "Trip/old/DJI_20260913081411_0002_D.MP4",
    "Trip/old/DJI_20260913081425_0003_D.MP4",
    "Trip/notes.txt",
  );
  const { pile } = await ingest([folder("Trip")], {
    facts: { "GL010002.LRV": { duration_s: 9 } },
  });
  expect(names(pile.clips)).toEqual([
    "GX010001.MP4",
    "GX020001.MP4",
    "GX010002.MP4",
    "DJI_20260913081400_0001_D.MP4",
    "DJI_20260913081411_0002_D.MP4",
    "DJI_20260913081425_0003_D.MP4",
    "C0001.MP4",
  ]);
  const [first, second, third] = pile.clips;
  expect(first).toMatchObject({
    id: "c001",
    duration_s: 10,
    take: {
      id: "gx-0001",
      joined_by: "chapters",
      chapters: [
        { proxy: { file: folder("Trip/DCIM/100GOPRO/GL010001.LRV") }, thumb: expect.any(String) },
      ],
    },
  });
  expect(second?.take).toMatchObject({ id: "gx-0001", chapters: [{ duration_s: 10 }] });
  expect(third?.take).toMatchObject({ id: "gx-0002", chapters: [{ proxy: null }] });
  expect(names(pile.proxies)).toEqual(["GL010001.LRV", "C0001S03.MP4"]);
  expect(pile.splits).toMatchObject([
    { reason: "the next file starts 4 s after the last one ends" },
  ]);
  expect(pile.line).toBe("7 clips · 1 min. 4 chapter files joined, 2 proxies paired.");
});

test("says what was left out, and why", async () => {
  put(
    "Trip/a.mov",
    "Trip/film.m4v",
    "Trip/broken.mov",
    "Trip/tape.mts",
    "Trip/Old.photoslibrary/originals/b.mov",
    "Trip/Work.fcpbundle/Monday/Original Media/c.mov",
    "Trip/Work.fcpbundle/Monday/CurrentVersion.fcpevent",
    "Trip/Work.fcpbundle/__Temp/Original Media/d.mov",
  );
  const facts = { "film.m4v": { protected: true }, "broken.mov": new Error("no movie") };
  const { pile } = await ingest([folder("Trip"), "relative.mov", folder("gone.mov")], { facts });
  expect(names(pile.clips)).toEqual(["a.mov", "c.mov"]);
  expect(pile.clips[1]?.in_library).toEqual({
    library: folder("Trip/Work.fcpbundle"),
    event: "Monday",
  });
  expect(pile.rejects.map(({ file, why }) => [basename(file), why])).toEqual([
    ["broken.mov", "no movie"],
    ["film.m4v", "This clip is copy-protected, so I left it out."],
  ]);
  expect(pile.dropped.map(({ file, reason }) => [basename(file), reason])).toEqual([
    ["Old.photoslibrary", "photos-library"],
    ["tape.mts", "unsupported"],
    ["relative.mov", "not-a-path"],
    ["gone.mov", "unreadable"],
  ]);
});

test.each([
  {
    of: "videos of another kind",
    file: "tape.mts",
    line: "This Mac cannot open this kind of video.",
  },
  { of: "a broken clip", file: "broken.mov", line: "I couldn't open any of the clips there." },
  { of: "photos", file: "photo.jpg", line: null },
])("a folder with nothing but $of says so", async ({ file, line }) => {
  put(`Trip/${file}`);
  const { pile } = await ingest([folder("Trip")], {
    facts: { "broken.mov": new Error("no movie") },
  });
  expect(pile).toMatchObject({ status: "empty", line });
});

test.each([
  ["Work.fcpbundle", ["a.mov", "b.mov"]],
  ["Work.fcpbundle/Tuesday", ["b.mov"]],
  ["Work.fcpbundle/Monday/Original Media", ["a.mov"]],
  ["Work.fcpbundle/Monday/Original Media/a.mov", ["a.mov"]],
])("reads the media of a library from %s", async (path, clips) => {
  put("Work.fcpbundle/Monday/Original Media/a.mov", "Work.fcpbundle/Tuesday/Original Media/b.mov");
  expect(names((await ingest([folder(path)])).pile.clips)).toEqual(clips);
});

test("an exact copy is set aside, and a file reached by two paths is one clip", async () => {
  for (const name of ["a.mov", "b.mov", "other.mov"])
    writeFileSync(folder(name), name === "other.mov" ? "another" : "content");
  symlinkSync(folder("a.mov"), folder("link.mov"));
  const { pile, probed } = await ingest([folder(), folder("a.mov")]);
  expect(names(pile.clips)).toEqual(["a.mov", "other.mov"]);
  expect(pile.same_file).toEqual([{ file: folder("b.mov"), of: folder("a.mov") }]);
  expect(probed).toEqual(["a.mov", "other.mov"]);
});

test("only clips that are kept count towards what a story can read", async () => {
  put("a.mov");
  for (let i = 0; i < 2000; i += 1) symlinkSync(folder("a.mov"), folder(`${i}.mov`));
  expect((await ingest([folder()])).pile).toMatchObject({ status: "ok", counts: { clips: 1 } });
});

test("a stopped pass carries on at the next clip", async () => {
  put("a.mov", "b.mov", "c.mov");
  const signal = { aborted: false };
  const onProgress = () => void (signal.aborted = true);
  const first = await ingest([folder()], { signal, onProgress });
  expect([first.pile.status, first.probed]).toEqual(["stopped", ["a.mov"]]);
  const second = await ingest([folder()]);
  expect(second.probed).toEqual(["b.mov", "c.mov"]);
  expect(second.pile.clips.map(({ cached }) => cached)).toEqual([true, false, false]);
});

test("a pile is never made of half its clips because their disk went away", async () => {
  put("Volumes/Card/a.mov", "Volumes/Card/b.mov", "d.mov", "e.mov");
  const gone = { status: "stopped", line: expect.stringContaining("disk") };
  const onProgress = () => rmSync(folder("Volumes/Card"), { recursive: true, force: true });
  const sources = [folder("Volumes/Card"), folder("d.mov"), folder("e.mov")];
  expect((await ingest(sources, { onProgress })).pile).toMatchObject(gone);
  expect((await ingest(sources)).pile).toMatchObject(gone); // carried on without it
  rmSync(folder("e.mov"));
  expect(names((await ingest(sources.slice(1))).pile.clips)).toEqual(["d.mov"]);
});

test("refuses more than a story can read, by the clips' names alone where that tells", async () => {
  put(...Array.from({ length: 2001 }, (_, i) => `many/${i}.mov`));
  const many = await ingest([folder("many")]);
  expect(many.pile).toMatchObject({ status: "over-cap", cap: { why: "clips" }, clips: [] });
  expect(many.probed).toEqual([]);
  put("long.mov");
  const long = await ingest([folder("long.mov")], {
    facts: { "long.mov": { duration_s: 80_000 } },
  });
  expect(long.pile).toMatchObject({ status: "over-cap", cap: { why: "hours" } });
  put("Old.photoslibrary/a.mov");
  const photos = await ingest([folder("Old.photoslibrary")]);
  expect(photos.pile).toMatchObject({
    status: "empty",
    line: expect.stringContaining("Export them"),
  });
});

test("tells a camera card from an external drive and the start-up disk", async () => {
  put("Volumes/SD/DCIM/100GOPRO/GX010001.MP4", "Volumes/Drive/films/a.mov", "b.mov");
  symlinkSync("/", folder("Volumes/Macintosh HD"));
  const onStartDisk = join(folder("Volumes/Macintosh HD"), folder("b.mov"));
  const { pile } = await ingest([folder("Volumes/SD"), folder("Volumes/Drive"), onStartDisk]);
  expect(pile.removable).toEqual([
    { volume: folder("Volumes/SD"), why: "camera-card" },
    { volume: folder("Volumes/Drive"), why: "external-volume" },
  ]);
  expect(pile.clips.map((clip) => clip.removable_volume)).toEqual([true, true, false]);
});

test.each([
  { name: "clocks in the names", gap: 11, groups: [[0, 1]], reason: undefined },
  {
    name: "a pause",
    gap: 15,
    groups: [],
    reason: "the next file starts 5 s after the last one ends",
  },
  {
    name: "an overlap",
    gap: 5,
    groups: [],
    reason: "the next file starts 5 s before the last one ends",
  },
  { name: "a missing number", gap: 11, counter: "0003", groups: [], reason: undefined },
])("numbered files with $name", ({ gap, counter = "0002", groups, reason }) => {
  const clip = { dir: "/card", duration_s: 10, created_utc: null };
  const second = String(gap).padStart(2, "0");
  const takes = joinCounterTakes([
    { ...clip, name: "DJI_20260913081400_0001_D.MP4" },
    { ...clip, name: `DJI_202609130814${second}_${counter}_D.MP4` },
  ]);
  expect([takes.groups, takes.splits[0]?.reason]).toEqual([groups, reason]);
});

test("the moving half of a Live Photo is no clip of a film", async () => {
  put("Trip/IMG_0001.HEIC", "Trip/IMG_0001.MOV", "Trip/IMG_0002.JPG", "Trip/IMG_0002.MOV");
  // A short video has no photo beside it, and a long one may share its number with one.
  put("Trip/IMG_0003.MOV", "Trip/IMG_0004.JPG", "Trip/IMG_0004.MOV");
  const short = { duration_s: 3 };
  const facts = { "IMG_0001.MOV": short, "IMG_0002.MOV": short, "IMG_0003.MOV": short };
  const { pile } = await ingest([folder("Trip")], { facts });
  expect(names(pile.clips)).toEqual(["IMG_0003.MOV", "IMG_0004.MOV"]);
});

test("what the user deleted on a drive that Windows uses, too, is no clip of a film", async () => {
  put("Trip/Boat.mp4", "Trip/$RECYCLE.BIN/S-1-5-21-1004/$R4K7QZ2.MP4");
  const { pile } = await ingest([folder("Trip")]);
  expect(names(pile.clips)).toEqual(["Boat.mp4"]);
});
