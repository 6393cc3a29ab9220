/**
 * NAME     live: creates a character, starts its clips and steps it
 * PURPOSE  Runs the layers of the rig in order and leaves the pose to draw.
 * SCOPE    Exports createMoxel, setClip, seek and step. No page, no timers.
 * NOTES    The same seed and the same steps give the same poses.
 */
import { seededRandom } from "../../moxel/ink/hand-drawn.ts";
import { CHANNEL_NAMES, CHANNELS, perChannel, restPose } from "./channels.ts";
import { stepSecondary } from "./follow-through.ts";
import { buildTables, type GaitTables, tabAt } from "./gait.ts";
import { groundContact } from "./ground.ts";
import { applyBreath, blinkFactor, stepGaze, stepHabits } from "./life-layers.ts";
import { stepDrop, stepRegroup } from "./lift-drop.ts";
import { clamp, D2R, hashStr, wrapDeg } from "./maths.ts";
import { snapPose, springPose } from "./springs.ts";
import type { FloorPoint, LiveMoxel } from "./state.ts";
import { collectSymbols, fireEffects } from "./symbols.ts";
import { evalTarget } from "./target.ts";
import type { Clip, Personality } from "./types.ts";

export interface StepOptions {
  /** Clamps the final pose into the channels' limits. */
  clamp?: boolean;
  /** Gives the exact target, without springs or follow-through. */
  scrub?: boolean;
}

const REGROUP_DISTANCE = 0.04;
const LONG_AGO_S = 9;

/** Stands in until a clip is set, so that a character without one can still be stepped and lifted. */
const NO_CLIP: Clip = {
  id: "",
  name: "",
  category: "",
  duration: 1,
  loop: false,
  layers: {},
  keys: {},
};

export function createMoxel(
  pers: Personality,
  { seed = hashStr(pers.id), x = 0, z = 0 }: { seed?: number; x?: number; z?: number } = {},
): LiveMoxel {
  const pose = { ...restPose(), "root.x": x, "root.z": z };
  const still = () => ({ x: 0, v: 0 });
  // The first times differ by seed, so the characters of one page do not blink in step.
  const spread = seed >>> 0;
  return {
    pers,
    clip: null,
    tab: null,
    tau: 0,
    life: 0,
    loop: true,
    ended: false,
    home: { x, z },
    base: { x, z, yaw: 0 },
    phaseOff: 0,
    spring: perChannel((name) => ({ x: pose[name], v: 0 })),
    blendT: LONG_AGO_S,
    blendHL: pers.springs.blend,
    world: { x, y: 0, z, yaw: 0 },
    sec: { hp: still(), hr: still(), nub: still(), dip: still() },
    prev: null,
    prevRawY: 0,
    prevRawVy: 0,
    prevStep: 0,
    rng: seededRandom(seed),
    blink: { t0: -LONG_AGO_S, next: 0.8 + (spread % 1000) / 600, queue: [], slow: 1 },
    gaze: { t0: -LONG_AGO_S, dur: 0, ex: 0, ey: 0, next: 1.2 + (spread % 700) / 500, pair: 0 },
    habit: { g: null, t0: 0, next: 2.5 + (spread % 900) / 400, w: 0 },
    fx: [],
    symbols: [],
    pose,
    target: { ...pose },
    regroup: null,
    phys: null,
    dropped: false,
    mix: { voice: null, add: {}, lookHeld: false },
  };
}

/** Starts a clip where the character stands, or with `regroup` after it has run back to its mark. */
export function setClip(
  moxel: LiveMoxel,
  clip: Clip,
  { faceFront = true, regroup = false } = {},
): void {
  const { world, home, spring } = moxel;
  const runsHome = regroup && Math.hypot(world.x - home.x, world.z - home.z) > REGROUP_DISTANCE;
  moxel.regroup = runsHome ? { x: world.x, z: world.z, vx: 0, vz: 0, t: 0, ph: 0 } : null;
  moxel.base = runsHome
    ? { ...home, yaw: 0 }
    : { x: world.x, z: world.z, yaw: faceFront ? 0 : world.yaw };
  moxel.clip = clip;
  moxel.tab = buildTables(clip, moxel.pers);
  moxel.tau = 0;
  moxel.phaseOff = 0;
  moxel.ended = false;
  moxel.blendT = 0;
  moxel.prev = null;
  // Angles take the short way to the new start.
  spring["root.flip"].x = wrapDeg(spring["root.flip"].x);
  spring["root.bank"].x = wrapDeg(spring["root.bank"].x);
  spring["root.yaw"].x = moxel.base.yaw + wrapDeg(spring["root.yaw"].x - moxel.base.yaw);
}

/** Jumps to a clip time. Nothing that is jumped over fires: no effect, landing or footfall. */
export function seek(moxel: LiveMoxel, t: number): void {
  moxel.tau = clamp(t, 0, moxel.clip?.duration ?? 0);
  moxel.prev = null;
}

export function step(moxel: LiveMoxel, dt: number, options: StepOptions = {}): void {
  const { pers, pose, target, mix, world } = moxel;
  const clip = moxel.clip ?? NO_CLIP;
  const tab = moxel.tab ?? buildTables(clip, pers);
  const isCarried = moxel.phys !== null;
  moxel.life += dt;
  moxel.blendT += dt;
  moxel.fx.length = 0;
  if (moxel.regroup) moxel.tau = 0;
  else if (moxel.clip) advanceClock(moxel, clip, tab, dt);

  evalTarget(clip, pers, tab, moxel.tau, moxel.phaseOff, target, mix.voice);
  if (clip.layers.gaze && !mix.lookHeld) stepGaze(moxel, target, moxel.life);
  if (clip.layers.breath) applyBreath(target, clip.breath, moxel.life);
  stepHabits(moxel, target, clip.layers.idle === true, moxel.life, dt);
  placeTarget(moxel, tab, dt);

  if (options.scrub) snapPose(moxel);
  else springPose(moxel, dt);
  // These come after the springs, which would soften a blink and smooth the offsets twice.
  if (clip.layers.blink) pose["eyes.sy"] *= blinkFactor(moxel, moxel.life);
  for (const name of CHANNEL_NAMES) pose[name] += mix.add[name] ?? 0;

  if (options.scrub) moxel.prev = null;
  else stepSecondary(moxel, pose, { x: pose["root.x"], z: pose["root.z"] }, dt);
  groundContact(pose);
  if (options.clamp) {
    for (const name of CHANNEL_NAMES) {
      // The limit is for clips. The pointer carries the character across a whole screen.
      if (isCarried && name === "root.x") continue;
      pose[name] = clamp(pose[name], CHANNELS[name].min, CHANNELS[name].max);
    }
  }
  collectSymbols(moxel, clip, moxel.tau);
  world.x = pose["root.x"];
  world.y = pose["root.y"];
  world.z = pose["root.z"];
  world.yaw = pose["root.yaw"];
}

/** Moves clip time on and fires the effects that it passes. */
function advanceClock(moxel: LiveMoxel, clip: Clip, tab: GaitTables, dt: number): void {
  const from = moxel.tau;
  // Pointing keeps time with the app's pointing code, whatever the personality.
  const to = from + dt * (clip.drive ? 1 : moxel.pers.tempo);
  const [start, end] = clip.cycle ?? [0, clip.duration];
  const loops = moxel.loop && clip.loop && from <= end;
  moxel.ended = !loops && to >= clip.duration;
  if (!loops || to <= end) {
    moxel.tau = Math.min(to, clip.duration);
    if (moxel.tau > from) fireEffects(moxel, clip, from, moxel.ended ? Infinity : to);
    return;
  }
  const laps = Math.max(1, Math.floor((to - start) / (end - start)));
  moxel.tau = Math.max(start, to - laps * (end - start));
  fireEffects(moxel, clip, from, end);
  fireEffects(moxel, clip, start, laps > 1 ? end : moxel.tau);
  // A looping walk carries on from where the lap ended, in mid-stride.
  const gained = (column: "gx" | "gz" | "phase") =>
    laps * (tabAt(tab, column, end) - tabAt(tab, column, start));
  Object.assign(moxel.base, fromBase(moxel, gained("gx"), gained("gz")));
  moxel.phaseOff += gained("phase");
}

/** Turns the target's root from the clip's frame into a place on the floor. */
function placeTarget(moxel: LiveMoxel, tab: GaitTables, dt: number): void {
  const { target, base, tau } = moxel;
  const wanted = fromBase(
    moxel,
    target["root.x"] + tabAt(tab, "gx", tau),
    target["root.z"] + tabAt(tab, "gz", tau),
  );
  const place = { ...wanted };
  if (!moxel.phys) stepRegroup(moxel, target, place, dt);
  else if (stepDrop(moxel, target, place, dt) === "done") {
    moxel.phys = null;
    moxel.dropped = true;
    // The clip goes on from the landing place.
    base.x += place.x - wanted.x;
    base.z += place.z - wanted.z;
  }
  target["root.x"] = place.x;
  target["root.z"] = place.z;
  target["root.yaw"] += base.yaw;
}

function fromBase({ base }: LiveMoxel, x: number, z: number): FloorPoint {
  const cos = Math.cos(base.yaw * D2R);
  const sin = Math.sin(base.yaw * D2R);
  return { x: base.x + x * cos + z * sin, z: base.z + z * cos - x * sin };
}
