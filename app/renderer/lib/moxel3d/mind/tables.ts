/**
 * NAME     tables: which clips and faces Moxel's modes, gestures and feelings play in 3D
 * PURPOSE  Callers use the same names for the 2D and the 3D figure.
 * SCOPE    Data only. Offsets are in the units of the pose channels.
 */
import type { Feeling, GestureId, Mode } from "../../moxel/character/life/index.ts";
import type { ShortClipId } from "../clips/ids.ts";
import type { ChannelKeys, Clip, Keys, Pose } from "../rig/index.ts";

/** Stands without any motion, so that no frame is drawn. */
export const STILL: Clip = {
  id: "still",
  name: "Standing still",
  category: "move",
  duration: 1,
  loop: true,
  layers: {},
  keys: {},
};

/** Played in turn when there is no day, or no clip for any of its states. */
export const MOMENTS: readonly ShortClipId[] = Object.freeze([
  "look-back",
  "juggle",
  "groove",
  "curious",
  "throw-catch",
  "tiptoe",
  "happy-flaps",
  "plane",
  "jump-soft",
  "robot-dance",
  "mist",
  "sneeze",
]);

export const MODE_CLIPS: Readonly<Partial<Record<Mode, ShortClipId>>> = Object.freeze({
  attend: "notice",
  listen: "listen",
  think: "think",
  speak: "talk",
  linger: "idle",
});

/** Gestures that need the whole body. "point" aimed left plays "point-left". */
export const GESTURE_CLIPS: ReadonlyMap<string, ShortClipId> = new Map<string, ShortClipId>([
  ["wave", "wave-hello"],
  ["wave-small", "wave-small"],
  ["cheer", "very-happy"],
  ["shrug", "shrug"],
  ["startle", "startled"],
  ["hop", "jump-soft"],
  ["open", "explain"],
  ["bashful", "embarrassed"],
  ["bow", "bow"],
  ["point", "point-right"],
  ["point-l", "point-left"],
]);

export interface SmallGesture {
  /** Seconds. */
  readonly dur: number;
  /** Added to whatever plays. */
  readonly keys: ChannelKeys;
}

/** Rises to a value by `peak`, and is back at 0 at `end`. */
function pulse(value: number, peak: number, end: number): Keys {
  return [
    [0, 0],
    [peak, value, "inOut2"],
    [end, 0],
  ];
}

function beat(side: "L" | "R"): SmallGesture {
  const keys = {
    [`arm${side}.swing`]: pulse(24, 0.16, 0.5),
    [`arm${side}.raise`]: pulse(16, 0.16, 0.5),
    "head.pitch": pulse(2.5, 0.18, 0.5),
  };
  return { dur: 0.5, keys };
}

export const SMALL: ReadonlyMap<string, SmallGesture> = new Map<GestureId, SmallGesture>([
  ["beat-l", beat("L")],
  ["beat-r", beat("R")],
  ["nod-small", { dur: 0.42, keys: { "head.pitch": pulse(7, 0.16, 0.42) } }],
  [
    "nod",
    {
      dur: 0.62,
      keys: {
        "head.pitch": [
          [0, 0],
          [0.11, -3, "out"],
          [0.3, 13],
          [0.62, 0],
        ],
        "eyes.y": pulse(-0.012, 0.28, 0.62),
      },
    },
  ],
  [
    "double-nod",
    {
      dur: 0.9,
      keys: {
        "head.pitch": [
          [0, 0],
          [0.2, 11],
          [0.4, 1],
          [0.6, 8],
          [0.9, 0],
        ],
      },
    },
  ],
  [
    "perk",
    {
      dur: 0.7,
      keys: {
        "trunk.crouch": [
          [0, 0],
          [0.09, -0.02, "out"],
          [0.24, 0.03],
          [0.7, 0],
        ],
        "nub.y": pulse(0.03, 0.2, 0.7),
        "eyes.sy": pulse(0.16, 0.18, 0.7),
        "head.pitch": pulse(-5, 0.22, 0.7),
      },
    },
  ],
  ["tilt", { dur: 1.1, keys: { "head.roll": [...pulse(9, 0.26, 0.85), [1.1, 0]] } }],
  ["crouch", { dur: 0.5, keys: { "trunk.crouch": pulse(-0.06, 0.16, 0.5) } }],
  [
    "land",
    {
      dur: 0.45,
      keys: { "trunk.crouch": pulse(-0.055, 0.09, 0.45), "eyes.sy": pulse(-0.25, 0.09, 0.4) },
    },
  ],
]);

export const FEELINGS: Readonly<Record<Feeling, Partial<Pose>>> = Object.freeze({
  happy: { "eyes.lidB": 0.5, "head.roll": -2, "nub.y": 0.006 },
  excited: { "eyes.lidB": 0.34, "eyes.sx": 0.06, "eyes.sy": 0.14, "nub.y": 0.02 },
  curious: { "head.roll": 8, "eyes.sy": 0.12, "nub.y": 0.014 },
  surprised: { "eyes.sx": 0.1, "eyes.sy": 0.26, "eyes.y": 0.012, "nub.y": 0.022 },
  confused: { "head.roll": -7, "eyes.x": -0.02, "eyes.lidT": 0.22, "eyes.lidA": 14 },
  sorry: { "head.pitch": 7, "eyes.y": -0.012, "eyes.lidT": 0.28, "eyes.lidA": 18, "nub.y": -0.014 },
  shy: { "head.pitch": 5, "head.yaw": -9, "eyes.x": -0.025, "eyes.y": -0.02, "eyes.lidB": 0.3 },
  sleepy: { "head.roll": -6, "head.pitch": 6, "eyes.lidT": 0.56 },
});

/** A look is given in the units of the 2D figure; its y points down. */
export const LOOK = Object.freeze({
  x: [-3, 3],
  y: [-3, 3],
  eyes: 34,
  yaw: 260,
  pitch: 200,
} as const);

/** The half-life, in seconds, at which the face follows its goals. */
export const FACE_HL = 0.09;
/** Seconds kept for the blend with which a long activity leaves its loop early. */
export const CUT_BLEND = 0.5;

export const REST = Object.freeze({
  quietMs: 5000,
  everyMs: 50_000,
  jitter: 0.4,
  blinkMs: [3500, 8000],
  /** Longer than the longest short clip, so that none loses its ending. */
  momentMaxMs: 18_000,
} as const);
