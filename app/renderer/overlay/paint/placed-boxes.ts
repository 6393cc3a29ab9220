/**
 * NAME     placed-boxes: what stands where on the screen
 * PURPOSE  Notes, labels, captions, arrows, cards and Moxel all keep off the same things.
 * SCOPE    Exports placedBoxes, isOfPage and moxelBodies in native pixels, and cardObstacles in window points.
 * NOTES    A caller names what it may cover, so that a new kind of thing is in everybody's way at once.
 */
import { type Box, type Point, rectToBox } from "#page/lib/common/geometry.ts";
import { bottomStackBoxes, hangingCaptionBox } from "../caption/bottom-stack.ts";
import { toNativeBox, toPoints, workArea } from "../coordinates.ts";
import { hasArea } from "../geometry/boxes.ts";
import { inConvex, insideBoxes } from "../geometry/regions.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import { residentBox } from "../resident/state.ts";
import { layoutBox, sayItems, stackElement } from "../say/stack.ts";
import { liveLayers, mountedScene, type SceneLayer } from "../scene/layer.ts";
import { pageInk, pageWords } from "./page-words.ts";

export type Placed =
  /** Of the page beneath; `drawings` are the lines of pictures and windows. */
  | "words"
  | "controls"
  | "drawings"
  /** The scene's strokes, including those that are still to be drawn, and the loops around its own notes. */
  | "ink"
  | "loops"
  /** The things that the scene marks, and the areas that its shapes enclose. */
  | "marked"
  | "insides"
  /** Labels, notes and the written line. */
  | "labels"
  /** The line that hangs at a mark. */
  | "caption"
  /** The subtitle and the steps' bar. */
  | "bottom"
  | "cards"
  /** The menu bar, and the Dock or taskbar. */
  | "system"
  | "moxel";

export interface PlacedBox extends Box {
  is: Placed;
}

export function isOfPage({ is }: PlacedBox): boolean {
  return is === "words" || is === "controls" || is === "drawings";
}

/** `about`: the place that the caller's thing belongs to. The shapes around that place are not in its way. */
export function placedBoxes(
  layer: SceneLayer,
  mayCover: readonly Placed[] = [],
  about?: Point,
): PlacedBox[] {
  const { k } = layer;
  const layers = [...new Set([layer, ...liveLayers()])];
  const strokes = layers.flatMap(({ strokeBoxes }) => strokeBoxes);
  const regions = layers
    .flatMap((each) => each.regions)
    .filter(({ corners }) => !about || !inConvex([about.x, about.y], corners));
  const native = (boxes: readonly (Box | null)[]) =>
    boxes.filter(hasArea).map((box) => toNativeBox(box, k));
  const all: [Placed, readonly Box[]][] = [
    ["words", pageWords()],
    ["controls", pieces.boardHolds?.() ? [] : page.controls],
    ["drawings", pageInk()?.lines ?? []],
    ["ink", strokes.filter(({ ownMark }) => !ownMark)],
    ["loops", strokes.filter(({ ownMark }) => ownMark)],
    ["marked", layers.flatMap(({ markAreas }) => markAreas)],
    ["insides", regions.flatMap(insideBoxes)],
    ["labels", layers.flatMap(({ chipBoxes }) => chipBoxes)],
    ["caption", native([hangingCaptionBox()])],
    ["bottom", native(bottomStackBoxes())],
    ["cards", native([cardStackBox()])],
    ["system", native(systemBars())],
    ["moxel", moxelBodies(k)],
  ];
  return all.flatMap(([is, boxes]) =>
    mayCover.includes(is)
      ? []
      : boxes.filter(hasArea).map(({ x, y, w, h }) => ({ x, y, w, h, is })),
  );
}

/** The subtitle makes way for the cards by itself, and the page's words are judged apart. */
const CARDS_MAY_COVER: readonly Placed[] = [
  ...(["words", "controls", "drawings", "insides"] as const),
  ...(["bottom", "cards", "system", "moxel"] as const),
];

/** Returns what the cards keep off in a scene, in window points. */
export function cardObstacles(): Box[] {
  const layer = mountedScene() ?? liveLayers()[0];
  if (!layer) return [];
  return placedBoxes(layer, CARDS_MAY_COVER).map((box) => toPoints(box, layer.k));
}

/** Returns the boxes of the resident and the teach cursor, as far as they show now. */
export function moxelBodies(k: number): Box[] {
  const cursor = page.teach?.cursorNode.getBoundingClientRect();
  return [residentBox(), cursor && rectToBox(cursor)]
    .filter(hasArea)
    .map((box) => toNativeBox(box, k));
}

function cardStackBox(): Box | null {
  const stack = stackElement();
  return stack && !stack.hidden && sayItems().length > 0 ? layoutBox(stack) : null;
}

function systemBars(): Box[] {
  const { innerWidth: w, innerHeight } = window;
  const { top, bottom } = workArea();
  return [
    { x: 0, y: 0, w, h: top },
    { x: 0, y: bottom, w, h: innerHeight - bottom },
  ];
}
