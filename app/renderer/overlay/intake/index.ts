/**
 * NAME     intake: receives scenes from the main process
 * PURPOSE  A new scene replaces the old one, and a streaming reply appends to its own scene.
 * SCOPE    startScenes
 */
import type { OverlayShow } from "#bridge/types/overlay.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { isWalkthrough } from "#page/lib/moxel/script/beats/index.ts";
import { asArrived } from "../board/index.ts";
import { api } from "../bridge.ts";
import { applyCaption, removeCaption, shownCaption } from "../caption/captions.ts";
import { inkScale } from "../coordinates.ts";
import { cursorPivot } from "../cursor/node.ts";
import { mountTeachCursor } from "../cursor/teach-cursor.ts";
import { pieces } from "../registry.ts";
import { isLiveScene, page } from "../page-state.ts";
import { moxelBodies } from "../paint/placed-boxes.ts";
import { residentTalking } from "../resident/index.ts";
import {
  clearScene,
  disarmSceneEnd,
  isSceneFading,
  rearmSceneEnd,
  returnResident,
  scheduleSceneEnd,
  tearDownScene,
} from "../scene/index.ts";
import { pageMapArrived } from "../scene/ink.ts";
import { scheduleInkEnd } from "../selection/kept-ink.ts";
import { joinWalk, startWalk, walkIsLive } from "../steps/index.ts";
import { beatContentKey, type DedupState, emptyDedup, filterDuplicateBeats } from "./dedup.ts";
import { draws, mapBeats, type ScriptBeat } from "./map-beats.ts";
import { carryProvisional, isProvisional, showProvisional } from "./provisional.ts";
import { type Playing, playBeats, startPlaying } from "./scene-queue.ts";
import { orientLessonSquares } from "./squares.ts";
import { noteShow } from "./turn-state.ts";

/** The live scene's intake. `playing` is null for a walkthrough, which plays its own steps. */
interface Intake {
  readonly sceneId: number;
  readonly playing: Playing | null;
  readonly dedup: DedupState;
  /** The content keys of the beats as they arrived. */
  readonly received: (string | null)[];
}
let intake: Intake | null = null;

export function startScenes(): void {
  const ov = api();
  ov?.on("overlay:show", showScene);
  ov?.on("overlay:clear", () => {
    attempt(() => pieces.teamWelcomeStop?.("interrupted"));
    clearScene();
    attempt(() => pieces.boardClose?.("clear"));
  });
  ov?.on("overlay:caption", ({ text, spoken, ended }) => {
    if (ended) removeCaption(text);
    else showCaption(text, spoken === false);
  });
  ov?.on("overlay:speech-start", () => speaks(true));
  ov?.on("overlay:speech-end", () => speaks(false));
}

function liveIntake(): Intake | null {
  if (intake && !isLiveScene(intake.sceneId)) intake = null;
  return intake;
}

function speaks(isActive: boolean): void {
  const { speechState } = page;
  // Lines without sound end as well. Their caption still needs its reading time.
  const isReading = !speechState.active && shownCaption() !== null;
  speechState.active = isActive;
  if (!isActive && !isReading) speechState.endedSinceShow = true;
  rearmSceneEnd();
  attempt(() => residentTalking(isActive));
  attempt(scheduleInkEnd);
}

function showCaption(text: string, isUnheard: boolean): void {
  if (!text.trim()) return;
  if (isUnheard && isSceneFading()) clearScene();
  applyCaption(text, page.activeSceneId, isUnheard);
  if (!shownCaption()) return;
  page.speechState.endedSinceShow = false; // the line needs its reading time
  // A plain answer sends no show, so nothing else would remove its caption.
  if (liveIntake()) rearmSceneEnd();
  else scheduleSceneEnd(page.activeSceneId);
}

function showScene(sent: OverlayShow): void {
  const show = { ...sent, beats: sent.beats.filter((beat) => !isProvisional(beat)) };
  const live = liveIntake();
  if (!live && sent.append && sent.beats.length === 0) return; // the end of a turn whose scene has gone
  const isWalk = isWalkthrough(show.beats, show.lane);
  let beats = mapBeats(show);
  // A walkthrough plays its own steps, so it replaces even the scene that announced it.
  const opensWalk = isWalk && !(show.append === true && walkIsLive());
  const joins =
    live !== null && !opensWalk && (show.append === true || continuesStream(live, beats));
  const joined = joins ? live : null;
  if (joins) beats = afterStreamed(beats);
  else if (live?.playing) beats = withUnplayed(beats, live.playing.waiting.length);

  const bodies = moxelBodies(inkScale(show.viewBox));
  if (!joined) {
    const putOutlineBack = carryProvisional();
    replaceScene(show, beats);
    if (beats.some(draws)) putOutlineBack();
  }
  noteShow({ ...show, append: joins }, bodies);
  const sceneId = page.activeSceneId;
  intake = joined ?? {
    sceneId,
    playing: isWalk ? null : startPlaying(sceneId, show.viewBox, show.cursorPos),
    dedup: emptyDedup(),
    received: [],
  };
  const { playing, dedup, received } = intake;
  received.push(...beats.map(beatContentKey));
  disarmSceneEnd();
  if (playing) {
    const prior = [...playing.played, ...playing.waiting].map(asArrived);
    playing.waiting.push(
      ...filterDuplicateBeats(orientLessonSquares(beats, prior, show.viewBox), dedup),
    );
    void playBeats(playing);
  } else if (walkIsLive()) joinWalk(filterDuplicateBeats(beats, dedup));
  else startWalk(filterDuplicateBeats(beats, dedup), show.viewBox);

  if (show.occupancy) pageMapArrived();
  const provisional = sent.beats.filter(isProvisional);
  if (provisional.length > 0) showProvisional(mapBeats({ ...sent, beats: provisional }));
}

/**
 * True for a turn's last show when it repeats exactly the beats that streamed. Only its remainder
 * is then played, so that the stroke and the line in progress are not cut short.
 */
function continuesStream({ playing, received }: Intake, beats: readonly ScriptBeat[]): boolean {
  const streamed = beats.filter((beat) => beat.__prePainted).map(beatContentKey);
  if (!playing || streamed.length === 0) return false;
  // An acknowledgement may have come before them.
  const last = received.slice(-streamed.length);
  return streamed.every((key, at) => key === last[at]);
}

/** Also drops the title of the step that streamed, which would otherwise erase that step's ink. */
function afterStreamed(beats: readonly ScriptBeat[]): ScriptBeat[] {
  return beats.slice(beats.findLastIndex((beat) => beat.__prePainted) + 1);
}

/** The last `count` streamed beats arrived but never began, so they still have to be played. */
function withUnplayed(beats: readonly ScriptBeat[], count: number): ScriptBeat[] {
  let begun = beats.filter((beat) => beat.__prePainted).length - count;
  return beats.map((beat) => {
    if (!beat.__prePainted || begun-- > 0) return beat;
    const unplayed = { ...beat };
    delete unplayed.__prePainted;
    return unplayed;
  });
}

/** A teach cursor that is out stays where it is, so that Moxel does not blink home in between. */
function replaceScene({ viewBox, paintedCount }: OverlayShow, beats: readonly ScriptBeat[]): void {
  const standing = page.teach && cursorPivot(page.teach.cursorNode);
  const caption = paintedCount ? shownCaption()?.textContent : null;
  tearDownScene();
  if (caption) applyCaption(caption, page.activeSceneId, true);
  if (!beats.some(draws)) returnResident();
  else if (standing) mountTeachCursor(viewBox, standing, page.activeSceneId);
}
