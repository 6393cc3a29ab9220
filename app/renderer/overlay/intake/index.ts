/**
 * NAME     intake: takes the scenes that the main process sends
 * PURPOSE  a new scene replaces the old one, and a reply that is still being written joins its own
 * SCOPE    startScenes
 */
import type { OverlayShow } from "#bridge/types/overlay.ts";
import { api } from "../bridge.ts";
import { setCaption } from "../caption/captions.ts";
import { noteShow, page, sceneRoot } from "../page-state.ts";
import { residentTalking } from "../resident/index.ts";
import { clearScene, disarmSceneEnd, rearmSceneEnd, scheduleSceneEnd } from "../scene/index.ts";
import { scheduleInkEnd } from "../selection/kept-ink.ts";
import { type DedupState, emptyDedup, filterDuplicateBeats } from "./dedup.ts";
import { mapBeats } from "./map-beats.ts";
import { type Playing, playBeats, startPlaying } from "./scene-queue.ts";
import { orientLessonSquares } from "./squares.ts";

let live: (Playing & { dedup: DedupState }) | null = null;

export function startScenes(): void {
  const ov = api();
  ov?.on("overlay:show", showScene);
  ov?.on("overlay:clear", clearScene);
  ov?.on("overlay:caption", ({ text, spoken }) => {
    setCaption(text, page.activeSceneId, spoken !== false);
    // a plain answer shows nothing else that would ever take its line down
    if (sceneRoot().childElementCount > 0 && live?.id !== page.activeSceneId)
      scheduleSceneEnd(page.activeSceneId);
  });
  ov?.on("overlay:speech-start", () => speaks(true));
  ov?.on("overlay:speech-end", () => speaks(false));
  ov?.on("overlay:cursor-tick", (at) => {
    page.pointer = at;
  });
}

function speaks(isActive: boolean): void {
  page.speechState.active = isActive;
  if (!isActive) page.speechState.endedSinceShow = true;
  residentTalking(isActive);
  rearmSceneEnd();
  scheduleInkEnd();
}

function showScene(show: OverlayShow): void {
  const joins = show.append === true && live?.id === page.activeSceneId;
  if (!joins) clearScene();
  noteShow(joins ? show : { ...show, append: false });
  if (!live || !joins) {
    live = { ...startPlaying(page.activeSceneId, show.viewBox), dedup: emptyDedup() };
  }
  const beats = orientLessonSquares(mapBeats(show), live.played, show.viewBox);
  live.waiting.push(...filterDuplicateBeats(beats, live.dedup));
  disarmSceneEnd();
  void playBeats(live);
}
