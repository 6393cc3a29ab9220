/**
 * NAME     layout: the office's panels: screens, signs, the window and the balustrade
 * PURPOSE  Panels are textured apart from the furniture that they hang on.
 * SCOPE    Data, in world units. Corners go from the bottom left to the bottom right, then over the top.
 */
import { FLOOR, STAIRS, UP } from "../floor-plan.ts";
import type { Point3 } from "../math.ts";
import { SPOTS } from "../sim/spots.ts";
import { C, cssColour } from "./colours.ts";

export type Corners = readonly [Point3, Point3, Point3, Point3];

export const DESKS = SPOTS.filter(({ kind }) => kind === "work").map(({ id }) => id);

/** Panels stand this far off what they hang on. */
const GAP = 0.012;
const facingFront = (x0: number, x1: number, y0: number, y1: number, z: number): Corners => [
  [x0, y0, z],
  [x1, y0, z],
  [x1, y1, z],
  [x0, y1, z],
];
const onLeftWall = (z0: number, z1: number, y0: number, y1: number): Corners => {
  const x = FLOOR.left + GAP;
  return [
    [x, y0, z1],
    [x, y0, z0],
    [x, y1, z0],
    [x, y1, z1],
  ];
};

/** The monitor stands to the right of the Moxel at `x`. */
export function monitorAt(x: number): Corners {
  return facingFront(x + 0.21, x + 1.09, 1.02, 1.54, 2.05 - 0.2 + GAP);
}
export const TV = facingFront(4.28, 5.52, 0.63, 1.35, 1.5 + GAP);
export const ARCADE = facingFront(6.2, 6.76, 0.98, 1.42, 1.86 + GAP);
export const WINDOW = facingFront(2.45, 4.35, UP + 0.7, UP + 1.86, FLOOR.back + GAP);

/** Spans of x along the upper floor's front edge. */
export const GLASS: readonly (readonly [from: number, to: number])[] = [
  [STAIRS.x1 + 0.1, -2.5],
  [-2.4, 0.68],
  [0.78, 3.86],
  [3.96, 6.9],
];

export const SIGNS = Object.freeze({
  wordmark: facingFront(-1.75, 0.9, UP + 1.76, UP + 2.1, FLOOR.back + GAP),
  steps: onLeftWall(-2.75, -1.85, UP + 0.75, UP + 1.95),
  cheer: onLeftWall(-1.4, -0.5, UP + 0.75, UP + 1.95),
  out: facingFront(-1.38, -1.02, 0.18, 0.34, 5.1 + GAP),
}) satisfies Readonly<Record<string, Corners>>;

export interface SignSpec {
  /** In pixels, as are the radius and the size. */
  w: number;
  h: number;
  radius?: number;
  bg: string;
  fg: string;
  lines: readonly string[];
  /** The starting size, which shrinks until the text fits. */
  size: number;
  weight: number;
  /** Letter spacing, as a fraction of the size. */
  track?: number;
}

export const SIGN_SPECS: Readonly<Record<keyof typeof SIGNS, SignSpec>> = Object.freeze({
  wordmark: {
    w: 896,
    h: 128,
    bg: cssColour(C.paper),
    fg: cssColour(C.ink),
    lines: ["ottervale"],
    size: 128,
    weight: 800,
    track: -0.02,
  },
  steps: {
    w: 384,
    h: 512,
    radius: 18,
    bg: cssColour(C.ink),
    fg: cssColour(C.cream),
    lines: ["one", "small", "step", "at a time"],
    size: 92,
    weight: 700,
  },
  cheer: {
    w: 384,
    h: 512,
    radius: 18,
    bg: cssColour(C.wood),
    fg: cssColour(C.ink),
    lines: ["finish", "it, then", "cheer"],
    size: 92,
    weight: 700,
  },
  out: {
    w: 160,
    h: 64,
    bg: cssColour(C.cream),
    fg: cssColour(C.ink),
    lines: ["OUT"],
    size: 52,
    weight: 800,
    track: 0.08,
  },
});
