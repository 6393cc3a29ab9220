/**
 * NAME     play: the things of the plays
 * PURPOSE  Each play with a thing in clips/play.ts brings one of them.
 * SCOPE    Exports Moxel3DPropsPlay.
 */
import type { PropSet } from "../registry.ts";
import { kinds } from "./hand-props.ts";
import { items } from "./items.ts";

export const Moxel3DPropsPlay: PropSet = { kinds, items };
