/**
 * NAME     timing: how captions and titles look at each frame
 * PURPOSE  Words light, fade or grow as they are said, and blocks move in and out.
 * SCOPE    wordLooks, motionState
 * NOTES    Pure. Frames count at the movie's rate.
 */
import { ease } from "../plan.ts";
import type { CaptionLook, Cue, Motion, RenderSpec } from "../spec/types.ts";

type Rate = RenderSpec["rate"];

export interface WordLook {
  /** Drawn in the highlight colour. */
  lit: boolean;
  /** From 0 to 1. */
  alpha: number;
  scale: number;
  /** The moving box stands behind it. */
  hot: boolean;
}

const FADE_S = 0.15;
const PULSE_S = 0.3;
const PULSE_SCALE = 0.15;

/** Returns the scale of a growing word, that many seconds after it began. */
export function wordPulse(seconds: number): number {
  if (seconds < 0 || seconds >= PULSE_S) return 1;
  const half = PULSE_S / 2;
  return seconds < half
    ? 1 + PULSE_SCALE * ease(seconds / half)
    : 1 + PULSE_SCALE - PULSE_SCALE * ease((seconds - half) / half);
}

type Animated = Pick<CaptionLook, "animate" | "highlight" | "typed" | "hotBox">;

/** Returns one look for each word of a cue. */
export function wordLooks(
  words: Cue["words"],
  { animate, highlight, typed, hotBox }: Animated,
  frame: number,
  { num, den }: Rate,
): WordLook[] {
  const fps = num / den;
  const canLight = highlight !== null;
  const fadeFrames = Math.max(1, Math.round(FADE_S * fps));
  const current = words.findIndex(({ seq }) => seq.start <= frame && frame < seq.end);

  return words.map(({ seq }, index) => {
    const isCurrent = index === current;
    const since = frame - seq.start;
    const isSaid = since >= 0;
    const look: WordLook = { lit: false, alpha: 1, scale: 1, hot: isCurrent && hotBox };
    if (animate === "highlight") look.lit = isCurrent && canLight && !hotBox;
    if (animate === "fill") look.lit = isSaid && canLight;
    if (animate === "scale" && isCurrent) {
      look.lit = canLight;
      look.scale = wordPulse(since / fps);
    }
    if (animate === "fade" && !typed) look.alpha = Math.min(1, (since + 1) / fadeFrames);
    if ((animate === "fade" || typed) && !isSaid) look.alpha = 0;
    return look;
  });
}

/** Shares of the motion's length, each with its value. */
type Keys = readonly (readonly [share: number, value: number])[];

export interface MotionKeys {
  seconds: number;
  scale?: Keys;
  /** How much lower it starts, in per cent of the frame's height. */
  rise?: number;
  opacity?: Keys;
  /** Also leaves the way it came. */
  leaves?: true;
}

export const MOTIONS: Readonly<Record<Motion, MotionKeys>> = {
  pop: {
    seconds: 0.2,
    scale: [
      [0, 0.7],
      [0.6, 1.08],
      [1, 1],
    ],
  },
  bounce: {
    seconds: 0.3,
    scale: [
      [0, 0.5],
      [0.4, 1.15],
      [0.7, 0.95],
      [1, 1],
    ],
  },
  rise: {
    seconds: 0.25,
    rise: 3,
    opacity: [
      [0, 0],
      [1, 1],
    ],
  },
  fade: {
    seconds: 0.15,
    opacity: [
      [0, 0],
      [1, 1],
    ],
    leaves: true,
  },
};

export interface MotionState {
  /** About the block's centre. */
  scale: number;
  /** Downwards, in shares of the frame's height. */
  dy: number;
  opacity: number;
}

const MIN_MOTION_FRAMES = 3;
/** A block that would hardly rest doesn't move at all. */
const REST_S = 0.3;
const STILL: MotionState = { scale: 1, dy: 0, opacity: 1 };

/** Returns the state at frame `at` of a block that is shown for `length` frames. */
export function motionState(
  motion: Motion | null,
  at: number,
  length: number,
  { num, den }: Rate,
): MotionState {
  if (!motion) return STILL;
  const fps = num / den;
  const { seconds, scale = [], rise = 0, opacity = [], leaves = false } = MOTIONS[motion];
  const frames = Math.max(MIN_MOTION_FRAMES, Math.round(seconds * fps));
  if (length < frames * (leaves ? 2 : 1) + Math.round(REST_S * fps)) return STILL;

  const placed = (keys: Keys, from = 0): Keys =>
    keys.map(([share, value]) => [from + Math.round(share * frames), value]);
  const exit =
    leaves && length >= 2 * frames + 1
      ? placed(opacity, length - frames).map(([frame, value]) => [frame, 1 - value] as const)
      : [];
  return {
    scale: valueAt(placed(scale), at),
    dy: rise > 0 ? (rise / 100) * (1 - ease(at / frames)) : 0,
    opacity: valueAt([...placed(opacity), ...exit], at),
  };
}

/** `keys` are in order. Without any, the value is 1. */
function valueAt(keys: Keys, frame: number): number {
  const next = keys.findIndex(([at]) => at > frame);
  const from = keys.at(next === -1 ? -1 : Math.max(0, next - 1));
  const to = keys[next];
  if (!from) return 1;
  if (!to || next === 0) return from[1];
  return from[1] + (to[1] - from[1]) * ease((frame - from[0]) / (to[0] - from[0]));
}
