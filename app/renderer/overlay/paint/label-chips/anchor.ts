/**
 * NAME     anchor: the point of a mark from which its label hangs
 * PURPOSE  A label stands at its mark's upper right, clear of the line.
 * SCOPE    Exports chipAnchor and menuArrowOf. Pure; native pixels.
 */
import { type Pair, type Point, usablePoints } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { ringRadius } from "../../geometry/shape-boxes.ts";

/** The sine of 45°. */
const DIAGONAL = 0.71;

/** `ownRadius`: the scene paints free rings at their written size. */
export function chipAnchor(beat: MarkBeat, k?: number, ownRadius = false): Point | null {
  const points = usablePoints(beat.coords);
  const [a, b] = points;
  if (!a) return null;
  const { shape, box } = beat;
  const [tail] = usablePoints(menuArrowOf(beat)?.coords ?? []);
  if (tail) return pointOf(tail);
  if (shape === "group" && box) return { x: box.x + box.w, y: box.y };
  if (shape === "dot" || !b) return pointOf(a);
  if (shape === "circle" || shape === "ellipse") {
    const r = ringRadius(beat, { k, ownRadius });
    const [rx, ry] = shape === "circle" ? [r, r] : b;
    return { x: a[0] + DIAGONAL * rx, y: a[1] - DIAGONAL * ry };
  }
  if (shape === "arrow") return pointOf(b);
  if (shape === "rect" || shape === "sketch" || shape === "spot") {
    return { x: Math.max(a[0], b[0]), y: Math.min(a[1], b[1]) };
  }
  return pointOf(
    points.reduce((best, next) => (next[0] - next[1] > best[0] - best[1] ? next : best)),
  );
}

/** Returns the arrow of a mark whose element is hidden behind the menu bar or an open menu. */
export function menuArrowOf(beat: MarkBeat): MarkBeat | undefined {
  if (!beat.__menu) return undefined;
  return [beat, ...(beat.parts ?? [])].find(({ shape }) => shape === "arrow");
}

function pointOf([x, y]: Pair): Point {
  return { x, y };
}
