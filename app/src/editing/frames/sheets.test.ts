/*
 * Exercises contact sheets from layout and frame plan to drawn pictures and single stills. Layout
 * and planning are pure, so their tests compare plain numbers. Drawing is tested with a fake
 * decoder that writes a minimal JPEG where it is told to, so a test can set the bytes and the
 * failures. One test instead runs the real media framework on movies that ffmpeg makes first.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import type { Platform } from "#main/platform/types.ts";
import {
  buildContactSheet,
  buildMultiSheet,
  buildStills,
  jpegInfo,
  packSheet,
  planSheetFrames,
  sheetLayout,
} from "./index.ts";

const HD = { width: 1920, height: 1080 };

// In the first case six tiles of 320 and seven gutters of 4 make 1948. In the second, 854 shrinks
// by a twentieth at a time, rounded down: at 434 the sheet would still be 2632 wide, over the 2576
// allowed, and at 412 it is 2500.
test.each([
  {
    name: "24 small tiles",
    count: 24,
    shape: { ...HD, tileLong: 320, columns: 6 },
    layout: { tile: [320, 180], size: [1948, 740], decode: [480, 270], font: 14 },
  },
  {
    name: "24 large tiles, shrunk to the sheet's limits",
    count: 24,
    shape: { ...HD, tileLong: 854, columns: 6 },
    layout: { tile: [412, 232], size: [2500, 948], decode: [618, 348], font: 17 },
  },
  {
    name: "tiles of an upright recording",
    count: 4,
    shape: { width: 1080, height: 1920, tileLong: 854, columns: 2 },
    layout: { tile: [480, 854], size: [972, 1720], decode: [480, 854], font: 20 },
  },
])("lays out $name", ({ count, shape, layout }) => {
  const { boxes, ...rest } = sheetLayout(count, shape);
  expect(rest).toMatchObject(layout);
  const [width, height] = rest.tile;
  // Each count here fills its grid, so the last tile ends one gutter of 4 short of the right and
  // bottom edges.
  expect(boxes.at(-1)).toEqual([
    rest.size[0] - 4 - width,
    rest.size[1] - 4 - height,
    width,
    height,
  ]);
});

test.each([1, 2, 5, 12, 24])("%i tiles without a wish fill a sheet within its limits", (count) => {
  for (const shape of [HD, { width: 1080, height: 1920 }]) {
    const { size, tile } = sheetLayout(count, shape);
    expect(Math.max(...size)).toBeLessThanOrEqual(2576);
    // The smallest case is 24 tiles: 1600 / √24, rounded down, is 326.
    expect(Math.max(...tile)).toBeGreaterThanOrEqual(300);
  }
});

const PAL = { frameDuration: "1/25" };

test("plans the frames on both sides of a cut between those of a steady rate", () => {
  // Cuts at 0 and 100 are dropped: a cut needs a frame before it, and the last frame is 99. Frame
  // 50 also falls on the steady rate, but the cut's group has taken it, so it shows once.
  const plan = planSheetFrames({ ...PAL, durationFrames: 100, cuts: [50, 0, 100] });
  expect(plan).toMatchObject({ ok: true, rate: 1, thinned: false });
  expect("sheets" in plan && plan.sheets).toEqual([
    [
      { frame: 0, role: "overview" },
      { frame: 25, role: "overview" },
      { frame: 49, role: "before-cut", cut: 50 },
      { frame: 50, role: "after-cut", cut: 50 },
      { frame: 75, role: "overview" },
    ],
  ]);
});

test("thins the overview of a long movie, and refuses more cuts than fit", () => {
  const long = planSheetFrames({ ...PAL, durationFrames: 15_000 });
  expect(long).toMatchObject({ rate: 0.25, thinned: true });
  expect("sheets" in long && long.sheets.map((page) => page.length)).toEqual([
    24, 24, 24, 24, 24, 24, 6,
  ]);
  // Two frames for each of 100 cuts make 200 tiles, more than 8 sheets of 24 hold, so the plan is
  // refused before any overview is tried.
  const cuts = Array.from({ length: 100 }, (_, i) => 50 + i * 100);
  expect(planSheetFrames({ ...PAL, durationFrames: 15_000, cuts })).toEqual({
    ok: false,
    why: "too many cuts for the sheets allowed",
    cuts: 100,
  });
});

// ---- Drawing

const folder = testFolder();

/** As much of a JPEG as its size can be read from. */
function jpeg([width, height]: readonly number[], bytes: number): Buffer {
  const frame = Buffer.from([0xff, 0xd8, 0xff, 0xc2, 0, 8, 8, 0, 0, 0, 0, 3]);
  // A JPEG header stores the height ahead of the width, the reverse of the pair passed in.
  frame.writeUInt16BE(height ?? 0, 7);
  frame.writeUInt16BE(width ?? 0, 9);
  // The 12 bytes above, the padding and the 2 closing bytes add up to `bytes`, which must
  // therefore be at least 14.
  return Buffer.concat([frame, Buffer.alloc(bytes - 14), Buffer.from([0xff, 0xd9])]);
}

test("a JPEG that was cut short has no size", () => {
  const whole = jpeg([640, 360], 100);
  expect(jpegInfo(whole)).toEqual({ width: 640, height: 360, components: 3 });
  // One byte less breaks the end marker. The header with the size is still there, yet the picture
  // must count as damaged.
  expect(jpegInfo(whole.subarray(0, 99))).toBeNull();
});

interface SheetRequest {
  size: number[];
  tiles: { f: number[]; label: string }[];
}

/** Draws each sheet at `bytes`. The named tiles have no picture. */
function drawing(bytes: number, missing: readonly string[] = []) {
  const drawn: SheetRequest[] = [];
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "", req }) => {
    // The JSON round trip records a plain copy, so a later change to the request can't alter what
    // the test compares.
    const request: SheetRequest = JSON.parse(JSON.stringify(req));
    drawn.push(request);
    writeFileSync(outFile, jpeg(request.size, bytes));
    // One answer for each tile, in the order of the request. `missing` is matched against the
    // label drawn, not the id.
    const tiles = request.tiles.map(({ f, label }) =>
      missing.includes(label) ? { error: "damaged" } : { at: f.slice(0, 2) },
    );
    return { ok: true, stdout: JSON.stringify({ tiles, quality: 0.5 }) };
  };
  return { drawn, deps: { platform: { video: { decode } }, tmpdir: folder() } };
}

const shots = ["a", "b"].map((id) => ({ id, file: `/clips/${id}.mov`, t: 1, fps: 25 }));

test("draws a sheet again with smaller tiles until it fits, four times at most", async () => {
  // The fake writes 250,000 bytes whatever size is asked, so no attempt can ever fit.
  const { drawn, deps } = drawing(250_000);
  expect(await buildMultiSheet(shots, deps, {})).toEqual({
    ok: false,
    why: "too-big",
    bytes: 250_000,
  });
  // Read as two tiles in a row with three gutters of 4, these are tiles 320, 256, 204 and 163
  // wide: each four fifths of the one before, rounded down.
  expect(drawn.map(({ size }) => size[0])).toEqual([652, 524, 420, 338]);
  // Even a refused sheet must leave no temporary files behind.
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
  const options = { ...HD, ...PAL };
  await buildContactSheet(
    "/a.mov",
    [
      { id: "shot one", t: 12.48 },
      { id: " ", frame: 0 },
    ],
    deps,
    options,
  );
  // The space inside the first id is dropped. The second has nothing left, so its place in the
  // list, 2, stands in for it.
  expect(drawn[0]?.tiles.map(({ label }) => label)).toEqual(["shotone  0:12.48", "2  0:00.00"]);
  const same = [
    { id: "a b", frame: 1 },
    { id: "a_b", frame: 2 },
  ];
  // Both ids come down to the same text once cut, and an answer that names it could mean either
  // tile. This rejects instead of returning a refusal.
  await expect(buildContactSheet("/a.mov", same, deps, options)).rejects.toThrow(
    "tile ids must differ",
  );
});

test("draws real recordings of several rates and shapes on one sheet, and their stills", async () => {
  const film = "-f lavfi -i testsrc2=d=1:s=";
  ffmpeg(`${film}320x180:r=25 -c:v libx264 -preset ultrafast FILE`, folder("wide.mp4"));
  ffmpeg(`${film}90x160:r=30000/1001 -c:v libx264 -preset ultrafast FILE`, folder("tall.mp4"));
  const deps = { platform: mediaFramework };
  // `gone.mp4` is never made, and must cost only its own tile. Frame 20 lies within the one second
  // recorded at either rate.
  const tiles = [
    { id: "wide", file: folder("wide.mp4"), frame: 20, fps: 25 },
    { id: "tall", file: folder("tall.mp4"), frame: 20, fps: "30000/1001" },
    { id: "gone", file: folder("gone.mp4"), frame: 20, fps: 25 },
  ];
  const sheet = await buildMultiSheet(tiles, deps, {});
  expect(sheet).toMatchObject({ ok: true, tiles: [{ at: 20 }, { at: 20 }, { at: null }] });
  // Narrows the type for the lines below; a refusal has already failed the expectation above.
  if (!sheet.ok) return;
  expect(packSheet(sheet)).toMatchObject({ v: 1, mime: "image/jpeg", bytes: sheet.bytes });

  // Asks once by time and once by bare frame number. Frame 500 is past the end, and 90 × 160
  // scaled to a long side of 100 gives 56 × 100.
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

test("takes no still that is larger than asked", async () => {
  // For stills `outFile` is a folder, with one numbered file for each ask.
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "" }) => {
    writeFileSync(`${outFile}/still-0.jpg`, jpeg([700, 400], 1000));
    writeFileSync(`${outFile}/still-1.jpg`, jpeg([640, 400], 60_001));
    writeFileSync(`${outFile}/still-2.jpg`, jpeg([640, 400], 60_000));
    return { ok: true, stdout: JSON.stringify([0, 1, 2].map((i) => ({ at: [i, 25] }))) };
  };
  const deps = { platform: { video: { decode } }, tmpdir: folder() };
  const error = "the still is not a whole picture";
  // The first is too wide at 700 and the second one byte too heavy; the third, at 640 wide and
  // exactly 60,000 bytes, is taken.
  expect(await buildStills("/a.mov", [0, 1, 2], deps, { fps: 25 })).toMatchObject({
    stills: [{ error }, { error }, { frame: 2, at: 2, bytes: 60_000 }],
  });
});
