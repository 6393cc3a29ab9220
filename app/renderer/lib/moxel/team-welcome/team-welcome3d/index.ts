/**
 * NAME     team-welcome3d: draws the team's welcome in 3D
 * PURPOSE  The same scenes, with five 3D characters. If this computer cannot keep up, the 2D player goes on.
 * SCOPE    Exports play, WALK, RUN, TURN_DEG and BUDGET.
 * NOTES    One GPU context draws the five in turn, and each picture is copied into the figure's own canvas.
 */
import type { Moxel3d } from "#page/lib/moxel3d/load.ts";
import { MoxelLook, releaseContext } from "#page/lib/moxel3d/look.ts";
import { K } from "../geometry.ts";
import { perform, planFor, type Playing, type PlayOptions } from "../player.ts";
import { createFigure3d, type Figure3d } from "./figure.ts";

export { TURN_DEG, WALK } from "./figure.ts";

export interface PlayOptions3d extends PlayOptions {
  moxel3d: Moxel3d;
  /** Called instead of `onEnd` when the scene cannot go on in 3D. */
  onFallback: (handOver: { at: number; reason: string }) => void;
}

/** Five figures may cost what one may cost the resident, five times, less what they share. */
export const BUDGET = Object.freeze({ p95Ms: 12 });
/** Glyph units to a unit of the rig. */
const RIG_UNIT = 100;

/** Throws if there is no GPU context. */
export function play(options: PlayOptions3d): Playing {
  const { moxel3d, reduceMotion, skin, viewW, onFallback } = options;
  const scene = planFor(options);
  const scale = viewW / scene.W;
  const canvas = document.createElement("canvas");
  const body = moxel3d.Moxel3DBody.create(moxel3d.T, canvas, {
    ppu: K * RIG_UNIT * scale,
    skin,
    reduce: () => reduceMotion,
  });
  const budget = MoxelLook.createBudget(BUDGET);
  const figures: Figure3d[] = [];
  const lost = new AbortController();

  const playing = perform(options, scene, {
    figure(actor, now) {
      const figure = createFigure3d({
        actor,
        now,
        moxel3d,
        body,
        canvas,
        scale,
        isStill: reduceMotion,
      });
      figures.push(figure);
      return figure;
    },
    judge: (costMs, gapMs) => budget.note(costMs, gapMs),
    dispose() {
      lost.abort();
      for (const figure of figures) figure.stop();
      const { context } = body;
      body.dispose();
      releaseContext(context);
    },
    onFallback,
  });
  canvas.addEventListener("webglcontextlost", () => playing.fail("context-lost"), {
    signal: lost.signal,
  });
  return playing;
}
