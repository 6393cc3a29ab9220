/*
 * Measures the meshes and materials of one real kit built on the full 3D library. The kit is
 * shared by all the tests, so its material cache fills up across them and a test can't expect an
 * empty one.
 */
import type { Mesh } from "three";
import { expect, test } from "vitest";
import * as T from "../three.module.ts";
import { makeKit } from "./kit.ts";

const kit = makeKit(T);

/**
 * World extents along x, y and z. Rounding to a thousandth hides the rod's 0.0001 radius and the
 * slightly smaller bevel of a rounded box, which gives 0.4999 where 0.5 is expected.
 */
function size(mesh: Mesh): number[] {
  const { min, max } = new T.Box3().setFromObject(mesh);
  return max
    .sub(min)
    .toArray()
    .map((value) => Math.round(value * 1000) / 1000);
}

// The cache key joins the colour and every look option, tag included. A missing colour and null
// both become white before the key is made.
test("shares a material between parts of one look, unless a tag asks for its own", () => {
  const rough = { rough: 0.9 };
  expect(kit.mat("#123456", rough)).toBe(kit.box(1, 1, 1, "#123456", rough).material);
  expect(kit.mat("#123456", { ...rough, tag: "lamp" })).not.toBe(kit.mat("#123456", rough));
  expect(kit.mat()).toBe(kit.mat(null));
});

test.each([
  // A rounded box grows by its corner radius on each side, but not in depth.
  {
    name: "rounded box",
    mesh: kit.box(0.4, 0.3, 0.2, null, { r: 0.05 }),
    expected: [0.5, 0.4, 0.2],
  },
  { name: "sharp box", mesh: kit.box(0.4, 0.3, 0.2, null, { r: 0 }), expected: [0.4, 0.3, 0.2] },
  {
    name: "slab, its bevel inside the outline",
    mesh: kit.slab(
      [
        [0, 0],
        [0.4, 0],
        [0.4, 0.3],
        [0, 0.3],
      ],
      0.1,
      null,
      { r: 0.02 },
    ),
    expected: [0.4, 0.3, 0.1],
  },
  {
    name: "rod along a diagonal, not moved by `at`",
    mesh: kit.rod([0, 0, 0], [0, 3, 4], 0.0001, null, { at: [9, 9, 9] }),
    expected: [0, 3, 4],
  },
  {
    name: "turned and scaled part",
    mesh: kit.box(1, 2, 3, null, { r: 0, rot: [90, 0, 0], scale: 0.5 }),
    expected: [0.5, 1.5, 1],
  },
])("measures a $name", ({ mesh, expected }) => {
  expect(size(mesh)).toEqual(expected);
});

// The kit raises the zero length to 0.0001, and the zero direction must not turn into NaN.
test("gives a rod between two equal points a valid place", () => {
  const { position, quaternion } = kit.rod([1, 2, 3], [1, 2, 3], 0.1);
  expect([...position, ...quaternion].every(Number.isFinite)).toBe(true);
});

test.each([
  { seg: undefined, sides: 16 },
  { seg: 40, sides: 16 },
  { seg: 12, sides: 12 },
  { seg: 2, sides: 3 },
])("gives a cylinder asked for $seg sides $sides", ({ seg, sides }) => {
  const { geometry } = kit.cyl(1, 1, 1, null, { open: true, ...(seg !== undefined && { seg }) });
  // An open cylinder has two rows of vertices, and each repeats its first one at the seam: 12
  // sides give 2 * 13 = 26.
  expect(geometry.getAttribute("position").count).toBe(2 * (sides + 1));
});
