/**
 * NAME     keys: builds the clips of the week from their loops
 * PURPOSE  A clip runs from rest into the activity, plays one loop, and returns to rest.
 * SCOPE    Exports weekClip and the builders of its key lists. Loops are written in percent.
 */
import { deepFreeze } from "../../../common/deep-freeze.ts";
import { WEEK_GROUPS, type WeekGroup, type WeekId } from "../../../moxel/character/activity-ids.ts";
import { type ChannelName, CHANNELS } from "../../rig/channels.ts";
import { D2R, r4, smoothstep, TURN } from "../../rig/maths.ts";
import { isList } from "../../rig/sampling.ts";
import type { ChannelKeys, ChannelSpec, Clip, Key, Keys, Triple } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";

type Amplitude = (t: number) => number;

interface Script extends Pick<Clip, "name" | "note" | "duration" | "props" | "items" | "events"> {
  readonly cycle: readonly [from: number, to: number];
  readonly keys: ChannelKeys;
}

const LAYERS = { breath: true, blink: true, gaze: false, gait: false, voice: false, idle: false };

/** Every channel starts and ends at rest, whether or not its keys say so. */
export function weekClip(id: WeekId, script: Script): Clip {
  const { duration } = script;
  const keys: Partial<Record<ChannelName, ChannelSpec>> = {};
  for (const [name, spec] of Object.entries(script.keys) as [ChannelName, ChannelSpec][]) {
    const rest = CHANNELS[name].def;
    keys[name] = isList(spec)
      ? atRest(spec, rest, duration)
      : { ...spec, keys: atRest(spec.keys ?? [], rest, duration) };
  }
  const group = (Object.keys(WEEK_GROUPS) as WeekGroup[]).find((name) =>
    WEEK_GROUPS[name].some((member) => member === id),
  );
  return deepFreeze({
    ...script,
    id,
    category: "week",
    ...(group && { group }),
    loop: true,
    layers: LAYERS,
    keys,
  });
}

function atRest(keys: Keys, rest: number, duration: number): Keys {
  return join(keys[0]?.[0] === 0 ? [] : [[0, rest]], keys, [[duration, rest]]);
}

/** Joins key lists. A key that is not later than the one before it is left out. */
export function join(...lists: readonly Keys[]): Keys {
  const keys: Key[] = [];
  for (const key of lists.flat())
    if (key[0] > (keys.at(-1)?.[0] ?? -Infinity) + 0.000001) keys.push(key);
  return keys;
}

/** Returns the clip time of a place in the loop. */
export function at(c0: number, len: number): (percent: number) => number {
  return (percent) => r4(c0 + (percent / 100) * len);
}

/** `before` and `after` are in clip seconds, `inside` in percent of the loop. */
export function loopKeys(
  c0: number,
  len: number,
  before: Keys,
  inside: readonly LoopFrame[],
  after: Keys = [],
): Keys {
  const time = at(c0, len);
  const looped = inside.map(([p, value, ease = "sine"]): Key => [time(p), value, ease]);
  return join(before, looped, after);
}

export type LoopBuilder = (before: Keys, inside: readonly LoopFrame[], after?: Keys) => Keys;

/** `loopKeys` for a clip whose channels share one loop. */
export function loopOf(c0: number, len: number): LoopBuilder {
  return (before, inside, after) => loopKeys(c0, len, before, inside, after);
}

/** Keys that follow a formula. */
export function sampled(fn: (t: number) => number, t0: number, t1: number, dt = 0.05): Keys {
  const count = Math.round((t1 - t0) / dt);
  return Array.from({ length: count + 1 }, (_, i): Key => {
    const t = r4(t0 + ((t1 - t0) * i) / count);
    return [t, r4(fn(t)), "cr"];
  });
}

/** The entries of a pattern that closes where it began. */
export function cyclic(pattern: readonly LoopFrame[]): LoopFrame[] {
  const open = pattern.filter(([p]) => p < 100);
  const first = open[0];
  return first?.[0] === 0 ? [...open, [100, first[1]]] : open;
}

interface Repeats {
  /** Where a period starts, and how long it lasts. */
  readonly from: number;
  readonly period: number;
  /** What is kept of the endless pattern. */
  readonly window: readonly [t0: number, t1: number];
  /** Scales the pattern about `about`. */
  readonly amp?: Amplitude;
  readonly about?: number;
}

/** Repeats a pattern, written in percent of its period. */
export function rep(
  pattern: readonly LoopFrame[],
  { from, period, window: [t0, t1], amp = () => 1, about = 0 }: Repeats,
): Keys {
  const keys: Key[] = [];
  const last = Math.ceil((t1 - from) / period) + 1;
  for (let k = Math.floor((t0 - from) / period) - 1; k <= last; k++)
    for (const [p, value, ease] of pattern) {
      const t = r4(from + (k + p / 100) * period);
      if (p >= 100 || t < t0 - 1e-9 || t > t1 + 1e-9) continue;
      const scaled = r4(about + (value - about) * amp(t));
      keys.push(ease ? [t, scaled, ease] : [t, scaled]);
    }
  return keys;
}

interface Spin {
  /** The turn at rest. */
  readonly th0?: number;
  /** Gains speed from `ts` to `c0`, and loses it from `c1` to `te`. */
  readonly ts: number;
  readonly c0: number;
  readonly c1: number;
  readonly te: number;
  /** Turns a second in between. */
  readonly f: number;
}

/** The turn of a wheel or a crank that speeds up, runs evenly and comes to a stop. */
export function crank({ th0 = 0, ts, c0, c1, te, f }: Spin): (t: number) => number {
  const atStart = th0 + (f * (c0 - ts)) / 2;
  const atEnd = atStart + f * (c1 - c0);
  return (t) => {
    if (t <= ts) return th0;
    if (t <= c0) return th0 + (f * (t - ts) ** 2) / (2 * (c0 - ts));
    if (t <= c1) return atStart + f * (t - c0);
    const u = Math.min(t, te) - c1;
    return atEnd + f * u - (f * u * u) / (2 * (te - c1));
  };
}

/** The raise of an arm that the drawing's arm turns by `degrees`. */
export function raised(degrees: number): number {
  return r4(6 + 0.9 * degrees);
}

const ROAD_TURN = 40;

/** Turns Moxel and the vehicle toward the road, and back to face the viewer. */
export function turnKeys(
  on0: number,
  on1: number,
  off0: number,
  off1: number,
  turn = ROAD_TURN,
): Keys {
  return [
    [0, 0],
    [on0, 0, "inOut"],
    [on1, turn],
    [off0, turn, "inOut"],
    [off1, 0],
  ];
}

/** The place of a point that turns with Moxel and the vehicle. */
export function turned([x, y, z]: Triple, degrees = ROAD_TURN): Triple {
  const [sin, cos] = [Math.sin(degrees * D2R), Math.cos(degrees * D2R)];
  return [x * cos + z * sin, y, z * cos - x * sin];
}

/** The size of a prop that comes and goes. */
export function shows(in0: number, in1: number, out0: number, out1: number): Keys {
  return [
    [0, 0],
    [in0, 0, "outBack"],
    [in1, 1],
    [out0, 1, "inBack"],
    [out1, 0],
  ];
}

/** One stride lands the R foot, and half a stride later the L foot. */
export const STRIDE_S = 0.8;

const FOOT = {
  lift: [0, 0, 0.028, 0.076, 0.026, 0],
  stride: [0, 0, -0.02, -0.06, -0.02, 0],
  strideX: [0, 0, 0.008, 0.03, 0.01, 0],
  tilt: [0, 0, 6.5, 17, 5, 0],
} as const;
const FOOT_AT = [0, 20, 32, 58, 84, 100];

/** One foot's swing up behind the body. The L foot is half a stride late. */
function foot(values: readonly number[], side: "L" | "R", sign = 1): LoopFrame[] {
  const frames = FOOT_AT.map((p, i): LoopFrame => [p, (values[i] ?? 0) * sign]);
  if (side === "R") return cyclic(frames);
  return cyclic(
    frames
      .slice(0, -1)
      .map(([p, value]): LoopFrame => [(p + 50) % 100, value])
      .toSorted(([a], [b]) => a - b),
  );
}

/** A jog in place, its strides counted from `s0`, as strong as `amp` says. */
export function running(s0: number, t0: number, t1: number, amp: Amplitude) {
  const window = [t0, t1] as const;
  const stride = (pattern: readonly LoopFrame[], period = STRIDE_S) =>
    rep(pattern, { from: s0, period, window, amp });
  return {
    "legL.lift": stride(foot(FOOT.lift, "L")),
    "legL.stride": stride(foot(FOOT.stride, "L")),
    "legL.strideX": stride(foot(FOOT.strideX, "L", -1)),
    "legL.tilt": stride(foot(FOOT.tilt, "L")),
    "legR.lift": stride(foot(FOOT.lift, "R")),
    "legR.stride": stride(foot(FOOT.stride, "R")),
    "legR.strideX": stride(foot(FOOT.strideX, "R")),
    "legR.tilt": stride(foot(FOOT.tilt, "R")),
    "root.y": stride(
      [
        [0, 0],
        [40, 0, "out2"],
        [71, 0.034, "in2"],
        [100, 0],
      ],
      STRIDE_S / 2,
    ),
    "trunk.crouch": stride(
      cyclic([
        [0, -0.003],
        [9, -0.017],
        [21, 0.006],
        [36, 0],
        [50, -0.003],
        [59, -0.017],
        [71, 0.006],
        [86, 0],
      ]),
    ),
    "body.roll": stride(
      cyclic([
        [0, -0.8],
        [9, -1.8],
        [21, -1],
        [36, 0.2],
        [50, 0.8],
        [59, 1.8],
        [71, 1],
        [86, -0.2],
      ]),
    ),
  };
}

/** The arms of a jog: each swings 40 degrees forward and 30 back, against the other. */
export function pump(late: number): LoopFrame[] {
  return cyclic(
    Array.from({ length: 8 }, (_, i): LoopFrame => {
      const p = 12.5 * i;
      return [p, r4(5 + 35 * Math.cos((TURN * (p - late)) / 100)), "sine"];
    }),
  );
}

/** Fades in between the first two times, and out between the last two. */
export function fade(in0: number, in1: number, out0: number, out1: number): Amplitude {
  return (t) => smoothstep(in0, in1, t) * (1 - smoothstep(out0, out1, t));
}
