/**
 * NAME     life-layers: blinks, glances, breath and idle habits
 * PURPOSE  Makes a clip look alive without keys.
 * SCOPE    Layers that run on the character's own clock, handed in as `now` in seconds.
 * NOTES    The order of the random draws decides how a seed replays.
 */
import type { Pose } from "./channels.ts";
import { lerp, smoothstep, TURN } from "./maths.ts";
import { addKeys } from "./sampling.ts";
import type { LiveMoxel } from "./state.ts";
import type { Clip, Range } from "./types.ts";

const BLINK_CLOSE_MS = 70;
const BLINK_OPEN_MS = 120;
const BLINK_SHUT = 0.08;
const MIN_BLINK_GAP_S = 0.9;

const WAKING_BREATH = { periodS: 3.6, depth: 1 };
const SLEEPING_BREATH = { periodS: 6, depth: 2.2 };

/** The factor on the height of the eyes. */
export function blinkFactor({ blink, pers, rng }: LiveMoxel, now: number): number {
  const { every, jitter, double, slow, hold } = pers.blink;
  if (now >= blink.next) {
    blink.t0 = now;
    blink.slow = slow;
    blink.next = now + Math.max(MIN_BLINK_GAP_S, every + (rng() - 0.5) * 2 * jitter);
    if (rng() < double) blink.queue.push(now + 0.3 * slow);
  }
  const queued = blink.queue[0];
  if (queued !== undefined && now >= queued) {
    blink.t0 = queued;
    blink.queue.shift();
  }
  const ms = ((now - blink.t0) * 1000) / blink.slow;
  if (ms < 0) return 1;
  if (ms < BLINK_CLOSE_MS) return lerp(1, BLINK_SHUT, (ms / BLINK_CLOSE_MS) ** 2);
  const opened = (ms - BLINK_CLOSE_MS - hold) / BLINK_OPEN_MS;
  if (opened < 0) return BLINK_SHUT;
  return opened < 1 ? lerp(BLINK_SHUT, 1, 1 - (1 - opened) ** 2) : 1;
}

export function stepGaze(moxel: LiveMoxel, pose: Pose, now: number): void {
  if (now >= moxel.gaze.next) startGlance(moxel, now);
  const { t0, dur, ex, ey } = moxel.gaze;
  const { ease, head } = moxel.pers.gaze;
  const u = now - t0;
  const end = dur + 0.05 + 3 * ease;
  if (u < 0 || u > end) return;
  const eyes = smoothstep(0, ease, u) * (1 - smoothstep(dur, dur + ease, u));
  const follow = head * smoothstep(0.1, 0.1 + 3 * ease, u) * (1 - smoothstep(dur + 0.05, end, u));
  pose["eyes.x"] += ex * eyes;
  pose["eyes.y"] += ey * eyes;
  pose["head.yaw"] += ex * 220 * follow;
  pose["head.pitch"] -= ey * 160 * follow;
}

/** The trunk rises; the head and arms follow a little later. */
export function applyBreath(pose: Pose, variant: Clip["breath"], now: number): void {
  const { periodS, depth } = variant === "sleep" ? SLEEPING_BREATH : WAKING_BREATH;
  const angle = (TURN * now) / periodS;
  const late = depth * Math.sin(angle - 0.6);
  pose["trunk.crouch"] += 0.004 * depth * Math.sin(angle);
  pose["head.pitch"] -= 0.5 * late;
  pose["armL.raise"] += 0.7 * late;
  pose["armR.raise"] += 0.7 * late;
}

/** A habit that is no longer allowed fades out; `dt` is the length of this step. */
export function stepHabits(
  { habit, pers, rng }: LiveMoxel,
  pose: Pose,
  allowed: boolean,
  now: number,
  dt: number,
): void {
  if (habit.g) {
    const local = now - habit.t0;
    if (local > habit.g.dur) {
      habit.g = null;
      habit.next = now + within(pers.habitEvery, rng());
      return;
    }
    habit.w = allowed ? Math.min(1, habit.w + 4 * dt) : Math.max(0, habit.w - 3 * dt);
    addKeys(pose, habit.g.keys, local, habit.w);
    if (!allowed && habit.w === 0) habit.g = null;
    return;
  }
  if (now < habit.next) return;
  if (!allowed) {
    habit.next = now + 1;
    return;
  }
  const habits = pers.habits ?? [];
  const [first] = habits;
  if (!first) return;
  let remainder = rng() * habits.reduce((sum, { weight = 1 }) => sum + weight, 0);
  habit.g = habits.find(({ weight = 1 }) => (remainder -= weight) <= 0) ?? first;
  habit.t0 = now;
  habit.w = 1;
}

function startGlance({ gaze, pers, rng }: LiveMoxel, now: number): void {
  const { hold, every, amp, up, pair } = pers.gaze;
  gaze.t0 = now;
  gaze.dur = within(hold, rng());
  if (pair > 0 && !gaze.pair && rng() < pair) {
    gaze.ex = -amp[0];
    gaze.ey = 0;
    gaze.pair = 1;
    gaze.next = now + gaze.dur + 0.08;
    return;
  }
  gaze.ex = gaze.pair ? amp[0] : (2 * rng() - 1) * amp[0];
  gaze.ey = gaze.pair ? 0 : (2 * rng() - 1) * amp[1] + up;
  gaze.pair = 0;
  gaze.next = now + gaze.dur + within(every, rng());
}

function within([low, high]: Range, share: number): number {
  return lerp(low, high, share);
}
