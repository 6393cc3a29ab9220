/**
 * NAME     stage: types and constants shared by the body placement strategies
 * PURPOSE  Lines of words and shapes are sampled, measured and kept clear in the same units.
 * SCOPE    Sample, Stage, glyphOf and the numbers of the sampling
 */
import { MOXEL_NIB } from "../../character/index.ts";
import type { Place } from "../motion.ts";
import type { LaidInk } from "./laid-ink.ts";
import type { Nib } from "./plan.ts";

/** Between two samples of the timeline, ms. */
export const DT = 16;
/** Glyph units of air about each point of ink. */
export const MARGIN = 1.5;
/** Extra reach allowed while the pen is up. */
export const LIFT_REACH = 12;

/** A moment of the timeline, native pixels. */
export interface Sample {
  ms: number;
  nib: Nib;
  /** Null between two lines. */
  line: number | null;
  x: number;
  y: number;
}

/** The input to every placement strategy. */
export interface Stage {
  /** Native pixels per glyph unit. */
  gs: number;
  ink: LaidInk;
}

/** Converts a native position to the drawing's glyph units. */
export function glyphOf({ x, y }: Place, pivot: Place, gs: number): Place {
  return { x: MOXEL_NIB.x + (x - pivot.x) / gs, y: MOXEL_NIB.y + (y - pivot.y) / gs };
}
