/**
 * NAME     cup-flight: the way of the runner's cup
 * PURPOSE  Somebody throws the cup to Moxel, who drinks and throws it away backwards.
 * SCOPE    Exports cupFlight. In the hand, the cup follows the keys of the clip.
 */
import { palmFrame, transform } from "../../clips/reach.ts";
import { runs } from "../../clips/week/running.ts";
import { lerp, smoothstep } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import { CUP } from "./tables.ts";

/** A place, and the tilt in degrees. */
export type CupPoint = readonly [x: number, y: number, z: number, tilt: number];

const STEP_S = 0.04;
/** In the palm's frame: the cup stands before the fist. */
const IN_FIST: Triple = [0, -0.03, 0.045];
const THROWN_FROM: Triple = [2.5, 0.5, 0.5];
const LANDS_AT: Triple = [1.5, 0.1, -1];

/** Even steps in time from the throw to the moment at which the cup is gone. */
export function cupFlight(): CupPoint[] {
  const keys = runs.find(({ id }) => id === "wk-marathon")?.keys ?? {};
  const held = (t: number) => transform(palmFrame(keys, "R", t), IN_FIST);
  const count = Math.round((CUP.gone - CUP.from) / STEP_S);
  return Array.from({ length: count + 1 }, (_, i) => {
    const t = lerp(CUP.from, CUP.gone, i / count);
    if (t < CUP.caught) {
      const u = (t - CUP.from) / (CUP.caught - CUP.from);
      return thrown(THROWN_FROM, held(CUP.caught), u, 0.45, 14 * Math.sin(6 * u));
    }
    if (t > CUP.thrown) {
      const u = (t - CUP.thrown) / (CUP.gone - CUP.thrown);
      return thrown(held(CUP.thrown), LANDS_AT, u, 0.6, 400 * u);
    }
    // Tipped toward the face for the drink.
    const tipped = smoothstep(3, 3.2, t) * (1 - smoothstep(3.65, 3.85, t));
    return [...held(t), -52 * tipped];
  });
}

function thrown(from: Triple, to: Triple, u: number, height: number, tilt: number): CupPoint {
  const arc = 4 * height * u * (1 - u);
  return [lerp(from[0], to[0], u), lerp(from[1], to[1], u) + arc, lerp(from[2], to[2], u), tilt];
}
