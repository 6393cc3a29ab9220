/**
 * NAME     prng: the office's seeded random numbers
 * PURPOSE  The same seed gives the same afternoon, so a picture or a fault can be repeated.
 * SCOPE    Exports prng and Random.
 * NOTES    The order of draws is behaviour: an added draw changes everything after it.
 */
import { seededRandom } from "../../moxel/ink/hand-drawn.ts";

export type Random = () => number;

/** Returns a function that draws from 0 up to 1. */
export function prng(seed: number): Random {
  return seededRandom(seed);
}
