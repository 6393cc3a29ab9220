/**
 * NAME     measures: the measurements of the 3D figure, in rig units
 * PURPOSE  The meshes, the node matrices and the ground contact agree on one set of sizes.
 * SCOPE    Exports DIM, LEG and the curve of the face.
 * NOTES    In a rounded box `c` is the centre, `h` the half-sizes and `r` the rounding radius.
 */
import { deepFreeze } from "../../common/deep-freeze.ts";

/** The legs are cubes, and so this much longer than those of the 2D glyph. */
export const LEG = 0.1134;

export const DIM = deepFreeze({
  legExtra: LEG,
  legX: 0.1135,
  legY: 0.11 + LEG,
  foot: { c: [0, -0.036 - LEG / 2, 0], h: [0.096, 0.074 + LEG / 2, 0.096], r: 0.02 },
  trunkY: 0.096 + LEG,
  torso: { c: [0, 0.1441, 0], h: [0.2095, 0.1615, 0.17], r: 0.02 },
  /** The neck above the trunk's pivot. */
  headY: 0.264,
  /** The head's centre above the neck. */
  hcY: 0.3559,
  head: { h: [0.48015, 0.3841, 0.33], r: 0.26 },
  nubX: 0.4802,
  nubY: -0.0306,
  nub: { h: [0.0524, 0.10915, 0.13], r: 0.045 },
  /** `lift` is how far the eyes stand off the face, `dx` each eye's offset across. */
  eyes: { y: -0.0655, lift: 0.014, dx: 0.0873, h: [0.0742, 0.08295], r: 0.0524 },
  glass: { h: [0.3492, 0.2619], r: 0.2183 },
  /** The shoulder pivot, and the flipper's middle line: `ox` outward, from `a` down to `b`. */
  arm: { x: 0.236, y: 0.204, z: 0.04, a: -0.04, b: -0.168, r: 0.039, ox: 0.0128 },
  /** The R palm in the arm's frame. */
  grip: { p: [0.0128, -0.162, 0.03] },
  pencil: { tip: -0.125, end: 0.09, r: 0.022 },
  /** The middle that the figure tumbles about, and the crown that it hangs from. */
  carrier: { tumbleY: (1.1 + LEG) / 2, hangY: 1.1 + LEG },
  restRaise: 6,
  maxRaise: 112,
} as const);

/** The z of the head's front surface at a point of the face, from the head's centre. */
export function headFrontZ(x: number, y: number): number {
  const { h, r } = DIM.head;
  const dx = Math.max(0, Math.abs(x) - (h[0] - r));
  const dy = Math.max(0, Math.abs(y) - (h[1] - r));
  return h[2] - r + Math.sqrt(Math.max(0, r * r - dx * dx - dy * dy));
}
