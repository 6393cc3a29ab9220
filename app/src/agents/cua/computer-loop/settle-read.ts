/**
 * NAME     settle-read: reads the front app again until it is plainly the run's own
 * PURPOSE  A read made while a page loads says nothing about a step. An app that never says more is not asked again.
 * SCOPE    readScene, settleRead, READ_RANK
 */
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { readShape, type ReadShape } from "../scene-evidence/index.ts";
import { CU_LIMITS } from "./limits.ts";
import { isBrowserTarget, pause, readOr, type Run } from "./run-state.ts";

/** 0: the read cannot be used. */
export const READ_RANK: Readonly<Record<ReadShape, number>> = {
  failed: 0,
  foreign: 0,
  hollow: 0,
  bare: 1,
  "no-page": 2,
  own: 3,
};

export interface SceneReading {
  scene: AxScene | null;
  shape: ReadShape;
}

export type SettledRead =
  | { stop: true }
  | {
      /** Null when it cannot be used. */
      scene: AxScene | null;
      was: ReadShape;
      now: ReadShape | "unread";
      unread: boolean;
    };

export async function readScene(run: Run): Promise<SceneReading> {
  const scene = await readOr(run, () => run.options.capture.scene());
  const shape = readShape(scene, run.target);
  const hasNames = scene?.targets.some(({ label }) => label.trim() !== "");
  if (READ_RANK[shape] > 0 && hasNames) run.named.add(run.target.pid);
  return { scene, shape };
}

export async function settleRead(run: Run, first: SceneReading): Promise<SettledRead> {
  const { pid } = run.target;
  const isOrdinary = (shape: ReadShape): boolean =>
    shape === "no-page" ||
    (shape === "bare" && !isBrowserTarget(run.target) && !run.named.has(pid));
  const answer = ({ scene, shape }: SceneReading, unread: boolean): SettledRead => ({
    scene: READ_RANK[shape] > 0 ? scene : null,
    was: first.shape,
    now: unread ? "unread" : shape,
    unread,
  });
  const { settled } = run;
  if (isOrdinary(first.shape) && settled?.pid === pid && settled.shape === first.shape)
    return answer(first, false);

  let best = first;
  for (let again = 0; again < CU_LIMITS.sceneRetries && best.shape !== "own"; again++) {
    if (again > 0 && !(await pause(run, CU_LIMITS.sceneRetryMs))) return { stop: true };
    const next = await readScene(run);
    if (READ_RANK[next.shape] > READ_RANK[best.shape]) best = next;
  }
  if (run.signal.aborted) return { stop: true };
  const unread = READ_RANK[best.shape] === 0 || (best.shape === "bare" && !isOrdinary(best.shape));
  run.settled = !unread && isOrdinary(best.shape) ? { pid, shape: best.shape } : null;
  return answer(best, unread);
}
