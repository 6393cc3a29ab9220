/**
 * NAME     pencil: the drawing pencil's turn and length
 * PURPOSE  In the drawing pose the pencil's tip lies on the nib, even if the pivots change.
 * SCOPE    solvePencil
 */
import { MOXEL_NIB, MOXEL_RIG } from "./rig.ts";

/** Degrees off the arm, and the length from the palm to the tip. */
export function solvePencil(): { rot: number; len: number } {
  const { shoulderR: shoulder, gripR: grip, DRAW_POSE } = MOXEL_RIG;
  const back = (-DRAW_POSE.armR * Math.PI) / 180;
  const [dx, dy] = [MOXEL_NIB.x - shoulder.x, MOXEL_NIB.y - shoulder.y];
  // the tip from the palm, as it lies with the arm hanging down
  const x = Math.cos(back) * dx - Math.sin(back) * dy - (grip.x - shoulder.x);
  const y = Math.sin(back) * dx + Math.cos(back) * dy - (grip.y - shoulder.y) - DRAW_POSE.reachR;
  return { rot: round4((Math.atan2(-x, y) * 180) / Math.PI), len: round4(Math.hypot(x, y)) };
}

function round4(value: number): number {
  return Math.round(value * 10_000) / 10_000;
}
