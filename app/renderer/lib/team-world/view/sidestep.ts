/**
 * NAME     sidestep: lets two Moxels pass each other
 * PURPOSE  The office's lines are one Moxel wide.
 * SCOPE    sidestep, for the 2D and the 3D figures. Pure.
 */
import type { HqMoxel } from "../sim/index.ts";
import type { Place } from "../sim/spots.ts";

const PASSING = 1.3;
const ASIDE = 0.34;

/** Two who meet on their way each keep to their right. */
export function sidestep(moxel: HqMoxel, others: readonly HqMoxel[]): Place {
  const { x, y, z, path } = moxel;
  const [next] = path;
  if (!next) return moxel;
  const [dx, dz] = [next.x - x, next.z - z];
  const far = Math.hypot(dx, dz);
  const near = others
    .filter((other) => other !== moxel && other.path.length > 0 && Math.abs(other.y - y) < 0.5)
    .map((other) => Math.hypot(other.x - x, other.z - z));
  const closeness = 1 - Math.min(PASSING, ...near) / PASSING;
  if (closeness === 0 || far < 0.01) return moxel;
  // The step ends with the line, so that a corner is not cut.
  const aside = ASIDE * Math.min(1, closeness * 2, far);
  return { x: x - (dz / far) * aside, y, z: z + (dx / far) * aside };
}
