/**
 * NAME     nodes: turns a pose into the local matrix of every node of the figure
 * PURPOSE  The body copies these matrices onto its meshes; props mount on the same nodes.
 * SCOPE    The node tree and 4x4 column-major matrices. Does not load the 3D library.
 */
import type { Pose } from "./channels.ts";
import { D2R } from "./maths.ts";
import { DIM, headFrontZ } from "./measures.ts";

type Column = [number, number, number, number];
export type Matrix = [...Column, ...Column, ...Column, ...Column];

/** Parents come before their children. */
export const NODE_PARENTS = Object.freeze({
  root: null,
  carrier: "root",
  legL: "carrier",
  legR: "carrier",
  trunk: "carrier",
  head: "trunk",
  hc: "head",
  nubL: "hc",
  nubR: "hc",
  eyes: "hc",
  eyeL: "eyes",
  eyeR: "eyes",
  armL: "trunk",
  armR: "trunk",
  propL: "armL",
  propR: "armR",
  propH: "hc",
} as const);

export type NodeName = keyof typeof NODE_PARENTS;
export type Nodes = Record<NodeName, Matrix>;

export const NODE_NAMES = Object.freeze(Object.keys(NODE_PARENTS) as NodeName[]);

/** Builds a record with one value per node. */
export function perNode<T>(make: (name: NodeName) => T): Record<NodeName, T> {
  return Object.fromEntries(NODE_NAMES.map((name) => [name, make(name)])) as Record<NodeName, T>;
}

/** The head takes back this share of a lean, so the gaze stays nearly level. */
const HEAD_LEVELLING = 0.45;
// A scale of 0 would make a matrix singular.
const MIN_EYE_SCALE = 0.01;
const MIN_PROP_SCALE = 0.001;

/** Reuses the matrices that `out` already holds. */
export function computeNodes(pose: Pose, out: Partial<Nodes> = {}): Nodes {
  for (const name of NODE_NAMES) out[name] ??= identity();
  const nodes = out as Nodes;
  const { tumbleY, hangY } = DIM.carrier;

  place(nodes.root, pose["root.x"], pose["root.y"], pose["root.z"], 0, pose["root.yaw"]);
  const spin = place(identity(), 0, tumbleY, 0, pose["root.flip"], 0, pose["root.bank"]);
  const swing = place(identity(), 0, hangY - tumbleY, 0, pose["hang.pitch"], 0, pose["hang.roll"]);
  mul(mul(spin, swing, spin), place(swing, 0, -hangY, 0), nodes.carrier);

  place(
    nodes.legL,
    -DIM.legX + pose["legL.strideX"],
    DIM.legY + pose["legL.lift"],
    pose["legL.stride"],
    pose["legL.tilt"],
  );
  place(
    nodes.legR,
    DIM.legX + pose["legR.strideX"],
    DIM.legY + pose["legR.lift"],
    pose["legR.stride"],
    pose["legR.tilt"],
  );
  place(
    nodes.trunk,
    0,
    DIM.trunkY + pose["trunk.crouch"],
    0,
    pose["body.pitch"],
    0,
    pose["body.roll"],
  );

  const nod = (pose["head.pitch"] - HEAD_LEVELLING * pose["body.pitch"]) * D2R;
  compose(
    0,
    DIM.headY,
    0,
    nod,
    pose["head.yaw"] * D2R,
    pose["head.roll"] * D2R,
    "YXZ",
    1,
    1,
    1,
    nodes.head,
  );
  place(nodes.hc, 0, DIM.hcY, 0);
  place(nodes.nubL, -DIM.nubX, DIM.nubY + pose["nub.y"], 0);
  place(nodes.nubR, DIM.nubX, DIM.nubY + pose["nub.y"], 0);

  const { dx, lift } = DIM.eyes;
  const ex = pose["eyes.x"];
  const ey = DIM.eyes.y + pose["eyes.y"];
  const sx = Math.max(MIN_EYE_SCALE, pose["eyes.sx"]);
  const sy = Math.max(MIN_EYE_SCALE, pose["eyes.sy"]);
  place(nodes.eyes, ex, ey, 0);
  compose(-dx, 0, headFrontZ(ex - dx, ey) + lift, 0, 0, 0, "XYZ", sx, sy, 1, nodes.eyeL);
  compose(dx, 0, headFrontZ(ex + dx, ey) + lift, 0, 0, 0, "XYZ", sx, sy, 1, nodes.eyeR);

  const { arm } = DIM;
  place(nodes.armL, -arm.x, arm.y, arm.z, -pose["armL.swing"], 0, -pose["armL.raise"]);
  place(nodes.armR, arm.x, arm.y, arm.z, -pose["armR.swing"], 0, pose["armR.raise"]);

  const [gx, gy, gz] = DIM.grip.p;
  place(
    nodes.propL,
    -gx,
    gy,
    gz,
    pose["propL.rx"],
    -pose["propL.ry"],
    -pose["propL.rz"],
    pose["propL.show"],
  );
  place(
    nodes.propR,
    gx,
    gy,
    gz,
    pose["propR.rx"],
    pose["propR.ry"],
    pose["propR.rz"],
    pose["propR.show"],
  );
  place(nodes.propH, 0, 0, 0, 0, 0, 0, pose["propH.show"]);
  return nodes;
}

/** The lid settings for the eye material: 0 is open, 1 closed; the angle is in degrees. */
export function eyeLids(pose: Pose): { top: number; bottom: number; angle: number } {
  return { top: pose["eyes.lidT"], bottom: pose["eyes.lidB"], angle: pose["eyes.lidA"] };
}

/** Translation times rotation times scale. Angles are radians; z is applied first in both orders. */
export function compose(
  tx: number,
  ty: number,
  tz: number,
  rx: number,
  ry: number,
  rz: number,
  order: "XYZ" | "YXZ",
  sx = 1,
  sy = 1,
  sz = 1,
  out: Matrix = identity(),
): Matrix {
  const a = Math.cos(rx);
  const b = Math.sin(rx);
  const c = Math.cos(ry);
  const d = Math.sin(ry);
  const e = Math.cos(rz);
  const f = Math.sin(rz);
  if (order === "XYZ") {
    setColumn(out, 0, sx, c * e, a * f + b * e * d, b * f - a * e * d);
    setColumn(out, 4, sy, -c * f, a * e - b * f * d, b * e + a * f * d);
    setColumn(out, 8, sz, d, -b * c, a * c);
  } else {
    setColumn(out, 0, sx, c * e + d * f * b, a * f, c * f * b - d * e);
    setColumn(out, 4, sy, d * e * b - c * f, a * e, d * f + c * e * b);
    setColumn(out, 8, sz, a * d, -b, a * c);
  }
  setColumn(out, 12, 1, tx, ty, tz);
  return out;
}

const product = identity();

/** The product a times b. `out` may be either of them. */
export function mul(a: Matrix, b: Matrix, out: Matrix = identity()): Matrix {
  for (let i = 0; i < 16; i++) {
    const row = i % 4;
    let sum = 0;
    for (let k = 0; k < 4; k++) sum += (a[row + 4 * k] ?? 0) * (b[i - row + k] ?? 0);
    product[i] = sum;
  }
  for (let i = 0; i < 16; i++) out[i] = product[i] ?? 0;
  return out;
}

/** Inverts a rotation with uniform scale plus a translation. */
export function invertRigid(m: Matrix): Matrix {
  const k = 1 / (m[0] ** 2 + m[1] ** 2 + m[2] ** 2 || 1);
  const out = identity();
  setColumn(out, 0, k, m[0], m[4], m[8]);
  setColumn(out, 4, k, m[1], m[5], m[9]);
  setColumn(out, 8, k, m[2], m[6], m[10]);
  out[12] = -(out[0] * m[12] + out[4] * m[13] + out[8] * m[14]);
  out[13] = -(out[1] * m[12] + out[5] * m[13] + out[9] * m[14]);
  out[14] = -(out[2] * m[12] + out[6] * m[13] + out[10] * m[14]);
  return out;
}

function identity(): Matrix {
  return [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
}

/** `compose` with XYZ angles in degrees and one scale. */
function place(
  out: Matrix,
  x: number,
  y: number,
  z: number,
  rx = 0,
  ry = 0,
  rz = 0,
  scale = 1,
): Matrix {
  const s = Math.max(MIN_PROP_SCALE, scale);
  return compose(x, y, z, rx * D2R, ry * D2R, rz * D2R, "XYZ", s, s, s, out);
}

function setColumn(
  out: Matrix,
  start: number,
  scale: number,
  x: number,
  y: number,
  z: number,
): void {
  out[start] = x * scale;
  out[start + 1] = y * scale;
  out[start + 2] = z * scale;
  out[start + 3] = start === 12 ? 1 : 0;
}
