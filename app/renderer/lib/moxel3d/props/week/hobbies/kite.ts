/**
 * NAME     kite: a kite on its string
 * PURPOSE  The kite keeps its place in the wind while the hand tugs at the string.
 * SCOPE    A prop kind.
 */
import { KITE, outings } from "../../../clips/week/hobbies/outings.ts";
import { palmFrame, transform } from "../../../clips/reach.ts";
import { D2R, TURN } from "../../../rig/maths.ts";
import { invertRigid } from "../../../rig/nodes.ts";
import { sampleKeys } from "../../../rig/sampling.ts";
import type { ChannelKeys, Triple } from "../../../rig/types.ts";
import type { PropKind } from "../../registry.ts";
import { liveRod } from "../shapes.ts";
import { type Curve, curve, LOOPS, loopPercent } from "./loops.ts";

/**
 * The string's curve is drawn as this many straight rods, laid end to end.
 */
const PIECES = 14;
const TAIL = 9;
/** The spool lies in the fist. */
const SPOOL: Triple = [0, -0.02, 0.03];
/** The string hangs in a bow, and is pulled straight by the gust. */
const SAG: Curve = [
  [0, 0.09],
  [24, 0.06],
  [44, 0.1],
  [50, 0.004],
  [61, 0.004],
  [70, 0.09],
  [100, 0.09],
];
/** Degrees that the kite leans besides its sway. */
const ROCK: Curve = [
  [0, 0],
  [44, 0],
  [50, -16],
  [54, -10],
  [58, -18],
  [66, 12],
  [74, 0],
  [100, 0],
];
/**
 * The share of the sway that is taken away: all of it from 50 to 61 percent, while the string is
 * taut. Past the last point curve holds 0, so the sway is whole again.
 */
const CALM: Curve = [
  [48, 0],
  [50, 1],
  [61, 1],
  [64, 0],
];

/**
 * The object rides on the hand, but the kite must stay in the sky. So each update works out the
 * palm's frame from the clip's own keys and undoes it for the kite and for the string's far end,
 * while the spool simply stays in the fist.
 */
export const kite: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.08],
    [0, 0, 0, 1.5],
  ],
  build(kit) {
    const { yellow, coral, turquoise, brown, wood, purple } = kit.COLORS;
    // The corners run clockwise from the top. The four panels meet at the middle, which is where
    // the two spars cross.
    const [top, right, bottom, left, middle] = [
      [0, 0.17],
      [0.13, 0.02],
      [0, -0.22],
      [-0.13, 0.02],
      [0, 0.02],
    ] as const;
    const panel = (points: readonly (readonly [number, number])[], color: string) =>
      kit.slab(points, 0.006, color, { r: 0.002 });
    const string = Array.from({ length: PIECES }, () => liveRod(kit, 0.0028, "#6B767A"));
    const tail = Array.from({ length: TAIL }, () => liveRod(kit, 0.0028, purple));
    const bows = [coral, yellow, turquoise].map((color) =>
      kit.group([
        panel(
          [
            [0, 0],
            [0.034, 0.015],
            [0.034, -0.015],
          ],
          color,
        ),
        panel(
          [
            [0, 0],
            [-0.034, -0.015],
            [-0.034, 0.015],
          ],
          color,
        ),
      ]),
    );
    const flying = kit.group([
      panel([top, left, middle], yellow),
      panel([top, middle, right], coral),
      panel([left, bottom, middle], turquoise),
      panel([middle, bottom, right], yellow),
      kit.rod([0, 0.17, -0.006], [0, -0.22, -0.006], 0.0035, brown),
      kit.rod([-0.13, 0.02, -0.006], [0.13, 0.02, -0.006], 0.0035, brown),
      ...tail.map(({ mesh }) => mesh),
      ...bows,
    ]);
    const spool = kit.group(
      [
        kit.cyl(0.026, 0.026, 0.05, wood),
        kit.cyl(0.031, 0.031, 0.034, "#F3EFE4"),
        kit.cyl(0.042, 0.042, 0.008, coral, { at: [0, 0.026, 0] }),
        kit.cyl(0.042, 0.042, 0.008, coral, { at: [0, -0.026, 0] }),
      ],
      { at: SPOOL, rot: [90, 0, 0] },
    );
    // These must be the keys that move the hand, or the kite would drift with it. If the clip is
    // not found, the keys are empty.
    const keys: ChannelKeys = outings.find(({ id }) => id === "wk-kite")?.keys ?? {};
    // These three are made once and written anew in each update, so they carry nothing from one
    // frame to the next.
    const toHand = new kit.T.Matrix4();
    const placed = new kit.T.Matrix4();
    const tilt = new kit.T.Euler();
    // The update writes this matrix itself. With automatic updates on, three.js would rebuild it
    // from position, rotation and scale, and the kite would lose its place.
    flying.matrixAutoUpdate = false;
    return {
      object: kit.group([spool, flying, ...string.map(({ mesh }) => mesh)]),
      update(t) {
        const u = loopPercent("kite", t);
        const inverse = invertRigid(palmFrame(keys, "R", t));
        const place: Triple = [KITE.x, sampleKeys(KITE.height, t), KITE.z];
        // The sway is 7 degrees each way and takes 2 seconds. The loop lasts 8, so it starts and
        // ends at the same point of the sway.
        const sway =
          7 * Math.sin(Math.PI * (t - LOOPS.kite.c0)) * (1 - (u < 48 ? 0 : curve(CALM, u)));
        const roll = (KITE.lean + sway + curve(ROCK, u)) * D2R;
        placed.makeRotationFromEuler(tilt.set(-12 * D2R, 0, roll)).setPosition(...place);
        // The order matters: the kite is first placed in the clip's space, then brought into the
        // palm's. The flag below tells three.js that the world matrix is out of date.
        flying.matrix.multiplyMatrices(toHand.fromArray(inverse), placed);
        flying.matrixWorldNeedsUpdate = true;

        const knot = transform(inverse, place);
        const sag = curve(SAG, u);
        // The droop is added before the change of frame, so the string sags down in the clip's
        // space however the hand is turned.
        const droop = transform(inverse, [place[0] + sag, place[1] - 2 * sag, place[2]]);
        // Halving takes the control point to the middle between spool and knot, lower by one sag.
        // A sag of 0.1 therefore lowers the string's middle by 0.05.
        const bend = SPOOL.map((v, axis) => (v + (droop[axis] ?? 0)) / 2);
        const point = (i: number): Triple => {
          const s = i / PIECES;
          // A quadratic Bézier curve: s = 0 gives the spool and s = 1 the knot, so both ends stay
          // tied whatever the sag.
          const at = (axis: 0 | 1 | 2) =>
            (1 - s) ** 2 * SPOOL[axis] + 2 * s * (1 - s) * (bend[axis] ?? 0) + s * s * knot[axis];
          return [at(0), at(1), at(2)];
        };
        for (const [i, piece] of string.entries()) piece.aim(point(i), point(i + 1));

        // Joints are in the kite's own frame, because the tail hangs in its group. Joint 0 is at
        // the bottom corner in x and y, and the sideways swing grows toward the end. Each joint
        // lags by 0.9 radians, so the wave runs down the tail, ten times in a loop.
        const joint = (i: number): Triple => {
          const [k, wave] = [i / TAIL, (TURN * t) / 0.8 - 0.9 * i];
          return [0.03 * k + 0.022 * k * Math.sin(wave), -0.22 - 0.046 * i, 0.004 * Math.sin(wave)];
        };
        for (const [i, piece] of tail.entries()) piece.aim(joint(i), joint(i + 1));
        for (const [i, bow] of bows.entries()) {
          // The bows sit on joints 3, 6 and 9, the last being the tail's end, so three bows need a
          // TAIL of at least 9.
          const [x, y, z] = joint(3 * (i + 1));
          bow.position.set(x, y, z + 0.004);
        }
      },
    };
  },
};
