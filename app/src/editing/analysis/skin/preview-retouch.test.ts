/*
 * Checks the touch-up preview from its parts up to a real recording. Drawn grey pictures with
 * known levels go through textureReport, previewStill and simulateRetouch, so the expected numbers
 * follow from arithmetic. The last test has ffmpeg make a clip and sends it through
 * previewRetouch, which crops, retouches and draws the still in one go.
 */
import { expect, test } from "vitest";
import sharp from "sharp";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ffmpegFrames } from "#dev/test-kit/video/frame-decoder.ts";
import type { SampledFrame } from "./index.ts";
import { normals } from "./normals.ts";
import { previewRetouch, previewStill } from "./preview-retouch.ts";
import { simulateRetouch } from "./simulate-retouch.ts";
import { textureReport } from "./texture-report.ts";

const folder = testFolder();

/** `level` gives each pixel's red, green and blue. */
function picture(
  width: number,
  height: number,
  level: (x: number, y: number) => number,
): SampledFrame {
  // The fill makes alpha opaque. The loop then writes bytes 0 to 2 of a pixel, because the end
  // index of `fill` is exclusive.
  const data = new Uint8Array(width * height * 4).fill(255);
  for (let i = 0; i < width * height; i += 1)
    data.fill(level(i % width, Math.floor(i / width)), i * 4, i * 4 + 3);
  // With k at 1 and no offset, a shape given in pixels of the recording lands on the same pixels
  // here.
  const full = { width, height };
  return { t: 0, at_s: 0, width, height, data, x0: 0, y0: 0, k: 1, full };
}

const everywhere = () => true;
const checks = (contrast: number) => (x: number, y: number) => 120 + ((x + y) % 2) * contrast;

// Energy goes with the square of the contrast: 40 against 20 keeps 2 times the source, and 2 ** 2
// = 4 times the energy.
test.each([
  { name: "the same", contrast: 20, expected: { sourceKept: 1, energy: 1, added: 0 } },
  { name: "twice as strong", contrast: 40, expected: { sourceKept: 2, energy: 4, added: 0 } },
  { name: "gone", contrast: 0, expected: { sourceKept: 0, energy: 0, added: 0 } },
])("texture that is $name", ({ contrast, expected }) => {
  const before = picture(20, 10, checks(20));
  const roi = { x: 0, y: 0, width: 20, height: 10 };
  const { data } = picture(20, 10, checks(contrast));
  expect(textureReport(before, { data, roi }, everywhere)).toMatchObject({
    pixels: 200,
    ...expected,
  });
  expect(textureReport(before, { data, roi }, () => false)).toMatchObject({ energy: null });
  const flat = picture(20, 10, () => 90);
  // A flat picture has no texture to compare with, so the ratio is null and not a division by
  // zero.
  expect(textureReport(flat, { data, roi }, everywhere)).toMatchObject({ energy: null });
});

test("the still shows both pictures with a white gap", async () => {
  const frame = picture(30, 20, () => 10);
  const { data } = picture(30, 20, () => 200);
  const png = previewStill(frame, { data, roi: { x: 5, y: 5, width: 10, height: 5 } });
  const still = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  // Two regions of 10 pixels and the gap of 4 make 24.
  expect(still.info).toMatchObject({ width: 24, height: 5, channels: 4 });
  const lastRow = Array.from({ length: 24 }, (_, x) => still.data[(4 * 24 + x) * 4]);
  expect(lastRow).toEqual([...Array(10).fill(10), ...Array(4).fill(255), ...Array(10).fill(200)]);
});

test("random numbers repeat, and are normal", () => {
  // Xorshift never leaves 0, so normals swaps seed 0 for this constant, and both must give one
  // sequence.
  const [a, b] = [normals(0), normals(2_654_435_769)];
  const drawn = Array.from({ length: 4000 }, a);
  expect(Array.from({ length: 4000 }, b)).toEqual(drawn);
  const mean = drawn.reduce((sum, value) => sum + value, 0) / 4000;
  const spread = Math.sqrt(drawn.reduce((sum, value) => sum + (value - mean) ** 2, 0) / 4000);
  // The mean of 4000 draws strays by about 1 / sqrt(4000) = 0.016, so 0.05 leaves some three times
  // that.
  expect(Math.abs(mean)).toBeLessThan(0.05);
  expect(spread).toBeCloseTo(1, 1);
});

const face = { cx: 100, cy: 100, rx: 60, ry: 80, rot: 0, feather: 10 };
const sim = { smooth: 0.8, even: 0.6, matte: 0.5, under_eyes: 0.4, grain: 0 };

test("a spot fades, the pores stay, and nothing outside the skin changes", () => {
  const pores = checks(6);
  const isSpot = (x: number, y: number) => Math.hypot(x - 100, y - 130) < 3;
  const frame = picture(200, 200, (x, y) => pores(x, y) + 40 - (isSpot(x, y) ? 14 : 0));
  const eye = { cx: 80, cy: 80, rx: 12, ry: 8, rot: 0, feather: 2 };
  const result = simulateRetouch(frame, { face, eyes: [eye] }, null, sim);
  const level = (data: Uint8Array, x: number, y: number) => data[(y * 200 + x) * 4] ?? 0;
  // At both points x + y is even, so the checks cancel out: 160 beside the spot less 146 in it is
  // 14.
  const depth = (data: Uint8Array) => level(data, 120, 130) - level(data, 100, 130);
  expect(depth(frame.data)).toBe(14);
  expect(depth(result.data)).toBeLessThan(9);
  const kept = textureReport(frame, result, (x, y) => Math.hypot(x - 100, y - 60) < 15);
  expect(kept.sourceKept).toBeGreaterThan(0.95);
  // The eye's centre, a corner, and a point 10 pixels right of the face's edge at x = 160, where
  // the feather reaches only 5.
  for (const [x, y] of [
    [80, 80],
    [5, 5],
    [170, 100],
  ] as const)
    expect(level(result.data, x, y)).toBe(level(frame.data, x, y));
});

test("reads the face from a recording, and says that the picture is an approximation", async () => {
  const file = folder("clip.mkv");
  ffmpeg("-f lavfi -i testsrc2=s=320x240:d=1 -c:v ffv1 FILE", file);
  const source = { width: 320, height: 240 };
  const ask = (shapes: object, t = 0.5) =>
    previewRetouch({ file, t, shapes, colour: null, sim, source }, { platform: ffmpegFrames });
  const preview = await ask({ face });
  // The crop reaches 80 * 1.25 + 10 = 110 around the centre, from -10 to 210. Cut to the picture
  // it starts at 0 and is 210 wide.
  expect(preview).toMatchObject({ approximate: true, frame: { width: 210, x0: 0 } });
  expect((await sharp(preview.png).metadata()).width).toBe(2 * preview.result.roi.width + 4);
  await expect(ask({})).rejects.toThrow("the face shapes are required");
  // Without a feather the crop's numbers become NaN, which the sampler refuses.
  await expect(ask({ face: { ...face, feather: undefined } })).rejects.toThrow("a crop needs");
  await expect(ask({ face: { ...face, cx: 900 } })).rejects.toThrow("outside the picture");
});
