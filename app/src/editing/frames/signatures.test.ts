/*
 * Tests the path from a frame rate to packed brightness and colour facts. The first tests cover
 * exact time arithmetic, the frame plan, the wording of failures and the measures, on values small
 * enough to work out by hand. Then a scripted decoder feeds sampleSignatures answers that disagree
 * with the bytes written. The last test reads a generated movie whose brightness tells its frame
 * number, so a read that is off by one frame shows up.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { Platform } from "#main/platform/types.ts";
import {
  clockLabel,
  frameAt,
  frameDurationOf,
  lumaStats,
  packLuma,
  packSignatures,
  planSignatureFrames,
  runnerFailure,
  sampleLuma,
  sampleSignatures,
  signatureOf,
} from "./index.ts";

// `frameDuration` wins over `rate`, and an unreadable `rate` gives null instead of falling through
// to `fps`. The number 29.97 is refused too, as it is no exact fraction.
test.each([
  { options: { frameDuration: "1/50", rate: "25/1" }, duration: { num: 1, den: 50 } },
  { options: { fps: "24000/1001" }, duration: { num: 1001, den: 24_000 } },
  { options: { rate: "unknown", fps: "25/1" }, duration: null },
  { options: { rate: 29.97 }, duration: null },
  { options: { frameDuration: { num: 1, den: 0x4000_0000 } }, duration: null },
  { options: {}, duration: null },
])("the frame duration of $options", ({ options, duration }) => {
  expect(frameDurationOf(options)).toEqual(duration);
});

const PAL = { num: 1, den: 25 };

// 15/50 of a second is 7.5 frames, the middle of frame 7. Knowing that 7 was asked settles it;
// without that the time rounds up to 8. A negative time or a zero denominator gives null.
test.each([
  { at: [15, 50], asked: 7, frame: 7 },
  { at: [15, 50], asked: undefined, frame: 8 },
  { at: [7, 25], asked: undefined, frame: 7 },
  { at: [-1, 25], asked: undefined, frame: null },
  { at: [1, 0], asked: undefined, frame: null },
])("the time $at, asked as frame $asked, is frame $frame", ({ at, asked, frame }) => {
  expect(frameAt(at, PAL, asked)).toBe(frame);
});

test.each([
  [0, PAL, "0:00.00"],
  [312, PAL, "0:12.48"],
  [90_000, PAL, "1:00:00.00"],
  [1, { num: 1001, den: 30_000 }, "0:00.03"],
])("frame %i at %j reads %s", (frame, fd, label) => {
  expect(clockLabel(frame, fd)).toBe(label);
});

// Two a second at 25 is a step of 12.5, hence 13 and 38. The last frame of the range is always
// added, as 99 and 20 show. In the third case `to` is raised to `from`, which leaves one frame.
test.each([
  { name: "two a second", options: {}, frames: [0, 13, 25, 38, 50, 63, 75, 88, 99] },
  {
    name: "all frames near a cut",
    options: { cuts: [2], to: 20 },
    frames: [0, 1, 2, 3, 4, 5, 13, 20],
  },
  { name: "the only frame of an empty range", options: { from: 50, to: 10 }, frames: [50] },
])("plans $name", ({ options, frames }) => {
  expect(planSignatureFrames({ fps: 25, durationFrames: 100, ...options })).toEqual(frames);
});

test("never assumes a frame rate or a length", () => {
  expect(() => planSignatureFrames({ duration_s: 4 })).toThrow("the frame rate is needed");
  expect(() => planSignatureFrames({ fps: 25 })).toThrow("the recording's length is needed");
});

const failed = {
  message: "Command failed: the whole script",
  killed: false,
  signal: null,
  name: "Error",
};
/**
 * The reason sits between the runner's repeated prefixes and its closing error number, and must
 * come out without them.
 */
const said = "execution error: Error: Error: the recording has no picture (-2700)\n";

// A killed run is reported as too slow even though it left a message. With no stderr the general
// sentence is used, so the command's own text, which holds the script, isn't shown.
test.each([
  { error: { ...failed, stderr: said }, why: "the recording has no picture" },
  { error: { ...failed, stderr: said, killed: true }, why: "reading the pictures took too long" },
  { error: { ...failed, code: "ENOENT" }, why: "the system script runner is missing" },
  { error: { ...failed, name: "AbortError" }, why: "stopped" },
  { error: failed, why: "the media framework could not read the pictures" },
])("a failed run is told as: $why", ({ error, why }) => {
  expect(runnerFailure(error)).toBe(why);
});

test("measures brightness by its percentiles", () => {
  const picture = (dark: number) =>
    Uint8Array.from({ length: 2304 }, (_, i) => (i < dark ? 0 : 200));
  // A twentieth of the 2304 pixels is 115.2, so 116 dark ones bring `lo` down to 0 and 115 leave
  // it at 200.
  expect(lumaStats(picture(116))).toEqual({ mean: 189.93, lo: 0, hi: 200, black: 0.05 });
  expect(lumaStats(picture(115)).lo).toBe(200);
});

test("a grey or dark pixel has no hue", () => {
  // Four pixels: red, blue, mid grey and a red of only 10. Each adds one saturation and one value,
  // but only the first two add a hue, in bins 0 and 10.
  const pixels = [255, 0, 0, 255, 0, 0, 255, 255, 128, 128, 128, 255, 10, 0, 0, 255];
  const { hsv } = signatureOf(Uint8Array.from(pixels));
  const counted = [...hsv.entries()].filter(([, count]) => count > 0);
  const saturations = [
    [16, 1],
    [23, 3],
  ];
  const values = [
    [24, 1],
    [32, 1],
    [39, 2],
  ];
  expect(counted).toEqual([[0, 1], [10, 1], ...saturations, ...values]);
});

const folder = testFolder();

/** A media framework that prints `answer` and writes that many pictures. */
function scripted(answer: unknown, pictures: number) {
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "" }) => {
    // The number of pictures is set apart from the answer, so a test can make the two disagree.
    writeFileSync(outFile, Buffer.alloc(pictures * 64 * 36 * 4));
    return { ok: true, stdout: JSON.stringify(answer) };
  };
  return { platform: { video: { decode } }, tmpdir: folder() };
}

const at = (frame: number) => ({ at: [frame, 25] });

test.each([
  {
    name: "a frame without a picture costs only itself",
    answer: [at(1), { error: "damaged" }, at(3)],
    pictures: 2,
    read: { samples: [{ frame: 1 }, { frame: 3 }], missing: [{ frame: 2, error: "damaged" }] },
  },
  {
    name: "two asks that land on one picture keep it once",
    answer: [at(1), at(1), at(3)],
    pictures: 3,
    read: { samples: [{ frame: 1, asked: 1 }, { frame: 3 }], missing: [] },
  },
  {
    name: "missing bytes end the read",
    answer: [at(1), at(2), at(3)],
    pictures: 2,
    read: { ok: false, why: "the pictures were cut short" },
  },
  {
    name: "an answer of another length ends the read",
    answer: [at(1)],
    pictures: 1,
    read: { ok: false, why: "the media framework gave no pictures" },
  },
])("$name", async ({ answer, pictures, read }) => {
  const deps = scripted(answer, pictures);
  const toleranceFrames = 1;
  // The asks are sorted before the read, so the answers above stand for frames 1, 2 and 3 in that
  // order.
  const result = await sampleSignatures("/a.mov", [3, 1, 2], deps, { fps: 25, toleranceFrames });
  expect(result).toMatchObject(read);
  expect(readdirSync(folder())).toEqual([]);
});

test("shows the very frames that were asked for", async () => {
  const deps = { platform: mediaFramework, tmpdir: folder("reads") };
  // A folder of its own, so that the movie beside it doesn't spoil the check at the end that
  // nothing is left.
  mkdirSync(deps.tmpdir);
  const file = folder("brighter.mp4");
  const brighter = "geq=lum=16+2*N:cb=128:cr=128";
  ffmpeg(
    `-f lavfi -i color=s=64x36:r=24000/1001:d=4 -vf ${brighter} -c:v libx264 -qp 0 FILE`,
    file,
  );
  const options = { fps: "24000/1001" };

  // Out of order, with one frame doubled and one past the end, which must be listed as missing
  // without failing the read.
  const read = await sampleSignatures(file, [95, 7, 7, 40, 500], deps, options);
  if (!read.ok) throw new Error(read.why);
  expect(read.samples.map(({ frame }) => frame)).toEqual([7, 40, 95]);
  // Each frame adds about 2.33 to the brightness read back, so dividing by that gives the frame
  // number.
  expect(read.samples.map(({ luma }) => Math.round((luma[0] ?? 0) / 2.328))).toEqual([7, 40, 95]);
  expect(read.missing).toEqual([{ frame: 500, error: "no picture" }]);
  expect(packSignatures(read)).toMatchObject([{ v: 1, fd: "1001/24000", frames: [7, 40, 95] }]);

  const luma = await sampleLuma(file, [10, 11, 20], deps, options);
  if (!luma.ok) throw new Error(luma.why);
  // Each difference is to the sample before, not to the neighbouring frame: the first has none and
  // gives 0, and 20 is compared with 11, nine steps away.
  const [first, next, later] = luma.samples.map(({ diff }) => diff);
  expect([first, next]).toEqual([0, expect.closeTo(2.3, 0)]);
  expect(later).toBeCloseTo(9 * 2.33, 0);
  expect(packLuma(luma)).toMatchObject([{ v: 1, fd: "1001/24000", frames: [10, 11, 20] }]);
  expect(readdirSync(deps.tmpdir)).toEqual([]);
});
