/**
 * NAME     play-things: the plays with a crate, a rope, a ladder, balls, a spring pad, a zipline and ice
 * PURPOSE  Half of the clips of play.ts.
 * SCOPE    Plain data. The things and the numbers that they share with these clips stand in props/play.
 */
import {
  CORNER_Y,
  HANGER_OUT,
  LADDER_COT,
  LADDER_STEPS,
  LADDER_TOP,
  PAD_H,
  PAD_PRESS,
  ROPE_Z,
  STAKE_X,
  TOSS,
  ZIP,
} from "../props/play/sizes.ts";
import type { Keys } from "../rig/types.ts";
import { GLEE, HAPPY, SHOCK, SHUT, SQUEEZED, STERN, WIDE } from "./faces.ts";
import { type Beat, keysOf, type Scripts, type Stance, stepping, WALKING, HOLD } from "./keying.ts";
import { TUCKED } from "./play-moves.ts";
import { palmFrame, palmKeys, transform } from "./reach.ts";

/** A thing that grows in at the start and is gone when the clip ends. */
function shown(end: number): Keys {
  // The curve on a key shapes the stretch that starts there, so "outBack" drives the growth and
  // "inBack" the shrinking. With an end of 6.4 the thing grows from 0 to 0.35 s, stays at full
  // size until 6.05 s and is gone at 6.4 s. The end has to be more than 0.7, or the two middle
  // keys meet or swap order, and it should equal the time of the clip's last beat.
  return [
    [0, 0, "outBack"],
    [0.35, 1],
    [end - 0.35, 1, "inBack"],
    [end, 0],
  ];
}

/**
 * Turned side-on toward positive x, where the crate stands, with both arms held out. The beats of
 * push-crate add the x themselves and often a lean of their own, such as 4 on first contact and 8
 * before the first shove that works. Those fields have to follow the spread, or the lean of 10
 * would replace them.
 */
const PUSHING: Stance = { yaw: 90, lean: 10, arms: [84, 0], head: [-30, -2, 0], face: STERN };
/**
 * Taking PUSHING first keeps the yaw of 90 and the arms at [84, 0], so the palms stay up against
 * the crate as the clip switches between the two stances; the fields below replace or add the
 * rest. A shove ends in this stance and the next one starts from PUSHING. During a shove the
 * body's x and the crate's slide both gain 0.14 over the same time and on the same "out2" curve:
 * from 2 to 2.45 s, x goes from 0.036 to 0.176 while slide goes from 0 to 0.14.
 */
const STRAINING: Stance = {
  ...PUSHING,
  lean: 12,
  crouch: -0.035,
  head: [-26, 6, 0],
  face: SQUEEZED,
};
/** Where the crate is, where both palms touch it, and how far each shove carries it. */
const CRATE = { x: 0.55, from: 0.036, shove: 0.14 };

/**
 * Faces negative x and leans away from the pull, with both feet set forward by the same stride and
 * tilt as a brace. The beats from 1.5 to 3.5 s all spread it, so the legs stay braced while only
 * the lean, the position and the face work. The lean rocks between about -4, when the rope gains
 * the upper hand, and -30 on the last heave.
 */
const HAULING: Stance = {
  yaw: -90,
  lean: -20,
  arms: [66, 0],
  head: [34, 6, 0],
  face: SQUEEZED,
  legL: { stride: 0.08, tilt: -14 },
  legR: { stride: 0.08, tilt: -14 },
};
/**
 * These beats stand outside the clip because they are used twice: the clip plays them, and the
 * path of the rope's end is computed from them. The turning points are tied to keys in pull-rope.
 * The hand closes at 1.05 s, when propR.show reaches 1; the stake starts to pop at 3.5 s, at the
 * end of the last heave; and the back hits the floor at 3.95 s, together with the puff. From there
 * to 4.6 s, y stays at -0.26 and flip at -88, a pair that belongs together to keep the body lying
 * at floor level.
 */
const ROPE_BEATS: readonly Beat[] = [
  [0, {}],
  [0.4, { yaw: -80, x: 0.02, lean: 6, head: [30, 8, 0], look: [-0.04, -0.03] }, "sine"],
  [0.9, { yaw: -90, x: -0.08, crouch: -0.074, lean: 46, arms: [40, 0], head: [34, 10, 0] }, "sine"],
  [1.05, HOLD],
  [1.5, { ...HAULING, x: 0.12, lean: -6, face: STERN }, "sine"],
  [1.8, { ...HAULING, x: 0.16 }, "out"],
  [2.3, { ...HAULING, x: 0.17, lean: -24 }, "sine"],
  [2.6, { ...HAULING, x: 0.14, lean: -4, face: SHUT }, "sine"],
  [2.85, { ...HAULING, x: 0.17, lean: -26 }, "out"],
  [3.5, { ...HAULING, x: 0.2, lean: -30 }, "sine"],
  [
    3.75,
    {
      yaw: -80,
      x: 0.5,
      y: 0.06,
      lean: -22,
      flip: -50,
      arms: [60, 70],
      head: [20, -4, 0],
      face: SHOCK,
      legL: { lift: 0.1, stride: 0.12, tilt: -40 },
      legR: { lift: 0.06, stride: 0.12, tilt: -40 },
    },
    "out2",
  ],
  [
    3.95,
    {
      yaw: -80,
      x: 0.7,
      y: -0.26,
      flip: -88,
      arms: [20, 90],
      head: [10, 8, 0],
      face: SQUEEZED,
      legL: { stride: 0.1, tilt: -30 },
      legR: { tilt: -10 },
    },
    "in2",
  ],
  [
    4.6,
    { yaw: -80, x: 0.72, y: -0.26, flip: -88, arms: [20, 90], head: [24, 12, 0], face: HAPPY },
    "sine",
  ],
  [5, { yaw: -60, x: 0.62, lean: 4, arms: [30, 20], head: [20, 0, 0], face: HAPPY }],
  [5.3, { yaw: -60, x: 0.5, y: 0.05, arms: [10, 92], head: [30, -8, 0], face: GLEE }, "out2"],
  [5.5, { yaw: -60, x: 0.42, crouch: -0.03, arms: [10, 40], head: [30, 0, 0], face: GLEE }, "in2"],
  [6.2, {}, "sine"],
];
/**
 * The same motion as channel keys, the form that palmKeys reads. Only what is written in the beats
 * gets in here. Keys that the clip adds on its own, such as propR.rx, are not included, so an arm
 * or body movement added there would carry the hand away from the rope without the rope knowing.
 */
const ROPE_KEYS = keysOf(ROPE_BEATS);
/** The R hand holds the rope from the first time to the second. */
const ROPE_HELD = [1.05, 3.62] as const;
/**
 * The path of the right palm while it grips, split into one key list per axis. The clip splices
 * these into nx, ny and nz between fixed keys for the rope lying on the floor, so the rope's end
 * travels to the hand from 0.85 to 1.05 s, follows it until 3.62 s and then drops. The lists must
 * stay in time order: ROPE_HELD has to start after 0.85 and end before 3.9. Its end also matches
 * the key at 3.62 s where taut reaches 0.
 */
const [ropeX, ropeY, ropeZ] = palmKeys(ROPE_KEYS, "R", ROPE_HELD);

/**
 * Places both the ladder and the climber, so changing it moves the two together; the beat before
 * the first step stands 0.19 short of it, at 0.05. The leap doesn't follow: its x of 0.2 in the
 * air, the landing at -0.3 and the puff there are plain numbers.
 */
const LADDER_X = 0.24;
/**
 * Taken in the order of the climb: the beats at 0.95, 1.6 and 2.3 s stand on them one after the
 * other. The fourth and last stand, from 3.1 s, uses LADDER_TOP instead. Another order in
 * LADDER_STEPS would send the climber to the wrong height.
 */
const [STEP_1, STEP_2, STEP_3] = LADDER_STEPS;
/**
 * Keeps the body turned to 90, toward the ladder, for the whole way up. At the top the beats
 * override the yaw with 50, 20, -20 and then -40, so that the turn toward the landing is spread
 * over the lookout and not squeezed into the leap. The wobble on the steps comes from roll, which
 * is not set here.
 */
const CLIMBING: Stance = {
  yaw: 90,
  lean: 5,
  arms: [60, 40],
  head: [-40, 4, 0],
  look: [0.03, -0.03],
  face: WIDE,
};

/**
 * Puts the feet on a step at height y. The ladder slopes, so x grows by LADDER_COT for each unit
 * of height, and back then moves the body away from that line toward smaller x. At height 0 with a
 * back of 0.11, x would be 0.24 - 0.11 = 0.13. A negative back steps past the line, as the -0.03
 * at the top does. Since x and y come from here, a beat should override only the other fields; its
 * own x or y would take the feet off the step.
 */
function onStep(y: number, back: number): Stance {
  return { ...CLIMBING, x: LADDER_X + y * LADDER_COT - back, y };
}

/**
 * Hanging by the right arm. The height is derived from CORNER_Y, so if the line is raised by 0.1
 * the body rises by 0.1 as well; the fixed drop goes with this arm pose, and a different raise of
 * armR would need another one. The beats of the ride change bank, head and legs but leave the arm,
 * y and propR alone, which keeps the grip steady. propR already has its -22 in the crouch at 1.35
 * s, so the handle doesn't twist while it appears.
 */
const RIDING: Stance = {
  y: CORNER_Y - 0.486,
  armR: [0, 112],
  armL: [10, 40],
  propR: [0, 0, -22],
  face: GLEE,
};
/**
 * Used twice, like ROPE_BEATS: played by the clip and sampled for the zipline's keys. Two of the
 * times come from ZIP, and the list is in order only while grab lies between 1.35 and 1.85 and
 * letGo between 3.1 and 3.85. The run, the ride and the way home are one trip along x: out to
 * -1.15, across to 0.9 at the release, down at 1.05 and back to 0. The puff at 3.85 s repeats the
 * landing's x of 1.05.
 */
const ZIP_BEATS: readonly Beat[] = [
  [0, {}],
  [0.3, { yaw: -20, lean: -6, head: [-24, -20, 0], look: [-0.05, 0.06], face: WIDE }, "sine"],
  [0.5, { yaw: -60, x: -0.04, lean: 8, arms: [20, 10], head: [30, 0, 0], face: HAPPY }, "sine"],
  [1.15, { keep: true, yaw: -50, x: -1.1, head: [30, -4, 0] }, "sine"],
  [
    1.35,
    {
      x: -1.15,
      crouch: -0.072,
      lean: 8,
      armL: [-30, 14],
      armR: [-10, 30],
      head: [12, -12, 0],
      face: STERN,
      propR: [0, 0, -22],
    },
    "sine",
  ],
  [ZIP.grab, { ...RIDING, x: -1.15, head: [14, -14, 0], face: WIDE }, "out2"],
  [1.85, { keep: true, x: -1.1, bank: 10, head: [10, -8, 0], legL: { side: -0.03 } }, "sine"],
  [
    2.4,
    {
      ...RIDING,
      x: -0.55,
      bank: 20,
      head: [8, -6, -8],
      legL: { side: -0.07, lift: 0.04 },
      legR: { side: -0.04 },
    },
    "in2",
  ],
  [
    3.1,
    { keep: true, x: 0.42, bank: 12, head: [8, -6, -4], legL: { side: -0.06, lift: 0.04 } },
    "linear",
  ],
  [
    ZIP.letGo,
    { ...RIDING, x: 0.9, bank: -6, head: [8, 4, 0], legL: { side: 0.04 }, legR: { side: 0.07 } },
    "out2",
  ],
  [
    3.85,
    {
      x: 1.05,
      crouch: -0.072,
      lean: 10,
      arms: [20, 60],
      head: [0, 10, 0],
      face: SQUEEZED,
      legL: { side: -0.05 },
      legR: { side: 0.05 },
    },
    "in2",
  ],
  [
    4.25,
    { x: 1.05, crouch: 0.03, lean: -6, arms: [10, 94], head: [0, -8, 0], face: GLEE },
    "outBack",
  ],
  [4.6, { x: 1.05, crouch: 0.02, roll: 6, arms: [10, 90], head: [0, -8, 8], face: GLEE }, "sine"],
  [4.85, { yaw: -60, x: 1, lean: 6, arms: [10, 10], head: [36, 0, 0], face: HAPPY }, "sine"],
  [5.8, { yaw: -50, x: 0.1, lean: 5, arms: [10, 10], head: [34, 0, 0], face: HAPPY }, "sine"],
  [6.2, {}, "sine"],
];
/**
 * Built from the beats alone, so the steps and propR.show that the clip adds are not in it. The
 * tilt of propR is, because it is written in the stances; moved to the clip's own keys, it would
 * be missing from the samples below.
 */
const ZIP_KEYS = keysOf(ZIP_BEATS);
/**
 * Gives the x of the point that lies HANGER_OUT below the right palm, measured along the palm's
 * own axes at time t and then carried into the space of the clip. The palm's x alone would be off
 * whenever the hand is tilted. The clip asks for it at ZIP.grab and ZIP.letGo to fill the at keys,
 * so the zipline meets the hand at both ends of the ride even after the beats have been changed.
 */
const cornerX = (t: number) => transform(palmFrame(ZIP_KEYS, "R", t), [0, -HANGER_OUT, 0])[0];

/**
 * Shared by the pad, by the stances on it and by the two straight bounces at 1.49 and 2.47 s, so
 * that the body comes down where it went up. The hop on, at x 0.42, and the somersault off, at 0.4
 * and then 0.02, have numbers of their own and need adjusting if the pad moves.
 */
const PAD_X = 0.8;
/** Standing on the plate, which gives way by `press`. */
function onPad(press: number): Stance {
  // With a press of 0 the feet are at PAD_H, with 1 they are PAD_PRESS lower, and values between
  // are in proportion. The stances have to agree with the pad's press keys at the same times: 0 at
  // 0.93 s, 1 at 1.05 s and 0 at 1.2 s for the first bounce, and likewise for the other two. If
  // they drift apart, the feet sink into the plate or float above it.
  return { x: PAD_X, y: PAD_H - PAD_PRESS * press };
}

/**
 * Contact times are written once per track and must agree. In kick-ball the foot arrives at 1.28
 * s, where squash peaks and fly starts; fly reaches 1 at 2.04 s, where the second squash marks the
 * bounce. In raw keys a curve shapes the stretch after its key, while in beats it shapes the
 * stretch before. Full turns are left at 360 to the end, flip in spring-pad and yaw in ice-slip,
 * since a return to 0 would spin the body backward. The satisfies check tests the clips against
 * Scripts without widening the type of the object.
 */
export const PLAY_THINGS = {
  "push-crate": {
    name: "Pushing a crate",
    note: "Leans on it in vain, then shoves it along three times and pats it.",
    items: [
      {
        model: "play-crate",
        x: CRATE.x,
        z: 0,
        keys: {
          show: shown(6.4),
          shove: [
            [1, 0],
            [1.2, 1],
            [1.6, 1],
            [1.75, 0],
            [2, 1],
            [2.2, 0],
            [2.6, 0],
            [2.7, 1],
            [2.95, 0],
            [3.35, 0],
            [3.45, 1],
            [3.7, 0],
          ],
          slide: [
            [2, 0, "out2"],
            [2.45, CRATE.shove],
            [2.7, CRATE.shove, "out2"],
            [3.2, 2 * CRATE.shove],
            [3.45, 2 * CRATE.shove, "out2"],
            [4, 3 * CRATE.shove],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [0.35, { yaw: 40, head: [10, 4, 0], look: [0.05, -0.02], face: WIDE }, "sine"],
      [0.8, { ...PUSHING, x: CRATE.from, lean: 4 }, "sine"],
      [1.2, { ...STRAINING, x: CRATE.from }, "sine"],
      [1.7, { keep: true, lean: 13 }, "sine"],
      [2, { ...PUSHING, x: CRATE.from, lean: 8, face: STERN }, "sine"],
      [2.45, { ...STRAINING, x: CRATE.from + CRATE.shove, lean: 10 }, "out2"],
      [2.7, { ...PUSHING, x: CRATE.from + CRATE.shove }, "sine"],
      [3.2, { ...STRAINING, x: CRATE.from + 2 * CRATE.shove, lean: 10 }, "out2"],
      [3.45, { ...PUSHING, x: CRATE.from + 2 * CRATE.shove }, "sine"],
      [4, { ...STRAINING, x: CRATE.from + 3 * CRATE.shove, lean: 10 }, "out2"],
      [
        4.4,
        {
          yaw: 40,
          x: 0.4,
          crouch: -0.04,
          lean: 6,
          armL: [20, 0],
          armR: [40, 104],
          head: [-20, 4, 8],
          face: SHUT,
        },
        "sine",
      ],
      [
        4.9,
        {
          yaw: 30,
          x: 0.4,
          crouch: 0.02,
          lean: -5,
          arms: [-16, 40],
          head: [10, -6, 0],
          face: HAPPY,
        },
        "sine",
      ],
      [5.2, { yaw: -50, x: 0.36, lean: 4, arms: [8, 10], head: [36, 0, 0], face: HAPPY }, "sine"],
      [6, { yaw: -30, x: 0.02, lean: 3, arms: [8, 10], head: [24, 0, 0], face: HAPPY }, "sine"],
      [6.4, {}, "sine"],
    ],
    keys: stepping(
      { from: 0.4, to: 0.8, steps: 2, stride: 0.03 },
      { from: 2, to: 2.6, steps: 2, lift: 0.04, stride: 0.1, tilt: 20 },
      { from: 2.7, to: 3.35, steps: 2, lift: 0.04, stride: 0.1, tilt: 20 },
      { from: 3.45, to: 4.1, steps: 2, lift: 0.04, stride: 0.1, tilt: 20 },
      { from: 5.1, to: 6.1, steps: 6 },
    ),
    events: [{ t: 4.3, sym: "sweat", at: "headR", dur: 0.8 }],
  },
  "pull-rope": {
    name: "Pulling up a stake",
    note: "Hauls on the rope until the stake lets go, and lands flat on the back.",
    props: [{ kind: "play-rope-end", hand: "r" }],
    items: [
      {
        model: "play-rope-stake",
        x: STAKE_X,
        z: ROPE_Z,
        keys: {
          show: shown(6.2),
          budge: [
            [1.7, 0],
            [1.9, 0.4],
            [2.5, 0.5],
            [2.65, 0],
            [2.8, 0.4],
            [3.5, 1],
            [3.6, 0],
          ],
          pop: [
            [3.5, 0, "out2"],
            [3.85, 1],
          ],
          taut: [
            [1.1, 0],
            [1.6, 1],
            [3.5, 1],
            [3.62, 0],
          ],
          nx: [[0, -0.3], [0.85, -0.3], ...ropeX, [3.9, 0.2, "out2"], [4.1, 0.25]],
          ny: [[0, 0.012], [0.85, 0.012], ...ropeY, [3.95, 0.012]],
          nz: [[0, ROPE_Z], [0.85, ROPE_Z], ...ropeZ, [3.95, ROPE_Z]],
        },
      },
    ],
    beats: ROPE_BEATS,
    keys: {
      "propR.show": [
        [0.95, 0],
        [1.05, 1],
        [3.6, 1],
        [3.7, 0],
      ],
      "propR.rx": [
        [0, 0],
        [0.95, 40],
        [1.5, 66],
        [3.6, 66],
        [3.8, 0],
      ],
    },
    events: [
      { t: 2.9, sym: "sweat", at: "headL", dur: 0.7 },
      { t: 3.95, fx: "puff", at: [1.1, 0.04, 0.1] },
    ],
  },
  "climb-ladder": {
    name: "Climbing a stepladder",
    note: "Balances up four steps, keeps a lookout from the top and leaps down.",
    items: [
      {
        model: "play-stepladder",
        x: LADDER_X,
        z: 0,
        keys: {
          show: shown(6.6),
          wobble: [
            [0.6, 0],
            [0.8, 1],
            [1, 0.2],
            [1.4, 1],
            [1.7, 0.2],
            [2.1, 1],
            [2.5, 0.2],
            [2.9, 1],
            [3.3, 0.4],
            [4.4, 0.5],
            [4.9, 1.5],
            [5.3, 0],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [
        0.3,
        { yaw: 50, x: 0.02, lean: -6, head: [-4, -18, 0], look: [0.03, 0.05], face: WIDE },
        "sine",
      ],
      [0.6, { ...CLIMBING, x: LADDER_X - 0.19, crouch: -0.02 }, "sine"],
      [0.95, onStep(STEP_1, 0.11), "sine"],
      [1.2, { ...onStep(STEP_1, 0.11), crouch: -0.03, roll: 5 }, "sine"],
      [1.6, onStep(STEP_2, 0.05), "sine"],
      [1.9, { ...onStep(STEP_2, 0.05), crouch: -0.03, roll: -6, arms: [40, 70] }, "sine"],
      [2.3, onStep(STEP_3, 0.04), "sine"],
      [2.6, { ...onStep(STEP_3, 0.04), crouch: -0.03, roll: 6, arms: [40, 70] }, "sine"],
      [
        3.1,
        {
          ...onStep(LADDER_TOP, -0.03),
          yaw: 50,
          crouch: -0.02,
          arms: [20, 80],
          head: [-30, 10, 0],
          look: [0, -0.035],
        },
        "sine",
      ],
      [
        3.5,
        {
          ...onStep(LADDER_TOP, -0.03),
          yaw: 20,
          crouch: 0.02,
          lean: 4,
          armL: [-16, 30],
          armR: [30, 108],
          head: [34, -6, 0],
          look: [0.05, 0.01],
          face: WIDE,
        },
        "sine",
      ],
      [4.4, { keep: true, yaw: -20, head: [-34, -6, 0], look: [-0.05, 0.01], face: HAPPY }, "sine"],
      [
        4.75,
        {
          ...onStep(LADDER_TOP, -0.03),
          yaw: -40,
          crouch: -0.07,
          lean: 14,
          arms: [-40, 20],
          head: [20, 8, 0],
          face: STERN,
        },
        "sine",
      ],
      [
        5.05,
        {
          x: 0.2,
          y: 0.82,
          yaw: -50,
          crouch: 0.04,
          arms: [20, 90],
          head: [30, -6, 0],
          face: GLEE,
          legL: { side: -0.05 },
          legR: { side: 0.05 },
        },
        "out2",
      ],
      [
        5.5,
        {
          x: -0.3,
          yaw: -40,
          crouch: -0.074,
          lean: 14,
          arms: [30, 60],
          head: [20, 10, 0],
          face: SQUEEZED,
          legL: { side: -0.05 },
          legR: { side: 0.05 },
        },
        "in2",
      ],
      [
        5.85,
        { x: -0.3, yaw: 0, crouch: 0.02, lean: -5, arms: [8, 80], head: [0, -8, 0], face: GLEE },
        "outBack",
      ],
      [6.2, { x: -0.15, yaw: 20, arms: [4, 14], head: [-10, 0, 0], face: HAPPY }, "sine"],
      [6.6, {}, "sine"],
    ],
    keys: stepping(
      { from: 0.3, to: 0.6, steps: 1, stride: 0.03 },
      { from: 0.62, to: 1.15, steps: 2, lift: 0.12, stride: 0.06, tilt: -8 },
      { from: 1.25, to: 1.85, steps: 2, lift: 0.12, stride: 0.06, tilt: -8 },
      { from: 1.95, to: 2.55, steps: 2, lift: 0.12, stride: 0.06, tilt: -8 },
      { from: 2.65, to: 3.25, steps: 2, lift: 0.12, stride: 0.06, tilt: -8 },
      { from: 5.9, to: 6.5, steps: 3 },
    ),
    events: [{ t: 5.5, fx: "puff", at: [-0.3, 0.04, 0.1] }],
  },
  "kick-ball": {
    name: "Kicking a ball",
    note: "Takes aim, swings the leg right through and watches the ball go.",
    items: [
      {
        model: "play-kick-ball",
        x: 0.36,
        z: 0.16,
        keys: {
          show: [
            [0, 0, "outBack"],
            [0.35, 1],
          ],
          squash: [
            [1.24, 0],
            [1.28, 1],
            [1.4, 0],
            [2, 0],
            [2.04, 0.8],
            [2.14, 0],
          ],
          fly: [
            [1.28, 0, "linear"],
            [2.04, 1, "linear"],
            [2.5, 1.5],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [0.4, { yaw: 50, lean: 8, head: [-10, 14, 0], look: [0.03, -0.035], face: STERN }, "sine"],
      [
        0.8,
        { yaw: 70, x: -0.14, lean: 4, arms: [10, 20], head: [-26, -2, 0], face: STERN },
        "sine",
      ],
      [
        1.1,
        {
          yaw: 70,
          x: -0.05,
          crouch: -0.03,
          lean: 14,
          armL: [50, 30],
          armR: [-40, 50],
          head: [-24, 10, 0],
          face: STERN,
          legL: { stride: -0.17, lift: 0.1, tilt: 50 },
        },
        "sine",
      ],
      [
        1.28,
        {
          yaw: 64,
          x: 0,
          crouch: 0.01,
          lean: -12,
          armL: [-50, 50],
          armR: [60, 40],
          head: [-24, 2, 0],
          face: SQUEEZED,
          legL: { stride: 0.17, lift: 0.08, tilt: -30 },
        },
        "in",
      ],
      [
        1.5,
        {
          yaw: 60,
          x: 0.02,
          crouch: 0.03,
          lean: -20,
          armL: [-60, 60],
          armR: [70, 40],
          head: [-26, -6, 0],
          face: WIDE,
          legL: { stride: 0.17, lift: 0.17, tilt: -50 },
        },
        "out",
      ],
      [
        1.8,
        { yaw: 50, lean: 6, arms: [20, 20], head: [6, -10, 0], look: [0.08, 0.05], face: WIDE },
        "sine",
      ],
      [
        2.45,
        { yaw: 46, lean: 8, arms: [20, 16], head: [14, -2, 0], look: [0.09, 0], face: WIDE },
        "sine",
      ],
      [2.8, { yaw: 10, y: 0.1, arms: [10, 94], head: [0, -8, 0], face: GLEE }, "out2"],
      [3, { crouch: -0.04, arms: [10, 50], head: [0, 4, 0], face: GLEE }, "in2"],
      [3.4, {}, "sine"],
    ],
  },
  "throw-catch": {
    name: "Throwing and catching",
    note: "Tosses a ball high past the face and takes it softly on one flipper.",
    props: [{ kind: "play-throw-ball", hand: "r" }],
    beats: [
      [0, {}],
      [
        0.45,
        { yaw: -24, armR: [70, 10], head: [16, 8, 0], look: [0.04, -0.03], face: HAPPY },
        "sine",
      ],
      [
        0.82,
        {
          yaw: -24,
          crouch: -0.065,
          armL: [-10, 20],
          armR: [26, 12],
          head: [14, 4, 0],
          look: [0.03, 0.02],
          face: STERN,
        },
        "sine",
      ],
      [
        TOSS.release,
        {
          yaw: -24,
          crouch: 0.045,
          lean: -6,
          armL: [-10, 30],
          armR: [104, 12],
          head: [12, -12, 0],
          look: [0.03, 0.05],
          face: WIDE,
          legL: { tilt: 14 },
          legR: { tilt: 14 },
        },
        "in2",
      ],
      [
        1.5,
        {
          yaw: -24,
          crouch: 0.03,
          lean: -10,
          armL: [-10, 30],
          armR: [96, 12],
          head: [10, -24, 0],
          look: [0.02, 0.07],
          face: WIDE,
        },
        "out",
      ],
      [
        1.85,
        {
          yaw: -24,
          crouch: 0.02,
          lean: -4,
          armL: [-10, 24],
          armR: [92, 10],
          head: [12, -10, 0],
          look: [0.03, 0.03],
          face: WIDE,
        },
        "sine",
      ],
      [
        TOSS.catch,
        {
          yaw: -24,
          armL: [-10, 20],
          armR: [88, 10],
          head: [14, 2, 0],
          look: [0.04, -0.01],
          face: WIDE,
        },
        "sine",
      ],
      [
        2.2,
        {
          yaw: -24,
          crouch: -0.06,
          lean: 4,
          armL: [-10, 14],
          armR: [66, 10],
          head: [16, 10, 0],
          look: [0.04, -0.03],
          face: SQUEEZED,
        },
        "out",
      ],
      [
        2.6,
        {
          yaw: -16,
          crouch: 0.01,
          armL: [-6, 14],
          armR: [76, 10],
          head: [12, 4, 8],
          look: [0.03, -0.02],
          face: HAPPY,
        },
        "sine",
      ],
      [3.1, { yaw: -10, armR: [70, 8], head: [6, -2, 4], face: HAPPY }, "sine"],
      [3.6, {}, "sine"],
    ],
    keys: {
      "propR.show": [
        [0.1, 0, "outBack"],
        [0.4, 1],
        [3.15, 1, "inBack"],
        [3.4, 0],
      ],
    },
  },
  "spring-pad": {
    name: "The spring pad",
    note: "Steps on, bounces higher and higher, and somersaults off.",
    items: [
      {
        model: "play-spring-pad",
        x: PAD_X,
        z: 0,
        keys: {
          show: shown(5.4),
          press: [
            [0.93, 0],
            [1.05, 1],
            [1.2, 0],
            [1.78, 0],
            [1.93, 1],
            [2.08, 0],
            [2.86, 0],
            [3.02, 1],
            [3.18, 0],
          ],
          wob: [
            [1.2, 1],
            [1.7, 0],
            [2.08, 1],
            [2.6, 0],
            [3.18, 1],
            [4, 0],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [
        0.4,
        {
          yaw: 40,
          crouch: -0.06,
          lean: 10,
          arms: [-30, 16],
          head: [0, 4, 0],
          look: [0.05, -0.03],
          face: HAPPY,
        },
        "sine",
      ],
      [
        0.68,
        { yaw: 30, x: 0.42, y: 0.36, arms: [20, 70], head: [-10, -4, 0], face: HAPPY },
        "out2",
      ],
      [0.93, { ...onPad(0), yaw: 10, arms: [20, 60], head: [0, 6, 0], face: WIDE }, "in2"],
      [
        1.05,
        { ...onPad(1), crouch: -0.06, arms: [10, 40], head: [0, 10, 0], face: SQUEEZED },
        "out",
      ],
      [1.2, { ...onPad(0), crouch: 0.03, arms: [10, 60], face: WIDE }, "in2"],
      [
        1.49,
        {
          x: PAD_X,
          y: 0.58,
          crouch: 0.03,
          arms: [10, 92],
          head: [0, -6, 0],
          face: GLEE,
          legL: { side: -0.05 },
          legR: { side: 0.05 },
        },
        "out2",
      ],
      [1.78, { ...onPad(0), arms: [14, 60], head: [0, 6, 0], face: GLEE }, "in2"],
      [
        1.93,
        { ...onPad(1), crouch: -0.074, arms: [-20, 30], head: [0, 10, 0], face: SQUEEZED },
        "out",
      ],
      [2.08, { ...onPad(0), crouch: 0.04, arms: [10, 70], face: GLEE }, "in2"],
      [
        2.47,
        {
          x: PAD_X,
          y: 1.2,
          crouch: 0.04,
          roll: 8,
          arms: [10, 98],
          head: [0, -6, 8],
          face: GLEE,
          legL: { side: -0.1, lift: 0.05 },
          legR: { side: 0.1, lift: 0.05 },
        },
        "out2",
      ],
      [2.86, { ...onPad(0), arms: [14, 70], head: [0, 8, 0], face: GLEE }, "in2"],
      [
        3.02,
        {
          ...onPad(1),
          yaw: -50,
          crouch: -0.074,
          lean: 12,
          arms: [-40, 20],
          head: [20, 8, 0],
          face: STERN,
        },
        "out",
      ],
      [
        3.18,
        { ...onPad(0), yaw: -70, crouch: 0.04, arms: [60, 60], head: [30, -4, 0], face: STERN },
        "in2",
      ],
      [3.6, { ...TUCKED, x: 0.4, y: 1.15, yaw: -80, flip: 190 }, "out2"],
      [
        4.08,
        {
          x: 0.02,
          yaw: -50,
          flip: 360,
          crouch: -0.074,
          lean: 10,
          arms: [20, 60],
          head: [26, 8, 0],
          face: SQUEEZED,
        },
        "in2",
      ],
      [
        4.4,
        {
          yaw: -10,
          flip: 360,
          crouch: 0.03,
          lean: -6,
          arms: [8, 96],
          head: [0, -9, 0],
          face: GLEE,
        },
        "outBack",
      ],
      [
        4.9,
        { flip: 360, crouch: 0.02, lean: -5, arms: [8, 92], head: [0, -9, 6], face: GLEE },
        "sine",
      ],
      [5.4, { flip: 360 }, "sine"],
    ],
    events: [{ t: 4.08, fx: "puff", at: [0, 0.04, 0.15] }],
  },
  zipline: {
    name: "Riding a zipline",
    note: "Runs to the start, leaps for the handle, rides it across and drops off.",
    props: [{ kind: "play-zip-handle", hand: "r" }],
    items: [
      {
        model: "play-zipline",
        x: 0,
        z: 0,
        keys: {
          show: shown(6.2),
          park: [
            [0, 1],
            [ZIP.grab - 0.001, 1, "linear"],
            [ZIP.grab, 0],
            [ZIP.letGo - 0.001, 0, "linear"],
            [ZIP.letGo, 1],
          ],
          at: [
            [0, cornerX(ZIP.grab)],
            [ZIP.grab, cornerX(ZIP.grab), "linear"],
            [ZIP.letGo, cornerX(ZIP.letGo), "out2"],
            [4.2, cornerX(ZIP.letGo) + 0.12],
          ],
          swing: [
            [0, 0],
            [ZIP.letGo, 0],
            [ZIP.letGo + 0.15, 1],
            [5.4, 0],
          ],
        },
      },
    ],
    beats: ZIP_BEATS,
    keys: {
      ...stepping(
        { from: 0.5, to: 1.25, steps: 8, lift: 0.07, stride: 0.1 },
        { from: 4.8, to: 5.95, steps: 8 },
      ),
      "propR.show": [
        [ZIP.grab - 0.02, 0, "linear"],
        [ZIP.grab, 1],
        [ZIP.letGo, 1, "linear"],
        [ZIP.letGo + 0.02, 0],
      ],
    },
    events: [{ t: 3.85, fx: "puff", at: [1.05, 0.04, 0.15] }],
  },
  "ice-slip": {
    name: "On thin ice",
    note: "Glides out in a slow turn, runs on the spot and comes home lying down.",
    layers: WALKING,
    items: [
      {
        model: "play-ice-patch",
        x: 0.85,
        z: 0,
        keys: {
          show: shown(6),
          glint: [
            [0.3, 0],
            [0.8, 1],
            [5, 1],
            [5.6, 0],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [0.35, { yaw: 60, lean: 4, arms: [10, 10], head: [-34, -4, 0], face: HAPPY }, "sine"],
      [
        0.8,
        {
          yaw: 70,
          x: 0.4,
          lean: -12,
          arms: [20, 60],
          head: [-30, 2, 0],
          face: SHOCK,
          legL: { stride: 0.12, lift: 0.05, tilt: -24 },
          legR: { stride: -0.05 },
        },
        "in2",
      ],
      [
        1.5,
        {
          yaw: 200,
          x: 0.95,
          crouch: -0.04,
          lean: -8,
          arms: [20, 84],
          head: [20, 4, 0],
          face: SHOCK,
          legL: { side: -0.06 },
          legR: { side: 0.06 },
        },
        "linear",
      ],
      [
        2.2,
        { yaw: 290, x: 1.2, crouch: -0.03, lean: 4, arms: [20, 70], head: [30, 4, 0], face: WIDE },
        "out2",
      ],
      [2.5, { yaw: 290, x: 1.2, lean: 20, arms: [0, 24], head: [34, -4, 0], face: STERN }, "sine"],
      [3.5, { keep: true, x: 1.15, lean: 24, head: [34, -6, 0] }, "sine"],
      [
        3.75,
        { yaw: 290, x: 1.05, y: 0.14, flip: -50, arms: [50, 80], head: [20, -4, 0], face: SHOCK },
        "out2",
      ],
      [
        3.95,
        {
          yaw: 284,
          x: 0.95,
          y: -0.26,
          flip: -88,
          arms: [10, 90],
          head: [10, 6, 0],
          face: SQUEEZED,
          legL: { stride: 0.1, tilt: -40 },
          legR: { tilt: -20 },
        },
        "in2",
      ],
      [
        4.9,
        {
          keep: true,
          yaw: 280,
          x: 0.16,
          head: [24, 10, 0],
          face: WIDE,
          legL: { tilt: -20 },
          legR: { tilt: -10 },
        },
        "out2",
      ],
      [5.35, { yaw: 330, x: 0.04, lean: 5, arms: [40, 10], head: [20, 8, 0], face: SHUT }],
      [6, { yaw: 360 }, "sine"],
    ],
    keys: stepping(
      { from: 0.35, to: 0.75, steps: 2 },
      { from: 2.45, to: 3.55, steps: 14, lift: 0.07, stride: 0.14, tilt: 24 },
    ),
    events: [{ t: 2.6, sym: "sweat", at: "headL", dur: 0.9 }],
  },
} satisfies Scripts<"play">;
