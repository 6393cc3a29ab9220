/**
 * NAME     script: builds the leisure clips of the week from poses in time
 * PURPOSE  A clip runs from rest into the activity, plays one loop, and returns to rest.
 * SCOPE    Exports leisureClip and helpers for hands that hold something.
 */
import type { WeekId } from "../../../../moxel/character/activity-ids.ts";
import type { Loop } from "../../../props/week/leisure/timing.ts";
import { r4 } from "../../../rig/maths.ts";
import type { ChannelKeys, Clip, Keys } from "../../../rig/types.ts";
import {
  type Beat,
  keysOf,
  type Oscillations,
  type Stance,
  withOscillations,
} from "../../keying.ts";
import { upright } from "../../reach.ts";
import { shows, weekClip } from "../keys.ts";

interface Script extends Pick<Clip, "name" | "note" | "props" | "items" | "events"> {
  readonly loop: Loop;
  /** In clip seconds. The beats at the loop's two ends are the same. */
  readonly beats: readonly Beat[];
  readonly osc?: Oscillations;
  /** Channels that the beats do not shape. */
  readonly keys?: ChannelKeys;
}

const SHOW = { l: "propL.show", r: "propR.show", head: "propH.show" } as const;

export function leisureClip(
  id: WeekId<"fun" | "home">,
  { loop: [start, length], beats, osc = {}, keys = {}, ...script }: Script,
): Clip {
  const cycle = [start, r4(start + length)] as const;
  const duration = beats.at(-1)?.[0] ?? 0;
  const held = (script.props ?? []).map(({ hand }) => [SHOW[hand], shown(duration, 0.1)] as const);
  return weekClip(id, {
    ...script,
    duration,
    cycle,
    keys: withOscillations({ ...keysOf(beats, cycle), ...Object.fromEntries(held), ...keys }, osc),
  });
}

/** The size of a thing that comes with the clip and leaves before its end. */
export function shown(duration: number, from = 0.02): Keys {
  return shows(from, r4(from + 0.35), r4(duration - 0.6), r4(duration - 0.25));
}

type Arm = readonly [swing: number, raise: number];
interface Tilt {
  /** Forward, and toward the other hand. */
  readonly tilt?: readonly [forward: number, inward: number];
  /** The forward lean of the body. */
  readonly lean?: number;
}

/** The arm with its prop held upright, or tilted from there. */
export function holdR(arm: Arm, options?: Tilt): Stance {
  return { armR: arm, propR: upright(arm, options) };
}

export function holdL(arm: Arm, options?: Tilt): Stance {
  return { armL: arm, propL: upright(arm, options) };
}
