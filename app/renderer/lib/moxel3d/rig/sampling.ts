/**
 * NAME     sampling: reads key lists, channels and clips at a clip time
 * PURPOSE  Turns keyframe data into pose values.
 * SCOPE    Pure functions and the table of eases.
 * NOTES    Runs for every channel on every frame, so sampling allocates nothing.
 */
import { CHANNEL_NAMES, CHANNELS, type Pose } from "./channels.ts";
import { D2R, TURN } from "./maths.ts";
import type {
  ChannelKeys,
  ChannelSpec,
  Clip,
  EaseName,
  Keys,
  Mount,
  Oscillation,
  PropEntry,
} from "./types.ts";

const OVERSHOOT = 1.70158;

function inBack(u: number): number {
  return u * u * (u + OVERSHOOT * (u - 1));
}

export const EASE: Readonly<Record<EaseName, (u: number) => number>> = Object.freeze({
  linear: (u) => u,
  inOut: (u) => (u < 0.5 ? 4 * u ** 3 : 1 - 4 * (1 - u) ** 3),
  in: (u) => u ** 3,
  out: (u) => 1 - (1 - u) ** 3,
  sine: (u) => (1 - Math.cos(Math.PI * u)) / 2,
  in2: (u) => u * u,
  out2: (u) => 1 - (1 - u) ** 2,
  inOut2: (u) => (u < 0.5 ? 2 * u * u : 1 - 2 * (1 - u) ** 2),
  outBack: (u) => 1 - inBack(1 - u),
  inBack,
});

export function sampleKeys(keys: Keys, t: number): number {
  let low = 0;
  let high = keys.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((keys[middle]?.[0] ?? Infinity) <= t) low = middle;
    else high = middle - 1;
  }
  const first = keys[0];
  const from = keys[low];
  const to = keys[low + 1];
  if (!first || !from) return 0;
  if (t <= first[0]) return first[1];
  if (!to) return from[1];

  const span = to[0] - from[0];
  const u = (t - from[0]) / span;
  const ease = from[2] ?? "inOut";
  if (ease !== "cr") {
    const shape = Object.hasOwn(EASE, ease) ? EASE[ease] : EASE.inOut;
    return from[1] + (to[1] - from[1]) * shape(u);
  }
  // A tangent is flat where the spline meets another kind of segment, so speed never jumps.
  const before = low > 0 ? keys[low - 1] : undefined;
  const after = keys[low + 2];
  const start = before?.[2] === "cr" ? (to[1] - before[1]) / (to[0] - before[0]) : 0;
  const end = after && to[2] === "cr" ? (after[1] - from[1]) / (after[0] - from[0]) : 0;
  const u2 = u * u;
  const u3 = u2 * u;
  return (
    (2 * u3 - 3 * u2 + 1) * from[1] +
    (u3 - 2 * u2 + u) * span * start +
    (3 * u2 - 2 * u3) * to[1] +
    (u3 - u2) * span * end
  );
}

/** Returns `def` where the spec has no keys. */
export function sampleChannel(spec: ChannelSpec | undefined, t: number, def: number): number {
  if (!spec) return def;
  if (isList(spec)) return spec.length > 0 ? sampleKeys(spec, t) : def;
  let value = sampleChannel(spec.keys, t, def);
  if (!spec.osc) return value;
  if (!isList(spec.osc)) return value + oscillate(spec.osc, t);
  for (const osc of spec.osc) value += oscillate(osc, t);
  return value;
}

export function sampleClip(clip: Clip, t: number, out: Pose): Pose {
  for (const name of CHANNEL_NAMES)
    out[name] = sampleChannel(clip.keys[name], t, CHANNELS[name].def);
  return out;
}

/** Adds a gesture's offsets at `t` to the pose. */
export function addKeys(pose: Pose, keys: ChannelKeys, t: number, weight = 1): void {
  for (const name of CHANNEL_NAMES) pose[name] += sampleChannel(keys[name], t, 0) * weight;
}

export function propsOf(clip: Clip): Partial<Record<Mount, PropEntry>> {
  const mounts: Partial<Record<Mount, PropEntry>> = {};
  for (const prop of clip.props ?? []) mounts[prop.hand] = prop;
  return mounts;
}

/** The hand that symbols and effects placed at "hand" go to. */
export function mainHand(clip: Clip): "l" | "r" {
  const { l, r } = propsOf(clip);
  return l && !r ? "l" : "r";
}

function oscillate({ f = 1, ph = 0, amp = 0, shape }: Oscillation, t: number): number {
  const size = typeof amp === "number" ? amp : sampleKeys(amp, t);
  if (size === 0) return 0;
  const sine = Math.sin(TURN * f * t + ph * D2R);
  if (shape === "abs") return size * Math.abs(sine);
  return shape === "tri" ? size * (2 / Math.PI) * Math.asin(sine) : size * sine;
}

/** Array.isArray does not narrow a union with read-only arrays. */
export function isList(value: unknown): value is readonly unknown[] {
  return Array.isArray(value);
}
