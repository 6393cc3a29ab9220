/**
 * NAME     placed-boxes: where Moxel is, and what Moxel has placed and marked
 * PURPOSE  The character keeps off its own labels and cards, and cards keep off its marks.
 * SCOPE    Exports moxelBodies and placedBoxes in native pixels, and markBoxes in window points.
 */
import { type Box, rectToBox } from "#page/lib/common/geometry.ts";
import { toPoints } from "../coordinates.ts";
import { hasArea } from "../geometry/boxes.ts";
import { page } from "../page-state.ts";
import { residentBox } from "../resident/state.ts";
import { layoutBox, sayItems, stackElement } from "../say/stack.ts";
import { inkOf, liveLayers, type SceneLayer } from "../scene/layer.ts";

/** Returns the boxes of the resident and the teach cursor, as far as they show now. */
export function moxelBodies(k: number): Box[] {
  const cursor = page.teach?.cursorNode.getBoundingClientRect();
  return [residentBox(), cursor && rectToBox(cursor)]
    .filter(hasArea)
    .map((box) => toPoints(box, 1 / k));
}

/** Returns the labels, notes and balloons of every layer, and the card stack. */
export function placedBoxes(layer?: SceneLayer | null): Box[] {
  const layers = [...(layer ? [layer] : []), ...liveLayers()];
  const boxes = new Set(layers.flatMap(({ chipBoxes }) => chipBoxes));
  const stack = stackElement();
  if (stack && !stack.hidden && sayItems().length > 0) {
    const k = layers[0]?.k ?? (window.devicePixelRatio || 1);
    boxes.add(toPoints(layoutBox(stack), 1 / k));
  }
  return [...boxes].filter(hasArea);
}

/** Returns every layer's ink, labels and marked things, including ink that is still to be drawn. */
export function markBoxes(): Box[] {
  return liveLayers().flatMap((layer) =>
    inkOf(layer)
      .filter(hasArea)
      .map((box) => toPoints(box, layer.k)),
  );
}
