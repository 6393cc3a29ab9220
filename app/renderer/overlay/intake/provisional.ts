/**
 * NAME     provisional: outlines a guide's first step before the guide is drawn
 * PURPOSE  The user sees where to start as soon as the plan names it.
 * SCOPE    showProvisional, clearProvisional; the scene's first ink replaces the outline
 */
import { makeSvg } from "#page/lib/dom/make.ts";
import { sceneRoot } from "../page-state.ts";
import { showWhole } from "../paint/reveal.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import type { ScriptBeat } from "./map-beats.ts";

const CLASS = "moxel-provisional";

/** Painted on a scratch copy of the layer, so that the real mark does not have to avoid it. */
export function showProvisional(layer: SceneLayer, beats: readonly ScriptBeat[]): void {
  clearProvisional();
  const earlier = new Set(layer.svg.children);
  const scratch = { ...layer, strokeBoxes: [], chipBoxes: [], markAreas: [], marks: [] };
  for (const beat of beats) if (beat.kind === "shape") paintShape(scratch, beat);
  const painted = [...layer.svg.children].filter((node) => !earlier.has(node));
  showWhole(scratch);
  const group = makeSvg(document, "g", { class: CLASS, "data-armed": "1" });
  group.append(...painted);
  layer.svg.append(group);
}

export function clearProvisional(): void {
  sceneRoot().querySelector(`.${CLASS}`)?.remove();
}
