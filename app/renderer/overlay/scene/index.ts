/**
 * NAME     scene: how a scene ends
 * PURPOSE  Ink stays while Moxel is still talking about it, then fades out together.
 * SCOPE    endGuidedScene, scheduleSceneEnd, fadeOutScene, clearScene, sceneHoldMs
 * NOTES    Clearing increments the scene id first, so that work still running for the old scene
 *          stops.
 */
import { createLog } from "#page/lib/common/log.ts";
import { flushNarrateWaiters } from "../caption/narration.ts";
import { page, pieces, sceneRoot, type SpeechState } from "../page-state.ts";
import { residentShow } from "../resident/index.ts";
import { removeLocal } from "../say/index.ts";

const log = createLog("overlay");

export const SCENE_HOLD = Object.freeze({
  capMs: 60_000,
  /** The hold is restarted when speech ends. */
  speakingMs: 600_000,
  afterVoiceMs: 2_600,
  readingMs: 12_000,
  fadeMs: 420,
});

let endTimer: ReturnType<typeof setTimeout> | undefined;
/** The scene whose end is timed, 0 for none. */
let endArmed = 0;

export function sceneHoldMs(speech: SpeechState, holdForTurn = false): number {
  if (speech.active) return SCENE_HOLD.speakingMs;
  if (holdForTurn) return SCENE_HOLD.capMs;
  return speech.endedSinceShow ? SCENE_HOLD.afterVoiceMs : SCENE_HOLD.readingMs;
}

/** Starts the end timer, once the queue has finished or a hold is released. */
export function scheduleSceneEnd(sceneId: number): void {
  if (sceneId !== page.activeSceneId || page.guidedBy !== null) return;
  clearTimeout(endTimer);
  endArmed = sceneId;
  const hold = sceneHoldMs(page.speechState, page.holdForTurn);
  endTimer = setTimeout(() => fadeOutScene(sceneId), hold);
}

/** A step stays until its session shows another one or ends. */
export function endGuidedScene(sessionId: string): void {
  if (page.guidedBy !== sessionId) return;
  page.guidedBy = null;
  fadeOutScene(page.activeSceneId);
}

/** Restarts the end timer after a change in speech, for a scene that is only waiting to end. */
export function rearmSceneEnd(): void {
  if (endArmed !== 0 && endArmed === page.activeSceneId) scheduleSceneEnd(endArmed);
}

/** Cancels the end timer because more will be drawn. */
export function disarmSceneEnd(): void {
  clearTimeout(endTimer);
  endArmed = 0;
  sceneRoot().classList.remove("moxel-scene-out");
}

export function fadeOutScene(sceneId: number): void {
  if (sceneId !== page.activeSceneId) return;
  endArmed = 0;
  sceneRoot().classList.add("moxel-scene-out");
  endTimer = setTimeout(() => {
    if (sceneId === page.activeSceneId) clearScene();
  }, SCENE_HOLD.fadeMs);
}

export function clearScene(): void {
  page.activeSceneId++;
  clearTimeout(endTimer);
  endArmed = 0;
  page.holdForTurn = false;
  page.guidedBy = null;
  const root = sceneRoot();
  root.replaceChildren();
  root.classList.remove("moxel-scene-out");
  for (const step of [
    () => pieces.dropWalk?.(),
    flushNarrateWaiters,
    () => pieces.reportControls?.(),
    () => removeLocal("note"),
    residentShow,
  ]) {
    try {
      step();
    } catch (error) {
      log.error("a scene did not clear whole:", error);
    }
  }
}
