/**
 * NAME     life: Moxel's gestures, blinks, gaze, and a face that follows the voice
 * PURPOSE  Any drawing of Moxel can be brought to life with `attach`, or posed from `createCore`.
 * SCOPE    The public exports of this folder.
 */
import { attach, of } from "./attach.ts";
import { createCore } from "./core.ts";
import { createDriver } from "./driver.ts";
import { GESTURES } from "./gestures.ts";
import { lidPolygon } from "./lids.ts";
import { createSynth, SYNTH } from "./synth-voice.ts";
import { BLINK, FEELINGS, LIMITS, LISTEN, MODES, MUTUAL, SOCIAL, THINK } from "./tables.ts";
import { SPEECH } from "./voice-line.ts";
import { WATCHDOG } from "./watchdog.ts";

export type { AttachOptions, LifeHandle } from "./attach.ts";
export type { Ownership, PartPose, RigPose } from "./channels.ts";
export type { LifeControls, LifeCore, LifeOutput, LifeState } from "./core.ts";
export type { GestureOptions } from "./gesture-run.ts";
export type { Gesture, GestureId } from "./gestures.ts";
export type { Feeling, Mode, Part, Pose } from "./tables.ts";

export const MoxelLife = Object.freeze({
  attach,
  of,
  createCore,
  createDriver,
  createSynth,
  lidPolygon,
  LIMITS,
  MODES,
  SOCIAL,
  MUTUAL,
  FEELINGS,
  GESTURES,
  BLINK,
  LISTEN,
  THINK,
  SPEECH,
  SYNTH,
  WATCHDOG,
});
