/**
 * NAME     rest-spots: where Moxel stands after drawing
 * PURPOSE  Moxel stays near the work without covering ink, labels or the page's words.
 * SCOPE    restSpot; pure, in native pixels
 */
import { growBox, type Point, type Size } from "#page/lib/common/geometry.ts";
import { moxelBodyAt } from "../geometry/boxes.ts";
import { clearSpot } from "../geometry/clear-spot.ts";
import { isOfPage, type PlacedBox } from "../paint/placed-boxes.ts";

export interface RestOptions {
  k: number;
  viewBox: Size;
  /** Moxel covers what belongs to the page only if nothing else is free, and never covers the rest. */
  taken: readonly PlacedBox[];
  gap: number;
  margin: number;
}

/** Returns the free place for the nib that is nearest to `near`, or null if there is none. */
export function restSpot(near: Point, options: RestOptions): Point | null {
  const { k, viewBox, gap, margin } = options;
  const body = moxelBodyAt(near, k);
  if (!body) return null;
  const bounds = growBox({ x: 0, y: 0, ...viewBox }, -margin);
  const grown = (ofPage: boolean, by: number) =>
    options.taken.filter((box) => isOfPage(box) === ofPage).map((box) => growBox(box, by));
  const others = grown(false, gap);
  const all = [...others, ...grown(true, gap / 4)];
  // Finely nearby, then the whole screen, and only then on the page.
  const searches = [
    { step: body.w / 5, reach: 4 * body.w },
    { step: body.w / 1.5, reach: Math.max(viewBox.w, viewBox.h) },
  ];
  for (const blocks of [all, others]) {
    for (const search of searches) {
      const { dx, dy, clear } = clearSpot(body, { bounds, blocks, ...search });
      if (clear) return { x: near.x + dx, y: near.y + dy };
    }
  }
  return null;
}
