/**
 * NAME     world: Moxel's idle day
 * PURPOSE  Keeps the character busy with everyday things instead of standing flat.
 * SCOPE    The public exports of this folder. A page that plays the day loads `world.css`.
 */
import { MOUNTS } from "../art/activity.ts";
import { clayPalette, currentSkin } from "./clay.ts";
import { createWorld, worldReducedMotion } from "./create-world.ts";
import { extend, FLOATERS, HELD, stateById } from "./library.ts";
import { hostOf } from "./scenery.ts";
import { dwellFor, pickNext, REST, STATES } from "./states.ts";

export type { DayState, HeldPart, Mount } from "../art/activity.ts";
export type { NextHook, World, WorldOptions } from "./create-world.ts";
export type { Extension } from "./library.ts";

export const MoxelWorld = Object.freeze({
  STATES,
  MOUNTS,
  HELD,
  FLOATERS,
  REST,
  hostOf,
  pickNext,
  dwellFor,
  stateById,
  extend,
  worldReducedMotion,
  currentSkin,
  clayPalette,
  createWorld,
});
