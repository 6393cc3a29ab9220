/*
 * Checks how pictures are taken from a recording and how skin colours are read from them. A real
 * clip goes through ffmpeg to test scaling, cropping and sampling together. A fake decoder then
 * returns damaged entries, to separate what spoils one picture from what rejects the whole call.
 * The rest covers requests that are refused and the weight of single colours.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ffmpegFrames } from "#dev/test-kit/video/frame-decoder.ts";
import {
  type SkinRange,
  isSampled,
  rgbToHsv,
  sampleFrames,
  skinSamples,
  skinWeight,
} from "./index.ts";

const folder = testFolder();
const source = { width: 400, height: 200 };

/** Grey, with an orange square of 80 pixels at 200, 60. */
function clip(): string {
  const file = folder("clip.mkv");
  const square = "drawbox=200:60:80:80:color=0xE09060:t=fill";
  // FFV1 in planar RGB is lossless, so the square keeps its exact colour for the hue check below.
  ffmpeg(`-f lavfi -i color=gray:s=400x200:d=2,format=gbrp,${square} -c:v ffv1 FILE`, file);
  return file;
}

test("finds the same place in a scaled picture and in a crop", async () => {
  mkdirSync(folder("temporary"));
  const frames = await sampleFrames(
    clip(),
    [
      { t: 0.5, max: 200 },
      { t: 1, max: 50, crop: { x: 190, y: 50, w: 500, h: 100 } },
    ],
    { platform: ffmpegFrames, tmpdir: folder("temporary") },
    { source },
  );
  const sizes = frames
    .filter(isSampled)
    .map(({ width, height, k, at_s }) => [width, height, k, at_s]);
  // The crop asks for 500 columns from 190, but the picture ends at 400, so 210 remain.
  expect(sizes).toEqual([
    [200, 100, 0.5, 0.5],
    [210, 100, 1, 1],
  ]);
  for (const frame of frames.filter(isSampled)) {
    // The box is in pixels of the recording for both pictures. At half size it is 40 pixels wide:
    // a step of 3 gives 140 samples, over the limit, so a step of 4 is used and gives 77.
    const face = skinSamples(frame, { x: 200, y: 60, w: 80, h: 80 }, { max: 100 });
    expect(face.u.length).toBeGreaterThan(50);
    expect(face.u.length).toBeLessThanOrEqual(100);
    // 0xE09060 has hue 60 * 48 / 128 = 22.5. A shifted box would also take in grey and add a
    // second hue.
    expect(new Set(face.h)).toEqual(new Set([22.5]));
  }
  expect(readdirSync(folder("temporary"))).toEqual([]);
});

test("a bad picture fails alone, and nothing outside the temporary folder is read", async () => {
  writeFileSync(folder("private.rgba"), new Uint8Array(4));
  const picture = { width: 1, height: 1, full: [1, 1] };
  const decode = async (_kind: string, { outFile = "" }) => {
    writeFileSync(join(outFile, "frame.rgba"), new Uint8Array(4));
    // One entry for each request, in order. The private file has the right size, so only its place
    // can rule it out. A width of 2 needs 8 bytes, but the file has 4.
    const entries = [
      { ...picture, file: join(outFile, "frame.rgba") },
      { ...picture, file: folder("private.rgba") },
      { ...picture, file: join(outFile, "frame.rgba"), width: 2 },
      { error: "damaged" },
      null,
    ];
    return { ok: true as const, stdout: `${JSON.stringify(entries)}\n` };
  };
  const requests = [0, 1, 2, 3, 4].map((t) => ({ t }));
  const frames = await sampleFrames(
    "/clip.mov",
    requests,
    { platform: { video: { decode } } },
    { source },
  );
  expect(frames.map((frame) => (isSampled(frame) ? frame.at_s : frame.error))).toEqual([
    null,
    "the picture was not where it was asked for",
    "the picture was cut short",
    "damaged",
    "no picture",
  ]);
  // The same five entries now answer a single request, and the whole call rejects instead of one
  // picture.
  await expect(
    sampleFrames("/clip.mov", [{ t: 0 }], { platform: { video: { decode } } }, { source }),
  ).rejects.toThrow("the media framework gave no pictures");
});

test.each([
  { request: { t: -1 }, reason: "each picture needs a time of at least 0 seconds" },
  { request: { t: 0, crop: { x: 0, y: 0, w: 0, h: 9 } }, reason: "a crop needs x, y, w and h" },
  {
    request: { t: 0, crop: { x: 400, y: 0, w: 9, h: 9 } },
    reason: "the crop is outside the picture",
  },
])("refuses a request: $reason", async ({ request, reason }) => {
  const deps = { platform: ffmpegFrames };
  await expect(sampleFrames("/clip.mov", [request], deps, { source })).rejects.toThrow(reason);
});

test("weighs a colour by the measured skin, also around hue 0", () => {
  // The hue range runs from 350 through 0 to 30. The first two colours below lie at about 14 and
  // 354, on either side of 0. The blue one has the first one's saturation, so only its hue rules
  // it out.
  const range: SkinRange = { ok: true, h: [350, 30], s: [0.2, 0.6], y: [60, 220] };
  const weight = (r: number, g: number, b: number, luma = 150) => {
    const { h, s } = rgbToHsv(r, g, b);
    return skinWeight(range, h, s, luma);
  };
  expect(weight(224, 144, 120)).toBe(1);
  expect(weight(224, 130, 140)).toBe(1);
  expect(weight(120, 144, 224)).toBe(0);
  // Luma fades out above the limit of 220 rather than stopping there: 230 still counts a little,
  // 240 not at all.
  expect(weight(224, 144, 120, 230)).toBeGreaterThan(0);
  expect(weight(224, 144, 120, 240)).toBe(0);
});
