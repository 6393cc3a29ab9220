/**
 * NAME     stage: the frame of a hobby's clip
 * PURPOSE  The loop's times come from the table that the props keep to.
 * SCOPE    Exports stageOf and carried. Loops are written in percent.
 */
import { type Hobby, LOOPS } from "../../../props/week/hobbies/loops.ts";
import type { ChannelName } from "../../../rig/channels.ts";
import { r4 } from "../../../rig/maths.ts";
import type { Keys } from "../../../rig/types.ts";
import { type Side, upright } from "../../reach.ts";
import type { LoopFrame } from "../../rhythm.ts";
import { at, loopOf, shows } from "../keys.ts";

const OUTRO_S = 0.8;

export function stageOf(hobby: Hobby) {
  const { c0, len } = LOOPS[hobby];
  const end = r4(c0 + len);
  const keyed = loopOf(c0, len);
  return {
    c0,
    end,
    cycle: [c0, end] as const,
    duration: r4(end + OUTRO_S),
    /** The clip time of a percent of the loop. */
    at: at(c0, len),
    loop: (frames: readonly LoopFrame[], before: Keys = []): Keys => keyed(before, frames),
    held: (value: number): Keys =>
      keyed(
        [],
        [
          [0, value],
          [100, value],
        ],
      ),
    /** The size of what is held. */
    show: shows(0.1, 0.6, r4(end + 0.08), r4(end + 0.6)),
  };
}
export type Stage = ReturnType<typeof stageOf>;

type Carried = readonly [
  percent: number,
  swing: number,
  raise: number,
  tilt?: readonly [forward: number, inward: number],
];

/** The keys of an arm and its grip that keep a held thing upright, or tilted as asked. */
export function carried(
  { loop }: Stage,
  side: Side,
  frames: readonly Carried[],
): Partial<Record<ChannelName, Keys>> {
  const turns = frames.map(([, swing, raise, tilt = [0, 0]]) => upright([swing, raise], { tilt }));
  const column = (value: (i: number) => number) =>
    loop(frames.map(([percent], i): LoopFrame => [percent, r4(value(i))]));
  return {
    [`arm${side}.swing`]: column((i) => frames[i]?.[1] ?? 0),
    [`arm${side}.raise`]: column((i) => frames[i]?.[2] ?? 0),
    [`prop${side}.rx`]: column((i) => turns[i]?.[0] ?? 0),
    [`prop${side}.ry`]: column((i) => turns[i]?.[1] ?? 0),
    [`prop${side}.rz`]: column((i) => turns[i]?.[2] ?? 0),
  };
}
