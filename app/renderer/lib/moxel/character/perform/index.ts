/**
 * NAME     perform: Moxel acts out what a video job is really doing
 * PURPOSE  A long edit is visible at a glance, without a progress bar.
 * SCOPE    The public exports of this folder.
 */
import type { DayState, Extension } from "../world/index.ts";
import { PERFORMED } from "./props.ts";
import { createStage } from "./stage.ts";
import { performanceFor } from "./tables.ts";

export type { Stage, StageOptions } from "./stage.ts";
export type { Performance, PerformanceKey } from "./tables.ts";

const STATES: readonly DayState[] = Object.entries(PERFORMED).map(([id, { loop }]) =>
  Object.freeze({ id, motion: id, loop, dur: 30, held: id }),
);
const HELD = Object.fromEntries(
  Object.entries(PERFORMED).map(([id, { props = [] }]) => [id, props]),
);

/** Returns the ids that it added: none on a repeat. */
function install(world: { extend(extension: Extension): string[] }): string[] {
  return world.extend({ states: STATES, held: HELD, motions: PERFORMED });
}

export const MoxelPerform = Object.freeze({ STATES, HELD, install, performanceFor, createStage });
