/**
 * NAME     wave: the resident's hello
 * PURPOSE  Moxel waves once when the app opens, whichever body and life are in use.
 * SCOPE    Exports residentGreetWave.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { reducedMotion } from "../page-state.ts";
import { resident, residentIsPresent } from "./state.ts";

/** The 1.8 s animation in moxel.css, and a little rest. */
const WAVE_MS = 1_900;

let isWaving = false;

/** Returns whether Moxel waves. */
export function residentGreetWave(): boolean {
  const { element, director, body3d, world } = resident;
  if (!element || !residentIsPresent() || resident.asleep || reducedMotion()) return false;
  if (director) return attempt(() => director.greet()) === true;
  if (body3d) return attempt(() => body3d.mind.playOnce("wave-hello")) === true;
  if (!world || isWaving) return false;

  isWaving = true;
  const settleMs = Math.max(0, attempt(() => world.settle()) ?? 0);
  setTimeout(() => element.classList.add("mw-wave"), settleMs);
  setTimeout(() => {
    isWaving = false;
    element.classList.remove("mw-wave");
    if (resident.world === world && residentIsPresent() && !resident.asleep) {
      attempt(() => world.start());
    }
  }, settleMs + WAVE_MS);
  return true;
}
