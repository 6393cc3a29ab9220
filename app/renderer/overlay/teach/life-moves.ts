/**
 * NAME     life-moves: how the teach cursor moves with Moxel Life on
 * PURPOSE  The same places as the plain moves, but the eyes lead and a flight takes a person's time.
 * SCOPE    Exports LIFE_MANNER for the pen, lifeFly, lifeParkAway, stowPencil and turnArm. Native pixels.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { type Ending, fly, PEN_W_PT } from "#page/lib/moxel/ink/teach-play/index.ts";
import { placeCursor, setCursorPencil } from "../cursor/node.ts";
import { asideSpot, type InkKind, parkSpot } from "../cursor/step-aside.ts";
import { page, type TeachCursor } from "../page-state.ts";
import type { Manner } from "../pen/run.ts";
import { isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { layerTiming } from "../scene/timing.ts";
import { lifeCursorFor, lifeOf } from "./cursor-lives.ts";

type Cursor = Pick<TeachCursor, "cursorNode" | "pos">;

export const LIFE_MANNER: Manner = {
  fly: (teach, to, layer) => lifeFly(teach, to, layer, { W: PEN_W_PT }),
  lifeFor: lifeCursorFor,
  stepAside: lifeStepAside,
};

async function lifeStepAside(layer: SceneLayer, kind: InkKind): Promise<void> {
  const { teach } = page;
  if (teach && isLiveLayer(layer)) await lifeFly(teach, asideSpot(teach, layer, kind), layer);
}

/** `W` is the target's size in points. `cursor.pos` follows, so it is right after a cancel too. */
export function lifeFly(
  cursor: Cursor,
  to: Point,
  layer: SceneLayer,
  options: { W?: number; cancelIf?: () => boolean } = {},
): Promise<Ending> {
  const { pos: from, cursorNode } = cursor;
  const flight = { from, to, k: layer.k, place: placerOf(cursor), life: lifeOf(cursorNode) };
  return fly({ ...layerTiming(layer), ...options, ...flight });
}

export function placerOf(cursor: Cursor): (x: number, y: number) => void {
  return (x, y) => {
    cursor.pos = { x, y };
    placeCursor(cursor.cursorNode, x, y);
  };
}

/** Lowers the arm, stows the pencil and rests beside the finished lesson. */
export async function lifeParkAway(layer: SceneLayer, cancelIf: () => boolean): Promise<void> {
  const { teach } = page;
  if (!teach || !isLiveLayer(layer) || cancelIf()) return;
  lifeOf(teach.cursorNode)?.unpoint();
  stowPencil(teach.cursorNode);
  await lifeFly(teach, parkSpot(teach, layer), layer, { cancelIf });
}

export function stowPencil(node: SVGGElement): void {
  setCursorPencil(node, false);
  lifeOf(node)?.drawing(false);
}

/** Turns an arm of a node that has no life to do it. */
export function turnArm(node: SVGGElement, side: "l" | "r", degrees: number): void {
  for (const { style } of node.querySelectorAll<SVGElement>(`.moxel-arm-${side}`)) {
    style.transform = degrees === 0 ? "" : `rotate(${degrees}deg)`;
  }
}
