/**
 * NAME     floor-plan: the office's two floors and the stairs between them
 * PURPOSE  Where the Moxels walk and what the GPU draws must agree.
 * SCOPE    Data and stepHeight, in world units. Pure.
 */
/** The walls stand on the two far edges, which are the least x and the least z. */
export const FLOOR = Object.freeze({ left: -7, right: 7, back: -4.4, front: 5.9 });
/** The upper floor's height. */
export const UP = 1.68;
/** The upper floor's front edge, where the stairs begin. */
export const PLATFORM_Z = 1.2;
export const STAIRS = Object.freeze({ x0: -6.85, x1: -5.55, steps: 7, depth: 0.34 });

export const STAIRS_END = PLATFORM_Z + STAIRS.steps * STAIRS.depth;

/** The height of the tread under `z`. */
export function stepHeight(z: number): number {
  const step = Math.floor((z - PLATFORM_Z) / STAIRS.depth) + 1;
  const left = Math.min(STAIRS.steps, Math.max(0, STAIRS.steps - step));
  return (left * UP) / STAIRS.steps;
}
