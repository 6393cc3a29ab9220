/**
 * NAME     stargazing: the telescope, its tripod and a shooting star
 * PURPOSE  The telescope stays on the tripod while the hand that steadies it moves.
 * SCOPE    A prop kind and two items.
 */
import type { Mesh } from "three";
import { evening, GAZE_TRIPOD } from "../../clips/day/evening.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import { smoothstep, TURN } from "../../rig/maths.ts";
import { invertRigid } from "../../rig/nodes.ts";
import type { ChannelKeys, Triple } from "../../rig/types.ts";
import type { PropItem, PropKind } from "../registry.ts";
import { setRod, unitRod } from "../shapes.ts";
import { loopShare, loopTime } from "./motions.ts";

/**
 * The tripod's head in the frame that the clip uses for the palm. `SKY` is an offset from it, so
 * moving the tripod keeps the aim, about 43 degrees above the horizontal.
 */
const HEAD: Triple = [GAZE_TRIPOD.x, GAZE_TRIPOD.h, GAZE_TRIPOD.z];
/** A point that the tube aims at. */
const SKY: Triple = [HEAD[0] + 0.7, HEAD[1] + 0.68, HEAD[2] + 0.22];
const TUBE = "#8466C6";

/** The turns while it is adjusted: percent of the loop, degrees. */
const NUDGES = [
  [39, 0],
  [42, 2.2],
  [45, -1.3],
  [48, 0.5],
  [52.5, 0],
] as const;

export function scopeTurn(t: number): number {
  // The share wraps before the loop as well, so the beginning has to be ruled out here.
  if (loopTime("stars", t) < 0) return 0;
  const u = 100 * loopShare("stars", t);
  // This needs `NUDGES` in rising order. Before 39 the index is 0 and after 52.5 it is -1, so one
  // neighbour is undefined and the turn is 0, which joins smoothly as both end entries are 0 too.
  // At 43.5, halfway from 2.2 to -1.3, the turn is 0.45.
  const next = NUDGES.findIndex(([percent]) => percent > u);
  const [from, to] = [NUDGES[next - 1], NUDGES[next]];
  return from && to ? from[1] + (to[1] - from[1]) * smoothstep(from[0], to[0], u) : 0;
}

export const scope: PropKind = {
  mount: "hand",
  points: [
    [0.1, -0.12, 0.02, 0.1],
    [0.24, -0.27, 0.05, 0.3],
  ],
  build(kit) {
    const { T } = kit;
    const { slate, night, sun } = kit.COLORS;
    const rod = unitRod(kit, 0.011, slate);
    const tube = kit.group([
      kit.cyl(0.052, 0.046, 0.36, TUBE, { at: [0, 0.1, 0] }),
      kit.cyl(0.058, 0.058, 0.06, sun, { at: [0, 0.27, 0] }),
      kit.disc(0.05, "#0A1413", { at: [0, 0.3005, 0], rot: [-90, 0, 0] }),
      kit.cyl(0.03, 0.03, 0.06, slate, { at: [0, -0.1, 0] }),
      kit.box(0.05, 0.05, 0.06, slate, { r: 0.012 }),
    ]);
    // Two nested groups keep two turns apart: `joint` is aimed afresh in each frame, which would
    // overwrite a nudge put on it, so the nudge goes on `tube` inside.
    const joint = kit.group([kit.sphere(0.03, slate), tube]);
    const keys: ChannelKeys = evening.find(({ id }) => id === "stars")?.keys ?? {};
    // The tube is built along +y with its wide front end at the top, so this is the direction to
    // turn toward the sky.
    const up = new T.Vector3(0, 1, 0);
    const aim = new T.Vector3();
    return {
      object: kit.group([
        kit.box(0.05, 0.075, 0.05, night, { r: 0.02, at: [0, 0, 0] }),
        rod,
        joint,
      ]),
      update(t) {
        // The prop moves with the hand, so a point that must stand still is carried into the
        // hand's frame anew in each frame.
        const toHand = invertRigid(palmFrame(keys, "R", t));
        const at = transform(toHand, HEAD);
        setRod(kit, rod, [0, 0, 0], at);
        joint.position.set(...at);
        // The joint's position must be set before this line, as the aim is the way from there to
        // the sky point. `setFromUnitVectors` expects unit length, hence the `normalize` below.
        aim.set(...transform(toHand, SKY)).sub(joint.position);
        joint.quaternion.setFromUnitVectors(up, aim.normalize());
        tube.rotation.z = scopeTurn(t) * kit.D2R;
      },
    };
  },
};

export const tripod: PropItem = {
  params: {},
  box: [0.36, GAZE_TRIPOD.h, 0.36],
  build(kit) {
    const { slate, brown } = kit.COLORS;
    // Three legs stand 120 degrees apart with their feet on a circle of radius 0.18, which matches
    // the 0.36 in `box`.
    const legs = [0, 1, 2].map((i) => {
      const angle = 0.5 + (TURN * i) / 3;
      const foot: Triple = [0.18 * Math.cos(angle), 0, 0.18 * Math.sin(angle)];
      return kit.rod([0, GAZE_TRIPOD.h, 0], foot, 0.011, brown);
    });
    return kit.group([
      kit.sphere(0.028, slate, { at: [0, GAZE_TRIPOD.h, 0] }),
      kit.rod([0, GAZE_TRIPOD.h, 0], [0, 0.02, 0], 0.008, slate),
      ...legs,
    ]);
  },
};

export const shootingStar: PropItem = {
  params: { run: [0, 1, 0] },
  box: [1, 0.2, 0.05],
  build(kit) {
    const glowing = (tag: string) => {
      const material = kit.mat(kit.COLORS.sun, { basic: true, opacity: 0, tag });
      // A faded star would otherwise still fill the depth buffer and could hide what is drawn
      // behind it later.
      material.depthWrite = false;
      return material;
    };
    const [head, tail] = [glowing("shooting-star"), glowing("shooting-star-tail")];
    // Turned by 78 degrees, the capsule lies behind and slightly above the head, roughly along the
    // path that `update` takes down to the right.
    const trail: Mesh = kit.capsule(0.009, 0.16, null, {
      material: tail,
      at: [-0.09, 0.02, 0],
      rot: [0, 0, 78],
    });
    const star = kit.group([kit.sphere(0.022, null, { material: head }), trail]);
    return {
      object: kit.group([star]),
      update({ run = 0 }) {
        star.position.set(-0.45 + 0.9 * run, 0.06 - 0.12 * run, 0);
        star.scale.x = 0.4 + 0.6 * smoothstep(0, 0.15, run);
        // The opacity is 0 at both ends of `run`, so the star is invisible at its default of 0 and
        // does not pop in or out. The tail takes its share from this value, so it has to come
        // second.
        head.opacity = smoothstep(0, 0.12, run) * (1 - smoothstep(0.8, 1, run));
        tail.opacity = 0.6 * head.opacity;
      },
    };
  },
};
