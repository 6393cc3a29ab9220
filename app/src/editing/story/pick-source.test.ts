/*
 * Builds a small tree with a mounted card, a plain drive and a loose folder, and checks what
 * sourceOf makes of different picks from it.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { sourceOf } from "./pick-source.ts";

const folder = testFolder();

test.each([
  { picked: ["Trip.fcpbundle"], kind: "fcp-event", label: "Trip", library: "Trip.fcpbundle" },
  {
    picked: ["a.mov", "Trip.fcpbundle/Day 1/Original Media"],
    kind: "fcp-event",
    label: "a.mov",
    library: "Trip.fcpbundle",
  },
  { picked: ["Volumes/CARD"], kind: "card", label: "CARD" },
  { picked: ["Volumes/DRIVE"], kind: "folder", label: "DRIVE" },
  { picked: ["Volumes/DRIVE/old/DCIM/a.mov"], kind: "card", label: "a.mov" },
  { picked: ["a.mov", "b.MP4", "c.insv", "notes.txt"], kind: "files", label: "a.mov", videos: 3 },
  { picked: ["a.mov", "clips"], kind: "folder", label: "a.mov" },
])("$picked is a $kind", async ({ picked, library = null, videos = null, ...source }) => {
  // CARD and DRIVE both lie right under `volumesRoot` and differ in the folder inside, which
  // decides between card and folder. The picked DCIM path under DRIVE is never created: its names
  // alone make it a card.
  mkdirSync(folder("Volumes", "CARD", "DCIM"), { recursive: true });
  mkdirSync(folder("Volumes", "DRIVE", "films"), { recursive: true });
  mkdirSync(folder("clips"));
  writeFileSync(folder("a.mov"), "");
  const paths = picked.map((path) => folder(path));
  expect(await sourceOf(paths, { volumesRoot: folder("Volumes") })).toEqual({
    ...source,
    paths,
    videos,
    library: library && folder(library),
  });
});

test("keeps the first 64 paths", async () => {
  // None of these files exists, and a path that can't be read does not stop sourceOf.
  const paths = Array.from({ length: 70 }, (_, i) => `/${i}.mov`);
  expect((await sourceOf(paths)).paths).toEqual(paths.slice(0, 64));
});
