/**
 * NAME     lift-drop: dangling from the pointer, falling, landing, and scurrying back to the mark
 * PURPOSE  The states in which physics, not the clip, decides where the character is.
 * SCOPE    Exports startLift, endLift, stepDrop and stepRegroup. The steps move `world`, the wanted place.
 */
import type { Pose } from "./channels.ts";
import { absorbLanding } from "./follow-through.ts";
import { clamp, D2R, smoothstep, TURN } from "./maths.ts";
import { critical } from "./springs.ts";
import type { FloorPoint, Lift, LiveMoxel, Vector } from "./state.ts";

/** Gravity, the pendulum's length and damping, and how far the feet hang below the hand. */
export const DROP = Object.freeze({ g: 14, L: 0.6, c: 3.5, below: 1.1 });

const MIN_HELD_Y = 0.32;
const FREE_SWING_DAMPING = 7;
const SQUINT_S = 0.16;
const SETTLE_S = 0.55;
const REGROUP_HALF_LIFE_S = 0.16;
/** The share of its speed across the floor that a falling character loses in a second, as an exponent. */
const AIR_DRAG = 8;

/** Picks the character up from its current place, also in mid-fall. */
export function startLift(moxel: LiveMoxel, hand: Vector): Lift {
  const { x, y, z } = moxel.world;
  moxel.regroup = null;
  moxel.phys = {
    t: 0,
    held: true,
    hand: { ...hand },
    pos: { x, y, z },
    prev: { x, y, z },
    lastV: { x: 0, y: 0, z: 0 },
    vel: { x: 0, y: 0, z: 0 },
    pend: { x: 0, z: 0, vx: 0, vz: 0 },
    landT: -1,
    impact: 0,
  };
  return moxel.phys;
}

/** Lets go. A throw is slowed so that it ends between two places on the x axis. */
export function endLift(lift: Lift, least = -Infinity, most = Infinity): void {
  lift.held = false;
  const farthest = lift.pos.x + lift.vel.x / AIR_DRAG;
  lift.vel.x = (clamp(farthest, least, most) - lift.pos.x) * AIR_DRAG;
}

/** Returns "done" once the character has landed and settled. */
export function stepDrop(
  moxel: LiveMoxel,
  pose: Pose,
  world: FloorPoint,
  dt: number,
): "done" | null {
  const lift = moxel.phys;
  if (!lift) return null;
  if (dt > 0) {
    lift.t += dt;
    if (lift.held) followHand(lift, dt);
    else fall(moxel, lift, dt);
    Object.assign(lift.prev, lift.pos);
  }
  poseLimbs(lift, pose);
  pose["hang.roll"] = lift.pend.x / D2R;
  pose["hang.pitch"] = -lift.pend.z / D2R;
  pose["root.y"] = lift.pos.y;
  world.x = lift.pos.x;
  world.z = lift.pos.z;
  return lift.landT > SETTLE_S ? "done" : null;
}

export function stepRegroup(moxel: LiveMoxel, pose: Pose, world: FloorPoint, dt: number): void {
  const scurry = moxel.regroup;
  if (!scurry) return;
  ({ x: scurry.x, v: scurry.vx } = critical(scurry.x, scurry.vx, world.x, REGROUP_HALF_LIFE_S, dt));
  ({ x: scurry.z, v: scurry.vz } = critical(scurry.z, scurry.vz, world.z, REGROUP_HALF_LIFE_S, dt));
  const speed = Math.hypot(scurry.vx, scurry.vz);
  scurry.t += dt;
  scurry.ph += dt * TURN * Math.min(4, 1.4 + 1.6 * speed);
  const weight = smoothstep(0.02, 0.5, speed);
  pose["legL.lift"] += 0.035 * Math.max(0, Math.sin(scurry.ph)) * weight;
  pose["legR.lift"] += 0.035 * Math.max(0, -Math.sin(scurry.ph)) * weight;
  pose["body.pitch"] += 6 * weight;
  pose["armL.swing"] += 26 * Math.cos(scurry.ph) * weight;
  pose["armR.swing"] -= 26 * Math.cos(scurry.ph) * weight;
  if (Math.hypot(scurry.x - world.x, scurry.z - world.z) < 0.01 && speed < 0.05)
    moxel.regroup = null;
  world.x = scurry.x;
  world.z = scurry.z;
}

function followHand({ hand, pos, prev, lastV, vel, pend }: Lift, dt: number): void {
  const share = 1 - Math.exp(-dt / 0.035);
  pos.x += (hand.x - pos.x) * share;
  pos.y += (Math.max(hand.y - DROP.below, MIN_HELD_Y) - pos.y) * share;
  pos.z += (hand.z - pos.z) * share;
  const raw = { x: (pos.x - prev.x) / dt, y: (pos.y - prev.y) / dt, z: (pos.z - prev.z) / dt };
  const ax = clamp((raw.x - lastV.x) / dt, -60, 60);
  const az = clamp((raw.z - lastV.z) / dt, -60, 60);
  Object.assign(lastV, raw);
  vel.x += (raw.x - vel.x) / 4;
  vel.y += (raw.y - vel.y) / 4;
  vel.z += (raw.z - vel.z) / 4;
  swing(pend, ax, az, DROP.c, dt);
}

function fall(moxel: LiveMoxel, lift: Lift, dt: number): void {
  const { pos, vel } = lift;
  swing(lift.pend, 0, 0, FREE_SWING_DAMPING, dt);
  if (lift.landT >= 0) {
    lift.landT += dt;
    return;
  }
  const kept = Math.exp(-AIR_DRAG * dt);
  vel.x *= kept;
  vel.z *= kept;
  // A fall that is faster than the rise reads as snappier.
  vel.y -= (vel.y < 0 ? 1.25 : 1) * DROP.g * dt;
  pos.x += vel.x * dt;
  pos.y += vel.y * dt;
  pos.z += vel.z * dt;
  if (pos.y > 0 || vel.y > 0) return;
  pos.y = 0;
  lift.impact = -vel.y;
  lift.landT = 0;
  absorbLanding(moxel, lift.impact, 0.0875);
}

/** A damped pendulum whose pivot accelerates by `ax` and `az`. */
function swing(pend: Lift["pend"], ax: number, az: number, damping: number, dt: number): void {
  const { g, L } = DROP;
  pend.vx += (-(g * Math.sin(pend.x) + ax * Math.cos(pend.x)) / L - damping * pend.vx) * dt;
  pend.vz += (-(g * Math.sin(pend.z) + az * Math.cos(pend.z)) / L - damping * pend.vz) * dt;
  pend.x = clamp(pend.x + pend.vx * dt, -1.1, 1.1);
  pend.z = clamp(pend.z + pend.vz * dt, -0.9, 0.9);
}

function poseLimbs({ t, held, landT, impact }: Lift, pose: Pose): void {
  if (held) {
    const kick = Math.sin(TURN * 3.1 * t);
    pose["armL.raise"] = 34 + 18 * kick;
    pose["armR.raise"] = 34 - 18 * kick;
    pose["armL.swing"] = pose["armR.swing"] = 0;
    pose["legL.lift"] = 0.02 + 0.02 * kick;
    pose["legR.lift"] = 0.02 - 0.02 * kick;
    pose["legL.stride"] = 0.05 * kick;
    pose["legR.stride"] = -0.05 * kick;
    pose["eyes.sy"] = 1.16;
    pose["eyes.sx"] = 1.05;
    pose["eyes.y"] = -0.03;
    pose["head.pitch"] = 12.6;
  } else if (landT < 0) {
    pose["armL.raise"] = pose["armR.raise"] = 64;
    pose["armL.swing"] = pose["armR.swing"] = 10;
    pose["legL.lift"] = pose["legR.lift"] = 0;
    pose["eyes.sy"] = 1.12;
    pose["body.pitch"] = -2.3;
  } else if (landT < SQUINT_S && impact > 3) {
    pose["eyes.sy"] = 0.62;
    pose["eyes.sx"] = 1.06;
  }
}
