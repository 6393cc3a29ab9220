/**
 * NAME     patterns: turns the arm movements of the 2D day into those of the 3D figure
 * PURPOSE  A 2D arm has one angle. A 3D arm is raised sideways and swung forward.
 * SCOPE    Pure functions of beats in percent of a loop.
 */
import { r4 } from "../../rig/maths.ts";
import type { LoopFrame } from "../rhythm.ts";

/** Changes the values of a pattern. The percents and eases stay. */
export function mapPat(
  frames: readonly LoopFrame[],
  change: (value: number, percent: number) => number,
): LoopFrame[] {
  return frames.map(([percent, value, ease]): LoopFrame => {
    const changed = r4(change(value, percent));
    return ease ? [percent, changed, ease] : [percent, changed];
  });
}

/** The raise for a 2D angle away from the body. High angles are lowered to stay within the limit. */
function raiseOf(angle: number): number {
  return r4(angle > 60 ? 63 + 0.8 * (angle - 60) : 6 + 0.95 * angle);
}

/**
 * Splits a 2D arm track. On the left arm a positive angle leads away from the body, on the right arm a
 * negative one. An angle the other way, across the chest, becomes a swing forward.
 */
export function arm2d(
  frames: readonly LoopFrame[],
  side: "L" | "R",
): { raise: LoopFrame[]; swing: LoopFrame[] } {
  const outward = side === "L" ? 1 : -1;
  return {
    raise: mapPat(frames, (angle) => raiseOf(Math.max(0, outward * angle))),
    swing: mapPat(frames, (angle) => Math.max(0, -outward * angle)),
  };
}
