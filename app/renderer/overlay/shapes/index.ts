/**
 * NAME     shapes: paints one shape of a scene, with its label
 * PURPOSE  A free shape is drawn with the pen. A kit mark is one thin line, or exact on a clean page.
 * SCOPE    Exports paintShape. Fit a scene's shape with `fitOwnInkMark` first.
 */
import { stampOccupancyBox } from "../geometry/occupancy.ts";
import { ringRadius, strokeBoxesForShape } from "../geometry/shape-boxes.ts";
import { page } from "../page-state.ts";
import { paintLabelChip } from "../paint/label-chips/index.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { paintFree } from "./free-shapes.ts";
import { paintCrisp } from "./hand-marks.ts";

export { restartSeeds } from "./strokes.ts";

export function paintShape(layer: SceneLayer, shape: InkBeat): void {
  if (shape.__unresolvedPlaceholder) return;
  const beat = atPaintedRadius(layer, shape);
  const isKitMark = beat.crisp || beat.mark || ["group", "dot", "spot"].includes(beat.shape);
  const color = isKitMark ? paintCrisp(layer, beat) : paintFree(layer, beat);
  if (!color) return;

  const { strokeBoxes, markAreas } = layer;
  const inks = strokeBoxesForShape(beat, undefined, { ownRadius: true });
  const others = strokeBoxes.filter(({ planned }) => planned !== shape);
  strokeBoxes.splice(0, Infinity, ...others);
  if (beat.box) markAreas.push(beat.box);
  // The label stands closer to its own line than the obstacle boxes allow, so they are added after it.
  paintLabelChip(layer, beat, color);
  strokeBoxes.push(...inks);
  for (const ink of inks) stampOccupancyBox(page.occupancy, ink);
}

/** Enlarges a tiny free ring to the ring floor. */
function atPaintedRadius({ k, look }: SceneLayer, beat: InkBeat): InkBeat {
  const [centre] = beat.coords;
  if (beat.shape !== "circle" || !centre) return beat;
  const r = ringRadius(beat, { k, ownRadius: look.ownRadius });
  return { ...beat, coords: [centre, [centre[0] + r, centre[1]]] };
}
