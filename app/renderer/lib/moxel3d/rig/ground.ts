/**
 * NAME     ground: lifts the feet and the trunk out of the floor
 * PURPOSE  A tilted foot or a deep crouch never sinks below y 0.
 * SCOPE    Exports groundContact, applied to the final pose.
 */
import type { Pose } from "./channels.ts";
import { D2R, wrapDeg } from "./maths.ts";
import { DIM } from "./measures.ts";
import type { Triple } from "./types.ts";

const { foot, torso } = DIM;
const TORSO_CLEARANCE = 0.002;
const TILTS = ["root.flip", "root.bank", "hang.pitch", "hang.roll"] as const;

/** The two ends of a rounded box's inner core along an axis. */
function coreEnds({ c, h, r }: { c: Triple; h: Triple; r: number }, axis: 0 | 1 | 2): number[] {
  return [c[axis] - h[axis] + r, c[axis] + h[axis] - r];
}

// The lowest corner of a core, less the rounding, is the lowest point of the surface.
const FOOT_C = coreEnds(foot, 1).flatMap((y) => coreEnds(foot, 2).map((z) => [y, z] as const));
const TORSO_C = coreEnds(torso, 0).flatMap((x) =>
  coreEnds(torso, 1).flatMap((y) => coreEnds(torso, 2).map((z): Triple => [x, y, z])),
);

/** Does nothing while the character tumbles, dangles or is well off the floor. */
export function groundContact(pose: Pose): void {
  const height = pose["root.y"];
  if (height > 0.3 || TILTS.some((name) => Math.abs(wrapDeg(pose[name])) > 1)) return;
  pose["legL.lift"] = Math.max(pose["legL.lift"], -height - soleHeight(pose["legL.tilt"] * D2R));
  pose["legR.lift"] = Math.max(pose["legR.lift"], -height - soleHeight(pose["legR.tilt"] * D2R));

  const roll = pose["body.roll"] * D2R;
  const pitch = pose["body.pitch"] * D2R;
  let lowest = Infinity;
  for (const [x, y, z] of TORSO_C) {
    lowest = Math.min(
      lowest,
      (x * Math.sin(roll) + y * Math.cos(roll)) * Math.cos(pitch) - z * Math.sin(pitch),
    );
  }
  // Measured on the glyph's short legs, so a crouch sinks as deep as on the 2D figure.
  const bottom = height + DIM.trunkY - DIM.legExtra + lowest - torso.r;
  pose["trunk.crouch"] = Math.max(pose["trunk.crouch"], TORSO_CLEARANCE - bottom);
}

/** The lowest point of a foot that is tilted but not lifted. */
function soleHeight(tilt: number): number {
  let lowest = Infinity;
  for (const [y, z] of FOOT_C) lowest = Math.min(lowest, y * Math.cos(tilt) - z * Math.sin(tilt));
  return DIM.legY + lowest - foot.r;
}
