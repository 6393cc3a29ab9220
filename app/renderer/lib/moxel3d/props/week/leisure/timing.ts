/**
 * NAME     timing: sizes and times that the week's leisure clips share with their props
 * PURPOSE  Props that move by themselves keep the clip's time, and hands meet them.
 * SCOPE    Data, and loopTime. Lengths are rig units, times seconds of the clip.
 */
import { clamp } from "../../../rig/maths.ts";

/** When the loop of a clip starts, and how long it lasts. */
export type Loop = readonly [start: number, length: number];

export const T_PIZZA: Loop = [0.9, 7.2];
export const T_POPCORN: Loop = [0.9, 9.6];
export const T_YOYO: Loop = [0.8, 6.4];
export const T_SOAP: Loop = [0.9, 7.2];
export const T_PICNIC: Loop = [1, 8.4];
export const T_TEA: Loop = [0.9, 9.6];
/** A whole number of four rows, after which the scarf looks as it began. */
export const T_KNIT: Loop = [0.9, 9.6];

export const BALL_R = 0.072;
/** The way from the hand toward the pins on the floor, one unit long. */
export const LANE = { x: 0.97, z: 0.243 } as const;

/** How far the yo-yo drops, and how far it leans outward at the top of its circle. */
export const YO_LEN = 0.27;
export const YO_OUT = 0.9;

/** The tea's height in the cup during the pouring, in the clip's space. */
export const CUP_Y = 0.27;

/** Before the loop it is 0, so that a prop shows its opening look; after the loop its last one. */
export function loopTime(t: number, [start, length]: Loop): number {
  return clamp(t - start, 0, length);
}
