/**
 * NAME     scene-queue: plays a scene's beats one after another
 * PURPOSE  A line is spoken while the ink that it introduces is drawn, and an older scene stops
 *          completely.
 * SCOPE    playBeats; the scene handler in this folder feeds it
 */
import type { Size } from "#page/lib/common/geometry.ts";
import { createLog } from "#page/lib/common/log.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { contextFor, type StyleContext, styleFor } from "#page/lib/moxel/ink/teach-style.ts";
import { prefetchNarrate, speakNarrate } from "../caption/narration.ts";
import { page, reducedMotion, sceneRoot } from "../page-state.ts";
import { armReveal, showWhole } from "../paint/reveal.ts";
import { rearmSceneEnd, scheduleSceneEnd } from "../scene/index.ts";
import { type InkBeat, mountScene, type SceneLayer } from "../scene/layer.ts";
import { paintMsgBalloon } from "../say/msg-balloon.ts";
import { paintShape, restartSeeds } from "../shapes/index.ts";
import { paintText } from "../text/index.ts";
import type { ScriptBeat, ScriptPoint } from "./map-beats.ts";
import { refreshTarget } from "./refresh-targets.ts";

const log = createLog("overlay");

/** How long a finished step stays before the next one replaces it. */
const STEP_REST_MS = 1400;
/** The longest that a scene waits for a mark's element to be found. */
const LOOK_MS = 1500;

export interface Playing {
  readonly id: number;
  readonly viewBox: Size;
  layer: SceneLayer;
  readonly waiting: ScriptBeat[];
  /** All the step's beats so far. */
  readonly played: ScriptBeat[];
  /** True when guiding through an app, where nothing is drawn with the pen. */
  isGuide: boolean;
  isBusy: boolean;
  /** Settles when the last line has been spoken. */
  line: Promise<void>;
  /** True once another step of the scene has replaced this one. */
  isOver: boolean;
  /** Called when the queue is empty. */
  ended: () => void;
}

export function startPlaying(id: number, viewBox: Size): Playing {
  restartSeeds();
  const layer = mountScene(sceneRoot(), id, viewBox);
  return {
    id,
    viewBox,
    layer,
    waiting: [],
    played: [],
    isGuide: page.guidedBy !== null,
    isBusy: false,
    line: Promise.resolve(),
    isOver: false,
    ended: () => scheduleSceneEnd(id),
  };
}

/** Plays until the queue is empty, including beats appended meanwhile. */
export async function playBeats(playing: Playing): Promise<void> {
  if (playing.isBusy) return;
  playing.isBusy = true;
  const isLive = () => playing.id === page.activeSceneId && !playing.isOver;
  for (let beat = playing.waiting.shift(); beat && isLive(); beat = playing.waiting.shift()) {
    try {
      await playBeat(playing, beat, isLive);
    } catch (error) {
      log.error(`a ${beat.kind} could not be drawn:`, error);
    }
    playing.played.push(beat);
  }
  playing.isBusy = false;
  if (isLive()) playing.ended();
}

async function playBeat(playing: Playing, beat: ScriptBeat, isLive: () => boolean): Promise<void> {
  const { layer, id } = playing;
  const isThere = beat.__prePainted === true;
  switch (beat.kind) {
    case "shape":
      if (beat.__unresolvedPlaceholder) return resolveLater(playing, beat, isLive);
      paintShape(layer, beat, styleFor(beat, contextOf(playing, beat)));
      return reveal(layer, isThere);
    case "point":
      paintPoint(playing, beat);
      return reveal(layer, isThere);
    case "text":
      return paintText(layer, beat)?.show(isThere ? "once" : "pace");
    case "msg":
      return paintMsgBalloon(layer, beat.text, playing.played, playing.waiting);
    case "narrate": {
      if (isThere) return;
      prefetchNarrate(beat.text, beat.lang);
      await playing.line;
      if (!isLive()) return;
      // the following ink is drawn while the line is spoken
      playing.line = speakNarrate(beat.text, id, beat.lang).then(rearmSceneEnd);
      return;
    }
    case "step": {
      if (playing.played.length === 0) return;
      await playing.line;
      await sleep(STEP_REST_MS);
      if (!isLive()) return;
      layer.svg.remove();
      sceneRoot().querySelector(".moxel-overlay-msg")?.remove();
      playing.played.length = 0;
      playing.layer = mountScene(sceneRoot(), id, playing.viewBox);
    }
  }
}

/** Infers from all of the scene's beats whether it is a lesson or shows an app. */
function contextOf({ played, waiting, layer, isGuide }: Playing, beat: ScriptBeat): StyleContext {
  return contextFor([...played, beat, ...waiting], {
    lane: page.showLane,
    session: isGuide,
    k: layer.k,
  });
}

/** The search can be slow, so the scene continues and the mark is added when found. */
function resolveLater(playing: Playing, beat: InkBeat, isLive: () => boolean): Promise<void> {
  const looked = refreshTarget(beat, playing.viewBox).then((found) => {
    if (!found || !isLive()) return undefined;
    paintShape(playing.layer, found);
    playing.played.push(found);
    return reveal(playing.layer, false);
  });
  return Promise.race([looked, sleep(LOOK_MS)]);
}

function reveal(layer: SceneLayer, isThere: boolean): Promise<void> | undefined {
  if (isThere) {
    showWhole(layer);
    return undefined;
  }
  const ms = armReveal(layer);
  return reducedMotion() ? undefined : sleep(ms);
}

/** Draws a point as a labelled ring. */
function paintPoint({ layer }: Playing, beat: ScriptPoint): void {
  if (!("x" in beat)) return;
  const { x, y, label } = beat;
  const r = 34 * layer.k;
  paintShape(layer, {
    kind: "shape",
    shape: "circle",
    coords: [
      [x, y],
      [x + r, y],
    ],
    label,
    color: "coral",
    crisp: true,
  });
}
