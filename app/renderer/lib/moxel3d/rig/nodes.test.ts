/*
 * Checks the figure's matrices by where they put known points. `inScene` carries a point from a
 * node's own frame up the parent chain to the scene, so one expected place tests all the matrices
 * on the way. The remaining cases check the matrix functions against products of simpler matrices.
 */
import { expect, test } from "vitest";
import { type Pose, restPose } from "./channels.ts";
import {
  compose,
  computeNodes,
  invertRigid,
  type Matrix,
  mul,
  NODE_PARENTS,
  type NodeName,
} from "./nodes.ts";
import type { Triple } from "./types.ts";

const near = (values: readonly number[]) =>
  values.map((value): unknown => expect.closeTo(value, 4));
const turn = (x: number, y: number, z: number) => compose(0, 0, 0, x, y, z, "XYZ");

/**
 * The point becomes a pure translation, and each parent is multiplied on the left until the root's
 * parent, null, ends the loop. The last column then holds the place in the scene.
 */
function inScene(change: Partial<Pose>, node: NodeName, point: Triple): number[] {
  const nodes = computeNodes({ ...restPose(), ...change });
  let matrix: Matrix = compose(...point, 0, 0, 0, "XYZ");
  for (let name: NodeName | null = node; name; name = NODE_PARENTS[name])
    matrix = mul(nodes[name], matrix);
  return matrix.slice(12, 15);
}

// The crown is at 0.2094 + 0.264 + 0.3559 + 0.3841 = 1.2134, the height of the hanging pivot, so a
// dangle leaves it there. Half a flip about 0.6067 takes it to 0.
test.each<[string, Partial<Pose>, NodeName, Triple, Triple]>([
  ["the soles rest on the floor", {}, "legL", [0, -0.2234, 0], [-0.1135, 0, 0]],
  ["a dangle leaves the crown in place", { "hang.roll": 30 }, "hc", [0, 0.3841, 0], [0, 1.2134, 0]],
  [
    "half a flip puts the crown on the floor",
    { "root.flip": 180 },
    "hc",
    [0, 0.3841, 0],
    [0, 0, 0],
  ],
  [
    "a positive yaw turns the front to +x",
    { "root.yaw": 90, "root.x": 2 },
    "root",
    [0, 0, 1],
    [3, 0, 0],
  ],
  [
    "a raise carries the L hand outward",
    { "armL.raise": 90 },
    "armL",
    [0, -1, 0],
    [-1.236, 0.4134, 0.04],
  ],
  [
    "a swing carries the R hand forward",
    { "armR.raise": 0, "armR.swing": 90 },
    "armR",
    [0, -1, 0],
    [0.236, 0.4134, 1.04],
  ],
])("%s", (_name, change, node, point, expected) => {
  expect(inScene(change, node, point)).toEqual(near(expected));
});

test("the L prop mount mirrors the R one", () => {
  const [x = 0, ...rest] = inScene(
    { "propR.show": 1, "propR.rx": 20, "propR.ry": 30, "propR.rz": 40 },
    "propR",
    [1, 2, 3],
  );
  expect(
    inScene(
      { "propL.show": 1, "propL.rx": 20, "propL.ry": 30, "propL.rz": 40 },
      "propL",
      [-1, 2, 3],
    ),
  ).toEqual(near([-x, ...rest]));
});

test("the eyes follow the curve of the face, and no scale reaches 0", () => {
  const { eyeL, eyeR, propH } = computeNodes({ ...restPose(), "eyes.x": 0.15, "eyes.sy": 0 });
  // The R eye, at 0.15 + 0.0873 = 0.2373, is past the flat part of the face, which ends at
  // 0.22015. The L eye, at 0.0627, is still on it.
  expect(eyeR[14]).toBeLessThan(eyeL[14]);
  expect([eyeL[5], propH[0]]).toEqual([0.01, 0.001]);
});

test("both rotation orders equal the product of their single turns", () => {
  const [x, y, z] = [turn(0.3, 0, 0), turn(0, 0.7, 0), turn(0, 0, 1.1)];
  expect(turn(0.3, 0.7, 1.1)).toEqual(near(mul(mul(x, y), z)));
  expect(compose(0, 0, 0, 0.3, 0.7, 1.1, "YXZ")).toEqual(near(mul(mul(y, x), z)));
});

test("inverts a scaled, turned and moved matrix", () => {
  // The scale of 2 tests the division by the squared column length: 2 / 4 gives the inverse scale
  // of 0.5.
  const matrix = compose(1, 2, 3, 0.3, 0.7, 1.1, "XYZ", 2, 2, 2);
  expect(mul(matrix, invertRigid(matrix))).toEqual(near(turn(0, 0, 0)));
});
