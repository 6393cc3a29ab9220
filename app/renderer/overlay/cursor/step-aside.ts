/**
 * NAME     step-aside: moves the teach cursor off the ink that it made
 * PURPOSE  The user sees each shape whole, and the finished scene without Moxel in front of it.
 * SCOPE    stepAside, parkTeachCursorAway; asideSpot, parkSpot, freeSpot and placedBeside for other kinds of flight
 */
import { containsPoint, type Point } from "#page/lib/common/geometry.ts";
import { page, type TeachCursor } from "../page-state.ts";
import { type Placed, type PlacedBox, placedBoxes } from "../paint/placed-boxes.ts";
import { residentSeedNativePx } from "../resident/state.ts";
import { isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { setCursorPencil } from "./node.ts";
import { restSpot } from "./rest-spots.ts";
import { flyTeachCursor } from "./teach-cursor.ts";

const STEP_ASIDE_MS = 280;
const ASIDE_GAP_PT = 10;
const PARK_GAP_PX = 28;
const PARK_MARGIN_PX = 40;

/** What Moxel has just drawn. */
export type InkKind = "shape" | "text" | "wrapped";
/**
 * The least hop, in points: the body ends up right of the last ink, and above a line of text. After
 * a wrapped note it goes down instead, so that the face does not pass through the earlier lines.
 */
const HOP = { shape: { x: 58, y: 10 }, text: { x: 58, y: -8 }, wrapped: { x: 58, y: 30 } };

export async function stepAside(layer: SceneLayer, kind: InkKind): Promise<void> {
  const { teach } = page;
  if (!teach || !isLiveLayer(layer)) return;
  await flyTeachCursor(teach, asideSpot(teach, layer, kind), layer, { durationMs: STEP_ASIDE_MS });
}

export function asideSpot({ pos }: TeachCursor, layer: SceneLayer, kind: InkKind): Point {
  const { x, y } = HOP[kind];
  const near = { x: pos.x + x * layer.k, y: pos.y + y * layer.k };
  return freeSpot(layer, near) ?? residentSeedNativePx(layer.viewBox) ?? pos;
}

/** Stows the pencil and rests beside the finished scene. `cancelIf`: more beats have arrived. */
export async function parkTeachCursorAway(
  layer: SceneLayer,
  cancelIf: () => boolean,
): Promise<void> {
  const { teach } = page;
  if (!teach || !isLiveLayer(layer) || cancelIf()) return;
  setCursorPencil(teach.cursorNode, false);
  await flyTeachCursor(teach, parkSpot(teach, layer), layer, { cancelIf });
}

export function parkSpot({ pos }: TeachCursor, layer: SceneLayer): Point {
  const spot = freeSpot(layer, pos, { gap: PARK_GAP_PX, margin: PARK_MARGIN_PX });
  return spot ?? residentSeedNativePx(layer.viewBox) ?? pos;
}

const MAY_COVER: readonly Placed[] = ["drawings", "moxel"];

/** Returns the nib's nearest place at which Moxel covers nothing, or else only the page. */
export function freeSpot(
  layer: SceneLayer,
  near: Point,
  room = { gap: ASIDE_GAP_PT * layer.k, margin: ASIDE_GAP_PT * layer.k },
): Point | null {
  const { k, viewBox } = layer;
  const taken = placedBoxes(layer, MAY_COVER);
  return restSpot(near, { ...room, k, viewBox, taken });
}

/** Returns what Moxel keeps off while pointing at `thing`, whose ring comes near. */
export function placedBeside(layer: SceneLayer, thing: Point): PlacedBox[] {
  const placed = placedBoxes(layer, [...MAY_COVER, "ink", "loops"], thing);
  return placed.filter((box) => !containsPoint(box, thing));
}
