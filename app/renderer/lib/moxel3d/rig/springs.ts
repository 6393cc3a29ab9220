/**
 * NAME     springs: critically damped springs, and the springing of a whole pose
 * PURPOSE  Each channel follows its target smoothly, at any frame rate.
 * SCOPE    Exports critical and springPose.
 */
import { type ChannelName, CHANNELS, type Pose, POSE_NAMES } from "./channels.ts";
import { lerp, smoothstep } from "./maths.ts";
import type { Personality } from "./types.ts";

export interface Spring {
  x: number;
  v: number;
}

/** Every drawn channel has a spring; the gait inputs take their target as it is. */
const SPRUNG = POSE_NAMES;

/** A blend has handed over to the groups' own half-lives after this many of its own. */
const BLEND_HALF_LIVES = 5;

/** Advances the spring by the exact solution, so a long step cannot make it unstable. */
function stepCritical(spring: Spring, goal: number, halfLife: number, seconds: number): Spring {
  if (seconds <= 0) return spring;
  const rate = (2 * Math.LN2) / Math.max(halfLife, 1e-5);
  const offset = spring.x - goal;
  const slope = spring.v + offset * rate;
  const decay = Math.exp(-rate * seconds);
  spring.x = goal + (offset + slope * seconds) * decay;
  spring.v = (spring.v - slope * rate * seconds) * decay;
  return spring;
}

/** The value and speed of a spring `seconds` after it left `start` at `speed`. */
export function critical(
  start: number,
  speed: number,
  goal: number,
  halfLife: number,
  seconds: number,
): Spring {
  return stepCritical({ x: start, v: speed }, goal, halfLife, seconds);
}

interface SprungPose {
  pers: Personality;
  spring: Record<ChannelName, Spring>;
  blendT: number;
  blendHL: number;
  target: Pose;
  pose: Pose;
}

/** Moves the pose toward the target. The springs are softer just after a clip change. */
export function springPose(
  { pers, spring, blendT, blendHL, target, pose }: SprungPose,
  dt: number,
): void {
  const settled = smoothstep(blendHL, BLEND_HALF_LIVES * blendHL, blendT);
  Object.assign(pose, target);
  for (const name of SPRUNG) {
    const own = pers.springs[CHANNELS[name].group];
    pose[name] = stepCritical(
      spring[name],
      target[name],
      lerp(Math.max(blendHL, own), own, settled),
      dt,
    ).x;
  }
}

/** Puts the pose and its springs at rest on the target. */
export function snapPose({ spring, target, pose }: SprungPose): void {
  Object.assign(pose, target);
  for (const name of SPRUNG) {
    spring[name].x = target[name];
    spring[name].v = 0;
  }
}
