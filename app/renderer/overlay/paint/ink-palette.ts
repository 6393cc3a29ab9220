/**
 * NAME     ink-palette: the inks behind the colour words of a script
 * PURPOSE  Maps any colour that a reply names to one of Moxel's own inks.
 * SCOPE    skinOfColor, MARK_SKIN, inkTextColor
 */
import type { ColorWord } from "#page/lib/moxel/script/beats/beat.ts";
import { MOXEL_SKINS } from "#page/lib/moxel/character/index.ts";
import { contrast } from "#page/lib/moxel/ink/handwriting/index.ts";

export type InkSkin = keyof typeof MOXEL_SKINS | "ink";

const INK_ANNOTATE: InkSkin = "coral";
const INK_PALETTE: Readonly<Record<ColorWord, InkSkin>> = {
  turquoise: "turquoise",
  teal: "turquoise",
  cyan: "turquoise",
  green: "turquoise",
  mint: "turquoise",
  lime: "turquoise",
  olive: "turquoise",
  coral: "coral",
  red: "coral",
  orange: "coral",
  pink: "coral",
  rose: "coral",
  salmon: "coral",
  peach: "coral",
  crimson: "coral",
  maroon: "coral",
  brown: "coral",
  yellow: "yellow",
  gold: "yellow",
  amber: "yellow",
  beige: "yellow",
  purple: "purple",
  violet: "purple",
  blue: "purple",
  navy: "purple",
  indigo: "purple",
  lavender: "purple",
  magenta: "purple",
  white: "white",
  cream: "white",
  silver: "white",
  grey: "white",
  gray: "white",
  ink: "ink",
  black: "ink",
};
const BY_NAME: ReadonlyMap<string, InkSkin> = new Map(Object.entries(INK_PALETTE));

export function skinOfColor(color: string | undefined): InkSkin {
  return BY_NAME.get(color?.trim().toLowerCase() ?? "") ?? INK_ANNOTATE;
}

/** A mark's colour by its skin. */
export const MARK_SKIN: ReadonlyMap<string, string> = new Map(Object.entries(MOXEL_SKINS));

const INK = "#0C1512";
const WHITE = "#FFFFFF";

/** The text colour with the better contrast on that fill; the dark one on a tie. */
export function inkTextColor(hex: string): string {
  if (!/^#[0-9a-f]{6}$/i.test(hex)) return WHITE;
  const [onInk, onWhite] = [contrast(hex, 0.00658), contrast(hex, 1)];
  return onInk >= onWhite ? INK : WHITE;
}
