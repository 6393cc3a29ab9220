/**
 * NAME     steps: an answer that leads through a task, one step at a time
 * PURPOSE  the user does each step on the real control, in their own time; he rings it, says it and waits
 * SCOPE    startSteps; startWalk and joinWalk for the scenes' intake; forceAdvance, forceBack, forceDone
 * NOTES    while a step is being found and drawn, a press counts for nothing: it was meant for the step before
 */
import type { Size } from "#page/lib/common/geometry.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { api, tell } from "../bridge.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { followsElement, refreshTarget } from "../intake/refresh-targets.ts";
import { type Playing, playBeats, startPlaying } from "../intake/scene-queue.ts";
import { page, pieces, sceneRoot } from "../page-state.ts";
import { clearScene } from "../scene/index.ts";
import type { InkBeat } from "../scene/layer.ts";
import { _renderWalkControls } from "./controls.ts";

/** What a click opened needs a moment to stand still. */
const WALK_SETTLE_MS = 450;
const WALK_LOOK_AGAIN_MS = 1500;
/** Looks that found nothing before the step is given up. */
const WALK_REFIND_MISSES = 3;
/** Native pixels. */
const WALK_HIT_RADIUS_PX = 64;
const HIT_RADIUS_MOST = 160;

interface Walk {
  readonly sceneId: number;
  readonly viewBox: Size;
  readonly steps: ScriptBeat[][];
  index: number;
  /** Of the step that stands. */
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
    refind ? void _walkRefind() : forceAdvance({ settle: true }),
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

/** More of the reply has come. */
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

/** `settle`: a click on the step's own control brought it on. */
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
  tell((ov) => ov.overlayWalkStep({ live: false, done: true }));
  walk = null;
  clearScene();
}

/** The scene goes, and its steps with it. */
function dropWalk(): void {
  if (!walk) return;
  leaveStep(walk);
  walk = null;
  tell((ov) => ov.overlayWalkStep({ live: false }));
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
  sceneRoot().replaceChildren();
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
    await sleep(WALK_LOOK_AGAIN_MS); // a slow window comes without another click
    if (of.playing === playing) void _walkRefind({ counts: false });
  }
}

/** On the screen as it is now; where it isn't, its place is kept for later. */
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

/** All of it is drawn and said: a step on a control waits for the user, any other one makes way. */
async function stepPlayed(of: Walk, playing: Playing): Promise<void> {
  await playing.line;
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
  tell((ov) => ov.overlayWalkStep(report));
}

function renderControls(of: Walk): void {
  _renderWalkControls(of.index, of.steps.length, {
    back: forceBack,
    next: () => forceAdvance(),
    done: forceDone,
  });
}

// ---- a control that was not there yet -------------------------------------------------------------------------------

/** `counts`: the user clicked somewhere, which should have brought it up. */
export async function _walkRefind({ counts = true } = {}): Promise<void> {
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
