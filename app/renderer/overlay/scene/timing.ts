/**
 * NAME     timing: frames, pauses and the job queue of a scene
 * PURPOSE  Whatever waits on behalf of a scene settles when the scene goes, and never hangs.
 * SCOPE    nextFrame, sceneTiming, layerTiming, pause, endPauses, queueTeachJob
 * NOTES    Each animation owns its frame request, so ending one never stalls another.
 */
import { createLog } from "#page/lib/common/log.ts";
import type { Timing } from "#page/lib/moxel/ink/teach-play/index.ts";
import { isLiveScene, page, reducedMotion } from "../page-state.ts";
import { isLiveLayer, type SceneLayer } from "./layer.ts";

const log = createLog("overlay");

/** A hidden window gets no display frames, so a timer stands in after this long. */
const FRAME_FALLBACK_MS = 100;

export function nextFrame(next: () => void): void {
  frameSource()(next);
}

/**
 * Returns a function that runs a callback in the next display frame. An animation takes one for all
 * of its frames: the timer then runs ten times a second, instead of being set and cleared each frame.
 */
function frameSource(): (next: () => void) => void {
  let due: (() => void)[] = [];
  let askedAt = 0;
  let frame = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function run(): void {
    const now = due;
    due = [];
    for (const next of now) {
      try {
        next();
      } catch (error) {
        log.error("a frame failed:", error);
      }
    }
  }
  function watch(): void {
    timer = undefined;
    if (due.length === 0) return;
    const left = askedAt + FRAME_FALLBACK_MS - performance.now();
    if (left > 0) {
      timer = setTimeout(watch, left);
      return;
    }
    cancelAnimationFrame(frame);
    run();
  }

  return (next) => {
    due.push(next);
    if (due.length > 1) return;
    askedAt = performance.now();
    frame = requestAnimationFrame(run);
    timer ??= setTimeout(watch, FRAME_FALLBACK_MS);
  };
}

/** Frames and clock for the drawing kit's animations. With a null id they outlive every scene. */
export function sceneTiming(sceneId: number | null): Required<Timing> {
  return {
    alive: () => sceneId === null || isLiveScene(sceneId),
    frame: frameSource(),
    now: () => performance.now(),
    reduceMotion: reducedMotion(),
  };
}

/** Also ends when the scene's next step replaces the layer. */
export function layerTiming(layer: SceneLayer): Required<Timing> {
  return { ...sceneTiming(layer.id), alive: () => isLiveLayer(layer) };
}

const pauses = new Set<() => void>();

/** Resolves true after `ms`, or false as soon as the scene is gone. */
export function pause(ms: number, sceneId: number): Promise<boolean> {
  if (!isLiveScene(sceneId)) return Promise.resolve(false);
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      pauses.delete(end);
      resolve(isLiveScene(sceneId));
    };
    const timer = setTimeout(end, ms);
    pauses.add(end);
  });
}

/** Call after the scene id has moved on. */
export function endPauses(): void {
  for (const end of pauses) end();
}

/** Runs `job` after the scene's earlier jobs, so that only one of them moves the teach cursor. */
export function queueTeachJob(sceneId: number, job: () => unknown): void {
  if (!isLiveScene(sceneId)) return;
  page.teachQueue = page.teachQueue.then(async () => {
    try {
      if (isLiveScene(sceneId)) await job();
    } catch (error) {
      log.error("a drawing job failed:", error);
    }
  });
}
