/**
 * NAME     fishing: the rod with its float, and the pond with its fish
 * PURPOSE  The line hangs straight down from the rod's tip, and the float lies on the water.
 * SCOPE    A prop kind and an item.
 */
import type { Object3D } from "three";
import { outings, POND } from "../../../clips/week/hobbies/outings.ts";
import { palmFrame, transform } from "../../../clips/reach.ts";
import { lerp, TURN } from "../../../rig/maths.ts";
import { invertRigid } from "../../../rig/nodes.ts";
import type { ChannelKeys, Triple } from "../../../rig/types.ts";
import type { PropItem, PropKind } from "../../registry.ts";
import { grow } from "../../shapes.ts";
import { frac, liveRod, vis } from "../shapes.ts";
import { type Curve, curve, loopPercent } from "./loops.ts";

/**
 * In the hand's frame. The last piece of the rod, the bead and the start of the line all use it,
 * and the update carries it through the palm to find how high the tip is.
 */
const TIP: Triple = [0, -0.7, 0];
/**
 * Sets the size of the float's shells and also the point at which the line ends, on top of the
 * float.
 */
const FLOAT_R = 0.022;
/** A rod that is pulled up lifts the float off the water. */
const LINE = 0.84;
/** How far the float is pulled under, by the percent of the loop. */
const DIPS: Curve = [
  [0, 0],
  [22, 0],
  [23.5, 0.018],
  [26, 0],
  [31, 0],
  [32.5, 0.022],
  [35, 0],
  [40, 0],
  [43, 0.028],
  [52, 0.028],
  [56, 0],
  [100, 0],
];

export const fishingRod: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.08],
    [0, -0.35, 0, 0.3],
    [0, 0, 0, 0.8],
  ],
  build(kit) {
    const { brown, slate, coral, silver, rose, white } = kit.COLORS;
    const cork = "#D8A66B";
    // Only made here. The update lays it again each time, because both the float and the hand
    // move.
    const line = liveRod(kit, 0.003, "#5E6B70");
    const half = (color: string, turn: number) => {
      // The last argument stops the sphere a quarter turn down from its pole, which leaves the
      // upper half. The white half is the same shell turned over by 180 degrees.
      const shell = new kit.T.SphereGeometry(FLOAT_R, 16, 6, 0, TURN, 0, TURN / 4);
      return kit.place(new kit.T.Mesh(shell, kit.mat(color)), { rot: [turn, 0, 0] });
    };
    const float = kit.group([
      half(rose, 0),
      half(white, 180),
      kit.cyl(0.004, 0.004, 0.03, white, { at: [0, FLOAT_R + 0.012, 0] }),
    ]);
    // The update reads the palm's pose from these keys, so the float matches the hand only while
    // the hand plays this same clip. Without such a clip the keys are empty.
    const keys: ChannelKeys = outings.find(({ id }) => id === "wk-fish")?.keys ?? {};
    const up = new kit.T.Vector3(0, 1, 0);
    // Scratch vector that the update overwrites, so none has to be created per frame. The vector
    // up must stay unchanged.
    const upright = new kit.T.Vector3();
    return {
      object: kit.group([
        kit.cyl(0.019, 0.017, 0.17, cork, { at: [0, 0.01, 0] }),
        kit.cyl(0.02, 0.02, 0.016, slate, { at: [0, 0.1, 0] }),
        kit.rod([0, -0.07, 0], [0, -0.3, 0], 0.0105, brown),
        kit.rod([0, -0.3, 0], [0, -0.52, 0], 0.008, brown),
        kit.rod([0, -0.52, 0], TIP, 0.0055, brown),
        kit.sphere(0.01, coral, { at: TIP }),
        kit.cyl(0.032, 0.032, 0.03, silver, { at: [0, -0.04, 0.04], rot: [90, 0, 0], metal: 0.4 }),
        kit.cyl(0.014, 0.014, 0.036, coral, { at: [0, -0.04, 0.042], rot: [90, 0, 0] }),
        kit.sphere(0.01, silver, { at: [0.022, -0.04, 0.064] }),
        line.mesh,
        float,
      ]),
      update(t) {
        // The prop hangs on the hand, but water level and plumb line belong to the space the palm
        // moves in. So the tip is carried out of the hand, the float's height is found there, and
        // the results are brought back with the inverse.
        const palm = palmFrame(keys, "R", t);
        const toHand = invertRigid(palm);
        const [x, y, z] = transform(palm, TIP);
        // The bites from DIPS plus a gentle bob of 0.003 every 1.5 seconds.
        const dip = curve(DIPS, loopPercent("fish", t)) + 0.003 * Math.sin((TURN * t) / 1.5);
        // The float lies on the water until the tip is more than LINE above it, and from then on
        // hangs LINE below the tip. A tip 1 above the pond's origin, for instance, would hold it
        // at 0.16 or higher.
        const height = Math.max(POND.water - dip, y - LINE);
        // The tip's x and z are kept, which is what makes the line hang straight down however the
        // rod is tilted.
        const at = transform(toHand, [x, height, z]);
        const top = transform(toHand, [x, height + FLOAT_R, z]);
        line.aim(TIP, top);
        float.position.set(...at);
        // The step from the float's middle to its top is the upward direction as seen from the
        // hand. The position must be set first, since it is subtracted here, and the result has to
        // be normalized because setFromUnitVectors expects unit vectors.
        upright.set(...top).sub(float.position);
        float.quaternion.setFromUnitVectors(up, upright.normalize());
      },
    };
  },
};

/** The water's height at scale 1. */
const WATER = POND.water / POND.scale;
/** Where the fish leaves the water, and where it dives back. */
const [OUT_X, IN_X] = [-0.12, 0.08];

/**
 * The parameters nib and splash count rings: the whole part says how many are over and the
 * fraction how far the current one has spread. The leap runs once from 0 to 1.
 */
export const pond: PropItem = {
  params: { show: [0, 1, 1], nib: [0, 9, 0], splash: [0, 2, 0], leap: [0, 1, 0] },
  box: [0.71, 0.32, 0.71],
  build(kit) {
    const { woodDark, steel, leaf, leafDeep, brown, white, rose, ink } = kit.COLORS;
    // Each ring gets its own material, because the ripple and the splash fade independently. Both
    // start invisible.
    const ring = (r: number, tube: number, tag: string) => {
      const material = kit.mat(white, { opacity: 0, tag });
      return { material, mesh: kit.torus(r, tube, null, { material, rot: [90, 0, 0] }) };
    };
    const ripple = ring(0.1, 0.005, "pond-ripple");
    const splashing = ring(0.1, 0.006, "pond-splash");
    ripple.mesh.position.set(-0.15, WATER, 0.04);

    const water = "#58B9E6";
    const orange = "#FF8A3D";
    // Modelled level, with the eyes toward +x and the tail toward -x, so turning about z pitches
    // it along its leap.
    const fish = kit.group([
      kit.sphere(0.042, orange, { scale: [1.55, 1, 0.65] }),
      kit.cone(0.036, 0.055, orange, { at: [-0.078, 0, 0], rot: [0, 0, -90], scale: [1, 1, 0.35] }),
      kit.cone(0.02, 0.035, rose, { at: [0, 0.046, 0], scale: [1, 1, 0.35] }),
      kit.sphere(0.008, ink, { at: [0.036, 0.01, 0.022] }),
      kit.sphere(0.008, ink, { at: [0.036, 0.01, -0.022] }),
    ]);
    // Each row holds height, x, z and whether the reed has a brown head. A reed's group has its
    // origin at the foot, so the sway in the update bends it from there.
    const reeds: Object3D[] = [
      [0.26, 0.2, -0.2, 1],
      [0.2, 0.25, -0.1, 0],
      [0.3, 0.11, -0.25, 1],
      [0.23, 0.27, -0.18, 0],
    ].map(([height = 0, x = 0, z = 0, hasHead]) =>
      kit.group(
        [
          kit.rod([0, 0, 0], [0, height, 0], 0.006, leafDeep),
          hasHead ? kit.capsule(0.014, 0.045, brown, { at: [0, height - 0.02, 0] }) : null,
          kit.cone(0.012, 0.7 * height, leaf, {
            at: [0.022, 0.35 * height, 0],
            rot: [0, 0, -9],
            scale: [1, 1, 0.3],
          }),
        ],
        { at: [x, 0.03, z] },
      ),
    );
    const bank = kit.lathe(
      [
        [0.3, 0.02],
        [0.312, 0.03],
        [0.345, 0.024],
        [0.36, 0],
      ],
      "#8FBF7F",
      { seg: 40 },
    );
    // Each row holds x, z and radius.
    const stones = [
      [-0.3, 0.12, 0.036],
      [-0.24, 0.2, 0.026],
      [0.28, 0.14, 0.032],
      [0.06, 0.31, 0.028],
    ].map(([x = 0, z = 0, r = 0]) =>
      kit.sphere(r, steel, { at: [x, 0.036, z], scale: [1.2, 0.7, 1] }),
    );
    // A cylinder is centred on its place, so half of WATER as its height puts the surface exactly
    // at WATER.
    const object = kit.group([
      kit.cyl(0.3, 0.32, WATER, water, { at: [0, WATER / 2, 0], rough: 0.12, coat: 1, seg: 40 }),
      kit.cyl(0.352, 0.352, 0.004, woodDark, { at: [0, 0.002, 0] }),
      bank,
      ...stones,
      kit.cyl(0.05, 0.05, 0.005, leaf, { at: [0.12, 0.063, 0.1] }),
      kit.sphere(0.016, rose, { at: [0.13, 0.072, 0.1] }),
      ...reeds,
      ripple.mesh,
      splashing.mesh,
      fish,
    ]);
    return {
      object: kit.group([object]),
      update({ show = 1, nib = 0, splash = 0, leap = 0 }, t) {
        grow(object, show);
        // At nib 2.5 the third ring is half spread, with scale 0.8 and its full opacity of 0.75.
        // The sine is 0 at both ends, which hides the jump back to a small ring.
        const nibble = frac(nib);
        grow(ripple.mesh, 0.2 + 1.2 * nibble);
        ripple.material.opacity = 0.75 * Math.sin(Math.PI * nibble);
        const spread = frac(splash);
        // The first splash belongs to the leap out of the water, the second to the dive.
        splashing.mesh.position.set(splash < 1 ? OUT_X : IN_X, WATER, 0);
        grow(splashing.mesh, 0.3 + 1.6 * spread);
        splashing.material.opacity = 0.8 * Math.sin(Math.PI * spread);

        // At rest, leap is 0 or 1, and the fish is hidden at both ends.
        vis(fish, leap > 0.002 && leap < 0.998 ? 1 : 0);
        // The height is a parabola that starts and ends at 0.03 and peaks at 0.03 + 1.5 * 0.25 =
        // 0.405 halfway.
        fish.position.set(lerp(OUT_X, IN_X, leap), 0.03 + 1.5 * leap * (1 - leap), 0);
        fish.rotation.x = 0.25 * Math.sin(3 * TURN * leap);
        // Pitches from 70 degrees at the start to -78 at the end and is nearly level, at -4,
        // halfway. The wriggle's sine is 0 at both ends, so it doesn't alter those angles.
        fish.rotation.z = (70 - 148 * leap + 8 * Math.sin(5 * TURN * leap)) * kit.D2R;
        for (const [i, reed] of reeds.entries())
          reed.rotation.z = 0.06 * Math.sin((TURN * t) / 3 + 1.3 * i);
      },
    };
  },
};
