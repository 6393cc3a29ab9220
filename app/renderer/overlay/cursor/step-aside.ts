/**
 * NAME     step-aside: moves the teach cursor off the ink that it made
 * PURPOSE  The user sees each shape whole, and the finished scene without Moxel in front of it.
 * SCOPE    stepAside, parkTeachCursorAway; asideSpot and parkSpot for other kinds of flight; restHome
 */
import { type Box, type Point, rectToBox, type Size } from "#page/lib/common/geometry.ts";
import { bottomStackBoxes } from "../caption/bottom-stack.ts";
import { toNativeBox, workArea } from "../coordinates.ts";
import { drawFix } from "../draw-fix.ts";
import { moxelBodyAt } from "../geometry/boxes.ts";
import { page, type TeachCursor } from "../page-state.ts";
import { pageWords } from "../paint/page-words.ts";
import { placedBoxes } from "../paint/placed-boxes.ts";
import { residentSeedNativePx } from "../resident/state.ts";
import { inkOf, isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { cursorHalf, setCursorPencil } from "./node.ts";
import { findClearSpotNearFigure, type InkKind, stepAsideSpot } from "./rest-spots.ts";
import { flyTeachCursor } from "./teach-cursor.ts";

const STEP_ASIDE_MS = 280;
const PARK_GAP_PX = 28;
const PARK_MARGIN_PX = 40;

export async function stepAside(layer: SceneLayer, kind: InkKind): Promise<void> {
  const { teach } = page;
  if (!teach || !isLiveLayer(layer)) return;
  await flyTeachCursor(teach, asideSpot(teach, layer, kind), layer, { durationMs: STEP_ASIDE_MS });
}

export function asideSpot(teach: TeachCursor, layer: SceneLayer, kind: InkKind): Point {
  const around = surroundings(layer);
  const hop = { from: teach.pos, k: layer.k, kind, half: cursorHalf(teach.cursorNode) };
  return (
    stepAsideSpot({ ...hop, ...around, strict: drawFix("restOffPlaced") }) ??
    restHome(layer.viewBox) ??
    stepAsideSpot({ ...hop, ...around, words: [], placed: [] }) ??
    teach.pos
  );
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

export function parkSpot({ cursorNode, pos }: TeachCursor, layer: SceneLayer): Point {
  const half = cursorHalf(cursorNode);
  const corner = findClearSpotNearFigure({
    ...surroundings(layer),
    w: 2 * half,
    h: 2 * half,
    near: pos,
    gap: PARK_GAP_PX,
    margin: PARK_MARGIN_PX,
  });
  if (corner) return { x: corner.x + half, y: corner.y + half };
  const inset = half + PARK_MARGIN_PX;
  return restHome(layer.viewBox) ?? { x: layer.viewBox.w - inset, y: inset };
}

/** Null on a display without the resident. */
export function restHome(viewBox: Size): Point | null {
  return residentSeedNativePx(viewBox);
}

export function surroundings(layer: SceneLayer) {
  const { k, viewBox } = layer;
  return {
    obstacles: inkOf(layer),
    vbW: viewBox.w,
    vbH: viewBox.h,
    words: [...pageWords(), ...page.controls, ...shapeAreas(layer)],
    placed: [
      ...placedBoxes(layer),
      ...[...bottomStackBoxes(), ...systemBars()].map((box) => toNativeBox(box, k)),
    ],
    bodyOf: (x: number, y: number) => moxelBodyAt({ x, y }, k),
  };
}

/** Inside a ring or a figure, Moxel would hide what it shows. */
function shapeAreas({ svg }: SceneLayer): Box[] {
  const strokes = svg.querySelectorAll<SVGGraphicsElement>(".moxel-target-shape");
  return [...strokes].map((stroke) => rectToBox(stroke.getBBox()));
}

/** The menu bar and the Dock or taskbar, in window points. */
function systemBars(): Box[] {
  const { innerWidth: w, innerHeight } = window;
  const { top, bottom } = workArea();
  const bars = [
    { x: 0, y: 0, w, h: top },
    { x: 0, y: bottom, w, h: innerHeight - bottom },
  ];
  return bars.filter(({ h }) => h > 0);
}
