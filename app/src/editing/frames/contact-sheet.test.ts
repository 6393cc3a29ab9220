/*
 * Tests the sheet builders on two levels. The first three tests put a fake decoder in place of the
 * platform's, which notes each request and writes a JPEG of a chosen weight, so that retries,
 * refusals and ids can be checked without a video. The last one makes short clips with ffmpeg and
 * sends them through the real media framework.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { jpeg } from "#dev/test-kit/video/jpeg-header.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import type { Platform } from "#main/platform/types.ts";
import { buildContactSheet, buildMultiSheet, buildStills, packSheet } from "./index.ts";

const folder = testFolder();

interface SheetRequest {
  size: number[];
  tiles: { f: number[]; label: string }[];
}

/** Draws each sheet at `bytes`. The named tiles have no picture. */
function drawing(bytes: number, missing: readonly string[] = []) {
  const drawn: SheetRequest[] = [];
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "", req }) => {
    // The round trip through JSON leaves plain data, without keys that are undefined, and a copy
    // that later changes cannot reach.
    const request: SheetRequest = JSON.parse(JSON.stringify(req));
    drawn.push(request);
    // The header must state the requested size, or `drawSheet` refuses the picture before its
    // weight matters.
    writeFileSync(outFile, jpeg(request.size, bytes));
    const tiles = request.tiles.map(({ f, label }) =>
      missing.includes(label) ? { error: "damaged" } : { at: f.slice(0, 2) },
    );
    return { ok: true, stdout: JSON.stringify({ tiles, quality: 0.5 }) };
  };
  return { drawn, deps: { platform: { video: { decode } }, tmpdir: folder() } };
}

const shots = ["a", "b"].map((id) => ({ id, file: `/clips/${id}.mov`, t: 1, fps: 25 }));

test("draws a sheet again with smaller tiles until it fits, four times at most", async () => {
  const { drawn, deps } = drawing(250_000);
  expect(await buildMultiSheet(shots, deps, {})).toEqual({
    ok: false,
    why: "too-big",
    bytes: 250_000,
  });
  // The long side goes 320, 256, 204, 163, each 0.8 of the last and rounded down. Two columns and
  // 12 pixels give these widths. A fifth side of 130 would still be allowed, so here the count of
  // attempts ends the loop.
  expect(drawn.map(({ size }) => size[0])).toEqual([652, 524, 420, 338]);
  expect(readdirSync(folder())).toEqual([]);
});

test("a tile without a picture carries its reason, a sheet without any is refused", async () => {
  const some = await buildMultiSheet(shots, drawing(1000, ["a"]).deps, {});
  expect(some).toMatchObject({
    tiles: [
      { id: "a", frame: 25, at: null, error: "damaged" },
      { id: "b", frame: 25, at: 25 },
    ],
  });
  expect(await buildMultiSheet(shots, drawing(1000, ["a", "b"]).deps, {})).toEqual({
    ok: false,
    why: "no picture could be read at those times",
  });
});

test("ids are cut to what can be read back, and must still differ", async () => {
  const { drawn, deps } = drawing(1000);
  const options = { width: 1920, height: 1080, frameDuration: "1/25" };
  await buildContactSheet(
    "/a.mov",
    [
      { id: "shot one", t: 12.48 },
      { id: " ", frame: 0 },
    ],
    deps,
    options,
  );
  // The blank id is empty once cleaned, so the tile takes its place, 2. At 25 frames a second,
  // 12.48 s is exactly frame 312.
  expect(drawn[0]?.tiles.map(({ label }) => label)).toEqual(["shotone  0:12.48", "2  0:00.00"]);
  // The space and the underscore are both removed, so both ids become "ab".
  const same = [
    { id: "a b", frame: 1 },
    { id: "a_b", frame: 2 },
  ];
  await expect(buildContactSheet("/a.mov", same, deps, options)).rejects.toThrow(
    "tile ids must differ",
  );
});

test("draws real recordings of several rates and shapes on one sheet, and their stills", async () => {
  const film = "-f lavfi -i testsrc2=d=1:s=";
  ffmpeg(`${film}320x180:r=25 -c:v libx264 -preset ultrafast FILE`, folder("wide.mp4"));
  ffmpeg(`${film}90x160:r=30000/1001 -c:v libx264 -preset ultrafast FILE`, folder("tall.mp4"));
  const deps = { platform: mediaFramework };
  // No file is made for "gone". It must cost its own tile and not the sheet.
  const tiles = [
    { id: "wide", file: folder("wide.mp4"), frame: 20, fps: 25 },
    { id: "tall", file: folder("tall.mp4"), frame: 20, fps: "30000/1001" },
    { id: "gone", file: folder("gone.mp4"), frame: 20, fps: 25 },
  ];
  const sheet = await buildMultiSheet(tiles, deps, {});
  expect(sheet).toMatchObject({ ok: true, tiles: [{ at: 20 }, { at: 20 }, { at: null }] });
  if (!sheet.ok) return;
  expect(packSheet(sheet)).toMatchObject({ v: 1, mime: "image/jpeg", bytes: sheet.bytes });

  // Frame 500 lies far beyond the one second of film. For the other still, 90x160 with a long side
  // of 100 gives a width of 56.25, rounded to 56.
  const stills = await buildStills(folder("tall.mp4"), [{ t: 0.5 }, 500], deps, {
    fps: "30000/1001",
    long: 100,
  });
  expect(stills).toMatchObject({
    stills: [
      { width: 56, height: 100 },
      { frame: 500, error: "no picture" },
    ],
  });
});
