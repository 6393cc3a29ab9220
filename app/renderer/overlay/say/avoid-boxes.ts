/**
 * NAME     avoid-boxes: the areas that cards must avoid
 * PURPOSE  A note beside Moxel does not cover the page's words.
 * SCOPE    avoidBoxes; window points
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { toPoints } from "../coordinates.ts";
import { page } from "../page-state.ts";
import { busyRuns } from "../paint/page-words.ts";
import { mountedScene } from "../scene/layer.ts";

let kept: { words: unknown; cells: unknown; k: number; boxes: readonly Box[] } | null = null;

/** The words and the busy runs of the page; the same list until either changes. */
export function avoidBoxes(): readonly Box[] {
  const map = page.occupancy;
  if (!map) return [];
  const k = mountedScene()?.k ?? (window.devicePixelRatio || 1);
  if (kept?.words !== map.words || kept.cells !== map.page || kept.k !== k) {
    const boxes = [...(map.words ?? []), ...busyRuns({ ...map, cells: map.page })].map((box) =>
      toPoints(box, k),
    );
    kept = { words: map.words, cells: map.page, k, boxes };
  }
  return kept.boxes;
}
