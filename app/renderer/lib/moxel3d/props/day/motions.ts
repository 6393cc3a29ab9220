/**
 * NAME     motions: how the day's props move by themselves
 * PURPOSE  The egg, the page and the drawn flower keep time with the clip that shows them.
 * SCOPE    Pure functions of the loop's time, in seconds, and the flower's strokes.
 */
import { type DayClipId, DAY_FRAMES } from "../../clips/day/tracks.ts";
import { smoothstep, TURN } from "../../rig/maths.ts";

/** Negative during a clip's beginning. */
export function loopTime(id: DayClipId, t: number): number {
  return t - DAY_FRAMES[id].c0;
}

/** The share of the loop that has passed, from 0 to 1. It also wraps before and after the loop. */
export function loopShare(id: DayClipId, t: number): number {
  const share = loopTime(id, t) / DAY_FRAMES[id].L;
  return share - Math.floor(share);
}

export interface Egg {
  x: number;
  y: number;
  z: number;
  spin: number;
  sx: number;
  sy: number;
}
const EGG_AT_REST: Egg = { x: 0, y: 0, z: 0, spin: 0, sx: 1, sy: 1 };

/** It slides during the stirring, flies up turning over, and squashes in the pan. */
export function eggAt(u: number): Egg {
  if (u < 0) return EGG_AT_REST;
  if (u < 3.6) {
    const slides = smoothstep(0, 0.3, u) * (1 - smoothstep(3.3, 3.6, u));
    return { ...EGG_AT_REST, x: 0.016 * Math.sin((TURN * u) / 1.2) * slides };
  }
  if (u >= 3.85 && u < 4.7) {
    const k = (u - 3.85) / 0.85;
    const [y, z] = [0.16 * 4 * k * (1 - k), 0.07 * Math.sin(Math.PI * k)];
    return { ...EGG_AT_REST, y, z, spin: 360 * smoothstep(0, 1, k) };
  }
  if (u >= 4.7 && u < 5.2) {
    const k = (u - 4.7) / 0.5;
    const w = Math.sin(Math.PI * Math.min(1, 2.2 * k)) * (1 - k);
    return { ...EGG_AT_REST, sx: 1 + 0.25 * w, sy: 1 - 0.4 * w };
  }
  return EGG_AT_REST;
}

/** The loose page's turn about the spine, in degrees. */
export function pageTurn(u: number): number {
  return (
    22 * smoothstep(4.62, 5.07, u) +
    68 * smoothstep(5.07, 5.68, u) +
    92 * smoothstep(5.68, 5.93, u) -
    2 * smoothstep(5.93, 6.19, u)
  );
}

type Dot = readonly [x: number, z: number];
export type Stroke = readonly [from: Dot, to: Dot];

/** A flower on the clipboard, in the order in which it is drawn. */
export const DOODLE: readonly Stroke[] = flower(-0.37, 0.15, 0.022);

function flower(cx: number, cz: number, r: number): Stroke[] {
  const on = (angle: number, size = r): Dot => [
    cx + size * Math.cos(angle),
    cz + size * Math.sin(angle),
  ];
  const middle = Array.from({ length: 8 }, (_, i): Stroke => [
    on((TURN * i) / 8),
    on((TURN * (i + 1)) / 8),
  ]);
  const petals = Array.from({ length: 5 }, (_, i): Stroke[] => {
    const angle = (TURN * i) / 5 + Math.PI / 2;
    const tip = on(angle, 2.3 * r);
    return [
      [on(angle - 0.42), tip],
      [tip, on(angle + 0.42)],
    ];
  }).flat();
  const foot = cz - 2.3 * r;
  const s0: Dot = [cx, foot];
  const s1: Dot = [cx + 0.003, foot - 0.022];
  const s2: Dot = [cx - 0.002, foot - 0.044];
  const s3: Dot = [cx + 0.002, foot - 0.064];
  const right: Dot = [cx + 0.03, s1[1] - 0.008];
  const left: Dot = [cx - 0.028, s2[1] - 0.004];
  return [
    ...middle,
    ...petals,
    [s0, s1],
    [s1, s2],
    [s2, s3],
    [s1, right],
    [right, [s1[0] + 0.004, s1[1] - 0.02]],
    [s2, left],
    [left, [s2[0] - 0.003, s2[1] - 0.018]],
  ];
}
