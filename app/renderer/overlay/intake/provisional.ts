/**
 * NAME     provisional: outlines a guide's first step while the answer is still coming
 * PURPOSE  The user can act at once. The scene's first real ink replaces the outline.
 * SCOPE    showProvisional, clearProvisional, isProvisional
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { sceneRoot } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { paintedBy, showWhole } from "../paint/reveal.ts";
import { mountedScene } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import type { ScriptBeat } from "./map-beats.ts";

export function isProvisional(beat: SceneBeat): boolean {
  return "provisional" in beat && beat.provisional === true;
}

/** The outline is shown whole: Moxel does not fly to it. */
export function showProvisional(beats: readonly ScriptBeat[]): void {
  const scene = mountedScene();
  if (!scene) return;
  clearProvisional();
  // With lists of its own, so that the real mark is not moved off its stand-in.
  const lists = { strokeBoxes: [], chipBoxes: [], markAreas: [], marks: [], regions: [] };
  const scratch = { ...scene, ...lists, look: { ...scene.look } };
  planSceneInk(scratch, beats);
  const added = paintedBy(scene, () => {
    for (const beat of beats)
      if (beat.kind === "shape") paintShape(scratch, fitOwnInkMark(scratch, beat));
  });
  if (added.length === 0) return;
  showWhole(added);
  scene.svg.append(makeSvg(document, "g", { class: "moxel-provisional" }, ...added));
}

export function clearProvisional(): void {
  sceneRoot().querySelector(".moxel-provisional")?.remove();
}
