/**
 * NAME     colours: what the office is made of
 * PURPOSE  Paper, pale wood and ink, so that only the five Moxels are in strong colour.
 * SCOPE    C, SKIN_RGB, rgb, mix, cssColour. Pure.
 */
import { MOXEL_SKINS } from "../../moxel/character/skins.ts";
import type { MoxelId } from "../sim/tasks.ts";

/** Each from 0 to 1. */
export type Rgb = readonly [red: number, green: number, blue: number];

export const C = Object.freeze({
  paperLit: rgb("#f7f6f3"),
  paper: rgb("#efebe2"),
  paperShade: rgb("#ddd7ca"),
  cream: rgb("#fbf7ec"),
  wood: rgb("#e4d3b8"),
  woodLit: rgb("#eee2cd"),
  woodDark: rgb("#b89f7e"),
  ink: rgb("#262624"),
  inkLit: rgb("#3a3a37"),
  slate: rgb("#8e8b83"),
  clay: rgb("#cdb9a4"),
  leaf: rgb("#a3ab90"),
  leafDark: rgb("#7f8a72"),
  lamp: rgb("#ffe3ad"),
  turquoise: rgb(MOXEL_SKINS.turquoise),
  coral: rgb(MOXEL_SKINS.coral),
  yellow: rgb(MOXEL_SKINS.yellow),
  purple: rgb(MOXEL_SKINS.purple),
  white: rgb(MOXEL_SKINS.white),
});

export const SKIN_RGB: Readonly<Record<MoxelId, Rgb>> = Object.freeze({
  turquoise: C.turquoise,
  coral: C.coral,
  yellow: C.yellow,
  purple: C.purple,
  white: C.white,
});

export function rgb(hex: string): Rgb {
  const part = (at: number) => parseInt(hex.slice(at, at + 2), 16) / 255;
  return [part(1), part(3), part(5)];
}

/** Returns `a` at 0 and `b` at 1. */
export function mix(a: Rgb, b: Rgb, share: number): Rgb {
  const part = (i: 0 | 1 | 2) => a[i] + (b[i] - a[i]) * share;
  return [part(0), part(1), part(2)];
}

export function cssColour(colour: Rgb): string {
  return `rgb(${colour.map((part) => Math.round(part * 255)).join(" ")})`;
}
