/**
 * NAME     kept-ink: what the user drew while holding the talk keys
 * PURPOSE  The user's outlines stay during the answer and disappear when speech ends.
 * SCOPE    keepInk, scheduleInkEnd (after every change of the voice), clearKeptInk
 */
import { page } from "../page-state.ts";
import { SCENE_HOLD, sceneHoldMs } from "../scene/index.ts";

let kept: SVGSVGElement | null = null;
let endTimer: ReturnType<typeof setTimeout> | undefined;

export function keepInk(layer: SVGSVGElement): void {
  clearKeptInk();
  kept = layer;
  scheduleInkEnd();
}

export function scheduleInkEnd(): void {
  const layer = kept;
  if (!layer) return;
  clearTimeout(endTimer);
  layer.classList.remove("moxel-scene-out");
  endTimer = setTimeout(() => {
    if (page.speechState.active) return scheduleInkEnd(); // a long answer
    layer.classList.add("moxel-scene-out");
    endTimer = setTimeout(clearKeptInk, SCENE_HOLD.fadeMs);
  }, sceneHoldMs(page.speechState));
}

export function clearKeptInk(): void {
  clearTimeout(endTimer);
  kept?.remove();
  kept = null;
}
