/**
 * NAME     intake: receives scenes from the main process
 * PURPOSE  A new scene replaces the old one, and a streaming reply appends to its own scene.
 * SCOPE    startScenes
 */
import type { OverlayShow } from "#bridge/types/overlay.ts";
import { isWalkthrough } from "#page/lib/moxel/script/beats/index.ts";
import { api } from "../bridge.ts";
import { setCaption } from "../caption/captions.ts";
import { page, sceneRoot } from "../page-state.ts";
import { inkScale } from "../coordinates.ts";
import { characterBoundsPx } from "../resident/state.ts";
import { residentTalking } from "../resident/index.ts";
import { clearScene, disarmSceneEnd, rearmSceneEnd, scheduleSceneEnd } from "../scene/index.ts";
import { scheduleInkEnd } from "../selection/kept-ink.ts";
import { joinWalk, startWalk, walkIsLive } from "../steps/index.ts";
import { beatContentKey, type DedupState, emptyDedup, filterDuplicateBeats } from "./dedup.ts";
import { mapBeats, type ScriptBeat } from "./map-beats.ts";
import { clearProvisional, showProvisional } from "./provisional.ts";
import { type Playing, playBeats, startPlaying } from "./scene-queue.ts";
import { orientLessonSquares } from "./squares.ts";
import { noteShow } from "./turn-state.ts";

/** The scene that is auto-playing. */
let live: Playing | null = null;
let dedup: DedupState = emptyDedup();

export function startScenes(): void {
  const ov = api();
  ov?.on("overlay:show", showScene);
  ov?.on("overlay:clear", clearScene);
  ov?.on("overlay:caption", ({ text, spoken }) => {
    setCaption(text, page.activeSceneId, spoken !== false);
    // nothing else would ever remove a plain answer's caption
    if (sceneRoot().childElementCount > 0 && live?.id !== page.activeSceneId && !walkIsLive())
      scheduleSceneEnd(page.activeSceneId);
  });
  ov?.on("overlay:speech-start", () => speaks(true));
  ov?.on("overlay:speech-end", () => speaks(false));
  ov?.on("overlay:cursor-tick", ({ x, y, run }) => {
    page.pointer = { x, y };
    const hasScene = live?.id === page.activeSceneId || walkIsLive();
    if (!hasScene && sceneRoot().childElementCount === 0) ov.cursorIdle(run);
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
  const isLed = walkIsLive();
  const playing = live?.id === page.activeSceneId ? live : null;
  const opensWalk = isWalkthrough(show.beats, show.lane) && !(isLed && show.append);
  // A model writes faster than Moxel speaks. Replacing the streamed scene with the turn's final show
  // would drop the lines that still wait, so the final show continues it.
  const endsStream = playing !== null && !show.session && (show.paintedCount ?? 0) > 0;
  const joins = !opensWalk && (endsStream || (show.append === true && (isLed || playing !== null)));
  const mapped = mapBeats(show);
  const queued = endsStream && opensWalk ? unflagUnplayed(mapped, playing) : mapped;

  if (!joins) clearScene();
  const body = characterBoundsPx(inkScale(show.viewBox));
  noteShow({ ...show, append: joins }, body ? [body] : []);
  if (!joins) dedup = emptyDedup();
  const fresh = joins ? queued.filter((beat) => !beat.__prePainted) : queued;
  if (opensWalk) return startWalk(filterDuplicateBeats(fresh, dedup), show.viewBox);
  if (joins && isLed) return joinWalk(filterDuplicateBeats(fresh, dedup));

  if (!live || !joins) live = startPlaying(page.activeSceneId, show.viewBox);
  disarmSceneEnd();
  if (show.beats.some((beat) => "provisional" in beat)) return showProvisional(live.layer, fresh);
  if (fresh.some(({ kind }) => kind === "shape" || kind === "text")) clearProvisional();
  const beats = orientLessonSquares(fresh, live.played, show.viewBox);
  live.waiting.push(...filterDuplicateBeats(beats, dedup));
  void playBeats(live);
}

/** Streamed beats that were still in the queue are neither on screen nor spoken yet. */
function unflagUnplayed(beats: readonly ScriptBeat[], { played }: Playing): ScriptBeat[] {
  const keys = new Set(played.map(beatContentKey));
  return beats.map((beat) => {
    const { __prePainted, ...unflagged } = beat;
    return keys.has(beatContentKey(beat)) ? beat : unflagged;
  });
}
