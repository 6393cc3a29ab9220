/*
 * Follows a grade from the request to the LUT it yields, and checks the target arithmetic and the
 * refusals by themselves. The video tests draw a clip with ffmpeg and let createGradeNeed write a
 * LUT into the job folder; they then either grade the clip with it and measure again through
 * readColour, or look one colour up with sampleCube. The gradeTarget tests need no video, as they
 * start from statistics written by hand. The last tests replace the LUT registry and its file
 * check with stubs.
 */
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ffmpegFrames } from "#dev/test-kit/video/frame-decoder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { parseCubeLattice, sampleCube } from "./cube.ts";
import { readColour } from "./frame-colour.ts";
import { type RegisteredLut, createGradeNeed, gradeTarget } from "./grade-need.ts";
import { type Matrix3, type Vec3 } from "./matrix.ts";
import type { ColourStats } from "./pool.ts";

const folder = testFolder();
const deps = { platform: ffmpegFrames, isWindows: false };
/**
 * Must agree with the size and length that clip() draws.
 */
const source = { width: 160, height: 90, duration_s: 3 };

function clip(): string {
  const file = folder("clip.mkv");
  // Squeezes red into 70 to 155, green into 60 to 145 and blue into 60 to about 124, so a moderate
  // shift does not clip. With gbrp and ffv1 the pixels stay lossless RGB.
  const picture = "testsrc2=s=160x90:r=5:d=3,format=gbrp,lutrgb=r=70+val/3:g=60+val/3:b=60+val/4";
  ffmpeg(`-f lavfi -i ${picture} -c:v ffv1 FILE`, file);
  return file;
}

test("a warmer grade is a LUT that makes the clip warmer by what was asked", async () => {
  const file = clip();
  mkdirSync(folder("job"));
  const need = { mode: "warm", file, source };
  const grade = createGradeNeed(deps);
  const answer = await grade(need, { outDir: folder("job") });
  expect(answer.check?.ok).toBe(true);
  // The answer must be the one file in the job folder, so anything else left behind fails here.
  expect([answer.path]).toEqual(readdirSync(folder("job")).map((name) => folder("job", name)));

  const graded = folder("graded.mkv");
  ffmpeg(`-i FILE -vf format=gbrp,lut3d=file=${answer.path} -c:v ffv1 FILE`, file, graded);
  const [before, after] = [
    await readColour(file, deps, { source, frames: 2 }),
    await readColour(graded, deps, { source, frames: 2 }),
  ];
  if (!before.ok || !after.ok) throw new Error("the clip has no colour");
  const moved = after.stats.mean.map((value, i) =>
    Math.round(value - Number(before.stats.mean[i])),
  );
  // Math.round can return -0, which toBe(0) would reject; toBeCloseTo accepts it.
  expect(moved[0]).toBeCloseTo(0);
  // The same 7 on the b axis as in the warm row of the gradeTarget table below, where 2 becomes 9.
  expect(moved[2]).toBe(7);
});

/** Somebody with a grey shirt, before a wall. */
function speaker(name: string, wall: string, more = ""): string {
  const file = folder(name);
  const box = (x: number, y: number, w: number, h: number, colour: string) =>
    `drawbox=${x}:${y}:${w}:${h}:${colour}:fill`;
  // The order matters: the dark strip is painted over the top of the face, and whatever `more`
  // adds is painted over everything. The shirt, 0x80 in each channel, is about 0.502, next to the
  // 0.5 that the wall test looks up.
  const drawn = [
    box(120, 30, 70, 90, "0xD2A083"),
    box(90, 120, 130, 60, "0x808080"),
    box(128, 30, 54, 14, "0x4A3628"),
  ];
  const picture = `gradients=s=320x180:r=5:d=3:n=2:speed=0.0001:seed=1:${wall},${drawn.join(",")}${more}`;
  ffmpeg(`-f lavfi -i ${picture} -c:v libx264 -crf 10 -pix_fmt yuv420p FILE`, file);
  return file;
}

/**
 * Returns what the LUT makes of one colour, given as 0 to 1 RGB, without rendering a graded video.
 * The statistics still come from the whole picture, so the wall or the bars can influence the
 * answer.
 */
async function graded(file: string, mode: string, colour: Vec3) {
  mkdirSync(folder("job"), { recursive: true });
  const grade = createGradeNeed({ platform: mediaFramework, isWindows: false });
  const need = { mode, file, source: { width: 320, height: 180, duration_s: 3 } };
  const { path } = await grade(need, { outDir: folder("job") });
  return sampleCube(parseCubeLattice(readFileSync(path, "utf8")), ...colour);
}

test.each(["c0=0x2060D0:c1=0x3070E0", "c0=0x2E7D32:c1=0x43A047", "c0=0xB03A2E:c1=0xC0483A"])(
  "a corrected speaker before a coloured wall (%s) keeps a grey shirt",
  async (wall) => {
    const shirt = await graded(speaker("wall.mp4", wall), "correct", [0.5, 0.5, 0.5]);
    // A neutral grey has three equal channels, so their spread measures the tint; 0.06 is about 15
    // of 255 levels. Brightness may change freely.
    expect(Math.max(...shirt) - Math.min(...shirt)).toBeLessThan(0.06);
  },
);

test.each(["warm", "cool", "correct"])("black bars stay black in a %s grade", async (mode) => {
  // The bars cover the top and bottom 24 of 180 lines. The lower one hides part of the shirt, the
  // upper one ends above the head.
  const bars = ",drawbox=0:0:320:24:black:fill,drawbox=0:156:320:24:black:fill";
  const file = speaker("bars.mp4", "c0=0x8A8070:c1=0xB0A690", bars);
  expect(Math.max(...(await graded(file, mode, [0, 0, 0])))).toBeLessThan(0.02);
});

/**
 * Lab covariance by rows: the lightness variance is 100, and lightness varies with both a and b by
 * 5.
 */
const COV: Matrix3 = [100, 5, 5, 5, 40, 0, 5, 0, 40];
function stats(mean: Vec3, cov = COV): ColourStats {
  return { v: 1, n: 9, frames: 1, mean, cov, sd: [10, 6, 6], lq: [], chroma: 0 };
}

// In the first row 0.7 of the cast is taken away: 10 - 7 = 3 and -20 + 3.5 = -16.5. Without a
// cast, a and b stay as they are. Warm adds 1.5 and 7 to them, cool takes away 0.5 and 7, and both
// leave lightness alone.
test.each<{ mode: string; from: Vec3; cast?: [number, number]; to: Vec3; contrast: number }>([
  { mode: "correct", from: [40, 10, -20], cast: [10, -5], to: [44.8, 3, -16.5], contrast: 1.3 },
  { mode: "correct", from: [40, 10, -20], to: [44.8, 10, -20], contrast: 1.3 },
  { mode: "correct", from: [51, 0, 0], to: [51.6, 0, 0], contrast: 1.3 },
  { mode: "warm", from: [40, 1, 2], to: [40, 2.5, 9], contrast: 1 },
  { mode: "cool", from: [40, 1, 2], to: [40, 0.5, -5], contrast: 1 },
])("$mode takes $from to $to", ({ mode, from, cast = [0, 0], to, contrast }) => {
  const target = gradeTarget(stats(from), mode, { cast });
  expect(target.mean.map((value) => value.toFixed(3))).toEqual(to.map((value) => value.toFixed(3)));
  // Stretching lightness by 1.3 multiplies its variance by 1.3 squared, 100 to 169, but its
  // covariance with a just once, 5 to 6.5. Both mirrored entries must change, or the matrix is no
  // longer symmetric.
  expect(target.cov[0]).toBeCloseTo(100 * contrast ** 2);
  expect([target.cov[1], target.cov[3]]).toEqual([5 * contrast, 5 * contrast]);
});

test("matches the colour of another video, whose spreads may be missing", () => {
  const reference = stats([60, 1, 1]);
  // Complete statistics come back as the very same object, not a copy.
  expect(gradeTarget(stats([40, 0, 0]), "reference", { reference })).toBe(reference);
  const { sd: _, ...rest } = reference;
  // 10 is the square root of the lightness variance, 100.
  expect(gradeTarget(stats([40, 0, 0]), "reference", { reference: rest }).sd[0]).toBe(10);
  expect(() => gradeTarget(stats([40, 0, 0]), "reference", { reference: { v: 9 } })).toThrow(
    "the colour of the video to match: not colour statistics",
  );
});

const lut: RegisteredLut = {
  id: "lut-0123456789ab",
  sha256: "a".repeat(64),
  path: "/luts/film.cube",
  label: "Film",
};
const lutNeed = { mode: "lut", lut_id: lut.id, sha256: lut.sha256 };

test("the user's own LUT is used where it lies, once it is known to be unchanged", async () => {
  const grade = createGradeNeed({ ...deps, luts: () => [lut], checkLut: () => ({ ok: true }) });
  // A null outDir is accepted here because the answer is the registered path itself; the warm case
  // below is refused for the same null.
  expect(await grade(lutNeed, { outDir: null })).toEqual({ v: 1, path: lut.path });
});

// Each case must fail for its own reason although checkLut refuses throughout and outDir is null.
// So an unknown id or a differing hash is reported ahead of the file check. "lut-1" counts as no
// LUT name at all, while an id of the right form that is absent from the list counts as no longer
// registered.
test.each([
  { need: { mode: "vivid" }, why: "the engine asked for a grade this app does not make" },
  { need: { mode: "warm" }, why: "this job has no folder" },
  { need: { ...lutNeed, lut_id: "lut-1" }, why: "the engine named no registered LUT" },
  {
    need: { ...lutNeed, lut_id: "lut-ba9876543210" },
    why: "that LUT is no longer registered on this Mac",
  },
  {
    need: { ...lutNeed, sha256: "b".repeat(64) },
    why: "the LUT was registered again since the plan",
  },
  { need: lutNeed, why: "your LUT “Film” was refused: the file changed since you registered it" },
])("refuses: $why", async ({ need, why }) => {
  // `as const` keeps `ok` the literal false instead of widening it to boolean.
  const checkLut = () => ({ ok: false as const, why: "the file changed since you registered it" });
  const grade = createGradeNeed({ ...deps, luts: () => [lut], checkLut });
  await expect(grade(need, { outDir: null })).rejects.toThrow(why);
});
