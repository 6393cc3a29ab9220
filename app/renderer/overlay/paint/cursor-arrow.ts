/**
 * NAME     cursor-arrow: the arrow from the user's pointer to a scene's first shape
 * PURPOSE  Leads the eye from where the user already is to what is marked.
 * SCOPE    Exports targetCenter and drawCursorArrow. Native pixels.
 */
import { distanceBetween, type Pair, type Point, usablePoints } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { pointsToPath, sketchArrow } from "#page/lib/moxel/ink/hand-drawn.ts";
import {
  boxesAlong,
  meanPoint,
  normalizeShapeBeat,
  ringRadius,
  statedCentre,
} from "../geometry/shape-boxes.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";

/** The darker coral, which reads on light and dark pages alike. */
export const INK_ANNOTATE_DK = "#D95742";
/** Clears the pointer's own icon. */
const START_PX = 22;
const END_PX = 26;
const RING_GAP_PX = 8;
const HEAD_PT = 14;

/** Returns the point that a shape is about. */
export function targetCenter(beat: InkBeat): Point | null {
  const centre = statedCentre(beat);
  if (centre !== undefined) return centre;
  const { shape, coords } = normalizeShapeBeat(beat);
  if (shape === "arrow") return meanPoint(usablePoints(coords.slice(1, 2)));
  return shape === "polygon" || shape === "path" ? meanPoint(usablePoints(coords)) : null;
}

/** Draws nothing when the pointer is too near the target to leave room for the head. */
export function drawCursorArrow(
  { svg, k, strokeBoxes }: SceneLayer,
  cursor: Point,
  target: Point,
  firstShape?: InkBeat,
): void {
  const radius = firstShape?.shape === "circle" ? ringRadius(firstShape, { ownRadius: true }) : 0;
  const distance = distanceBetween(cursor, target);
  const length = distance - (radius > 0 ? radius + RING_GAP_PX : END_PX);
  if (!(length - START_PX >= HEAD_PT * k)) return;
  const along = (px: number): Pair => [
    cursor.x + ((target.x - cursor.x) * px) / distance,
    cursor.y + ((target.y - cursor.y) * px) / distance,
  ];
  const look = { segments: 12, roughness: 0.008, seed: 42, headSize: HEAD_PT * k };
  const { shaft, headLeft, headRight } = sketchArrow(...along(START_PX), ...along(length), look);
  const group = makeSvg(document, "g", {
    class: "moxel-cursor-arrow",
    fill: "none",
    stroke: INK_ANNOTATE_DK,
    "stroke-width": 4 * k,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  });
  for (const run of [shaft, headLeft, headRight]) {
    group.append(makeSvg(document, "path", { d: pointsToPath(run) }));
  }
  svg.append(group);
  strokeBoxes.push(...boxesAlong(shaft, 4 * k));
}
