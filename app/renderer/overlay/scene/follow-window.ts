/**
 * NAME     follow-window: moves a scene's ink along with the window beneath it
 * PURPOSE  When a window moves during an answer, its earlier marks would point at something else.
 * SCOPE    createWindowFollower, one per scene. Native pixels.
 */
import { type Box, type Point, translateBox } from "#page/lib/common/geometry.ts";
import { forgetPage } from "../intake/turn-state.ts";
import type { InkBeat, PlacedPoint, SceneLayer } from "./layer.ts";

type Mark = InkBeat | PlacedPoint;

/** A smaller difference is the element's own, not its window's. */
const MOVED_PT = 4;
/** An element that also changed its size says nothing about its window. */
const SAME_SIZE_PT = 2;

/** Call the result for every mark whose element was looked for again. It returns how far the window has moved. */
export function createWindowFollower(): (layer: SceneLayer, was: Mark, now: Mark) => Point {
  /** How far the window has moved since the capture. */
  let moved: Point = { x: 0, y: 0 };
  /** For marks that were placed after a move. */
  const movedBefore = new WeakMap<Mark, Point>();

  return (layer, was, now) => {
    // An element that could not be read, or that belongs to a menu, says nothing about the window.
    if (now === was || isInMenu(now)) return moved;
    const { k } = layer;
    const [from, to] = [placeOf(was), placeOf(now)];
    const base = movedBefore.get(was) ?? { x: 0, y: 0 };
    if (from && to && Math.hypot(to.w - from.w, to.h - from.h) <= SAME_SIZE_PT * k) {
      const total = { x: base.x + to.x - from.x, y: base.y + to.y - from.y };
      const by = { x: total.x - moved.x, y: total.y - moved.y };
      if (Math.hypot(by.x, by.y) > MOVED_PT * k) {
        moved = total;
        moveInk(layer, by);
        forgetPage();
      }
    }
    movedBefore.set(now, moved);
    return moved;
  };
}

function isInMenu(mark: Mark): boolean {
  if (mark.kind === "shape") return mark.__menu === true;
  return /^AXMenu(?:Bar)?Item$/.test(mark.groundRole ?? "");
}

function placeOf(mark: Mark): Box | null {
  if (mark.kind === "shape") return mark.box ?? null;
  const { x, y, bounds } = mark;
  return bounds ? { x: x - bounds.w / 2, y: y - bounds.h / 2, w: bounds.w, h: bounds.h } : null;
}

function moveInk({ svg, strokeBoxes, chipBoxes, markAreas }: SceneLayer, by: Point): void {
  for (const ink of svg.children) {
    if (!(ink instanceof SVGGraphicsElement)) continue;
    const shift = svg.createSVGTransform();
    shift.setTranslate(by.x, by.y);
    ink.transform.baseVal.insertItemBefore(shift, 0);
  }
  for (const boxes of [strokeBoxes, chipBoxes, markAreas])
    for (const [at, box] of boxes.entries()) boxes[at] = { ...box, ...translateBox(box, by) };
}
