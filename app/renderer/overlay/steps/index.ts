/**
 * NAME     steps: an answer that leads through a task, one step at a time
 * PURPOSE  The user does each step on the real control, in their own time. Moxel rings it, speaks
 *          the step and waits.
 * SCOPE    startSteps; startWalk and joinWalk for the scenes' intake; forceAdvance, forceBack, forceDone
 * NOTES    Presses are ignored while a step is being located and drawn, since they were meant for
 *          the previous step.
 */
import type { Size } from "#page/lib/common/geometry.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { api, sendToMain } from "../bridge.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { followsElement, refreshTarget } from "../intake/refresh-targets.ts";
import { type Playing, playBeats, startPlaying } from "../intake/scene-queue.ts";
import { page, pieces } from "../page-state.ts";
import { clearScene, wipeStep } from "../scene/index.ts";
import type { InkBeat } from "../scene/layer.ts";
import { renderWalkControls } from "./controls.ts";

/** Time for whatever a click opened to settle. */
const WALK_SETTLE_MS = 450;
const WALK_LOOK_AGAIN_MS = 1500;
/** Failed searches before the step is abandoned. */
const WALK_REFIND_MISSES = 3;
/** Native pixels. */
const WALK_HIT_RADIUS_PX = 64;
const HIT_RADIUS_MOST = 160;

interface Walk {
  readonly sceneId: number;
  readonly viewBox: Size;
  readonly steps: ScriptBeat[][];
  index: number;
  /** The playback state of the current step. */
  playing: Playing | null;
  isPainting: boolean;
  /** The step whose missing marks are being looked for; the user may move on meanwhile. */
  lookingFor: Playing | null;
  /** Its marks that are not on the screen yet. */
  pending: InkBeat[];
  misses: number;
  lastReport: StepReport | null;
}
interface StepReport {
  live: true;
  index: number;
  total: number;
  target?: { x: number; y: number };
  hitRadius?: number;
  unmarked?: true;
  viewBox: Size;
  speaking: boolean;
}

let walk: Walk | null = null;

export function startSteps(): void {
  pieces.dropWalk = dropWalk;
  api()?.on("overlay:walkthrough:advance", ({ refind }) =>
    refind ? void walkRefind() : forceAdvance({ settle: true }),
  );
}

/** The walkthrough of the live scene. */
function liveWalk(): Walk | null {
  return walk?.sceneId === page.activeSceneId ? walk : null;
}

export function startWalk(beats: readonly ScriptBeat[], viewBox: Size): void {
  walk = {
    sceneId: page.activeSceneId,
    viewBox,
    steps: intoSteps(beats),
    index: 0,
    playing: null,
    isPainting: false,
    lookingFor: null,
    pending: [],
    misses: 0,
    lastReport: null,
  };
  void _walkPaintCurrent(walk, { isFresh: true });
}

export function walkIsLive(): boolean {
  return liveWalk() !== null;
}

/** Appends more beats of a streaming reply. */
export function joinWalk(beats: readonly ScriptBeat[]): void {
  const live = liveWalk();
  if (!live) return;
  const [more = [], ...steps] = intoSteps(beats, { opens: false });
  live.steps.at(-1)?.push(...more);
  if (live.index === live.steps.length - 1 && live.playing) {
    live.playing.waiting.push(...more);
    void playBeats(live.playing);
  }
  live.steps.push(...steps);
  if (steps.length > 0) renderControls(live);
}

/** `opens`: the first beats are a step of their own, unless there are none. */
function intoSteps(beats: readonly ScriptBeat[], { opens = true } = {}): ScriptBeat[][] {
  const steps: ScriptBeat[][] = [[]];
  for (const beat of beats) {
    if (beat.kind === "step") steps.push([]);
    else steps.at(-1)?.push(beat);
  }
  return opens ? steps.filter((step) => step.length > 0) : steps;
}

// ---- moving ---------------------------------------------------------------------------------------------------------

/** `settle`: the advance came from a click on the step's own control. */
export function forceAdvance({ settle = false } = {}): void {
  const live = liveWalk();
  if (!live || live.isPainting) return;
  if (live.index >= live.steps.length - 1) return forceDone();
  live.index += 1;
  void _walkPaintCurrent(live, { settle });
}

export function forceBack(): void {
  const live = liveWalk();
  if (!live || live.isPainting || live.index === 0) return;
  live.index -= 1;
  void _walkPaintCurrent(live);
}

export function forceDone(): void {
  if (!liveWalk()) return;
  sendToMain((ov) => ov.overlayWalkStep({ live: false, done: true }));
  walk = null;
  clearScene();
}

/** Removes the scene and its steps. */
function dropWalk(): void {
  if (!walk) return;
  leaveStep(walk);
  walk = null;
  sendToMain((ov) => ov.overlayWalkStep({ live: false }));
}

function leaveStep(of: Walk): void {
  if (of.playing) of.playing.isOver = true;
  of.playing = null;
}

// ---- a step ---------------------------------------------------------------------------------------------------------

/** `isFresh`: its marks were found just now. */
async function _walkPaintCurrent(
  of: Walk,
  { isFresh = false, settle = false } = {},
): Promise<void> {
  of.isPainting = true;
  of.misses = 0;
  leaveStep(of);
  wipeStep();
  renderControls(of);
  if (settle) await sleep(WALK_SETTLE_MS);
  const step = of.steps[of.index] ?? [];
  const beats = await Promise.all(
    step.map(async (beat) => (isFresh && !isMissing(beat) ? beat : found(beat, of.viewBox))),
  );
  if (liveWalk() !== of) return;

  of.pending = beats.filter(isMissing);
  const playing = startPlaying(of.sceneId, of.viewBox);
  playing.isGuide = true;
  playing.ended = () => void stepPlayed(of, playing);
  playing.waiting.push(...beats.filter((beat) => !isMissing(beat)));
  of.playing = playing;
  of.isPainting = false;
  reportStep(of, beats.find(isMarked));
  void playBeats(playing);
  if (of.pending.length > 0) {
    await sleep(WALK_LOOK_AGAIN_MS); // a slow window may appear without another click
    if (of.playing === playing) void walkRefind({ counts: false });
  }
}

/** Resolves the beat on the current screen. An unresolved one stays as a placeholder. */
async function found(beat: ScriptBeat, viewBox: Size): Promise<ScriptBeat> {
  if (beat.kind !== "shape" || !followsElement(beat)) return beat;
  return (await refreshTarget(beat, viewBox)) ?? { ...beat, __unresolvedPlaceholder: true };
}

function isMissing(beat: ScriptBeat): beat is InkBeat {
  return beat.kind === "shape" && beat.__unresolvedPlaceholder === true;
}
function isMarked(beat: ScriptBeat): beat is InkBeat {
  return beat.kind === "shape" && !!beat.center && !isMissing(beat);
}

/**
 * Called when a step is fully drawn and spoken. A step on a control waits for the user; any other
 * advances.
 */
async function stepPlayed(of: Walk, playing: Playing): Promise<void> {
  await playing.line;
  await page.teachQueue;
  if (liveWalk() !== of || of.playing !== playing) return;
  const { lastReport: last } = of;
  const waits = last?.target !== undefined || last?.unmarked === true;
  if (!waits) return of.index < of.steps.length - 1 ? forceAdvance() : undefined;
  if (last.speaking) _walkReportStep(of, { ...last, speaking: false });
}

function reportStep(of: Walk, marked: InkBeat | undefined): void {
  const { center: target, box } = marked ?? {};
  const size = box ? Math.max(box.w, box.h) / 2 : 0;
  _walkReportStep(of, {
    live: true,
    index: of.index,
    total: of.steps.length,
    viewBox: of.viewBox,
    speaking: true,
    ...(target && {
      target,
      hitRadius: Math.min(HIT_RADIUS_MOST, Math.max(WALK_HIT_RADIUS_PX, size)),
    }),
    ...(!target && of.pending.length > 0 && { unmarked: true }),
  });
}

function _walkReportStep(of: Walk, report: StepReport): void {
  of.lastReport = report;
  sendToMain((ov) => ov.overlayWalkStep(report));
}

function renderControls(of: Walk): void {
  renderWalkControls(of.index, of.steps.length, {
    back: forceBack,
    next: () => forceAdvance(),
    done: forceDone,
  });
}

// ---- a control that was not there yet -------------------------------------------------------------------------------

/**
 * `counts`: the user clicked, which should have revealed the control, so a failure counts as a
 * miss.
 */
export async function walkRefind({ counts = true } = {}): Promise<void> {
  const live = liveWalk();
  if (!live || live.isPainting || live.pending.length === 0) return;
  const { playing, pending } = live;
  if (!playing || live.lookingFor === playing) return;
  live.lookingFor = playing;
  await sleep(WALK_SETTLE_MS);
  if (playing.isOver) return;
  const looked = await Promise.all(pending.map((beat) => refreshTarget(beat, live.viewBox)));
  if (playing.isOver || liveWalk() !== live) return;
  live.lookingFor = null;
  const there = looked.filter((beat) => beat !== null);
  if (there.length === 0) {
    if (counts) live.misses += 1;
    if (live.misses >= WALK_REFIND_MISSES) forceAdvance({ settle: true });
    return;
  }
  live.pending = pending.filter((_beat, at) => looked[at] === null);
  playing.waiting.push(...there);
  reportStep(live, there[0]);
  void playBeats(playing);
}
