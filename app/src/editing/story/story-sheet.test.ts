/*
 * Draws real sheets from generated clips, then checks the rules for a need without any video. The
 * first test follows a need through clip lookup, drawing and packing, and compares the fact for
 * the engine with the layout that stays here. The table gives `checkSheetNeed` one fault at a
 * time.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { jpegInfo } from "../frames/index.ts";
import { buildStorySheet, checkSheetNeed } from "./story-sheet.ts";

const folder = testFolder();
const tile = (id: string, shot = "a", at_s: unknown = 0) => ({ id, shot, at_s });
const needOf = (...tiles: unknown[]) => ({ event: "e1", sheet: "e1-1", tiles });

test("draws clips of different rates on one sheet, and names the tiles that it could not", async () => {
  // Each clip lasts 2 s, so the times 0 and 1 asked for below lie inside it.
  for (const rate of [25, 30]) {
    const made = `-f lavfi -i testsrc2=s=320x180:d=2:r=${rate} -c:v libx264 -pix_fmt yuv420p FILE`;
    ffmpeg(made, folder(`${rate}.mov`));
  }
  const clips = new Map([
    ["a", { file: folder("25.mov"), fps: "25/1" }],
    ["b", { file: folder("30.mov"), fps: "30/1" }],
    ["no-rate", { file: folder("30.mov"), fps: null }],
  ]);
  // T10 has no clip and T2 has a clip without a rate, so both drop out before drawing.
  const need = needOf(tile("T10", "gone"), tile("T3", "b", 1), tile("T2", "no-rate"), tile("T1"));
  const deps = { platform: mediaFramework };
  const sheet = await buildStorySheet(need, (shot) => clips.get(shot) ?? null, deps);
  if (!sheet.ok) throw new Error(sheet.why);
  const { b64, bytes, width, height, tiles, missing } = sheet.fact;
  expect(jpegInfo(Buffer.from(b64, "base64"))).toMatchObject({ width, height });
  expect(Buffer.from(b64, "base64")).toHaveLength(bytes);
  expect(tiles.map(({ id, shot }) => `${id} ${shot}`)).toEqual([
    "T10 gone",
    "T3 b",
    "T2 no-rate",
    "T1 a",
  ]);
  // Sorted by number: as text, T10 would come before T2.
  expect(missing).toEqual(["T2", "T10"]);
  // The order follows the need, not the ids, so T3 stays ahead of T1.
  expect(sheet.layout).toMatchObject({ order: ["T3", "T1"], gutter: 4, tile: [320, 180] });
  // The picture is blanked so that only the other fields are searched for the folder's path.
  expect(JSON.stringify({ ...sheet.fact, b64: "" })).not.toContain(folder());

  const lost = await buildStorySheet(need, () => null, deps);
  expect(lost).toEqual({ ok: false, why: "no tile of this sheet could be found" });
});

test.each([
  { need: null, problem: "the need is not an object" },
  { need: { ...needOf(tile("T1")), sheet: "../1" }, problem: "the need has no event or sheet id" },
  { need: needOf(), problem: "a sheet holds 1 to 24 tiles" },
  { need: needOf(tile("T1"), tile("T1")), problem: "tile ids are T1 to T24, each once" },
  { need: needOf(tile("T25")), problem: "tile ids are T1 to T24, each once" },
  { need: needOf(tile("T1", "a", -1)), problem: "each tile needs a shot id and a time" },
  { need: needOf(tile("T24")), problem: undefined },
])("a sheet need: $problem", ({ need, problem }) => {
  // A valid need yields an empty list, whose first item is undefined. T24 alone passes, as ids
  // need not start at T1.
  expect(checkSheetNeed(need)[0]).toBe(problem);
});
