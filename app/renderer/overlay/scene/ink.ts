/**
 * NAME     ink: what the scene player needs from the painters
 * PURPOSE  A scene's obstacles, style and page are settled before its beats are drawn.
 * SCOPE    planInk, awaitPage, pageMapArrived, fitShape, leadFromPointer, paintBeatInstant, sceneStyleCtx
 */
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import { contextFor, type StyleContext, styleFor } from "#page/lib/moxel/ink/teach-style.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { inkScale } from "../coordinates.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { page } from "../page-state.ts";
import { paintedBy, showWhole } from "../paint/reveal.ts";
import { characterBoundsPx } from "../resident/state.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "../text/index.ts";
import { type InkBeat, liveLayers, type SceneLayer } from "./layer.ts";

/** Infers from all of a scene's beats whether it is a lesson or shows an app. */
export function sceneStyleCtx(
  beats: readonly ScriptBeat[],
  k: number,
  isGuided = page.guidedBy !== null,
): StyleContext {
  return contextFor(beats, { lane: page.showLane, session: isGuided, k });
}

/** Called when a step is mounted and when beats are appended to it, before they are drawn. */
export function planInk(
  _layer: SceneLayer,
  _added: readonly ScriptBeat[],
  _all: readonly ScriptBeat[],
): void {}

/** Resolves when the page beneath is known well enough to draw on. */
export async function awaitPage(): Promise<void> {}

/** Called after a show has brought a page map. */
export function pageMapArrived(): void {}

/** Returns the shape as it is to be painted on this page. */
export function fitShape(_layer: SceneLayer, beat: InkBeat): InkBeat {
  return beat;
}

/** Called for a step's first shape, with the place where the user is looking. */
export function leadFromPointer(
  _layer: SceneLayer,
  _from: Point,
  _beat: InkBeat,
  _context: StyleContext,
): void {}

/** Paints a beat that was already on screen, whole and without a flight. */
export function paintBeatInstant(
  layer: SceneLayer,
  beat: InkBeat | TextBeat,
  context: StyleContext,
): void {
  const paint = () => {
    if (beat.kind === "text") return void paintText(layer, beat)?.show("once");
    const fitted = fitShape(layer, beat);
    paintShape(layer, fitted, styleFor(fitted, context));
  };
  showWhole(paintedBy(layer, paint));
}

/** Moxel's boxes now, in native pixels. */
export function bodiesOnScreen(viewBox: Size): Box[] {
  const body = characterBoundsPx(inkScale(viewBox));
  return body ? [body] : [];
}

/** The labels and notes of every layer. */
export function placedBoxes(_layer: SceneLayer): Box[] {
  return liveLayers().flatMap(({ chipBoxes }) => chipBoxes);
}
