/**
 * NAME     scene: how a scene ends
 * PURPOSE  ink stays while he still talks about it, and leaves as one
 * SCOPE    endGuidedScene, scheduleSceneEnd, fadeOutScene, clearScene, sceneHoldMs
 * NOTES    the clear raises the scene's number before all else, so that whatever still runs for the old one stops
 */
import { createLog } from "#page/lib/common/log.ts";
import { flushNarrateWaiters } from "../caption/narration.ts";
import { page, pieces, sceneRoot, type SpeechState } from "../page-state.ts";
import { residentShow } from "../resident/index.ts";
import { removeLocal } from "../say/index.ts";

const log = createLog("overlay");

export const SCENE_HOLD = Object.freeze({
  capMs: 60_000,
  /** The voice's own end measures the hold anew. */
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

/** Its queue has run, or something that held it is over: its last moments are measured from now. */
export function scheduleSceneEnd(sceneId: number): void {
  if (sceneId !== page.activeSceneId || page.guidedBy !== null) return;
  clearTimeout(endTimer);
  endArmed = sceneId;
  const hold = sceneHoldMs(page.speechState, page.holdForTurn);
  endTimer = setTimeout(() => fadeOutScene(sceneId), hold);
}

/** A step stands until its session shows another one, or is over. */
export function endGuidedScene(sessionId: string): void {
  if (page.guidedBy !== sessionId) return;
  page.guidedBy = null;
  fadeOutScene(page.activeSceneId);
}

/** After a change of the voice or of a line, for a scene that only waits for its end. */
export function rearmSceneEnd(): void {
  if (endArmed !== 0 && endArmed === page.activeSceneId) scheduleSceneEnd(endArmed);
}

/** More is to be drawn: the end has to wait for it. */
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
