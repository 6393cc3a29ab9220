/**
 * NAME     team-welcome: Moxel introduces the team on the screen
 * PURPOSE  The overlay plays it in 2D; a 3D player can draw the same plan.
 * SCOPE    The public exports of this folder.
 */
import { MOXEL_GLYPH_VB, MOXEL_RIG } from "../character/rig.ts";
import { worldOf } from "./geometry.ts";
import { plan, SAMPLE, sceneFor, SCENES } from "./planner.ts";
import { teamFor } from "./team.ts";
import { HANDBACK_MS, play } from "./player.ts";
import { partsAt, WALK } from "./pose.ts";
import { evalAt } from "./track.ts";
import { VOICE_WAIT_MS } from "./voice-clock.ts";

export const MoxelTeamWelcome = Object.freeze({
  plan,
  evalAt,
  worldOf,
  teamFor,
  sceneFor,
  partsAt,
  WALK,
  SCENES,
  SCENE_NAMES: Object.keys(SCENES),
  SAMPLE,
  play,
  HANDBACK_MS,
  VOICE_WAIT_MS,
  /** The line of the feet, as a fraction of the drawing's height. */
  FEET_FRAC: MOXEL_RIG.feet.y / MOXEL_GLYPH_VB.h,
});
