/**
 * NAME     rig: Moxel's pivots, and the measurements that every surface uses
 * PURPOSE  Drawing, style and motion agree on where the neck, shoulders and nib are.
 * SCOPE    pure data, in glyph units: one pixel of the view box, x to the right, y down
 * NOTES    moxel.css uses the same groups and pivots; a test keeps the two in sync.
 */
import type { Point } from "#page/lib/common/geometry.ts";

/** The drawing's view box. The centre line is x 62, the crown y 28, the soles y 138. */
export const MOXEL_GLYPH_VB = Object.freeze({ x: -14, y: 0, w: 162, h: 164 });
/** Moxel's nominal width. */
export const MOXEL_SHELL_W = 100;
/** Moxel's width in points while flying over the screen to draw. */
export const MOXEL_CURSOR_PT = 40;
/** How wide the resident's drawing is, in points. */
export const MOXEL_RESIDENT_SIZES = Object.freeze({ small: 84, medium: 104, large: 128 });
/** How far the resident stands from the display's edges, until the user moves it. */
export const MOXEL_RESIDENT_HOME = Object.freeze({ right: 24, bottom: 26 });
/** The width that the decorations around Moxel were drawn for. */
export const MOXEL_RESIDENT_BASE = 84;
/** The drawing pencil's tip in the drawing pose. When Moxel points, the nib lies on the target. */
export const MOXEL_NIB: Point = Object.freeze({ x: 117, y: 128 });

export const MOXEL_RIG = Object.freeze({
  shadow: { x: 62, y: 139.75 },
  feet: { x: 62, y: 138 },
  hips: { x: 62, y: 128.4 },
  legL: { x: 50.65, y: 127 },
  legR: { x: 73.35, y: 127 },
  neck: { x: 62, y: 102 },
  nubL: { x: 13.99, y: 69.47 },
  nubR: { x: 110.02, y: 69.47 },
  face: { x: 62, y: 81.26 },
  eyes: { x: 62, y: 72.96 },
  eyeL: { x: 53.27, y: 72.96 },
  eyeR: { x: 70.73, y: 72.96 },
  shoulderL: { x: 38.4, y: 108 },
  shoulderR: { x: 85.6, y: 108 },
  gripL: { x: 37.12, y: 124.2 },
  gripR: { x: 86.88, y: 124.2 },
  /** A hand slides at most this far along its arm, to settle on a handle. */
  REACH_MAX: 2,
  /** Degrees at the shoulder, and the slide, with the pencil out. */
  DRAW_POSE: { armR: -50, reachR: 0 },
});
export type RigPivot = Exclude<keyof typeof MOXEL_RIG, "REACH_MAX" | "DRAW_POSE">;

/** The groups that turn about each pivot. */
export const RIG_GROUPS: Readonly<Record<RigPivot, readonly string[]>> = Object.freeze({
  shadow: ["shadow"],
  feet: ["rig"],
  hips: ["trunk", "torso", "legs", "arms"],
  legL: ["leg-l"],
  legR: ["leg-r"],
  neck: ["head"],
  nubL: ["nub-l"],
  nubR: ["nub-r"],
  face: ["face"],
  eyes: ["eyes"],
  eyeL: ["eye-l", "blink-l"],
  eyeR: ["eye-r", "blink-r"],
  shoulderL: ["arm-l", "reach-l"],
  shoulderR: ["arm-r", "reach-r"],
  gripL: ["hand-l"],
  gripR: ["hand-r"],
});

/**
 * The writing arm: the one on the screen's left, so that the body stands beside the words.
 * Distances run from the shoulder to the pencil's tip.
 */
export const MOXEL_WRITE_RIG = Object.freeze({
  shoulder: MOXEL_RIG.shoulderL,
  grip: MOXEL_RIG.gripL,
  /** From the grip to the tip: a touch longer than the drawing pencil. */
  pencil: 24,
  /** The pencil's turn off the arm at rest, degrees. */
  rot0: 38,
  /** The pencil's preferred direction, in screen degrees: down and to the left. */
  lean: 128,
  /** Half-axes of the ellipse around the comfortable position within which only the arm moves. */
  comfort: { x: 9, y: 7 },
  reachMax: 39.95,
  reachMin: 8.5,
  /** Any nearer, and the arm folds against the body. */
  reachFold: 16,
});
