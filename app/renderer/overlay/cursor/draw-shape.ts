/**
 * NAME     draw-shape: Moxel flies to a shape, traces it and steps aside
 * PURPOSE  The plain way to draw, used whenever no other module takes over a shape.
 * SCOPE    drawShape, a job for the teach queue; paintHeldBack, which the pen shares
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";
import { targetCenter } from "../paint/cursor-arrow.ts";
import { paintedBy, strokeLength } from "../paint/reveal.ts";
import { type InkBeat, isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import { setCursorPencil } from "./node.ts";
import { stepAside } from "./step-aside.ts";
import { ensureTeachCursor, flyTeachCursor } from "./teach-cursor.ts";
import { type ArmedStroke, armStrokesHidden, layStroke, traceStrokes } from "./trace.ts";

const HELD_BACK = "moxel-held-back";

export async function drawShape(layer: SceneLayer, beat: InkBeat): Promise<void> {
  const held = paintHeldBack(layer, beat);
  if (!held) return;
  const { strokes, target, release } = held;
  try {
    const teach = target && (await ensureTeachCursor(layer.viewBox, target, layer.id));
    if (!teach || (await flyTeachCursor(teach, target, layer)) !== "done") return;
    page.teachDrawGen++;
    setCursorPencil(teach.cursorNode, strokes.length > 0);
    teach.pos = (await traceStrokes(strokes, teach.cursorNode, layer)) ?? teach.pos;
  } finally {
    release(); // also after a failure, so that the user still gets the shape
  }
  await stepAside(layer, "shape");
}

interface HeldShape {
  strokes: ArmedStroke[];
  /** Where the drawing starts. */
  target: Point | null;
  /** Shows the whole shape, unless its scene is gone. */
  release: () => void;
}

/** Paints a shape hidden: its label, dots and fills wait for the line. Null if nothing was painted. */
export function paintHeldBack(layer: SceneLayer, beat: InkBeat): HeldShape | null {
  const added = paintedBy(layer, () => paintShape(layer, beat));
  if (added.length === 0) return null;
  const strokes = armStrokesHidden(layer);
  const rest = added.flatMap(partsWithoutStrokes);
  for (const part of rest) part.classList.add(HELD_BACK);
  return {
    strokes,
    target: startOf(strokes) ?? targetCenter(beat),
    release() {
      if (!isLiveLayer(layer)) return;
      for (const { el } of strokes.flatMap((it) => [it, ...it.companions])) layStroke(el, 1);
      for (const part of rest) part.classList.remove(HELD_BACK);
    },
  };
}

function startOf([first]: readonly ArmedStroke[]): Point | null {
  if (!first || strokeLength(first.el) <= 0) return null;
  const { x, y } = first.el.getPointAtLength(0);
  return { x, y };
}

function partsWithoutStrokes(node: Element): Element[] {
  if (node.matches("[data-armed]")) return [];
  return node.querySelector("[data-armed]")
    ? [...node.children].flatMap(partsWithoutStrokes)
    : [node];
}
