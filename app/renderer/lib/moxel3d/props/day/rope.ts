/**
 * NAME     rope: the two halves of the skipping rope
 * PURPOSE  Each fist holds a handle, and the loop passes over the head and under the feet.
 * SCOPE    The prop kind, and skipAngle for its test.
 * NOTES    Both arms move alike, so the left half is the mirror image and meets the right one.
 */
import type { Matrix } from "../../rig/nodes.ts";
import { DAY_FRAMES } from "../../clips/day/tracks.ts";
import { outdoors } from "../../clips/day/outdoors.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import { clamp, D2R, TURN } from "../../rig/maths.ts";
import { invertRigid } from "../../rig/nodes.ts";
import { sampleChannel } from "../../rig/sampling.ts";
import type { ChannelKeys, Triple } from "../../rig/types.ts";
import type { PropKind } from "../registry.ts";
import { setRod, unitRod } from "../shapes.ts";

const { c0, L, dur } = DAY_FRAMES.exercise;
const TURN_S = 0.8;
const END = c0 + L;
const OUT_S = dur - END;
/** The end of the handle. */
const TIP: Triple = [0, -0.124, 0];
const STEPS = 14;
/** How far the halves reach past the middle, so that no gap shows. */
const OVERLAP = [0.03, 0.06];
const RADIUS = 0.013;

/** Where the middle of the loop is, in degrees: 0 overhead, 90 in front, 180 under the feet. */
export function skipAngle(t: number): number {
  if (t < c0) return 230 + 130 * clamp(t / c0, 0, 1) ** 3;
  if (t > END) return 360 + 150 * (1 - (1 - clamp((t - END) / (OUT_S - 0.1), 0, 1)) ** 3);
  const u = ((t - c0) / TURN_S) % 1;
  return 360 * u + 23 * Math.sin(TURN * u);
}

/** The right half, from the handle at `tip` to a little past the middle. Heights are from the soles. */
function ropePath(t: number, tip: Triple): Triple[] {
  const angle = skipAngle(t) * D2R;
  const top = (1 + Math.cos(angle)) / 2;
  const middle: Triple = [0, 0.695 + 0.755 * Math.cos(angle), 0.05 + 0.5 * Math.sin(angle)];
  const [, y, z] = middle;
  const nearTip: Triple = [
    tip[0] + 0.12 + 0.26 * top,
    tip[1] + 0.6 * (y - tip[1]),
    tip[2] + 0.6 * (z - tip[2]),
  ];
  const nearMiddle: Triple = [0.3 + 0.25 * top, y, z];
  const curve = Array.from({ length: STEPS + 1 }, (_, i) => {
    const s = i / STEPS;
    return ([0, 1, 2] as const).map(
      (axis) =>
        (1 - s) ** 3 * tip[axis] +
        3 * (1 - s) ** 2 * s * nearTip[axis] +
        3 * (1 - s) * s ** 2 * nearMiddle[axis] +
        s ** 3 * middle[axis],
    ) as unknown as Triple;
  });
  return [...curve, ...OVERLAP.map((past): Triple => [-past, y, z])];
}

/** How the clip holds the right hand. */
interface SkipPose {
  readonly palm: Matrix;
  readonly toPalm: Matrix;
  /** How high the hop has lifted the soles. */
  readonly soles: number;
}

function skipPose(t: number): SkipPose {
  const keys: ChannelKeys = outdoors.find(({ id }) => id === "exercise")?.keys ?? {};
  const palm = palmFrame(keys, "R", t);
  return { palm, toPalm: invertRigid(palm), soles: sampleChannel(keys["root.y"], t, 0) };
}

/** Carries a point from the hand's frame into the one that starts at the soles. */
function handToRoot({ palm, soles }: SkipPose, point: Triple): Triple {
  const [x, y, z] = transform(palm, point);
  return [x, y - soles, z];
}

function rootToHand({ toPalm, soles }: SkipPose, [x, y, z]: Triple): Triple {
  return transform(toPalm, [x, y + soles, z]);
}

export const skipRopeHalf: PropKind = {
  mount: "hand",
  points: [
    [0, -0.05, 0, 0.08],
    [0, 0.3, 0, 1],
  ],
  build(kit) {
    const { rose, roseDeep } = kit.COLORS;
    const links = Array.from({ length: STEPS + 2 }, () => unitRod(kit, RADIUS, rose, { seg: 8 }));
    const joints = links.map(() => kit.sphere(RADIUS, rose, { seg: 8 }));
    return {
      object: kit.group([
        kit.capsule(0.024, 0.102, roseDeep, { at: [0, -0.04, 0] }),
        kit.cyl(0.013, 0.013, 0.012, "#8E3F3E", { at: [0, -0.118, 0] }),
        ...links,
        ...joints,
      ]),
      update(t) {
        const pose = skipPose(t);
        const path = ropePath(t, handToRoot(pose, TIP)).map((point) => rootToHand(pose, point));
        for (const [i, link] of links.entries()) {
          const [from, to] = [path[i], path[i + 1]];
          if (!from || !to) continue;
          setRod(kit, link, from, to);
          joints[i]?.position.set(...to);
        }
      },
    };
  },
};
