/**
 * NAME     cursor-lives: the face and gestures of the flying cursor nodes
 * PURPOSE  A node has at most one life, which ends with its scene or when motion is reduced.
 * SCOPE    Exports lifeCursorFor, lifeOf, lifeCursorsStop, lifeSpeaks and voiceLives.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import { type CursorLife, cursorLife } from "#page/lib/moxel/ink/teach-play/index.ts";
import { showTalking } from "../caption/narration.ts";
import { reducedMotion } from "../page-state.ts";

const lives = new Map<SVGGElement, CursorLife>();
/** Lives that have taken up a line. One that began in mid-line leaves that line to the plain bounce. */
const voiced = new WeakSet<CursorLife>();
/** Nodes whose life was stopped by the watchdog. They get no second one. */
const failed = new WeakSet<SVGGElement>();
let motionQuery: MediaQueryList | null = null;

/** Gives the node a life the first time. Returns null if it cannot have one. */
export function lifeCursorFor(node: SVGGElement): CursorLife | null {
  if (lives.has(node) || failed.has(node)) return lifeOf(node);
  const onFail = () => {
    failed.add(node);
    setTimeout(() => lifeCursorsStop(node));
  };
  const life = cursorLife<Element>(node, {
    lifeApi: MoxelLife,
    reduceMotion: reducedMotion(),
    onFail,
  });
  if (!life) return null;
  lives.set(node, life);
  watchReducedMotion();
  return life;
}

export function lifeOf(node: SVGGElement): CursorLife | null {
  return lives.get(node) ?? null;
}

function watchReducedMotion(): void {
  if (motionQuery) return;
  motionQuery = matchMedia("(prefers-reduced-motion: reduce)");
  motionQuery.addEventListener("change", ({ matches }) => {
    if (matches) lifeCursorsStop();
  });
}

/** Stops the lives of the nodes inside `within`, or all of them. */
export function lifeCursorsStop(within?: Element): void {
  for (const [node, life] of lives) {
    if (within && !within.contains(node)) continue;
    lives.delete(node);
    life.stop();
  }
  showTalking();
}

export function lifeSpeaks(node: SVGGElement): boolean {
  const life = lives.get(node);
  return life !== undefined && voiced.has(life);
}

export function voiceLives(envelope: TtsEnvelope): void {
  for (const life of lives.values()) {
    if (life.voice(envelope) === true) voiced.add(life);
  }
  showTalking();
}
