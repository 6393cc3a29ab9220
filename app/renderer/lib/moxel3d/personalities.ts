/**
 * NAME     personalities: the manner in which each member of Team Moxel plays a clip
 * PURPOSE  Five characters of one shape read as five characters on the same clip.
 * SCOPE    One record per skin, in the skin picker's order.
 * NOTES    The lead is neutral and has stiff arm, leg and prop springs: pedals, ropes and pens are
 *          placed for the keyed pose, and the lead is the one who uses them.
 */
import { deepFreeze } from "../common/deep-freeze.ts";
import type { ChannelSpec, Gesture, Keys, Personality } from "./rig/types.ts";

/**
 * Passes the type on, so that a caller of personalityFor can name its result without importing
 * from the rig.
 */
export type { Personality };

/** Goes to `value`, holds it and returns to 0 at `end`. A later `start` lets the eyes lead. */
function held(value: number, start: number, end: number): Keys {
  // Each ramp takes a third of the span, but no more than 0.35 s, so at least the middle third is
  // left for the hold and the four times stay in order as long as `end` is after `start`. From 0
  // to 2.4 the value is reached at 0.35 and left at 2.05. From 1.7 to 2.2 a third is shorter,
  // about 0.17 s, which gives 1.87 and 2.03. A value of 0 yields keys that are 0 throughout, which
  // wobble makes use of.
  const ramp = Math.min(0.35, (end - start) / 3);
  return [
    [start, 0, "outBack"],
    [start + ramp, value],
    [end - ramp, value],
    [end, 0],
  ];
}

/** A wobble of `f` cycles a second that fades in and out, around an optional held value. */
function wobble(amp: number, f: number, start: number, end: number, around = 0): ChannelSpec {
  // The centre and the amplitude get the same shape from held, so both are 0 at `start` and at
  // `end` and the channel joins the clip without a jump. With the default `around` the keys are
  // all 0 and only the oscillation is left. wobble(5, 3, 0.24, 2, 95) swings by 5 around 95, three
  // times a second. A negative `amp` turns the swing over, which sets two arms with otherwise
  // equal arguments against each other, as wobble(24, 1.2, 0, 2) and wobble(-24, 1.2, 0, 2) do.
  return { keys: held(around, start, end), osc: { f, amp: held(amp, start, end) } };
}

/** One side, then the other. */
function sweep(value: number, start: number, end: number): Keys {
  // Turns a share of the span into a time, so the rhythm stays the same for any length. sweep(16,
  // 0.12, 2.4) spans 2.28 s: it is at -16 from 0.53 to 1.03, crosses over, is at 16 from 1.49 to
  // 1.99, and is back at 0 at 2.4. The negative side comes first, and a negative `value` would
  // reverse the order. Giving the head a slightly later `start` than the eyes makes it follow
  // them.
  const at = (share: number) => start + (end - start) * share;
  return [
    [start, 0],
    [at(0.18), -value],
    [at(0.4), -value],
    [at(0.6), value],
    [at(0.82), value],
    [end, 0],
  ];
}

/** A crouch, then `count` hops of `air` seconds each. */
function hops(height: number, air: number, count: number): Gesture["keys"] {
  // Every hop starts 0.12 s after the one before has landed. This gap also keeps the times of the
  // joined "root.y" keys rising, since each hop adds three keys of its own. hops(0.24, 0.4, 2)
  // takes off at 0.25 and 0.77, is highest at 0.45 and 0.97, and lands for the last time at 1.17.
  // The `dur` of the habit or gesture has to reach beyond that landing, or the last hop is cut
  // off. The crouch comes once, before the first hop, and is released by 0.3, just after the
  // take-off.
  const starts = Array.from({ length: count }, (_, i) => 0.25 + i * (air + 0.12));
  return {
    "trunk.crouch": [
      [0, 0],
      [0.18, -0.04, "out"],
      [0.3, 0],
    ],
    "root.y": starts.flatMap((t): Keys => [
      [t, 0, "out2"],
      [t + air / 2, height, "in2"],
      [t + air, 0],
    ]),
  };
}

/**
 * The lead uses this table as it is; the other four spread it and replace a few entries, so a
 * change here reaches each member that does not override the entry. `blend`, `head` and `arm`
 * differ for all four others, while `leg`, `prop` and the root entries are common to all five. The
 * lead has the smallest `arm` value, 0.012, against 0.022 to 0.05 for the others. Raising it, or
 * `leg` or `prop`, would loosen the limbs that have to stay on things placed for the keyed pose.
 */
const SPRINGS = {
  blend: 0.09,
  root: 0.02,
  rootY: 0.01,
  yaw: 0.04,
  spin: 0.015,
  hang: 0.02,
  body: 0.03,
  head: 0.04,
  eyes: 0.015,
  eyeS: 0.02,
  arm: 0.012,
  leg: 0.008,
  nub: 0.02,
  prop: 0.012,
  gait: 0.02,
};

/** Steady and attentive. */
const LEAD: Personality = {
  id: "turquoise",
  tempo: 1,
  style: { bounce: 1, crouch: 1, arms: 1, head: 1, eyes: 1, lean: 0, headPitch: 0, headRoll: 0 },
  gait: { stride: 1, lift: 1, bob: 1, sway: 1, lean: 1, arms: 1 },
  voice: { head: 1, eyes: 1, arms: 1, both: 0 },
  gaze: {
    hold: [0.7, 1.5],
    every: [2.2, 4.5],
    amp: [0.05, 0.02],
    up: 0.004,
    ease: 0.09,
    pair: 0.12,
    head: 0.4,
  },
  blink: { every: 3.8, jitter: 1.5, double: 0.15, slow: 1, hold: 40 },
  habits: [
    {
      dur: 2.4,
      weight: 2,
      keys: { "eyes.x": sweep(0.05, 0, 2.2), "head.yaw": sweep(16, 0.12, 2.4) },
    },
    {
      dur: 1.8,
      keys: {
        "body.pitch": wobble(4, 1.1, 0, 1.8),
        "armL.swing": held(-16, 0.1, 1.8),
        "armR.swing": held(-16, 0.1, 1.8),
      },
    },
  ],
  habitEvery: [5, 10],
  follow: { gain: 1, k: 190, c: 17, nk: 260, nc: 11, weight: 1 },
  springs: SPRINGS,
  gestures: {
    think: {
      dur: 2,
      keys: {
        "eyes.x": held(0.04, 0, 1.8),
        "eyes.y": held(0.04, 0, 1.8),
        "head.roll": held(-8, 0.12, 1.9),
        "armR.swing": wobble(5, 3, 0.24, 2, 95),
      },
      events: [{ t: 1.2, sym: "bulb", at: "above", dur: 0.8 }],
    },
    inspect: {
      dur: 1.8,
      keys: {
        "eyes.y": held(-0.03, 0, 1.6),
        "eyes.lidT": held(0.25, 0.1, 1.6),
        "body.pitch": held(14, 0.15, 1.8),
        "head.roll": sweep(6, 0.2, 1.8),
      },
    },
    celebrate: {
      dur: 1.4,
      keys: {
        ...hops(0.2, 0.4, 1),
        "eyes.lidB": held(0.5, 0, 1.4),
        "armR.raise": held(95, 0.2, 1.3),
      },
      events: [{ t: 0.35, sym: "sparkle" }],
    },
  },
};

/** Quick and eager. */
const CORAL: Personality = {
  id: "coral",
  tempo: 1.18,
  style: {
    bounce: 1.3,
    crouch: 1.15,
    arms: 1.15,
    head: 1.1,
    eyes: 1.15,
    lean: 3,
    headPitch: -1,
    headRoll: 0,
  },
  gait: { stride: 0.85, lift: 1.3, bob: 1.4, sway: 0.8, lean: 1.3, arms: 1.3 },
  voice: { head: 1.2, eyes: 1.1, arms: 1.4, both: 0.8 },
  gaze: {
    hold: [0.3, 0.7],
    every: [1, 2.4],
    amp: [0.065, 0.025],
    up: 0,
    ease: 0.06,
    pair: 0.2,
    head: 0.55,
  },
  blink: { every: 2.8, jitter: 1.2, double: 0.3, slow: 0.85, hold: 25 },
  habits: [
    { dur: 1.1, weight: 2, keys: hops(0.05, 0.22, 2) },
    { dur: 1.6, keys: { "legR.tilt": wobble(9, 4, 0, 1.6, -10), "eyes.x": held(-0.05, 0.2, 1.4) } },
  ],
  habitEvery: [2.5, 5.5],
  follow: { gain: 1.15, k: 230, c: 15, nk: 300, nc: 9, weight: 0.85 },
  springs: { ...SPRINGS, blend: 0.07, head: 0.03, arm: 0.022 },
  gestures: {
    think: {
      dur: 1.6,
      keys: {
        "eyes.x": sweep(0.06, 0, 1.2),
        "legL.tilt": wobble(10, 5, 0, 1.2, -10),
        "armR.raise": held(85, 1, 1.6),
      },
      events: [{ t: 1, sym: "exclaim", dur: 0.6 }],
    },
    inspect: {
      dur: 1.5,
      keys: {
        "eyes.sy": held(0.2, 0, 1.4),
        "body.pitch": held(16, 0.1, 1.5),
        "body.roll": sweep(12, 0.15, 1.5),
      },
    },
    celebrate: {
      dur: 1.6,
      keys: {
        ...hops(0.24, 0.4, 2),
        "eyes.lidB": held(0.55, 0, 1.6),
        "armL.raise": wobble(10, 4, 0.15, 1.5, 88),
        "armR.raise": wobble(10, 4, 0.15, 1.5, 88),
      },
      events: [{ t: 0.4, sym: "sparkle", at: "above", n: 3 }],
    },
  },
};

/** Sunny and loose-limbed. */
const YELLOW: Personality = {
  id: "yellow",
  tempo: 1.06,
  style: {
    bounce: 1.12,
    crouch: 1.05,
    arms: 1.25,
    head: 1.2,
    eyes: 1.25,
    lean: -2,
    headPitch: -3,
    headRoll: 4,
  },
  gait: { stride: 1.1, lift: 1.15, bob: 1.2, sway: 1.7, lean: 0.7, arms: 1.45 },
  voice: { head: 1.35, eyes: 1.3, arms: 1.1, both: 0.5 },
  gaze: {
    hold: [0.8, 1.8],
    every: [1.6, 3.4],
    amp: [0.07, 0.03],
    up: 0.018,
    ease: 0.12,
    pair: 0.05,
    head: 0.65,
  },
  blink: { every: 3.4, jitter: 1.6, double: 0.2, slow: 1.05, hold: 45 },
  habits: [
    {
      dur: 2.6,
      weight: 2,
      keys: {
        "body.roll": wobble(5, 1, 0, 2.6),
        "head.roll": wobble(-6, 1, 0.1, 2.6),
        "eyes.lidB": held(0.35, 0, 2.6),
      },
      events: [{ t: 0.4, sym: "notes", at: "headR", dur: 1.8 }],
    },
    { dur: 2, keys: { "armL.swing": wobble(24, 1.2, 0, 2), "armR.swing": wobble(-24, 1.2, 0, 2) } },
  ],
  habitEvery: [3.5, 7],
  follow: { gain: 1.1, k: 170, c: 12, nk: 200, nc: 7, weight: 1 },
  springs: { ...SPRINGS, blend: 0.1, body: 0.04, head: 0.05, arm: 0.04 },
  gestures: {
    think: {
      dur: 2.2,
      keys: {
        "eyes.y": held(0.05, 0, 2),
        "head.roll": sweep(12, 0.1, 2.2),
        "armL.raise": wobble(7, 4, 0.3, 2, 92),
      },
      events: [{ t: 0.5, sym: "question", at: "headR", dur: 1.3 }],
    },
    inspect: {
      dur: 1.9,
      keys: {
        "eyes.sx": held(0.15, 0, 1.7),
        "head.roll": held(16, 0.1, 1.8),
        "body.pitch": held(9, 0.15, 1.9),
        "armR.swing": wobble(14, 2.5, 0.6, 1.7, 62),
      },
    },
    celebrate: {
      dur: 2,
      keys: {
        "eyes.lidB": held(0.6, 0, 2),
        "body.roll": wobble(11, 2, 0.1, 2),
        "armL.raise": wobble(32, 2, 0.15, 2, 60),
        "armR.raise": wobble(-32, 2, 0.15, 2, 60),
      },
      events: [{ t: 0.3, sym: "notes", at: "above", dur: 1.5 }],
    },
  },
};

/** Unhurried and thoughtful. */
const PURPLE: Personality = {
  id: "purple",
  tempo: 0.85,
  style: {
    bounce: 0.7,
    crouch: 1.1,
    arms: 0.8,
    head: 0.85,
    eyes: 0.8,
    lean: -3,
    headPitch: 1,
    headRoll: -3,
  },
  gait: { stride: 1.2, lift: 0.75, bob: 0.7, sway: 1.3, lean: 0.6, arms: 0.6 },
  voice: { head: 0.75, eyes: 0.7, arms: 0.6, both: 0.15 },
  gaze: {
    hold: [1.6, 3],
    every: [3.5, 6.5],
    amp: [0.04, 0.015],
    up: 0.022,
    ease: 0.2,
    pair: 0,
    head: 0.3,
  },
  blink: { every: 5, jitter: 1.5, double: 0.04, slow: 1.6, hold: 80 },
  habits: [
    {
      dur: 3,
      keys: {
        "eyes.lidT": held(0.6, 0, 2.6),
        "body.pitch": held(-7, 0.2, 2.8),
        "armL.raise": held(65, 0.3, 2.8),
        "armR.raise": held(65, 0.4, 3),
      },
    },
    {
      dur: 3.2,
      weight: 2,
      keys: { "eyes.y": held(0.04, 0, 3), "head.pitch": held(-10, 0.2, 3.2) },
    },
  ],
  habitEvery: [7, 13],
  follow: { gain: 0.8, k: 140, c: 18, nk: 190, nc: 13, weight: 1.3 },
  springs: { ...SPRINGS, blend: 0.13, yaw: 0.06, body: 0.05, head: 0.07, eyes: 0.03, arm: 0.05 },
  gestures: {
    think: {
      dur: 2.6,
      keys: {
        "eyes.lidT": held(0.7, 0, 2.2),
        "head.pitch": wobble(3, 1, 0.15, 2.5, 7),
        "armL.swing": held(60, 0.3, 2.6),
        "armR.swing": held(100, 0.3, 2.6),
      },
      events: [{ t: 1.9, sym: "bulb", at: "above", dur: 0.7 }],
    },
    inspect: {
      dur: 2.4,
      keys: {
        "eyes.lidT": held(0.4, 0, 2.3),
        "head.pitch": sweep(9, 0.15, 2.4),
        "armL.swing": held(-28, 0.25, 2.4),
        "armR.swing": held(-28, 0.25, 2.4),
      },
    },
    celebrate: {
      dur: 2,
      keys: {
        "eyes.lidB": held(0.45, 0, 2),
        "body.pitch": held(22, 0.3, 1.7),
        "armR.swing": held(55, 0.2, 1.8),
        "armL.raise": held(45, 0.3, 1.9),
      },
      events: [{ t: 1.1, sym: "sparkle", at: "headL", dur: 0.9 }],
    },
  },
};

/** Careful and a little shy; checks twice. */
const WHITE: Personality = {
  id: "white",
  tempo: 0.95,
  style: {
    bounce: 0.85,
    crouch: 0.85,
    arms: 0.65,
    head: 0.9,
    eyes: 1.1,
    lean: 1.5,
    headPitch: 4,
    headRoll: 0,
  },
  gait: { stride: 0.75, lift: 0.9, bob: 0.6, sway: 0.5, lean: 0.9, arms: 0.45 },
  voice: { head: 0.85, eyes: 1, arms: 0.5, both: 1 },
  gaze: {
    hold: [0.4, 0.8],
    every: [2, 4],
    amp: [0.055, 0.015],
    up: -0.01,
    ease: 0.07,
    pair: 0.55,
    head: 0.25,
  },
  blink: { every: 3, jitter: 0.8, double: 0.45, slow: 0.95, hold: 30 },
  habits: [
    {
      dur: 2,
      weight: 2,
      keys: {
        "eyes.y": held(-0.04, 0, 1.8),
        "head.pitch": held(9, 0.1, 1.9),
        "armR.swing": wobble(10, 3, 0.3, 2, 34),
      },
    },
    {
      dur: 1.6,
      keys: {
        "legL.strideX": held(0.015, 0, 1.6),
        "legL.lift": held(0.02, 0, 0.4),
        "head.roll": held(5, 0.2, 1.6),
      },
    },
  ],
  habitEvery: [4.5, 9],
  follow: { gain: 0.75, k: 240, c: 24, nk: 320, nc: 15, weight: 0.8 },
  springs: { ...SPRINGS, blend: 0.085, head: 0.035, arm: 0.028 },
  gestures: {
    think: {
      dur: 2.1,
      keys: {
        "eyes.y": held(-0.035, 0, 1.9),
        "eyes.lidA": held(10, 0, 1.9),
        "armL.swing": wobble(7, 2.5, 0.2, 2.1, 58),
        "armR.swing": wobble(-7, 2.5, 0.2, 2.1, 58),
      },
      events: [{ t: 0.7, sym: "sweat", at: "headR" }],
    },
    inspect: {
      dur: 2.2,
      keys: {
        "eyes.x": wobble(0.045, 1.4, 0, 1.7),
        "body.pitch": held(8, 0.15, 1.7),
        "head.pitch": held(9, 1.7, 2.2),
      },
    },
    celebrate: {
      dur: 1.6,
      keys: {
        "eyes.lidB": held(0.5, 0, 1.6),
        "armL.swing": held(70, 0.1, 1.5),
        "armR.swing": held(70, 0.1, 1.5),
        "armL.raise": wobble(11, 5, 0.3, 1.4),
        "armR.raise": wobble(11, 5, 0.3, 1.4),
      },
      events: [{ t: 0.4, sym: "heart", at: "headL" }],
    },
  },
};

/**
 * The records are shared: personalityFor hands out these very objects and no copies, so freezing
 * them keeps one figure from changing the manner of another. Every record has the gestures
 * "think", "inspect" and "celebrate" under the same names, and a new member needs them too if it
 * is to answer to the same calls. The numbers are read outside the clips as well: Life multiplies
 * the turn of the head in a look by gaze.head, so a look of x = 3 turns yellow by about 15 degrees
 * (0.65) and white by about 6 (0.25).
 */
export const PERSONALITIES = deepFreeze([LEAD, CORAL, YELLOW, PURPLE, WHITE] as const);

/** Falls back to the lead for an unknown skin. */
export function personalityFor(skin: string): Personality {
  // The id has to match exactly, including its case: "coral" finds its record, while "Coral" or an
  // empty string gets the lead. The result is therefore never undefined, and a caller that must
  // know whether a skin exists has to compare the id of the record with the one it asked for.
  return PERSONALITIES.find(({ id }) => id === skin) ?? LEAD;
}

/**
 * Bundles the list and the lookup under one name. The freeze here covers only the two properties
 * of the bundle; the records have their own from deepFreeze.
 */
export const Moxel3DPersonalities = Object.freeze({ PERSONALITIES, personalityFor });
