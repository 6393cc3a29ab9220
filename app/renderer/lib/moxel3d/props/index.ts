/**
 * NAME     props: what the 3D character holds, wears and stands beside
 * PURPOSE  One entry for the body, the pen cursor and the checks of clips.
 * SCOPE    Exports Moxel3DProps, and registers every prop set.
 */
import { KEEP } from "./build-cache.ts";
import { COLORS } from "./colors.ts";
import { Moxel3DPropsDay } from "./day/index.ts";
import { FX_LOOK } from "./effects.ts";
import { makeKit, SEG } from "./kit.ts";
import { createLayer } from "./layer.ts";
import { Moxel3DPropsOffice } from "./office/index.ts";
import { Moxel3DPropsPlay } from "./play/index.ts";
import { ISSUES, ITEMS, KINDS, type PropSet, register, sets } from "./registry.ts";
import { Moxel3DPropsWeek } from "./week/index.ts";
import { Moxel3DPropsWhoops } from "./whoops.ts";

export type { Kit, PartOptions } from "./kit.ts";
export type { PropLayer } from "./layer.ts";
export type { PropItem, PropKind, PropSet } from "./registry.ts";

/** Each prop set has one line here. */
const SETS: Readonly<Record<string, PropSet>> = {
  day: Moxel3DPropsDay,
  office: Moxel3DPropsOffice,
  play: Moxel3DPropsPlay,
  week: Moxel3DPropsWeek,
  whoops: Moxel3DPropsWhoops,
};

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
  FX_LOOK,
  KEEP,
  createLayer,
});
