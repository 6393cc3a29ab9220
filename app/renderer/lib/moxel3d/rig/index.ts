/**
 * NAME     rig: the pose rig of the 3D character
 * PURPOSE  One entry for the mind, the body, the props and the clip files.
 * SCOPE    Exports the page-wide object MoxelRig3D and the rig's types.
 */
import { CHANNEL_NAMES, CHANNELS, POSE_NAMES, restPose } from "./channels.ts";
import { driveValue, solveDrive, useApp } from "./drive.ts";
import { applyGait, buildTables, gaitRate } from "./gait.ts";
import { DROP, endLift, startLift } from "./lift-drop.ts";
import { createMoxel, seek, setClip, step } from "./live.ts";
import { D2R } from "./maths.ts";
import { DIM, headFrontZ, LEG } from "./measures.ts";
import {
  compose,
  computeNodes,
  eyeLids,
  invertRigid,
  mul,
  NODE_NAMES,
  NODE_PARENTS,
  perNode,
} from "./nodes.ts";
import { EASE, mainHand, propsOf, sampleChannel, sampleClip, sampleKeys } from "./sampling.ts";
import { applyStyle, applyVoice, evalTarget } from "./target.ts";

export type { ChannelName, Pose } from "./channels.ts";
export type { Matrix, NodeName, Nodes } from "./nodes.ts";
export type * from "./state.ts";
export type * from "./types.ts";

export const MoxelRig3D = Object.freeze({
  CHANNELS,
  CHANNEL_NAMES,
  POSE_NAMES,
  restPose,
  EASE,
  sampleKeys,
  sampleChannel,
  sampleClip,
  propsOf,
  mainHand,
  DIM,
  LEG,
  D2R,
  NODE_NAMES,
  NODE_PARENTS,
  perNode,
  compose,
  mul,
  invertRigid,
  computeNodes,
  headFrontZ,
  eyeLids,
  createMoxel,
  setClip,
  seek,
  step,
  buildTables,
  evalTarget,
  solveDrive,
  driveValue,
  applyStyle,
  applyGait,
  applyVoice,
  gaitRate,
  useApp,
  DROP,
  startLift,
  endLift,
});
