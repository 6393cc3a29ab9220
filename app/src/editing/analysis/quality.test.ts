/*
 * Checks the quality measures against pictures whose shift, brightness and sharpness follow from a
 * formula. The first tests call the measures on plain arrays. The last ones film such a picture
 * with ffmpeg, read it back through sampleQuality and hand the result to qualityTrack, so that the
 * sampling is covered too.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { sampleQuality } from "../frames/index.ts";
import {
  exposureOf,
  handlingSpikes,
  laplacianVariance,
  phaseCorrelate,
  type QualityInput,
  qualityTrack,
  rankSharpness,
  subjectMotion,
} from "./quality.ts";

const [W, H] = [128, 72];

/** Soft spots, moved by whole pixels. They wrap around, as the transform does. */
function spots(dx = 0, dy = 0): Uint8Array {
  // The values stay between 18 and 238, so none overflows a byte.
  return Uint8Array.from({ length: W * H }, (_, i) => {
    const [x, y] = [(i % W) - dx, Math.floor(i / W) - dy];
    return 128 + 60 * Math.sin(x / 5) * Math.cos(y / 7) + 50 * Math.sin((x * x) / 900 + y / 3);
  });
}

test.each([
  [0, 0],
  [5, 0],
  [-5, 2],
])("a camera that moves the picture by %i and %i pixels", (dx, dy) => {
  const [a, b] = [spots(), spots(dx, dy)];
  const shift = phaseCorrelate(a, b, W, H);
  expect([shift.dx, shift.dy]).toEqual([expect.closeTo(dx, 0), expect.closeTo(dy, 0)]);
  // The measured shift is less than half a pixel off and gets rounded, so the overlap matches
  // exactly.
  expect(subjectMotion(a, b, W, H, shift.dx, shift.dy)).toBe(0);
});

// A flat picture has no spread, so its mean decides: below 16 it is black, below 90 covered, and
// 100 is neither.
test.each([
  { luma: 0, picture: { black: true, covered: false, clipLo: 1 } },
  { luma: 60, picture: { black: false, covered: true } },
  { luma: 100, picture: { black: false, covered: false } },
])("a picture of luma $luma alone", ({ luma, picture }) => {
  const flat = new Uint8Array(W * H).fill(luma);
  expect(exposureOf(flat, W, H)).toMatchObject(picture);
  expect(laplacianVariance(flat, W, H)).toBe(0);
});

// Each end spans 4 values and at least one must lie between them, so 8 are too few. A spike at 1
// drops values 0 and 1, which is 1 s. One at 17 drops 17 to 19, which is 1.5 s.
test.each([
  { length: 8, spike: 1, handling: { head_s: 0, tail_s: 0 } },
  { length: 20, spike: 1, handling: { head_s: 1, tail_s: 0 } },
  { length: 20, spike: 17, handling: { head_s: 0, tail_s: 1.5 } },
])("a jolt at $spike of $length half seconds", ({ length, spike, handling }) => {
  const motion = Array.from({ length }, (_, i) => (i === spike ? 1 : 0.01));
  expect(handlingSpikes(motion)).toEqual(handling);
});

const input: QualityInput = { fd: { num: 1, den: 25 }, w: W, h: H, duration_s: 2, cw: 2, ch: 2 };

test("a gap between pairs keeps the velocity before it, and nothing else", () => {
  const [still, moved] = [spots(), spots(5)];
  const pairs = [
    { t: 0, a: still, b: moved },
    { t: 1.5, a: still, b: still },
  ];
  // The pairs land on values 0 and 3. Values 1 and 2 take over the first velocity v, which gives
  // v, v, v, 0. Averaged with the neighbours that exist, this is v, v, 2v/3, v/2.
  const track = qualityTrack({ ...input, pairs });
  const width = (5 * 25) / W;
  expect([...track.pan]).toEqual(
    [width, width, (width * 2) / 3, width / 2].map((v) => expect.closeTo(v, 1)),
  );
  expect(track).toMatchObject({ n: 4, fps: "1/25", jitter_from: "image" });
});

test("the camera's own gyro replaces what the pictures say of its shake", () => {
  const shake = Array.from({ length: 200 }, (_, i) => (i % 2 === 0 ? 1 : -1));
  // gyroJitter cuts all axes to the shortest one, so the resting axes need the full length too.
  const still = shake.map(() => 0);
  const gyro = { rate: 100, x: shake, y: still, z: still };
  const track = qualityTrack({ ...input, duration_s: 2.2, gyro });
  expect(track.jitter_from).toBe("gyro");
  // 2.2 s make 5 windows of 50 samples. The 200 samples fill four of them, and the last stays 0.
  expect([...track.jitter]).toEqual([1, 1, 1, 1, 0].map((value) => expect.closeTo(value, 1)));
  expect(() => qualityTrack({ ...input, fd: null })).toThrow("the frame duration is needed");
});

test("sharpness is ranked among clips of one camera and brightness", () => {
  const items = [5, 1, 3].map((sharp, i) => ({ id: `c${i}`, camera: "a", bright: 60, sharp }));
  // 51 / 256 * 5 is just under 1, so the dark clip is alone in band 0 and ranks 1 there. The
  // others come out sorted by sharpness: c1, c2, c0.
  const ranks = rankSharpness([...items, { id: "dark", bright: 51, sharp: 0 }]);
  expect([...ranks.values()].map(({ rank }) => rank)).toEqual([0, 0.5, 1, 1]);
  expect(ranks.get("c0")).toEqual({ rank: 1, band: 1 });
  expect(ranks.get("dark")).toEqual({ rank: 1, band: 0 });
});

const folder = testFolder();

/** One picture for some seconds, changed by an ffmpeg filter. `luma` gives its brightness from 0 to 255. */
async function filmed(luma: string, filter: string, { rate, seconds }: Record<string, number>) {
  // The picture is 120 pixels wider than the crops, which leaves them room to move.
  const file = folder("clip.mov");
  const picture = `color=s=1400x720:r=${rate}:d=0.01,geq=lum=16+219/255*(${luma}):cb=128:cr=128`;
  const still = `loop=${Number(rate) * Number(seconds)}:1:0,setpts=N/${rate}/TB`;
  const lossless = "-c:v libx264 -qp 0 -preset ultrafast -pix_fmt yuv420p";
  ffmpeg(`-f lavfi -i ${picture},${still},${filter} ${lossless} FILE`, file);
  const options = { fps: Number(rate), duration_s: Number(seconds) };
  const read = await sampleQuality(file, { platform: mediaFramework }, options);
  if (!read.ok) throw new Error(read.why);
  return qualityTrack(read);
}

/** Upright waves of 8 pixels. How sharp they are, and what a blur leaves of them, follows from their length. */
const WAVES = "128+100*sin(2*PI*X/8)";
/**
 * Waves of height 100 have a variance of 5000. The Laplacian scales their height by 2 - 2cos(45°),
 * about 0.59, and the rows are alike, so about 1716 is left.
 */
const SHARPNESS = (100 ** 2 / 2) * (2 - 2 * Math.cos(Math.PI / 4)) ** 2;
/** The mean of 5 pixels leaves this much of their height. */
const BLURRED = Math.sin((5 * Math.PI) / 8) / (5 * Math.sin(Math.PI / 8));

// Sharpness goes with the square of the waves' height, so halving them leaves a quarter.
test.each([
  { name: "blurred", filter: "boxblur=2:1", sharp: SHARPNESS * BLURRED ** 2, bright: 128 },
  { name: "darkened", filter: "lutyuv=y=16+(val-16)/2", sharp: SHARPNESS / 4, bright: 64 },
])("a clip that is $name by a known amount", async ({ filter, sharp, bright }) => {
  const track = await filmed(WAVES, `crop=1280:720,${filter}`, { rate: 25, seconds: 1 });
  expect(track.sharp_median / sharp).toBeCloseTo(1, 1);
  expect(track.bright_median).toBeCloseTo(bright, -0.5);
});

test("a clip that shakes by a known amount", async () => {
  // The pairs measured lie 13 frames apart, so that every other one sees the picture jump back.
  const shaken = "crop=1280:720:'if(mod(n,2),40,0)':0";
  const soft = "128+60*sin(X/31)*cos(Y/43)+50*sin(X*X/90000+Y/19)";
  const { pan, jitter } = await filmed(soft, shaken, { rate: 26, seconds: 2 });
  const speed = (40 * 26) / 1280;
  // With s for the speed, the velocities are -s, s, -s, s and their averages 0, -s/3, s/3, 0. What
  // remains as jitter is s, 4s/3, 4s/3, s, and the pan stays below s/2.
  const expected = [speed, (speed * 4) / 3, (speed * 4) / 3, speed];
  expect([...jitter].map((value, k) => value / (expected[k] ?? 0))).toEqual(
    expected.map(() => expect.closeTo(1, 1)),
  );
  expect(Math.max(...pan)).toBeLessThan(speed / 2);
});
