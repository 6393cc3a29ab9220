/**
 * NAME     loops: the loops of Moxel's hobbies
 * PURPOSE  What a held thing does by itself keeps the time of the clip that holds it.
 * SCOPE    The table, and functions that read it. Before a loop its first look holds, after it its last.
 */
import { deepFreeze } from "../../../../common/deep-freeze.ts";
import { clamp, smoothstep } from "../../../rig/maths.ts";

/** When each clip's loop starts, and how long it lasts, in seconds. */
export const LOOPS = deepFreeze({
  fish: { c0: 0.9, len: 12 },
  kite: { c0: 0.9, len: 8 },
  photo: { c0: 0.9, len: 10 },
  paint: { c0: 0.9, len: 9 },
  guitar: { c0: 0.8, len: 4.8 },
  drums: { c0: 0.8, len: 4 },
  sing: { c0: 0.9, len: 8 },
  bake: { c0: 0.9, len: 8 },
  science: { c0: 0.9, len: 7.2 },
  journal: { c0: 0.9, len: 9.6 },
  chess: { c0: 0.9, len: 12 },
  map: { c0: 0.9, len: 9.6 },
});
export type Hobby = keyof typeof LOOPS;

export function loopSecond(hobby: Hobby, t: number): number {
  const { c0, len } = LOOPS[hobby];
  return clamp(t - c0, 0, len);
}

export function loopPercent(hobby: Hobby, t: number): number {
  return (100 * loopSecond(hobby, t)) / LOOPS[hobby].len;
}

export type Curve = readonly (readonly [x: number, value: number])[];

/** A curve through points, flat at each of them. */
export function curve(points: Curve, x: number): number {
  const next = points.findIndex(([at]) => at >= x);
  const [from, to] = [points[next - 1], points[next]];
  if (from && to) return from[1] + (to[1] - from[1]) * smoothstep(from[0], to[0], x);
  return (next === 0 ? points[0] : points.at(-1))?.[1] ?? 0;
}
