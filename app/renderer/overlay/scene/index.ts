/**
 * NAME     scene: how a scene ends
 * PURPOSE  Ink stays while Moxel is still talking about it, then fades out together.
 * SCOPE    scheduleSceneEnd, fadeOutScene, clearScene, sceneHoldMs, and who shows Moxel meanwhile
 * NOTES    Clearing increments the scene id first, so that work still running for the old scene
 *          stops.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { latinLength } from "#page/lib/common/latin-length.ts";
import { shownCaption } from "../caption/captions.ts";
import { flushNarrateWaiters, isNarrating } from "../caption/narration.ts";
import { pieces } from "../registry.ts";
import { isLiveScene, NO_SCENE, page, sceneRoot, type SpeechState } from "../page-state.ts";
import { residentAway, residentShow } from "../resident/index.ts";
import { removeLocal } from "../say/index.ts";
import { endPauses } from "./timing.ts";

export const SCENE_HOLD = Object.freeze({
  capMs: 60_000,
  afterVoiceMs: 4_000,
  readingMs: 12_000,
  /** For a long caption: about 170 words a minute. */
  readingPerCharMs: 70,
  fadeMs: 420,
});
const FADING = "moxel-scene-out";

/** First the hold before the fade, then the fade before the clear. */
let endTimer: ReturnType<typeof setTimeout> | undefined;
/** The last tail of the teach queue that was watched, and whether it has settled. */
let pen: { tail: Promise<void>; isBusy: boolean } | null = null;

/** Whatever holds a scene restarts the timer when it finishes, so those holds are only a cap. */
export function sceneHoldMs(
  speech: SpeechState,
  pointActive = false,
  holdForTurn = false,
  penBusy = false,
): number {
  if (speech.active || pointActive || holdForTurn || penBusy) return SCENE_HOLD.capMs;
  return speech.endedSinceShow ? SCENE_HOLD.afterVoiceMs : SCENE_HOLD.readingMs;
}

/** Starts or restarts the end timer. A guided step has none: it stays until its session moves on. */
export function scheduleSceneEnd(sceneId: number): void {
  if (!isLiveScene(sceneId) || page.guidedBy !== null) return;
  disarmSceneEnd();
  page.sceneEndArmed = sceneId;
  watchPen();
  const isBoard = attempt(() => pieces.boardHolds?.()) === true;
  const { speechState, pointBeatActive, searchActive, holdForTurn } = page;
  const isPointing = pointBeatActive === sceneId || searchActive === sceneId;
  const captionMs = SCENE_HOLD.readingPerCharMs * latinLength(shownCaption()?.textContent ?? "");
  const sceneMs = sceneHoldMs(speechState, isPointing, holdForTurn, pen?.isBusy);
  const hold = isBoard ? SCENE_HOLD.capMs : Math.max(sceneMs, captionMs);
  endTimer = setTimeout(() => {
    const isAtWork = speechState.active || isNarrating() || pen?.isBusy === true;
    if (isAtWork && !isBoard) scheduleSceneEnd(sceneId);
    else fadeOutScene(sceneId);
  }, hold);
}

function watchPen(): void {
  if (pen?.tail === page.teachQueue) return;
  const watched = { tail: page.teachQueue, isBusy: true };
  pen = watched;
  const settled = () => {
    watched.isBusy = false;
    if (pen === watched) rearmSceneEnd();
  };
  watched.tail.then(settled, settled);
}

/** Restarts the end timer of a scene that is only waiting to end. */
export function rearmSceneEnd(): void {
  if (page.sceneEndArmed === page.activeSceneId) scheduleSceneEnd(page.activeSceneId);
}

/** Cancels the hold or the fade, because more will be shown. */
export function disarmSceneEnd(): void {
  clearTimeout(endTimer);
  page.sceneEndArmed = NO_SCENE;
  sceneRoot().classList.remove(FADING);
}

export function endGuidedScene(sessionId: string): void {
  if (page.guidedBy !== sessionId) return;
  page.guidedBy = null;
  fadeOutScene(page.activeSceneId);
}

export function fadeOutScene(sceneId: number): void {
  if (!isLiveScene(sceneId)) return;
  disarmSceneEnd();
  attempt(() => pieces.boardSceneFaded?.());
  sceneRoot().classList.add(FADING);
  endTimer = setTimeout(clearScene, SCENE_HOLD.fadeMs);
}

export function isSceneFading(): boolean {
  return sceneRoot().classList.contains(FADING);
}

export function clearScene(): void {
  tearDownScene();
  returnResident();
}

/** Ends the live scene but leaves the resident as it is, for a show that replaces the scene. */
export function tearDownScene(): void {
  page.activeSceneId++;
  disarmSceneEnd();
  pen = null;
  page.teach = null;
  page.teachQueue = Promise.resolve();
  page.pointBeatActive = NO_SCENE;
  page.searchActive = NO_SCENE;
  page.holdForTurn = false;
  page.guidedBy = null;
  flushNarrateWaiters();
  endPauses();
  attempt(() => pieces.dropWalk?.());
  sceneRoot().replaceChildren();
  attempt(() => pieces.reportControls?.());
  attempt(() => removeLocal("note"));
  attempt(() => pieces.lifeCursorsStop?.());
}

/** Removes a step's ink and written line. Moxel, the caption and the controls stay for the next. */
export function wipeStep(): void {
  for (const part of sceneRoot().querySelectorAll(".moxel-overlay-svg, .moxel-overlay-msg")) {
    part.remove();
  }
  page.occupancy?.cells.set(page.occupancy.page);
  attempt(() => removeLocal("note"));
}

/** A cursor node now stands for Moxel, so the resident is hidden. */
export function takeResident(): void {
  attempt(() => pieces.teamWelcomeStop?.("scene"));
  attempt(residentAway);
}

/** Shows the resident again, unless something else on the page still stands for Moxel. */
export function returnResident(): void {
  const isOut =
    page.teach !== null ||
    page.pointBeatActive !== NO_SCENE ||
    attempt(() => pieces.actLayerOut?.()) === true ||
    attempt(() => pieces.teamWelcomePlaying?.()) === true;
  if (!isOut) attempt(residentShow);
}
