/**
 * NAME     activity: one thing that Moxel does, as props and a motion
 * PURPOSE  The day, the week and the job performances are written in one form.
 * SCOPE    Types, the mounts, and `prop`. Pure.
 */
import type { ClayPalette } from "../skins.ts";
import type { Motion } from "./motion.ts";
import { LIGHT_DEFS, place } from "./shapes.ts";

/** A hand's mounts have their origin on the palm. The others are in glyph units. */
export const MOUNTS = [
  "l:front",
  "l:back",
  "r:front",
  "r:back",
  "head",
  "torso",
  "prop-front",
  "floor-back",
  "floor-front",
] as const;
export type Mount = (typeof MOUNTS)[number];

export interface HeldPart {
  at: Mount;
  svg: string;
  /** For a piece of Moxel, not of a prop: the palette slot that it is made of. */
  clay?: keyof ClayPalette;
  skinned?(palette: ClayPalette): string;
}

export interface DayState {
  readonly id: string;
  /** Its style class is `mw-m-<motion>`. */
  readonly motion: string;
  /** Seconds of one loop. */
  readonly loop: number;
  /** Seconds that Moxel stays, before jitter. */
  readonly dur: number;
  readonly held?: string | undefined;
  readonly floaters?: string | undefined;
}

export type Activity = Omit<Motion, "loop"> & { props?: readonly HeldPart[] };

export function prop(at: Mount, ...markup: string[]): HeldPart {
  return { at, svg: LIGHT_DEFS + markup.join("") };
}

/** A prop in a hand, scaled about the palm so that it reads at the smallest size. */
export function enlarged(
  scale: number,
  at: Extract<Mount, `${string}:${string}`>,
  ...markup: string[]
): HeldPart {
  return prop(at, place(0, 0, markup.join(""), 0, scale));
}
