/**
 * NAME     tables: the limits, feelings and timings of Moxel's life
 * PURPOSE  Everything that tunes how Moxel attends, feels and blinks stands in one place.
 * SCOPE    Pure data. Gestures are in gestures.ts, the voice's constants in voice-line.ts.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import type { Range } from "./random.ts";

/** Translations in glyph units, a clockwise turn in degrees, and scale factors. */
export type Channel = "tx" | "ty" | "r" | "sx" | "sy";
/**
 * Offsets from rest by key: "head.r", "eyes.sy" (0.1 scales by 1.1), "lidL.up", or "lid.up" for
 * both eyes.
 */
export type Pose = Readonly<Record<string, number>>;

const LEG = { tx: [-1, 1], ty: [-3, 0.5], r: [-10, 10] } as const;
const NUB = { tx: [-1, 1], ty: [-1.8, 1.8], r: [-14, 14] } as const;
const EYE = { tx: [-1, 1], ty: [-1.5, 1.5], r: [-8, 8], sx: [0.7, 1.3], sy: [0.7, 1.3] } as const;

/** The channels that each part may carry, and their ranges. Arms only turn. */
export const LIMITS = Object.freeze({
  shadow: { sx: [0.75, 1.1], sy: [0.75, 1.1] },
  rig: { tx: [-3, 3], ty: [-7, 1.5], r: [-4, 4] },
  trunk: { tx: [-1.5, 1.5], ty: [-1.5, 1.5], r: [-5, 5] },
  torso: { sx: [0.95, 1.05], sy: [0.95, 1.05] },
  head: { tx: [-2, 2], ty: [-3, 3], r: [-9, 9], sx: [0.94, 1.06], sy: [0.94, 1.06] },
  face: { tx: [-1, 1], ty: [-3.2, 1.5], sx: [0.9, 1.1], sy: [0.9, 1.12] },
  eyes: { tx: [-2.6, 2.6], ty: [-2.4, 2.2], sx: [0.85, 1.25], sy: [0.8, 1.3] },
  "leg-l": LEG,
  "leg-r": LEG,
  "nub-l": NUB,
  "nub-r": NUB,
  "eye-l": EYE,
  "eye-r": EYE,
  "blink-l": { sy: [0.08, 1] },
  "blink-r": { sy: [0.08, 1] },
  "arm-l": { r: [-112, 112] },
  "arm-r": { r: [-112, 112] },
  "hand-l": { r: [-40, 40] },
  "hand-r": { r: [-40, 40] },
} as const satisfies Record<string, Partial<Record<Channel, Range>>>);
export type Part = keyof typeof LIMITS;

export const MODES = ["rest", "attend", "listen", "think", "speak", "linger"] as const;
export type Mode = (typeof MODES)[number];

/** The modes in which Moxel keeps eye contact. */
export const SOCIAL: readonly Mode[] = ["attend", "listen", "speak", "linger"];
export const MUTUAL: Readonly<Point> = Object.freeze({ x: 0, y: -0.35 });

export const MODE_POSES: Readonly<Record<Mode, Pose>> = Object.freeze({
  rest: {},
  attend: { "eyes.sx": 0.03, "eyes.sy": 0.04, "nub-l.ty": -0.6, "nub-r.ty": -0.6 },
  listen: { "head.r": -4.5, "eyes.sx": 0.05, "eyes.sy": 0.07, "nub-l.ty": -1.3, "nub-r.ty": -1.3 },
  think: { "eyes.sx": -0.04, "eyes.sy": -0.05, "lidR.up": 0.1, "lidR.tilt": -0.2 },
  speak: {},
  linger: { "head.r": 1.5 },
});
/** Added while listening, times the loudness of the user's voice. */
export const HEARING_POSE: Pose = Object.freeze({
  "eyes.sy": 0.07,
  "nub-l.ty": -0.6,
  "nub-r.ty": -0.6,
  "nub-l.r": -9,
  "nub-r.r": 9,
});
/** What one look unit to the right, or downward, adds. */
export const GAZE_POSES: Readonly<Record<"x" | "y", Pose>> = Object.freeze({
  x: { "eyes.tx": 1.3, "face.tx": 0.5, "head.tx": 0.4, "head.r": 2.2 },
  y: { "eyes.ty": 1.2, "face.ty": 0.6, "head.ty": 0.5 },
});

export const FEELINGS = Object.freeze({
  happy: { "lid.lo": 0.34, "lid.bend": 0.8, "face.ty": -0.8 },
  excited: {
    "lid.lo": 0.24,
    "lid.bend": 0.9,
    "eyes.sx": 0.1,
    "eyes.sy": 0.16,
    "face.ty": -1,
    "nub-l.ty": -1.8,
    "nub-r.ty": -1.8,
  },
  curious: { "head.r": -6, "eye-l.sx": 0.1, "eye-l.sy": 0.14, "lidR.up": 0.08, "nub-l.ty": -1.6 },
  surprised: {
    "eyes.sx": 0.14,
    "eyes.sy": 0.24,
    "eyes.ty": -1.2,
    "nub-l.ty": -1.8,
    "nub-r.ty": -1.8,
  },
  confused: {
    "head.r": 4,
    "eyes.tx": -1.4,
    "eyes.ty": 0.6,
    "eye-r.sx": -0.1,
    "eye-r.sy": -0.1,
    "lid.up": 0.2,
    "lid.tilt": 0.55,
  },
  sorry: {
    "head.ty": 1.2,
    "eyes.ty": 1,
    "lid.up": 0.26,
    "lid.tilt": 0.7,
    "nub-l.ty": 1.4,
    "nub-r.ty": 1.4,
  },
  shy: { "eyes.tx": -1.6, "eyes.ty": 1.6, "lid.lo": 0.26, "lid.bend": 0.7 },
  sleepy: { "head.r": 5, "head.ty": 2, "eyes.ty": 1.4, "lid.up": 0.58 },
} satisfies Record<string, Pose>);
export type Feeling = keyof typeof FEELINGS;

export const BLINK = Object.freeze({
  closeMs: 70,
  holdMs: 40,
  openMs: 130,
  minSy: 0.08,
  attendMs: 120,
  intervalMs: [2_400, 5_600],
} as const);

export const LISTEN = Object.freeze({
  saccade: [700, 1_800],
  saccadeMax: 0.45,
  glance: [4_500, 8_000],
  glanceX: 1.4,
  glanceY: 0.5,
  glanceMs: 600,
  quietLevel: 0.08,
  /** The time constant of the smoothed level. */
  levelMs: 60,
  runMs: 700,
  pauseMs: 110,
  waitMs: 150,
  nodGapMs: 2_000,
  doubleP: 0.3,
} as const);

export const THINK = Object.freeze({ otherMs: 2_200, handMs: 4_000 });
