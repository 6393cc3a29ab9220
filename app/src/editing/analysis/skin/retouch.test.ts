/*
 * Tests skin measures twice, on drawn pictures and on a decoded clip. In the first test a flat
 * face gives zeros as the baseline, and one painted change at a time shows which measure answers
 * to it. The second sends needs through retouchNeeds as the engine does: sheet, samples, facts,
 * then needs that must be refused.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { retouchNeeds } from "./retouch-needs.ts";
import type { SampledFrame } from "./sample-frames.ts";
import { type FaceShapes, skinFacts } from "./skin-facts.ts";

const folder = testFolder();
const RANGE = {
  ok: true as const,
  h: [10, 35] as const,
  s: [0.2, 0.7] as const,
  y: [90, 230] as const,
};
/**
 * The face covers x 50 to 250 and y 30 to 270. Without a feather its edge is hard.
 */
const FACE: FaceShapes = {
  face: { cx: 150, cy: 150, rx: 100, ry: 120, rot: 0 },
  eyes: [{ cx: 110, cy: 120, rx: 14, ry: 8, rot: 0 }],
};
type Rgb = readonly [number, number, number];

/** A face of one colour, with what `paint` adds to it. */
function faceWith(paint: (x: number, y: number) => Rgb | null = () => null): SampledFrame {
  const [width, height] = [300, 300];
  // Paint fills three of the four bytes, so alpha stays 0.
  const data = new Uint8Array(width * height * 4);
  for (let i = 0; i < width * height; i += 1) {
    const [x, y] = [i % width, Math.floor(i / width)];
    data.set(paint(x, y) ?? [212, 160, 128], i * 4);
  }
  return { t: 1, at_s: 1, width, height, data, x0: 0, y0: 0, k: 1, full: { width, height } };
}
const near = (x: number, y: number, [cx, cy]: readonly [number, number], r: number) =>
  Math.hypot(x - cx, y - cy) <= r;

test("each measure rises with what it measures, and with nothing else", () => {
  const smooth = skinFacts(faceWith(), FACE, RANGE);
  expect(smooth).toMatchObject({ texture: 0, blotches: 0, shine: 0, noise: 0, marks_count: 0 });
  expect(smooth.skin).toBeGreaterThan(0.95);

  const spotted = skinFacts(
    faceWith((x, y) => (near(x, y, [190, 190], 4) ? [168, 120, 92] : null)),
    FACE,
    RANGE,
  );
  // The list must hold exactly one mark. Its centre may be off by less than 0.5, while a precision
  // of -1 lets the radius differ by anything under 5.
  expect(spotted.marks).toEqual([
    { x: expect.closeTo(190, 0), y: expect.closeTo(190, 0), r: expect.closeTo(4, -1) },
  ]);
  // The dark dot has radius 4 and fits inside the eye of 14 by 8, which is cut out of the skin.
  const inEye = faceWith((x, y) => (near(x, y, [110, 120], 4) ? [30, 20, 20] : null));
  expect(skinFacts(inEye, FACE, RANGE).marks_count).toBe(0);

  // The highlight is nearly white, with a saturation of 10 / 250 = 0.04. That is below the range's
  // 0.2, yet it must still count as shine.
  const shiny = faceWith((x, y) => (near(x, y, [150, 80], 18) ? [250, 246, 240] : null));
  expect(skinFacts(shiny, FACE, RANGE).shine).toBeGreaterThan(0.01);
  // Both tones lie 6 from the plain colour, so their average is unchanged. Fine detail must raise
  // texture and noise but not blotches.
  const rough = faceWith((x, y) => ((x + y) % 2 ? [218, 166, 134] : [206, 154, 122]));
  const found = skinFacts(rough, FACE, RANGE);
  expect(found.texture).toBeGreaterThan(3);
  expect(found.noise).toBeGreaterThan(3);
  expect(found.blotches).toBeLessThan(0.5);
  expect(() =>
    skinFacts(
      faceWith(() => [0, 0, 255]),
      FACE,
      RANGE,
    ),
  ).toThrow("no skin");
  // The face would start at x = 800 in a picture 300 wide, so its region is empty.
  const away = { face: { ...FACE.face, cx: 900 } };
  expect(() => skinFacts(faceWith(), away, RANGE)).toThrow("not in the picture");
});

test("the engine gets a sheet to find the face on, then its colours, then its measures", async () => {
  const file = folder("face.mov");
  // The colour is 212, 160, 128, whose hue is 60 * (160 - 128) / (212 - 128), or about 23 degrees.
  // The samples are held to that below.
  const square = "drawbox=80:60:80:80:color=0xD4A080:t=fill";
  ffmpeg(
    `-f lavfi -i color=gray:s=320x200:r=25:d=2,${square} -c:v libx264 -pix_fmt yuv420p FILE`,
    file,
  );
  const { faces, skin } = retouchNeeds({ platform: mediaFramework });
  const context = { jobId: "job", outDir: null, signal: new AbortController().signal };
  const source = { width: 320, height: "200", fps: "25/1" };

  // The clip ends at 2 seconds. Time 9 gives a tile with an error and doesn't reject the sheet,
  // and 1 second at 25 frames a second is frame 25.
  const sheet = await faces({ file, source, times: [0, 1, 9] }, context);
  expect(sheet).toMatchObject({
    mime: "image/jpeg",
    tiles: [
      { id: "1", frame: 0 },
      { id: "2", frame: 25 },
      { id: "3", error: expect.any(String) },
    ],
  });

  const box = { x: 80, y: 60, w: 80, h: 80 };
  const frames = [
    { t: 0.5, box },
    { t: 1, box },
    { t: 9, box },
  ];
  const { samples } = (await skin({ file, source, phase: "samples", frames }, context)) as {
    samples: { h: number[]; u: number[] };
  };
  expect(samples.u.length).toBeGreaterThan(2500);
  expect(samples.u.length).toBeLessThanOrEqual(3000);
  expect(Math.abs((samples.h[0] ?? 0) - 23)).toBeLessThan(3);

  // Spanning x 90 to 150 and y 66 to 134, the ellipse stays inside the square, so it holds one
  // flat colour and no marks.
  const shapes = { face: { cx: 120, cy: 100, rx: 30, ry: 34, rot: 0 } };
  const away = { face: { ...shapes.face, cx: 290 } };
  const facts = { file, source, phase: "facts", colour: RANGE };
  const measured = await skin(
    {
      ...facts,
      frames: [
        { t: 0, shapes: away },
        { t: 1, shapes },
      ],
    },
    context,
  );
  // toMatchObject compares the length of lists, so this also proves that the face on grey was left
  // out.
  expect(measured).toMatchObject({ phase: "facts", facts: [{ t: 1, marks_count: 0 }] });
  // The engine is told how many marks there are, but not where.
  expect(JSON.stringify(measured)).not.toContain('"marks"');

  // Each need breaks one rule, and the text shows which check caught it.
  for (const [need, why] of [
    [{ ...facts, file: "face.mov" }, "without its path"],
    [{ ...facts, source: { ...source, fps: null } }, "size and rate"],
    [{ ...facts, frames: Array.from({ length: 7 }, () => ({ t: 0 })) }, "1 to 6 frames"],
    [{ ...facts, frames: [{ t: 0, shapes }], colour: null }, "without a skin range"],
    [{ ...facts, phase: "samples", frames: [{ t: 0 }] }, "its face box"],
  ] as const)
    await expect(skin(need, context)).rejects.toThrow(why);
  await expect(faces({ file, source, times: [] }, context)).rejects.toThrow("1 to 24 times");
});
