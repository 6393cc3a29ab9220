/**
 * NAME     follow-through: the head and ear nubs trail the body; landings and footfalls shake it
 * PURPOSE  Gives the character weight without keys.
 * SCOPE    Exports stepSecondary, which runs on the sprung pose, and absorbLanding.
 */
import type { Pose } from "./channels.ts";
import { tabAt } from "./gait.ts";
import { clamp, D2R, lerp, smoothstep } from "./maths.ts";
import { sampleChannel } from "./sampling.ts";
import type { Spring } from "./springs.ts";
import type { FloorPoint, LiveMoxel } from "./state.ts";

/**
 * With a step of 0.02 s this gives 4.8, rounded up to 5 substeps of 0.004 s.
 */
const SUBSTEPS_PER_S = 240;
const ON_FLOOR_Y = 0.004;
const MIN_LANDING_SPEED = 1;

/**
 * With dt 0 the springs and detectors stand still, yet the stored offsets are still added, so a
 * pose drawn without time passing keeps its lean.
 */
export function stepSecondary(moxel: LiveMoxel, pose: Pose, world: FloorPoint, dt: number): void {
  if (dt > 0) {
    // Must be read before driveSprings, which fills in prev.
    const continues = moxel.prev !== null;
    driveSprings(moxel, pose, world, dt);
    detectLanding(moxel, continues, dt);
    detectFootfall(moxel, continues);
  }
  const { hp, hr, nub, dip } = moxel.sec;
  // The pointing code owns the head while it drives the clip.
  if (!moxel.tab?.drive) {
    pose["head.pitch"] += clamp(hp.x, -9, 9);
    pose["head.roll"] += clamp(hr.x, -8, 8);
  }
  pose["nub.y"] += clamp(nub.x, -0.03, 0.03);
  pose["trunk.crouch"] += clamp(dip.x, -0.05, 0.03);
}

/** Sinks the trunk, shakes the nubs by `nubShare` of the impact and fires the "land" effect. */
export function absorbLanding(
  { sec, pers, fx }: LiveMoxel,
  impact: number,
  nubShare: number,
): void {
  // An impact is a downward speed turned positive. It kicks the springs' velocity, not their
  // position, so the sink builds up and recovers over the next steps.
  sec.dip.v -= impact * 0.11 * pers.follow.weight;
  sec.nub.v -= impact * nubShare * pers.follow.gain;
  fx.push({ kind: "land", at: "feet", power: clamp(impact / 6, 0, 1) });
}

function driveSprings(moxel: LiveMoxel, pose: Pose, { x, z }: FloorPoint, dt: number): void {
  const y = pose["root.y"] + pose["trunk.crouch"];
  const yaw = pose["root.yaw"] * D2R;
  const pitch = pose["body.pitch"];
  const roll = pose["body.roll"];
  // Without a previous step the current values stand in, so every speed and acceleration is 0 and
  // a fresh start gives no jolt.
  const prev = moxel.prev ?? { x, y, z, yaw, pitch, roll, vx: 0, vy: 0, vz: 0, vp: 0, vr: 0 };
  const vx = (x - prev.x) / dt;
  const vy = (y - prev.y) / dt;
  const vz = (z - prev.z) / dt;
  const vp = (pitch - prev.pitch) / dt;
  const vr = (roll - prev.roll) / dt;
  const ax = clamp((vx - prev.vx) / dt, -60, 60);
  const ay = clamp((vy - prev.vy) / dt, -80, 80);
  const az = clamp((vz - prev.vz) / dt, -60, 60);
  const ap = clamp((vp - prev.vp) / dt, -4000, 4000);
  const ar = clamp((vr - prev.vr) / dt, -4000, 4000);
  // Turns the floor acceleration into the character's own frame: at yaw 0 forward is +z, at yaw 90
  // it is +x.
  const forward = ax * Math.sin(yaw) + az * Math.cos(yaw);
  const sideways = ax * Math.cos(yaw) - az * Math.sin(yaw);
  moxel.prev = { x, y, z, yaw, pitch, roll, vx, vy, vz, vp, vr };

  const { gain, k, c, nk, nc } = moxel.pers.follow;
  const { hp, hr, nub, dip } = moxel.sec;
  integrate(hp, (-forward * 220 + ay * 35 - ap * 0.25) * gain, k, c, dt);
  integrate(hr, (sideways * 220 - ar * 0.25) * gain, k, c, dt);
  integrate(nub, -ay * 0.14 * gain, nk, nc, dt);
  // No steady force acts here; dip moves only through the kick from absorbLanding and then settles
  // back to 0.
  integrate(dip, 0, 240, 13, dt);
}

function integrate(
  spring: Spring,
  force: number,
  stiffness: number,
  damping: number,
  dt: number,
): void {
  const count = Math.max(1, Math.ceil(dt * SUBSTEPS_PER_S));
  const h = dt / count;
  for (let i = 0; i < count; i++) {
    // Velocity is updated first and the position then uses the new one; the other order would feed
    // energy into a stiff spring.
    spring.v += (force - stiffness * spring.x - damping * spring.v) * h;
    spring.x += spring.v * h;
  }
}

/** Reads the height before the springs, which would slow the last frames of every fall. */
function detectLanding(moxel: LiveMoxel, continues: boolean, dt: number): void {
  const y = moxel.target["root.y"];
  const touchesDown = continues && moxel.prevRawY > ON_FLOOR_Y && y <= ON_FLOOR_Y;
  // The speed tested is that of the step before contact, since the floor cuts the contact step
  // short. A fall at 3 units a second lands with power 0.5.
  if (touchesDown && !moxel.phys && moxel.prevRawVy < -MIN_LANDING_SPEED)
    absorbLanding(moxel, -moxel.prevRawVy, 0.05);
  moxel.prevRawVy = continues ? (y - moxel.prevRawY) / dt : 0;
  moxel.prevRawY = y;
}

function detectFootfall(moxel: LiveMoxel, continues: boolean): void {
  const { clip, tab, tau } = moxel;
  if (!clip?.layers.gait || !tab) return;
  // Each half cycle ends one foot's swing: a phase going from 3.0 to 3.2 passes pi, so the count
  // goes from 0 to 1.
  const count = Math.floor((tabAt(tab, "phase", tau) + moxel.phaseOff) / Math.PI);
  const hasStepped = continues && count !== moxel.prevStep;
  // Stored before the early return, so a step skipped for low speed is not reported later.
  moxel.prevStep = count;
  const speed = Math.abs(sampleChannel(clip.keys["gait.speed"], tau, 0));
  if (!hasStepped || speed <= 0.3 || moxel.phys) return;
  moxel.sec.nub.v -= lerp(0.06, 0.14, smoothstep(1, 2.5, speed)) * moxel.pers.follow.gain;
  if (speed <= 1.3) return;
  // The left foot swings while the phase runs from 0 to pi, so it lands as the count turns odd;
  // the right lands on even counts.
  moxel.fx.push({
    kind: "step",
    at: count % 2 === 0 ? "footR" : "footL",
    power: smoothstep(1.3, 3, speed),
  });
}
