/**
 * NAME     ink: what the scene player needs from the painters
 * PURPOSE  A scene's obstacles, style and page are settled before its beats are drawn.
 * SCOPE    awaitPage, pageMapArrived, leadFromPointer, paintBeatInstant, sceneStyleCtx
 */
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import { contextFor, type StyleContext } from "#page/lib/moxel/ink/teach-style.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { inkScale } from "../coordinates.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { page } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { awaitPageWords, finishPageWordWaits, PAGE_WORDS_WAIT_MS } from "../paint/page-words.ts";
import { moxelBodies } from "../paint/placed-boxes.ts";
import { paintedBy, showWhole } from "../paint/reveal.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "../text/index.ts";
import { type InkBeat, mountedScene, type SceneLayer } from "./layer.ts";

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

/** Called for a step's first shape, with the place where the user is looking. */
export function leadFromPointer(
  _layer: SceneLayer,
  _from: Point,
  _beat: InkBeat,
  _context: StyleContext,
): void {}

/** Paints a beat that was already on screen, whole and without a flight. */
export function paintBeatInstant(layer: SceneLayer, beat: InkBeat | TextBeat): void {
  const paint = () => {
    if (beat.kind === "text") return void paintText(layer, beat)?.show("once");
    paintShape(layer, fitOwnInkMark(layer, beat));
  };
  showWhole(paintedBy(layer, paint));
}

/** Moxel's boxes now, in native pixels. */
export function bodiesOnScreen(viewBox: Size): Box[] {
  return moxelBodies(inkScale(viewBox));
}
