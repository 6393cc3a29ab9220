/**
 * NAME     groups: finds the pixels that show a picture's greys and its skin
 * PURPOSE  A blue wall says nothing about the light. Greys show the cast, and faces show whether a grade looks natural.
 * SCOPE    Pure.
 */
import { displayToLab, hueOf } from "./lab.ts";
import type { Vec3 } from "./matrix.ts";
import type { PixelPool } from "./pool.ts";

export interface Pixels {
  rgb: Float32Array;
  /** L*, a*, b* of each pixel. */
  lab: Float32Array;
  n: number;
}

const CLIP = { low: 0.01, high: 0.99 };
/** `pool` is the share of the greyest mid-tones that shows the cast; `share` that of the neutrals. */
const NEUTRAL = { L: [25, 80], pool: 0.2, cast: 18, share: 0.2, chroma: 5 } as const;
const SKIN = { h: [20, 75], C: [10, 55], L: [25, 90] } as const;

export function pixelsOf({ rgb, n }: Pick<PixelPool, "rgb" | "n">): Pixels {
  const lab = new Float32Array(n * 3);
  const colour: Vec3 = [0, 0, 0];
  for (let i = 0; i < n * 3; i += 3)
    lab.set(displayToLab(rgb[i] ?? 0, rgb[i + 1] ?? 0, rgb[i + 2] ?? 0, colour), i);
  return { rgb, lab, n };
}

/** Leaves out what is too dark or too bright to have a colour. */
export function usableOf({ rgb, n }: Pixels): number[] {
  return Array.from({ length: n }, (_, i) => i).filter((i) => {
    const own = rgb.subarray(i * 3, i * 3 + 3);
    return Math.max(...own) < CLIP.high && Math.min(...own) > CLIP.low;
  });
}

/** Finds the mid-tones that a cast alone gives their colour. None when the cast is too strong to tell. */
export function neutralsOf({ lab }: Pixels, usable: readonly number[]): number[] {
  const midTones = usable.filter((i) => isWithin(NEUTRAL.L, lab[i * 3] ?? 0));
  if (midTones.length === 0) return [];
  const distance = (i: number, a: number, b: number) =>
    Math.hypot((lab[i * 3 + 1] ?? 0) - a, (lab[i * 3 + 2] ?? 0) - b);
  const nearest = (a: number, b: number, share: number) =>
    sortedBy(midTones, (i) => distance(i, a, b)).slice(
      0,
      Math.max(1, Math.round(midTones.length * share)),
    );

  const greyest = nearest(0, 0, NEUTRAL.pool);
  const castA = median(greyest.map((i) => lab[i * 3 + 1] ?? 0));
  const castB = median(greyest.map((i) => lab[i * 3 + 2] ?? 0));
  if (Math.hypot(castA, castB) > NEUTRAL.cast) return [];
  return nearest(castA, castB, NEUTRAL.share).filter(
    (i) => distance(i, castA, castB) <= NEUTRAL.chroma,
  );
}

/** The colour that grey things have in the pictures, as a* and b*: [0, 0] where nothing is grey. */
export function castOf(pool: Pick<PixelPool, "rgb" | "n">): [a: number, b: number] {
  const pixels = pixelsOf(pool);
  return middleOf(pixels, neutralsOf(pixels, usableOf(pixels)));
}

/** The median a* and b* of some pixels. */
export function middleOf({ lab }: Pixels, group: readonly number[]): [a: number, b: number] {
  return [
    median(group.map((i) => lab[i * 3 + 1] ?? 0)),
    median(group.map((i) => lab[i * 3 + 2] ?? 0)),
  ];
}

/** Takes the colour without the picture's cast. */
export function isSkin(L: number, a: number, b: number): boolean {
  return isWithin(SKIN.h, hueOf(a, b)) && isWithin(SKIN.C, Math.hypot(a, b)) && isWithin(SKIN.L, L);
}

export function sortedBy(list: readonly number[], key: (i: number) => number): number[] {
  return list
    .map((i): [number, number] => [key(i), i])
    .sort((a, b) => a[0] - b[0])
    .map(([, i]) => i);
}

/** The upper middle value for an even count. */
function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? 0;
}

function isWithin([low, high]: readonly [number, number], value: number): boolean {
  return value >= low && value <= high;
}
