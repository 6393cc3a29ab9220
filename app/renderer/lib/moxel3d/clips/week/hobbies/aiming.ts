/**
 * NAME     aiming: turns a held tool toward what it works on
 * PURPOSE  Brush, sticks, whisk and pen touch their target, whatever arm and body do.
 * SCOPE    Pure. Such a tool is modelled from the palm along -y, which carries on the arm.
 */
import type { ChannelName } from "../../../rig/channels.ts";
import { D2R, r4, wrapDeg } from "../../../rig/maths.ts";
import { invertRigid } from "../../../rig/nodes.ts";
import type { ChannelKeys, Key, Keys, Triple } from "../../../rig/types.ts";
import { palmFrame, type Side, transform } from "../../reach.ts";

const STEP_S = 0.05;

/** Clip times at an even distance. */
export function every(from: number, to: number): number[] {
  const count = Math.round((to - from) / STEP_S);
  return Array.from({ length: count + 1 }, (_, i) => r4(from + ((to - from) * i) / count));
}

/** The keys of the grip at some clip times. `arms` are the clip's keys without the grip. */
export function aimed(
  arms: ChannelKeys,
  side: Side,
  times: readonly number[],
  target: (t: number) => Triple,
): Partial<Record<ChannelName, Keys>> {
  const [rx, rz]: [Key[], Key[]] = [[], []];
  let before = 0;
  for (const t of times) {
    const [x, y, z] = transform(invertRigid(palmFrame(arms, side, t)), target(t));
    const outward = side === "R" ? x : -x;
    before += wrapDeg(Math.atan2(-z, -y) / D2R - before);
    rx.push([t, r4(before), "linear"]);
    rz.push([t, r4(Math.asin(outward / Math.hypot(x, y, z)) / D2R), "linear"]);
  }
  return { [`prop${side}.rx`]: rx, [`prop${side}.rz`]: rz };
}
