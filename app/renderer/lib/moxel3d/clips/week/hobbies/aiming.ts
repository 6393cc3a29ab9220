/**
 * NAME     aiming: turns a held tool toward what it works on
 * PURPOSE  Brush, sticks, whisk and pen touch their target, whatever arm and body do.
 * SCOPE    Pure. Such a tool is modelled from the palm along +y.
 */
import type { ChannelName } from "../../../rig/channels.ts";
import { D2R, r4, wrapDeg } from "../../../rig/maths.ts";
import { invertRigid } from "../../../rig/nodes.ts";
import type { ChannelKeys, Key, Keys, Triple } from "../../../rig/types.ts";
import { palmFrame, type Side, transform } from "../../reach.ts";

const STEP_S = 0.05;

/** The keys of the grip between two clip times. `arms` are the clip's keys without the grip. */
export function aimed(
  arms: ChannelKeys,
  side: Side,
  [from, to]: readonly [number, number],
  target: (t: number) => Triple,
): Partial<Record<ChannelName, Keys>> {
  const count = Math.round((to - from) / STEP_S);
  const [rx, rz]: [Key[], Key[]] = [[], []];
  let before = 0;
  for (let i = 0; i <= count; i++) {
    const t = r4(from + ((to - from) * i) / count);
    const [x, y, z] = transform(invertRigid(palmFrame(arms, side, t)), target(t));
    const outward = side === "R" ? x : -x;
    before += wrapDeg(Math.atan2(z, y) / D2R - before);
    rx.push([t, r4(before), "linear"]);
    rz.push([t, r4(Math.asin(-outward / Math.hypot(x, y, z)) / D2R), "linear"]);
  }
  return { [`prop${side}.rx`]: rx, [`prop${side}.rz`]: rz };
}
