/**
 * NAME     random: the seeded draws of Moxel's life
 * PURPOSE  A fixed seed and clock give the same motion, so a scene can be replayed.
 * SCOPE    Exports createRandom, between and coinSign.
 * NOTES    The order of draws is behaviour: an added draw changes every scene that follows it.
 */
import { seededRandom } from "../../ink/hand-drawn.ts";

export type Random = () => number;
export type Range = readonly [min: number, max: number];

const GOLDEN_RATIO_32 = 2_654_435_769;

/** Returns the seed as an unsigned 32-bit number other than 0. */
export function normalSeed(seed = 0): number {
  return Math.floor(seed) >>> 0 || GOLDEN_RATIO_32;
}

export function createRandom(seed?: number): Random {
  return seededRandom(normalSeed(seed));
}

export function between(random: Random, [min, max]: Range): number {
  return min + (max - min) * random();
}

export function coinSign(random: Random): 1 | -1 {
  return random() < 0.5 ? 1 : -1;
}
