/**
 * NAME     props: what the 3D character holds, wears and stands beside
 * PURPOSE  One entry for the body, the pen cursor and the checks of clips.
 * SCOPE    Exports Moxel3DProps, and registers every prop set.
 */
import { COLORS } from "./colors.ts";
import { makeKit, SEG } from "./kit.ts";
import { ISSUES, ITEMS, KINDS, type PropSet, register, sets } from "./registry.ts";

export type { Kit, PartOptions } from "./kit.ts";
export type { PropItem, PropKind, PropSet } from "./registry.ts";

/** Each prop set has one line here. */
const SETS: Readonly<Record<string, PropSet>> = {};

for (const [name, set] of Object.entries(SETS)) register(name, set);

export const Moxel3DProps = Object.freeze({
  makeKit,
  COLORS,
  SEG,
  KINDS,
  ITEMS,
  ISSUES,
  register,
  sets,
});
