/**
 * NAME     placing: where the 3D canvas lies in the resident's box
 * PURPOSE  The 3D figure stands where the 2D drawing stands.
 * SCOPE    Pure functions and the two windows onto the figure's world.
 */
import type { Point, Size } from "../../common/geometry.ts";
import type { View } from "../body/index.ts";
import type { ChannelSpec, Clip } from "../rig/index.ts";
import { isList } from "../rig/sampling.ts";

/** The 2D drawing's box in its own units. 100 of them are one rig unit. */
export const GLYPH = Object.freeze({ x: -14, w: 162, h: 164, cx: 62, feetY: 138 });

/** Shown while a clip brings items along or leads away from the feet. */
export const PROP_VIEW: View = Object.freeze({ x0: -2.3, x1: 2.3, y0: -0.18, y1: 2.9 });

const MEDIUM_WIDTH = 104;

/** CSS pixels per rig unit in a box `w` pixels wide. */
export function unitPx(w: number = MEDIUM_WIDTH): number {
  return ((w || MEDIUM_WIDTH) * 100) / GLYPH.w;
}

/** The middle between the feet, from the box's top left. */
export function feetIn({ w, h }: Size): Point {
  return { x: (w * (GLYPH.cx - GLYPH.x)) / GLYPH.w, y: (h * GLYPH.feetY) / GLYPH.h };
}

const wideClips = new WeakMap<Clip, boolean>();

/** True if the clip shows more than fits into the figure's own window. */
export function needsWide(clip: Clip): boolean {
  const known = wideClips.get(clip);
  if (known !== undefined) return known;
  const { items = [], keys } = clip;
  const isWide = items.length > 0 || moves(keys["root.x"]) || moves(keys["root.z"]);
  wideClips.set(clip, isWide);
  return isWide;
}

function moves(spec: ChannelSpec | undefined): boolean {
  // A list has a method called `keys`, so the field cannot tell the two forms apart.
  const keys = isList(spec) ? spec : spec?.keys;
  return keys?.some(([, value]) => Math.abs(value) > 1e-6) === true;
}
