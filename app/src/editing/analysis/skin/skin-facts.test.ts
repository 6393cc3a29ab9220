/*
 * Checks the skin measures on painted pictures. Each starts as one plain skin colour, and a paint
 * function may replace some pixels, so a number that moves can be traced to that change. The last
 * two cases expect a throw.
 */
import { expect, test } from "vitest";
import type { SampledFrame } from "./sample-frames.ts";
import { type FaceShapes, skinFacts } from "./skin-facts.ts";

const RANGE = {
  ok: true as const,
  h: [10, 35] as const,
  s: [0.2, 0.7] as const,
  y: [90, 230] as const,
};
const FACE: FaceShapes = {
  face: { cx: 150, cy: 150, rx: 100, ry: 120, rot: 0 },
  eyes: [{ cx: 110, cy: 120, rx: 14, ry: 8, rot: 0 }],
};
type Rgb = readonly [number, number, number];

/** A face of one colour, with what `paint` adds to it. */
function faceWith(paint: (x: number, y: number) => Rgb | null = () => null): SampledFrame {
  const [width, height] = [300, 300];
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
  // A precision of 0 holds the centre to within 0.5 pixels, while -1 lets the radius be off by
  // almost 5.
  expect(spotted.marks).toEqual([
    { x: expect.closeTo(190, 0), y: expect.closeTo(190, 0), r: expect.closeTo(4, -1) },
  ]);
  // The spot fits inside the eye's ellipse, which the skin mask leaves out, so even this dark
  // patch is no mark.
  const inEye = faceWith((x, y) => (near(x, y, [110, 120], 4) ? [30, 20, 20] : null));
  expect(skinFacts(inEye, FACE, RANGE).marks_count).toBe(0);

  // Too pale for `RANGE`, yet counted, because shine is taken over the face's shape and not its
  // colour weight. About 1,018 of some 37,700 pixels shine, or 0.027.
  const shiny = faceWith((x, y) => (near(x, y, [150, 80], 18) ? [250, 246, 240] : null));
  expect(skinFacts(shiny, FACE, RANGE).shine).toBeGreaterThan(0.01);
  // Adding or taking 6 from all three channels moves only the luma, so texture and noise rise
  // while the colour stays even.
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
  const away = { face: { ...FACE.face, cx: 900 } };
  expect(() => skinFacts(faceWith(), away, RANGE)).toThrow("not in the picture");
});
