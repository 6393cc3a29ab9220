/**
 * NAME     rhythm: key builders for dances
 * PURPOSE  A dance is written per beat, and each channel loops without a jump.
 * SCOPE    Pure functions that return key lists.
 */
import { r4 } from "../rig/maths.ts";
import type { Key, Keys } from "../rig/types.ts";

type Ease = Key[2];
/** The place in the loop in percent, then the value and the ease that follows. */
export type LoopFrame = readonly [percent: number, value: number, ease?: Ease];

export interface SnapOptions {
  /** Seconds that a pose takes to snap in. */
  snap?: number;
  ease?: Ease;
  /** How far past the pose it aims first, as a share of the step. */
  kick?: number;
  /** When it snaps back to rest, and how long that takes. */
  home?: number;
  back?: number;
  end?: number;
}

/** Holds a pose on every beat, as a robot does. */
export function snaps(
  rest: number,
  list: readonly (readonly [time: number, value: number])[],
  { snap = 0.09, ease = "inOut2", kick = 0, home = 4.3, back = 0.16, end = 4.8 }: SnapOptions = {},
): Keys {
  const keys: Key[] = [[0, rest]];
  let held = rest;
  for (const [t, value] of list) {
    keys.push([t, held, ease]);
    if (kick) {
      keys.push([r4(t + snap), r4(value + (value - held) * kick), "inOut2"]);
      keys.push([r4(t + 2.2 * snap), value]);
    } else keys.push([r4(t + snap), value]);
    held = value;
  }
  keys.push([home, held, "inOut2"], [r4(home + back), rest], [end, rest]);
  return keys;
}

export interface TrackOptions {
  lead?: Ease;
  ease?: Ease;
  /** Keys in seconds on the way into the loop and out of it. */
  pre?: Keys;
  post?: Keys;
}
export type Track = (rest: number, frames: readonly LoopFrame[], options?: TrackOptions) => Keys;

/** Returns a builder for channels that share a loop of `len` seconds from `c0`. */
export function track(c0: number, len: number, home: number, end: number): Track {
  return (rest, frames, { lead = "inOut2", ease = "sine", pre = [], post = [] } = {}) => [
    [0, rest, lead],
    ...pre,
    ...frames.map(([p, value, own = ease]): Key => [r4(c0 + (p * len) / 100), value, own]),
    ...post,
    [home, rest],
    [end, rest],
  ];
}

/** Plays a pattern `n` times inside one loop. */
export function times(n: number, frames: readonly LoopFrame[]): LoopFrame[] {
  return Array.from({ length: n }, (_, i) =>
    frames
      // The frame at 100 percent of the round before stands at that time already.
      .filter(([p]) => i === 0 || p !== 0)
      .map(([p, value, ease]): LoopFrame => {
        const at = (i * 100 + p) / n;
        return ease ? [at, value, ease] : [at, value];
      }),
  ).flat();
}

export function hold(value: number): LoopFrame[] {
  return [
    [0, value],
    [100, value],
  ];
}
