/**
 * NAME     provisional: outlines a guide's first step while the answer is still coming
 * PURPOSE  The user can act at once. The scene's first real ink replaces the outline.
 * SCOPE    showProvisional, carryProvisional, clearProvisional, isProvisional
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { sceneRoot } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { paintedBy, showWhole } from "../paint/reveal.ts";
import { mountedScene, mountLayer } from "../scene/layer.ts";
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
  // A layer of its own, which a walkthrough's first step does not wipe.
  const { id, viewBox } = scene;
  const layer = mountLayer(sceneRoot(), "moxel-provisional", id, viewBox);
  layer.svg.append(...added);
  removeWithFirstInk(layer.svg);
}

/** Call before the answer replaces the scene. The returned function puts the outline back. */
export function carryProvisional(): () => void {
  const outline = sceneRoot().querySelector(".moxel-provisional");
  return () => {
    if (outline) sceneRoot().append(outline);
  };
}

/** Moxel is still on the way when the first mark's turn comes, so the outline waits for the ink itself. */
function removeWithFirstInk(outline: Element): void {
  const watcher = new MutationObserver((changes) => {
    const isInk = ({ target, addedNodes }: MutationRecord) =>
      addedNodes.length > 0 && target instanceof Element && target.matches(".moxel-overlay-svg");
    if (outline.isConnected && !changes.some(isInk)) return;
    outline.remove();
    watcher.disconnect();
  });
  watcher.observe(sceneRoot(), { childList: true, subtree: true });
}

export function clearProvisional(): void {
  sceneRoot().querySelector(".moxel-provisional")?.remove();
}
