/**
 * NAME     ink: what the scene player needs from the painters
 * PURPOSE  A scene's obstacles, style and page are settled before its beats are drawn.
 * SCOPE    awaitPage, pageMapArrived, leadFromPointer, paintBeatInstant, sceneStyleCtx
 */
import {
  type Box,
  clamp,
  containsPoint,
  distanceBetween,
  growBox,
  type Point,
  type Size,
} from "#page/lib/common/geometry.ts";
import { markBox } from "#page/lib/moxel/ink/teach-play/index.ts";
import {
  asMark,
  contextFor,
  type StyleContext,
  styleFor,
} from "#page/lib/moxel/ink/teach-style.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { boardFitArrive } from "../board/index.ts";
import { inkScale } from "../coordinates.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { page, pieces } from "../page-state.ts";
import { isKitShape } from "../paint/clean-ink.ts";
import { drawCursorArrow } from "../paint/cursor-arrow.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import {
  awaitPageWords,
  finishPageWordWaits,
  PAGE_WORDS_WAIT_MS,
  pageWords,
} from "../paint/page-words.ts";
import { moxelBodies } from "../paint/placed-boxes.ts";
import { armReveal, paintedBy, showWhole } from "../paint/reveal.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "../text/index.ts";
import { type InkBeat, mountedScene, type SceneLayer } from "./layer.ts";

const ARROW_GAP_PT = 4;

/** Infers from all of a scene's beats whether it is a lesson or shows an app. */
export function sceneStyleCtx(
  beats: readonly ScriptBeat[],
  k: number,
  isGuided = page.guidedBy !== null,
): StyleContext {
  return contextFor(beats, { lane: page.showLane, session: isGuided, k });
}

/** Resolves when the page beneath is known well enough to draw on. */
export async function awaitPage(): Promise<void> {
  await awaitPageWords(PAGE_WORDS_WAIT_MS, true);
}

/** Called after a show has brought a page map. */
export function pageMapArrived(): void {
  const layer = mountedScene();
  if (layer) planSceneInk(layer);
  finishPageWordWaits();
}

/**
 * Draws an arrow from where the user is looking to a step's first mark. A lesson needs none, and
 * neither does a mark that is an arrow itself. It is left out where it would strike through words.
 */
export function leadFromPointer(
  layer: SceneLayer,
  from: Point,
  beat: InkBeat,
  context: StyleContext,
): void {
  const isArrow = (beat.parts ?? [beat]).some(({ shape }) => shape === "arrow");
  const box = markBox(beat);
  if (context.lane === "teach" || context.walkthrough || isArrow || !box) return;
  // Aimed at the nearest side, so that the head stops short of a large mark too.
  const { x, y, w, h } = growBox(box, ARROW_GAP_PT * layer.k);
  const to = { x: clamp(from.x, x, x + w), y: clamp(from.y, y, y + h) };
  if (crossesWords(from, to, layer.k)) return;
  drawCursorArrow(layer, from, to);
  armReveal(layer);
}

function crossesWords(from: Point, to: Point, k: number): boolean {
  const words = pageWords().map((word) => growBox(word, 2 * k));
  const steps = Math.ceil(distanceBetween(from, to) / (6 * k));
  for (let i = 1; i < steps; i++) {
    const t = i / steps;
    const at = { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t };
    if (words.some((word) => containsPoint(word, at))) return true;
  }
  return false;
}

/** Paints a beat that was already on screen, whole and without a flight. */
export function paintBeatInstant(
  layer: SceneLayer,
  beat: InkBeat | TextBeat,
  context: StyleContext,
): void {
  const paint = () => {
    if (beat.kind === "text") return void paintText(layer, beat);
    paintShape(layer, streamedAsShown(fitOwnInkMark(layer, beat), context));
  };
  const fit = boardFitArrive(beat, layer);
  fit?.start();
  showWhole(paintedBy(layer, paint));
  fit?.done();
}

/** With Moxel Life on, a free shape over an app was shown as a mark. */
function streamedAsShown(beat: InkBeat, context: StyleContext): InkBeat {
  const wasMark = pieces.lifeTeachOn?.() && !isKitShape(beat) && styleFor(beat, context) !== "pen";
  return (wasMark && asMark(beat)) || beat;
}

/** Moxel's boxes now, in native pixels. */
export function bodiesOnScreen(viewBox: Size): Box[] {
  return moxelBodies(inkScale(viewBox));
}
