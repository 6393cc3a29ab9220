/**
 * NAME     outdoors: a walk, skipping rope, watering the sprout, and music
 * PURPOSE  The active part of Moxel's day.
 * SCOPE    Data only. Beats are in percent of the loop.
 */
import type { Keys, SymbolEvent } from "../../rig/types.ts";
import { r4 } from "../../rig/maths.ts";
import { type LoopFrame, times } from "../rhythm.ts";
import { arm2d, mapPat } from "./patterns.ts";
import { DAY_FRAMES, dayClip, inPercent, shown } from "./tracks.ts";

const walk = inPercent("walking");
const strides = (frames: readonly LoopFrame[]) => walk(times(8, frames));

/** One step of the right foot: up from the toes, a little to the front, and down flat. */
const STEP: Readonly<Record<"lift" | "tilt" | "stride" | "strideX", LoopFrame[]>> = {
  lift: [
    [0, 0, "out"],
    [9, 0.008],
    [23, 0.03, "in"],
    [40, 0.006, "out"],
    [46, 0],
    [100, 0, "out"],
  ],
  tilt: [
    [0, 0],
    [9, 5],
    [23, 3],
    [40, -2],
    [46, 0],
    [100, 0],
  ],
  stride: [
    [0, 0],
    [9, 0.004],
    [23, 0.012],
    [40, 0.004],
    [46, 0],
    [100, 0],
  ],
  strideX: [
    [0, 0],
    [9, 0],
    [23, 0.003],
    [40, 0],
    [100, 0],
  ],
};
/** The left foot takes the same step half a stride later. */
function halfLater(step: readonly LoopFrame[]): LoopFrame[] {
  const later = step.slice(0, -1).map(([p, ...rest]): LoopFrame => [p + 50, ...rest]);
  return [[0, 0], ...later, [100, 0]];
}

/** An arm goes forward with the foot of the other side, which is up at 23 or at 73 percent. */
const armSwing = (mid: number, at27: number, at77: number) => ({
  loop: strides([
    [0, mid, "sine"],
    [27, at27, "sine"],
    [52, mid, "sine"],
    [77, at77, "sine"],
    [100, mid, "sine"],
  ]),
  home: 9.45,
});

const walking = dayClip("walking", {
  name: "Walking",
  note: "Strolls on the spot with swinging arms, and looks to one side and then to the other.",
  layers: { breath: true, blink: true, gait: true },
  // Every step is keyed here, so the gait layer adds none.
  keys: {
    "gait.plant": [
      [0, 1],
      [DAY_FRAMES.walking.dur, 1],
    ],
  },
  beats: {
    "legR.lift": strides(STEP.lift),
    "legR.tilt": strides(STEP.tilt),
    "legR.stride": strides(STEP.stride),
    "legR.strideX": strides(STEP.strideX),
    "legL.lift": strides(halfLater(STEP.lift)),
    "legL.tilt": strides(halfLater(STEP.tilt)),
    "legL.stride": strides(halfLater(STEP.stride)),
    "legL.strideX": strides(mapPat(halfLater(STEP.strideX), (x) => -x)),
    "armL.swing": armSwing(2, 20, -8),
    "armR.swing": armSwing(2, -8, 20),
    "armL.raise": armSwing(8.9, 16, 6),
    "armR.raise": armSwing(8.9, 6, 16),
    "trunk.crouch": {
      pre: [[0.28, -0.014]],
      loop: strides([
        [0, -0.008, "out"],
        [23, 0.018, "in"],
        [50, -0.008, "out"],
        [73, 0.018, "in"],
        [100, -0.008, "out"],
      ]),
      post: [[9.25, -0.013]],
    },
    "body.roll": {
      pre: [[0.3, -1.2]],
      loop: strides([
        [0, 0, "sine"],
        [23, 2.4, "sine"],
        [50, 0, "sine"],
        [73, -2.4, "sine"],
        [100, 0, "sine"],
      ]),
      post: [[9.3, 0.8]],
    },
    "head.roll": {
      loop: strides([
        [0, 0.8, "sine"],
        [29, -1.6, "sine"],
        [79, 1.6, "sine"],
        [100, 0.8, "sine"],
      ]),
      home: 9.5,
    },
    // The eyes lead each glance, and the head follows.
    "eyes.x": walk([
      [0, 0],
      [30, 0, "sine"],
      [33, -0.065],
      [48, -0.065, "sine"],
      [51, 0],
      [60, 0, "sine"],
      [63, 0.065],
      [77, 0.065, "sine"],
      [80, 0],
      [100, 0],
    ]),
    "eyes.y": {
      inEase: "out",
      pre: [[0.2, 0.015]],
      loop: walk([
        [0, 0.015],
        [30, 0.015, "sine"],
        [33, 0.025],
        [48, 0.025, "sine"],
        [51, 0.015],
        [60, 0.015, "sine"],
        [63, 0.01],
        [77, 0.01, "sine"],
        [80, 0.015],
        [100, 0.015],
      ]),
      home: 9.45,
    },
    "head.yaw": walk([
      [0, 0],
      [31.8, 0, "sine"],
      [35.5, -12],
      [49.8, -12, "sine"],
      [53.5, 0],
      [61.8, 0, "sine"],
      [65.5, 12],
      [78.8, 12, "sine"],
      [82.5, 0],
      [100, 0],
    ]),
  },
});

const skip = inPercent("exercise");
const turns = (frames: readonly LoopFrame[]) => skip(times(8, frames));
const SKIP = { start: DAY_FRAMES.exercise.c0, end: 7.18, home: 7.8 };

/** The fists circle in front, once for each turn of the rope. */
function circling(held: number, amp: number, f: number, ph: number, pre: Keys = []) {
  const loop: Keys = [
    [0, held],
    [DAY_FRAMES.exercise.L, held],
  ];
  const swell: Keys = [
    [0, 0],
    [0.3, 0],
    [SKIP.start, amp],
    [SKIP.end, amp],
    [SKIP.end + 0.5, 0],
  ];
  return { pre, loop, home: SKIP.home, osc: { f, ph, amp: swell } };
}
const FIST_RAISE = circling(48.78, 9.29, 1.25, 144, [[0.12, 3, "out"]]);
const FIST_SWING = circling(12, 6, 1.25, 234);
const WRIST = circling(-19.15, 2.05, 2.5, 180);
const TUCK: LoopFrame[] = [
  [0, 0],
  [28, 0, "out"],
  [44, 0.025, "in"],
  [60, 0],
  [100, 0],
];
const TUCK_TILT = mapPat(TUCK, (lift) => lift * 320);

const exercise = dayClip("exercise", {
  name: "Skipping rope",
  note: "Skips rope, one hop for each turn, and wipes off a drop of sweat now and then.",
  props: [
    { kind: "day-skip-rope-half", hand: "l" },
    { kind: "day-skip-rope-half", hand: "r" },
  ],
  events: [2.28, 5.4].map((s): SymbolEvent => ({
    t: r4(SKIP.start + s),
    sym: "sweat",
    at: "headR",
    dur: 0.8,
  })),
  beats: {
    "propL.show": shown("exercise", 0.08, 0.5, 0.15),
    "propR.show": shown("exercise", 0.08, 0.5, 0.15),
    "armL.raise": FIST_RAISE,
    "armR.raise": FIST_RAISE,
    "armL.swing": FIST_SWING,
    "armR.swing": FIST_SWING,
    "propL.rz": WRIST,
    "propR.rz": WRIST,
    "root.y": turns([
      [0, 0],
      [22, 0, "out2"],
      [46, 0.1, "in2"],
      [64, 0],
      [100, 0],
    ]),
    "trunk.crouch": {
      loop: turns([
        [0, -0.026],
        [20, 0.008, "out"],
        [40, 0],
        [64, 0, "out"],
        [80, -0.026],
        [100, -0.026],
      ]),
      post: [[SKIP.end + 0.3, 0.006]],
      home: SKIP.home,
    },
    "legL.lift": turns(TUCK),
    "legR.lift": turns(TUCK),
    "legL.tilt": turns(TUCK_TILT),
    "legR.tilt": turns(TUCK_TILT),
    "head.pitch": {
      loop: turns([
        [0, 1, "sine"],
        [20, 0, "sine"],
        [30, 3, "sine"],
        [46, -2.25, "sine"],
        [64, 0, "sine"],
        [72, 4, "sine"],
        [100, 1, "sine"],
      ]),
      home: SKIP.end + 0.5,
    },
    "eyes.sx": turns([
      [0, 1],
      [60, 1],
      [66, 1.08],
      [80, 1],
      [100, 1],
    ]),
    "eyes.sy": turns([
      [0, 1],
      [60, 1],
      [66, 0.78],
      [80, 1],
      [100, 1],
    ]),
    "eyes.x": skip([
      [0, 0],
      [40, 0, "sine"],
      [44, 0.03],
      [70, 0.03, "sine"],
      [74, 0],
      [100, 0],
    ]),
    "eyes.y": {
      inEase: "out",
      pre: [[0.25, -0.025]],
      loop: skip([
        [0, -0.025],
        [40, -0.025, "sine"],
        [44, 0.015],
        [70, 0.015, "sine"],
        [74, -0.025],
        [100, -0.025],
      ]),
      home: SKIP.end + 0.4,
    },
  },
});

const water = inPercent("watering");
const ROCKING = [39, 45, 51, 57, 63];
/** The can is carried at 40 degrees and tipped from there. */
const CAN_SWING = mapPat(
  [
    [0, 40, "cr"],
    [11, 33.9, "cr"],
    [28, 86.4, "cr"],
    ...ROCKING.map((p, i): LoopFrame => [p, i % 2 ? 85.5 : 81.1, "cr"]),
    [72, 65.3, "cr"],
    [76, 39.4, "cr"],
    [100, 40],
  ],
  (angle) => 40 + 0.6 * (angle - 40),
);
const CARRY: Keys = [
  [0, -2],
  [DAY_FRAMES.watering.L, -2],
];

const watering = dayClip("watering", {
  name: "Watering",
  note: "Leans over and waters the sprout in its pot until it stands up, and is pleased.",
  props: [{ kind: "day-watering-can", hand: "l" }],
  items: [
    {
      model: "day-sprout-pot",
      x: 0.31,
      z: 0.47,
      keys: sprout({
        leafL: [
          [0, 0],
          [34, 0],
          [44, 14],
          [76, -8],
          [100, 0],
        ],
        leafR: [
          [0, 0],
          [36, 0],
          [46, -12],
          [78, 9],
          [100, 0],
        ],
        sway: [
          [0, 0],
          [32, 0],
          [40, -4],
          [50, 2.5],
          [60, -2],
          [72, 1.5],
          [84, -1],
          [100, 0],
        ],
        stretch: [
          [0, 1],
          [32, 1],
          [40, 0.94],
          [74, 1.06],
          [100, 1],
        ],
      }),
    },
  ],
  beats: {
    "propL.show": shown("watering", 0.08, 0.5, 0.1),
    "armL.swing": water(CAN_SWING),
    "propL.rx": water(CAN_SWING),
    "propL.rz": water([
      [0, 0, "cr"],
      [13, 0, "cr"],
      [28, 27, "cr"],
      ...ROCKING.map((p, i): LoopFrame => [p, i % 2 ? 26.5 : 24, "cr"]),
      [75, 1.6, "cr"],
      [84, 0],
      [100, 0],
    ]),
    "armL.raise": { loop: CARRY, home: 6.3 },
    "armR.raise": { loop: CARRY, home: 6.3 },
    "armR.swing": water([
      [0, 40, "cr"],
      [13, 46.9, "cr"],
      [20, 25, "cr"],
      [71, 25, "cr"],
      [79, 44.5, "cr"],
      [100, 40],
    ]),
    "body.roll": water([
      [0, 0],
      [12, 2],
      [28, -7.5, "sine"],
      ...ROCKING.map((p, i): LoopFrame => [p, i % 2 ? -8.6 : -6.2, "sine"]),
      [70, -6.2],
      [80, 1.6],
      [90, 0],
      [100, 0],
    ]),
    "legL.lift": water([
      [0, 0],
      [24, 0],
      [34, 0.012],
      [66, 0.012],
      [74, 0],
      [100, 0],
    ]),
    "legL.tilt": water([
      [0, 0],
      [24, 0],
      [34, 4],
      [66, 4],
      [74, 0],
      [100, 0],
    ]),
    "head.pitch": water([
      [0, 4],
      [15, 4],
      [28.5, 9],
      [82, 9],
      [86.5, -3],
      [96, -3],
      [100, 4],
    ]),
    "head.yaw": water([
      [0, 5],
      [15, 5],
      [28.5, 10],
      [82, 10],
      [86.5, 6],
      [96, 6],
      [100, 5],
    ]),
    "eyes.x": {
      pre: [[0.3, 0.03]],
      loop: water([
        [0, 0.03],
        [13, 0.03],
        [26, 0.06],
        [80, 0.06],
        [84, 0.02],
        [95, 0.02],
        [100, 0.03],
      ]),
    },
    "eyes.y": {
      pre: [[0.3, -0.045]],
      loop: water([
        [0, -0.045],
        [13, -0.045],
        [26, -0.055],
        [80, -0.055],
        [84, 0.02],
        [95, 0.02],
        [100, -0.045],
      ]),
    },
    "eyes.sx": water([
      [0, 1],
      [84, 1],
      [86, 1.08],
      [94, 1.08],
      [97, 1],
      [100, 1],
    ]),
    "eyes.lidB": water([
      [0, 0],
      [83, 0],
      [86, 0.45],
      [94, 0.45],
      [97, 0],
      [100, 0],
    ]),
  },
});

function sprout(params: Readonly<Record<string, LoopFrame[]>>): Record<string, Keys> {
  const { c0 } = DAY_FRAMES.watering;
  return Object.fromEntries(
    Object.entries(params).map(([name, frames]) => [
      name,
      water(frames).map(([s, value]) => [r4(c0 + s), value] as const),
    ]),
  );
}

const song = inPercent("music");
const bars = (frames: readonly LoopFrame[]) => song(times(8, frames));
/** Percent of the loop. */
const BEAT = 6.25;
const BEATS = Array.from({ length: 16 }, (_, i) => i);
const side = (beat: number) => (beat % 2 ? 1 : -1);
/** Both arms are up at the end of the song, and the head tilts less. */
const isBothUp = (beat: number) => beat >= 12 && beat <= 14;

const NOD = BEATS.flatMap((beat): LoopFrame[] => [
  [0.75 + BEAT * beat, beat < 8 ? 6 : 7.5, "out"],
  [3.875 + BEAT * beat, -1.5, "inOut"],
]);
const TILT = BEATS.flatMap((beat): LoopFrame[] => {
  const size = (beat < 8 ? 2.5 : 4.5) * (isBothUp(beat) ? 0.55 : 1);
  return [
    [0.75 + BEAT * beat, side(beat) * size, "out"],
    [3.875 + BEAT * beat, side(beat) * size * 0.6, "inOut"],
  ];
});
const glance = (first: number, still: number, moving: number, isSided: boolean): LoopFrame[] => [
  [0, first, "sine"],
  ...BEATS.slice(0, 15).map((beat): LoopFrame => {
    const size = beat < 7 ? still : moving;
    return [7.188 + BEAT * beat, isSided ? side(beat) * size : size, "sine"];
  }),
  [100, first],
];

/** Seven taps at the side, then the fists punch up in turn, then both are up. */
const ARM_R_BEATS = arm2d(
  [
    [0, 4, "out"],
    ...BEATS.slice(0, 7).flatMap((beat): LoopFrame[] => [
      [2.812 + BEAT * beat, -28, "in"],
      [BEAT * (beat + 1), 4, "out"],
    ]),
    [46.562, 8],
    [53.5, 14, "in"],
    [56.25, -102, "out"],
    [59.375, -88],
    [62.5, 10],
    [66, 14, "in"],
    [68.75, -102, "out"],
    [71, -92, "in"],
    [73.125, -112, "out"],
    [78, -100],
    [81.25, -114],
    [84.4, -100],
    [87.5, -114],
    [91.875, -112, "in"],
    [95, 8, "out"],
    [100, 4],
  ],
  "R",
);
const ARM_L_BEATS = arm2d(
  [
    [0, 0],
    [1.25, 5],
    ...BEATS.slice(0, 7).map((beat): LoopFrame => [7.5 + BEAT * beat, beat % 2 ? 5 : -4]),
    [48.125, -14, "in"],
    [50, 102, "out"],
    [53.125, 88],
    [56.25, -10],
    [60, -14, "in"],
    [62.5, 102, "out"],
    [65.6, 88],
    [68.75, -10],
    [70.5, -14, "in"],
    [73.125, 112, "out"],
    [78, 100],
    [81.25, 114],
    [84.4, 100],
    [87.5, 114],
    [91.875, 112, "in"],
    [95, -8, "out"],
    [100, 0],
  ],
  "L",
);
/** Keeps the fists beside the head. */
const lowered = (frames: readonly LoopFrame[]) =>
  song(mapPat(frames, (raise) => (raise > 63 ? 63 + 0.62 * (raise - 63) : raise)));

const music = dayClip("music", {
  name: "Music",
  note: "Taps along to a song, then dances, and ends with both arms in the air.",
  events: [0, 1, 2, 3].flatMap((k): SymbolEvent[] => {
    const t = (s: number) => r4(DAY_FRAMES.music.c0 + s + 2.4 * k);
    return [
      { t: t(0.2), sym: "notes", at: "headR", dur: 1.9 },
      { t: t(1.4), sym: "notes", at: "headL", dur: k === 3 ? 0.95 : 1.9 },
    ];
  }),
  beats: {
    "body.roll": song([
      ...BEATS.map((beat): LoopFrame => [BEAT * beat, side(beat) * (beat < 8 ? 1.2 : 2.4), "sine"]),
      [100, -1.2],
    ]),
    "head.pitch": { pre: [[0.45, 4]], loop: song([[0, 3], ...NOD, [100, 3]]) },
    "head.roll": song([[0, -1.5], ...TILT, [100, -1.5]]),
    "eyes.x": { pre: [[0.3, 0.025]], loop: song(glance(0.025, 0.025, 0.04, true)) },
    "eyes.y": { pre: [[0.3, 0.01]], loop: song(glance(0.01, 0.01, 0.03, false)) },
    "armR.raise": lowered(ARM_R_BEATS.raise),
    "armR.swing": song(ARM_R_BEATS.swing),
    "armL.raise": lowered(ARM_L_BEATS.raise),
    "armL.swing": song(ARM_L_BEATS.swing),
    "eyes.lidB": song([
      [0, 0],
      [73.125, 0, "out"],
      [75, 0.5],
      [91.875, 0.5],
      [95.625, 0, "out"],
      [100, 0],
    ]),
    "eyes.sy": song([
      [0, 1],
      [91.875, 1],
      [95.625, 1.05, "out"],
      [98.125, 1],
      [100, 1],
    ]),
    "trunk.crouch": bars([
      [0, -0.019, "out"],
      [25, 0.01],
      [50, -0.019, "out"],
      [75, 0.01],
      [100, -0.019, "out"],
    ]),
    "legR.lift": bars([
      [0, 0],
      [5, 0],
      [27.5, 0.022, "in"],
      [50, 0],
      [55, 0],
      [77.5, 0.022, "in"],
      [100, 0],
    ]),
    "legR.tilt": bars([
      [0, 0],
      [5, 0],
      [27.5, -8, "in"],
      [50, 0],
      [55, 0],
      [77.5, -8, "in"],
      [100, 0],
    ]),
  },
});

export const outdoors = [walking, exercise, watering, music];
