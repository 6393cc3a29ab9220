/**
 * NAME     maths: the small number functions of the 3D character
 * PURPOSE  The rig, the clips and the props share one definition of each.
 * SCOPE    Pure functions.
 */
import { clamp } from "../../common/geometry.ts";

export { clamp };

export const D2R = Math.PI / 180;
export const TURN = 2 * Math.PI;

export function lerp(a: number, b: number, w: number): number {
  return a + (b - a) * w;
}

/** 0 below `a`, 1 above `b`, and an S-curve between. */
export function smoothstep(a: number, b: number, x: number): number {
  if (x <= a) return 0;
  if (x >= b) return 1;
  const w = (x - a) / (b - a);
  return w * w * (3 - 2 * w);
}

/** Rounds to four decimals, a half upward. */
export function r4(x: number): number {
  return Math.round(x * 10_000) / 10_000;
}

/** Wraps an angle into (-180, 180]. */
export function wrapDeg(degrees: number): number {
  return degrees - 360 * Math.ceil((degrees - 180) / 360);
}

/** The 32-bit FNV-1a hash of a text. */
export function hashStr(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash >>> 0;
}
