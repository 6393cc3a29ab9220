/**
 * NAME     reach: where a clip's hands are
 * PURPOSE  Props meet the hands because their places are worked out from the clip's own keys.
 * SCOPE    Pure. Ignores what personality, breath and springs add.
 */
import { type ChannelName, type Pose, restPose } from "../rig/channels.ts";
import { clamp, D2R } from "../rig/maths.ts";
import { compose, computeNodes, type Matrix, mul, type Nodes } from "../rig/nodes.ts";
import { sampleChannel } from "../rig/sampling.ts";
import type { ChannelKeys, Key, Keys, Triple } from "../rig/types.ts";

export type Side = "L" | "R";

const REST = restPose();
// Clips and props ask for thousands of frames, so the pose and its nodes are used again.
const scratch: { readonly pose: Pose; readonly nodes: Partial<Nodes> } = {
  pose: restPose(),
  nodes: {},
};

/** The frame that a hand prop is built in, in the clip's floor space. */
export function palmFrame(keys: ChannelKeys, side: Side, t: number): Matrix {
  Object.assign(scratch.pose, REST);
  const { pose } = scratch;
  for (const name of Object.keys(keys) as ChannelName[])
    pose[name] = sampleChannel(keys[name], t, pose[name]);
  pose[`prop${side}.show`] = 1;
  const nodes = computeNodes(pose, scratch.nodes);
  return [nodes.carrier, nodes.trunk, nodes[`arm${side}`], nodes[`prop${side}`]].reduce(
    (world, local) => mul(world, local),
    nodes.root,
  );
}

export function transform(m: Matrix, [x, y, z]: Triple): Triple {
  return [
    m[0] * x + m[4] * y + m[8] * z + m[12],
    m[1] * x + m[5] * y + m[9] * z + m[13],
    m[2] * x + m[6] * y + m[10] * z + m[14],
  ];
}

/**
 * The turn in the grip that keeps a prop upright for an arm's swing and raise, whatever the lean.
 * `tilt` then tips it: forward, and toward the L hand.
 */
export function upright(
  [swing, raise]: readonly [number, number],
  {
    lean = 0,
    tilt = [0, 0],
  }: { lean?: number; tilt?: readonly [forward: number, inward: number] } = {},
): Triple {
  const turn = (x: number, z: number) => compose(0, 0, 0, x * D2R, 0, z * D2R, "XYZ");
  const m = mul(mul(turn(0, -raise), turn(swing - lean, 0)), turn(tilt[0], tilt[1]));
  return [
    Math.atan2(-m[9], m[10]) / D2R,
    Math.asin(clamp(m[8], -1, 1)) / D2R,
    Math.atan2(-m[4], m[0]) / D2R,
  ];
}

/** Key lists that follow a point of the palm's frame between two clip times. */
export function palmKeys(
  keys: ChannelKeys,
  side: Side,
  [from, to]: readonly [number, number],
  point: Triple = [0, 0, 0],
): readonly [x: Keys, y: Keys, z: Keys] {
  const count = Math.ceil((to - from) * 20);
  const places = Array.from({ length: count + 1 }, (_, i) => {
    const t = from + ((to - from) * i) / count;
    return [t, transform(palmFrame(keys, side, t), point)] as const;
  });
  const axis = (i: 0 | 1 | 2): Key[] => places.map(([t, place]) => [t, place[i], "linear"]);
  return [axis(0), axis(1), axis(2)];
}
