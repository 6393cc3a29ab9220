/**
 * NAME     clear-spot: the nearest free place for a box
 * PURPOSE  Notes and labels sit beside their subject without covering anything.
 * SCOPE    clearSpot
 */
import { boxesIntersect, type Box } from "#page/lib/common/geometry.ts";

export interface Spot {
  dx: number;
  dy: number;
  clear: boolean;
}

/**
 * Returns the offset that puts the box inside the bounds and off all blocks, searching in steps of
 * `step` up to `reach`.
 */
export function clearSpot(
  box: Box,
  {
    bounds,
    blocks,
    step,
    reach,
  }: { bounds: Box; blocks: readonly Box[]; step: number; reach: number },
): Spot {
  const into = (at: number, size: number, from: number, room: number) =>
    Math.max(from, Math.min(at, from + room - size));
  const start = {
    x: into(box.x, box.w, bounds.x, bounds.w),
    y: into(box.y, box.h, bounds.y, bounds.h),
  };
  const near = blocks.filter((block) =>
    boxesIntersect(block, {
      x: start.x - reach,
      y: start.y - reach,
      w: box.w + 2 * reach,
      h: box.h + 2 * reach,
    }),
  );
  const isFree = (x: number, y: number) =>
    x >= bounds.x &&
    y >= bounds.y &&
    x + box.w <= bounds.x + bounds.w &&
    y + box.h <= bounds.y + bounds.h &&
    !near.some((block) => boxesIntersect(block, { x, y, w: box.w, h: box.h }));
  const answer = (x: number, y: number, clear: boolean) => ({
    dx: x - box.x,
    dy: y - box.y,
    clear,
  });
  if (isFree(start.x, start.y)) return answer(start.x, start.y, true);

  // square rings outward; a corner of one lies farther than the next one's sides
  let best: { x: number; y: number; far: number } | null = null;
  for (let ring = step; ring <= reach && !(best && ring > best.far); ring += step) {
    for (let along = -ring; along <= ring; along += step) {
      for (const [x, y] of [
        [along, -ring],
        [along, ring],
        [-ring, along],
        [ring, along],
      ] as const) {
        const far = Math.hypot(x, y);
        if ((best && far >= best.far) || !isFree(start.x + x, start.y + y)) continue;
        best = { x: start.x + x, y: start.y + y, far };
      }
    }
  }
  return best ? answer(best.x, best.y, true) : answer(start.x, start.y, false);
}
