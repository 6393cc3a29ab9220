/**
 * NAME     geometry: the stage of the team's welcome, and where a figure stands on it
 * PURPOSE  The planner and the players place a figure, its hands and the thread in the same way.
 * SCOPE    Pure. The stage is in design pixels, the figures in glyph units.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { MOXEL_GLYPH_VB, MOXEL_RIG } from "../character/rig.ts";

/** The stage is this wide on every screen. */
export const DESIGN_W = 1920;
export const DESIGN_H = 1200;
/** A figure's width at scale 1. */
export const SIZE = 280;
/** Design pixels to a glyph unit, at scale 1. */
export const K = SIZE / MOXEL_GLYPH_VB.w;
export const VBX = MOXEL_GLYPH_VB.x;
/** The point of the drawing that is placed on the stage: the middle of the figure. */
export const CG: Readonly<Point> = Object.freeze({ x: 62, y: 83 });
export const FEET: Readonly<Point> = MOXEL_RIG.feet;
export const CROWN: Readonly<Point> = Object.freeze({ x: 62, y: 28 });
/** From the placed point down to the feet, in glyph units. */
export const HALF = FEET.y - CG.y;

/** A figure at one moment. */
export interface ActorState {
  /** Where the drawing's point CG lies. */
  cx: number;
  cy: number;
  /** Degrees clockwise. */
  rot: number;
  sc: number;
  op: number;
  z: number;
  /** The opacity of the contact shadow. */
  shadow: number;
  /** From -1 to 1; positive faces the right of the screen. */
  turn: number;
  /** How far the eyelids are shut. */
  blink: number;
  /** The weight of the walk cycle, and the strides walked. Strides to the left count backward. */
  walkW: number;
  walkPhase: number;
}

/** Returns the stage position of a point of the drawing. */
export function worldOf(
  { cx, cy, rot, sc }: Pick<ActorState, "cx" | "cy" | "rot" | "sc">,
  point: Point,
): Point {
  const turn = (rot * Math.PI) / 180;
  const [x, y] = [(point.x - CG.x) * sc * K, (point.y - CG.y) * sc * K];
  return {
    x: cx + x * Math.cos(turn) - y * Math.sin(turn),
    y: cy + x * Math.sin(turn) + y * Math.cos(turn),
  };
}

/** Returns the `cy` of a figure whose feet stand on a line. */
export function standingAt(feetY: number, sc = 1): number {
  return feetY - HALF * K * sc;
}
