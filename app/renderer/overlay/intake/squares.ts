/**
 * NAME     squares: puts a lesson's squares on the correct side of their base
 * PURPOSE  The square on a triangle's side lies outside the triangle, and off what is drawn
 *          already.
 * SCOPE    orientLessonSquares
 */
import type { Size } from "#page/lib/common/geometry.ts";
import type { Point } from "#page/lib/moxel/script/beats/beat.ts";
import { orientSquares } from "#page/lib/moxel/script/beats/index.ts";
import { drawFix } from "../draw-fix.ts";
import { page } from "../page-state.ts";
import type { ScriptBeat } from "./map-beats.ts";

/** The busy fraction of the page inside a square; NaN when unknown. */
function squareBusyIn(corners: readonly Point[]): number {
  const map = page.occupancy;
  const [p1, c1, , p2] = corners;
  if (!map || !(map.cols > 0 && map.cellPx > 0) || corners.length !== 4) return NaN;
  if (!p1 || !c1 || !p2) return NaN;
  const rows = map.rows || Math.ceil(map.cells.length / map.cols);
  let [busy, counted] = [0, 0];
  for (let i = 1; i <= 9; i++)
    for (let j = 1; j <= 9; j++) {
      const [u, v] = [i / 10, j / 10];
      const column = Math.floor((p1[0] + (p2[0] - p1[0]) * u + (c1[0] - p1[0]) * v) / map.cellPx);
      const row = Math.floor((p1[1] + (p2[1] - p1[1]) * u + (c1[1] - p1[1]) * v) / map.cellPx);
      if (column < 0 || row < 0 || column >= map.cols || row >= rows) continue;
      counted++;
      if (map.page[row * map.cols + column]) busy++;
    }
  return counted > 0 ? busy / counted : NaN;
}

/** `prior`: what the live scene holds already, so that a later square finds its figure. */
export function orientLessonSquares(
  beats: readonly ScriptBeat[],
  prior: readonly ScriptBeat[],
  viewBox: Size,
): ScriptBeat[] {
  if (!drawFix("squareOut") && !drawFix("squareClear")) return [...beats];
  const oriented = orientSquares(beats.filter(isShape), prior.filter(isShape), {
    figure: drawFix("squareOut"),
    ...(drawFix("squareClear") ? { busyIn: squareBusyIn } : {}),
    ...(viewBox.w > 0 && viewBox.h > 0 ? { bounds: viewBox } : {}),
  });
  return beats.map((beat) => (isShape(beat) ? (oriented.shift() ?? beat) : beat));
}

function isShape(beat: ScriptBeat): beat is Extract<ScriptBeat, { kind: "shape" }> {
  return beat.kind === "shape";
}
