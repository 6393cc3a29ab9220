/**
 * NAME     garden: the watering can and the sprout in its pot
 * PURPOSE  The water leaves the can only while it is tipped, and falls on the sprout.
 * SCOPE    A prop kind, an item, and `makeDown`.
 */
import type { Object3D, Vector3 } from "three";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropItem, PropKind } from "../registry.ts";
import { loopShare, loopTime } from "./motions.ts";

/** The middle of the drum, the root of the spout and its end. */
const DRUM: Triple = [-0.135, -0.04, 0.07];
const SPOUT: readonly [from: Triple, to: Triple] = [
  [-0.195, -0.075, 0.085],
  [-0.4, 0.035, 0.225],
];
const RIM = "#FF9F2E";
/** A drop leaves every tenth of a second, and each repeats after this long. */
const DROP_S = 0.5;
/**
 * The radii also set the number of drops. Five drops over 0.5 s give the spacing of a tenth, so
 * another entry makes the stream denser.
 */
const DROPS = [0.021, 0.017, 0.019, 0.016, 0.018];

/** Returns a function that gives the direction in which things fall, as `object` sees it. */
export function makeDown({ T }: Kit, object: Object3D): () => Vector3 {
  // Matrix and vector are reused to spare allocations on every frame. Each call overwrites the
  // vector it returned before, so a caller that keeps the result must copy it. The world matrix is
  // read as it stands and must be up to date.
  const inverse = new T.Matrix4();
  const down = new T.Vector3();
  return () => down.set(0, -1, 0).transformDirection(inverse.copy(object.matrixWorld).invert());
}

function shifted([x, y, z]: Triple, dx: number, dy: number, dz = 0): Triple {
  return [x + dx, y + dy, z + dz];
}

export const wateringCan: PropKind = {
  mount: "hand",
  points: [
    [...DRUM, 0.11],
    [-0.3, -0.02, 0.12, 0.06],
    [...SPOUT[1], 0.05],
  ],
  build(kit) {
    const { T } = kit;
    const { sun, sky } = kit.COLORS;
    const [from, to] = SPOUT.map((point) => new T.Vector3(...point)) as [Vector3, Vector3];
    // Cloned because `to` must stay intact: each drop starts from it on every update.
    const out = to.clone().sub(from).normalize();
    const rose = kit.group(
      [
        kit.cyl(0.03, 0.022, 0.022, RIM),
        kit.sphere(0.012, RIM, { at: [0, 0.011, 0], scale: [2, 0.7, 2] }),
      ],
      { at: SPOUT[1] },
    );
    // A cylinder runs along y, so turning y onto the spout's direction points the wide end
    // outward.
    rose.quaternion.setFromUnitVectors(new T.Vector3(0, 1, 0), out);
    const water = kit.mat(sky, { opacity: 0.95, tag: "watering-can" });
    const drops = DROPS.map((r) => kit.sphere(r, null, { material: water, seg: 10 }));
    // The drops are direct children, so their positions share the frame in which `out` and the
    // fall direction are expressed. They stand last because the test picks them from the end.
    const object = kit.group([
      kit.lathe(
        [
          [0, -0.075],
          [0.066, -0.075],
          [0.075, -0.064],
          [0.075, 0.068],
          [0.07, 0.075],
          [0, 0.075],
        ],
        sun,
        { at: DRUM },
      ),
      kit.torus(0.072, 0.006, RIM, { at: shifted(DRUM, 0, 0.062), rot: [90, 0, 0] }),
      kit.torus(0.05, 0.011, RIM, { at: shifted(DRUM, 0, 0.075), arc: 180 }),
      kit.torus(0.05, 0.012, RIM, {
        at: [-0.06, 0, 0.07],
        rot: [0, 0, -90],
        arc: 180,
      }),
      kit.rod(...SPOUT, 0.016, sun),
      rose,
      ...drops,
    ]);
    const down = makeDown(kit, object);
    return {
      object,
      update(t) {
        const tau = loopTime("watering", t);
        const u = loopShare("watering", t);
        // The first check keeps the can dry in the lead-in before the loop.
        const isPouring = tau >= 0 && u > 0.3 && u < 0.705;
        const fall = isPouring ? down() : null;
        for (const [i, drop] of drops.entries()) {
          // A remainder in JavaScript keeps its sign, so adding 1 and taking it again maps times
          // before the loop into 0 to 1 too. With tau = 1.62 and i = 1, 3.24 + 0.2 gives a phase
          // of 0.44.
          const phase = (((tau / DROP_S + i / drops.length) % 1) + 1) % 1;
          // Phases lie 0.2 apart and the window is 0.64 wide, so three or four drops show at a
          // time while pouring.
          drop.visible = fall !== null && phase > 0.06 && phase < 0.7;
          if (!fall) continue;
          const s = DROP_S * phase;
          // The place is computed anew from the spout's end, so nothing accumulates. Near the end
          // of its life, at s = 0.35, a drop has gone 0.177 outward and 0.196 down.
          drop.position
            .copy(to)
            .addScaledVector(out, 0.03 + 0.42 * s)
            .addScaledVector(fall, 1.6 * s * s);
        }
      },
    };
  },
};

export const sproutPot: PropItem = {
  params: {
    leafL: [-30, 30, 0],
    leafR: [-30, 30, 0],
    sway: [-15, 15, 0],
    stretch: [0.8, 1.2, 1],
  },
  box: [0.2, 0.25, 0.2],
  build(kit) {
    const { clay, soil, leaf, leafDeep } = kit.COLORS;
    // The sphere is shifted sideways by its own radius, so the blade's inner end is at the group's
    // origin and the leaf turns about the stem.
    const blade = (r: number, color: string, side: number, at: Triple) =>
      kit.group([kit.sphere(r, color, { at: [side * r, 0.012, 0], scale: [1, 0.35, 0.6] })], {
        at,
      });
    const left = blade(0.04, leaf, -1, [0.002, 0.05, 0]);
    const right = blade(0.045, "#6BC283", 1, [0.004, 0.09, 0]);
    // The origin is at the root, level with the soil, so swaying and stretching leave the foot of
    // the stem in place.
    const sprout = kit.group([kit.rod([0, 0, 0], [0.004, 0.1, 0], 0.01, leafDeep), left, right], {
      at: [0, 0.09, 0],
    });
    return {
      object: kit.group([
        kit.lathe(
          [
            [0, 0],
            [0.067, 0],
            [0.085, 0.06],
            [0, 0.06],
          ],
          clay,
        ),
        kit.cyl(0.096, 0.096, 0.034, "#B25E3D", { at: [0, 0.075, 0] }),
        kit.cyl(0.08, 0.08, 0.01, soil, { at: [0, 0.088, 0] }),
        sprout,
      ]),
      update({ leafL = 0, leafR = 0, sway = 0, stretch = 1 }) {
        // Both leaves turn the same way about z, but they point in opposite directions: a positive
        // leafL raises the left leaf, while a positive leafR lowers the right one. A positive sway
        // leans the sprout toward +x.
        left.rotation.z = -leafL * kit.D2R;
        right.rotation.z = -leafR * kit.D2R;
        sprout.rotation.z = -sway * kit.D2R;
        sprout.scale.y = stretch;
      },
    };
  },
};
