/**
 * NAME     whoops: the clips of comic mishaps
 * PURPOSE  Each has a wind-up, the mishap and a recovery, and nobody gets hurt.
 * SCOPE    Plain data. The jack-in-the-box stands in props/whoops.
 */
import type { Keys, Layers } from "../rig/types.ts";
import { GLEE, HAPPY, HEAVY, SAD, SHOCK, SHUT, SQUEEZED, TINY, WIDE } from "./faces.ts";
import { during, family, type Stance, stepping, HOLD } from "./keying.ts";

/**
 * The family is given these layers for its clips, and only the dizzy spin names its own set. That
 * set spreads this one in, so a layer added here reaches it too. The dizzy spin needs the extra
 * layer because its yaw runs to 730 degrees with the feet on the ground. Other clips move their
 * feet through the stances or through stepping, as the one that is knocked back does on its walk
 * home.
 */
const STILL: Layers = { breath: true, blink: true };
/** With the gait layer, turning on the spot shuffles the feet. */
const WALK: Layers = { ...STILL, gait: true };

/**
 * The shivering clip takes this stance at 0.6 s and again at 3 s, the two ends of its cycle, so an
 * edit here keeps the seam closed. The beats between spread it and change roll, head, crouch or
 * face but leave the arms alone, which gives the shaking a steady base. The shaking closes as
 * well: the cycle lasts 2.4 s, which holds 24 rounds at 10 a second and 12 at 5. Its swell runs
 * from 0.3 to 3.3 s with 0.25 s to come and go, so it is full from 0.55 to 3.05 s, across the
 * whole cycle.
 */
const HUGGING: Stance = {
  crouch: -0.045,
  lean: 8,
  arms: [72, -10],
  head: [0, 10, 0],
  face: SQUEEZED,
  legL: { side: 0.02 },
  legR: { side: -0.02 },
  nubs: -0.04,
};
/**
 * Both ends of the cycle of the hot clip, at 0.7 and 3.7 s, use this stance unchanged. The arms
 * are given one by one because the right one fans the face while the left hangs. No beat between
 * the ends changes them, so the fanning swings about the same height even while the body leans
 * back to -8. The cycle of 3 s holds 12 strokes at 4 a second and 6 nub swings at 2 a second;
 * another rate or length has to give whole numbers too, or the flipper jumps at the seam.
 */
const WILTING: Stance = {
  crouch: -0.04,
  lean: 10,
  roll: 4,
  armL: [14, -2],
  armR: [70, 40],
  head: [0, 10, 8],
  face: HEAVY,
  nubs: -0.035,
};

/** Turns of the crank a second: the arm circles at this rate too. */
const CRANK_HZ = 2.5;
/**
 * Clip seconds of the cranking. The handle, the circling of the arm and two of the beats read
 * them, so they start and stop together. Two seconds at 2.5 turns make 5 turns, the value that the
 * crank key ends on. The beats at 0.35, 1.9 and 2.95 s are fixed numbers: the start has to stay
 * between the first two and the end between the last two, or the beats fall out of order. The 0.15
 * s left before the lid springs open are the pause before the fright.
 */
const CRANKING = { from: 0.8, to: 2.8 } as const;
/**
 * The base that the circling is laid over. Four beats from 0.8 to 2.95 s spread it and keep its
 * arms, so the hand stays at the handle while lean, head and face build up the suspense: the lean
 * grows to 6 and then to 8. Changing an arm in one of those beats alone would draw the hand off
 * its circle. The beat at 3.2 s does not use it, and there the arms fly up in the jump.
 */
const AT_THE_CRANK: Stance = {
  crouch: -0.03,
  armR: [0, 20],
  armL: [-6, 10],
  head: [34, 12, -4],
  look: [0.06, -0.03],
  face: WIDE,
};
/** The arm goes round with the handle, which starts a tenth of a turn before the top. */
function circling(amp: number, ahead: number) {
  // The phase is in degrees and takes back the turns that the clock has run before the cranking
  // starts: 0.8 * 2.5 + 0.1 = 2.1 turns, or 756 degrees. At 0.8 s the clock has made 720 of them,
  // which leaves the wave 36 degrees short of the angle asked for, a tenth of a turn. The arm asks
  // for 180 and the crouch for 90, a quarter turn apart, so that together they draw a circle and
  // not a line. The swell comes and goes in the 0.1 s on either side, so it is full exactly while
  // the handle turns.
  return {
    f: CRANK_HZ,
    ph: ahead - 360 * (CRANKING.from * CRANK_HZ + 0.1),
    amp: during(amp, CRANKING.from - 0.1, CRANKING.to + 0.1, 0.1),
  };
}
/**
 * Clip seconds of the puppet. An ease belongs to the move that starts at its key, so outBack
 * shoots a little past 1 before it settles at 3.3 s. The opening at 2.95 s falls on the last beat
 * at the crank; the exclamation mark at 3.05 s and the top of Moxel's jump at 3.2 s follow it and
 * must be moved along with it. It is down again at 6.5 s, before the box itself starts to shrink
 * away at 6.65 s; a later end would leave it standing out of a vanishing box.
 */
const POP: Keys = [
  [2.95, 0, "outBack"],
  [3.3, 1],
  [6.2, 1, "in2"],
  [6.5, 0],
];

/**
 * In a beat the ease belongs to the move that arrives there, unlike in the keys of an item. A beat
 * without keep lists its whole stance, and what it leaves out goes back to rest. After the
 * somersault the beats therefore repeat a flip of -360 or keep it, down to the last one: without
 * it Moxel would roll back through a full turn. The dizzy spin ends on a yaw of 720 for the same
 * reason. Both are whole turns, so the final pose looks like the rest pose. Oscillations are timed
 * apart from the beats and have to be moved with them.
 */
export const whoops = family("whoops", STILL, {
  "knocked-back": {
    name: "Knocked back",
    note: "Something unseen hits: head over heels, up again dazed, and walks it off.",
    beats: [
      [0, {}],
      [0.25, { yaw: -24, lean: -4, head: [-20, -4, 0], look: [-0.07, 0.02], face: WIDE }, "sine"],
      [
        0.5,
        {
          yaw: -40,
          lean: -14,
          crouch: -0.02,
          arms: [70, 40],
          head: [-10, -6, 0],
          look: [-0.07, 0.02],
          face: SHOCK,
          nubs: 0.04,
        },
        "out",
      ],
      [
        0.62,
        { yaw: -78, x: 0.12, y: 0.12, lean: 24, arms: [90, 30], head: [10, 10, 0], face: SQUEEZED },
        "in",
      ],
      [
        0.95,
        {
          yaw: -84,
          x: 0.6,
          y: 0.08,
          flip: -150,
          lean: 30,
          arms: [80, 10],
          head: [0, 20, 0],
          face: SQUEEZED,
          legL: { lift: 0.06 },
          legR: { lift: 0.06 },
        },
        "linear",
      ],
      [
        1.12,
        {
          yaw: -84,
          x: 0.82,
          y: 0.17,
          flip: -250,
          lean: 28,
          arms: [80, 10],
          head: [0, 20, 0],
          face: SQUEEZED,
        },
        "linear",
      ],
      [
        1.3,
        {
          yaw: -84,
          x: 1,
          flip: -360,
          crouch: -0.074,
          lean: 20,
          arms: [40, 40],
          head: [20, 14, 0],
          face: SHUT,
        },
        "out2",
      ],
      [
        1.75,
        {
          yaw: -40,
          x: 1.05,
          flip: -360,
          crouch: -0.07,
          lean: 6,
          roll: 8,
          arms: [10, 20],
          head: [10, 4, 14],
          face: TINY,
        },
        "sine",
      ],
      [2.15, { keep: true, yaw: -30, crouch: -0.06, roll: -7, head: [10, 4, -14] }, "sine"],
      [
        2.5,
        { yaw: -30, x: 1.05, flip: -360, arms: [4, 12], head: [-10, 0, 0], face: SQUEEZED },
        "sine",
      ],
      [2.8, { yaw: -60, x: 1, flip: -360, lean: 5, arms: [10, 10], head: [36, 0, 0] }, "sine"],
      [3.8, { keep: true, yaw: -40, x: 0.06, lean: 4, head: [30, 0, 0], face: HAPPY }, "sine"],
      [4.2, { flip: -360 }, "sine"],
    ],
    keys: stepping({ from: 2.75, to: 4, steps: 9 }),
    osc: { "head.yaw": { f: 5, amp: during(16, 2.2, 2.75, 0.1) } },
    events: [
      { t: 0.6, fx: "puff", at: [0, 0.6, 0.4] },
      { t: 1.35, sym: "sparkle", at: "above", dur: 1.1, n: 3 },
    ],
  },
  slip: {
    name: "Slipping",
    note: "Strolls, loses both feet at once, lands flat and waves that all is well.",
    beats: [
      [0, {}],
      [
        0.3,
        {
          yaw: 60,
          x: 0.06,
          arms: [20, 8],
          head: [-40, -4, 0],
          face: HAPPY,
          legL: { lift: 0.05, stride: 0.08 },
        },
        "sine",
      ],
      [
        0.55,
        {
          yaw: 70,
          x: 0.16,
          arms: [-20, 8],
          head: [-40, -4, 0],
          face: HAPPY,
          legR: { stride: 0.15, tilt: -24 },
        },
        "sine",
      ],
      [
        0.72,
        {
          yaw: 74,
          x: 0.26,
          y: 0.16,
          flip: -48,
          lean: -10,
          arms: [20, 96],
          head: [-20, -4, 0],
          face: SHOCK,
          legL: { lift: 0.1, stride: 0.1, tilt: -40 },
          legR: { stride: 0.16, tilt: -40 },
        },
        "out2",
      ],
      [
        0.98,
        {
          yaw: 78,
          x: 0.34,
          y: -0.27,
          flip: -88,
          arms: [10, 96],
          head: [0, 8, 0],
          face: SQUEEZED,
          legL: { lift: 0.05, tilt: -10 },
          legR: { tilt: -30 },
          nubs: -0.04,
        },
        "in2",
      ],
      [
        1.6,
        { yaw: 78, x: 0.36, y: -0.27, flip: -88, arms: [10, 90], head: [0, 6, 0], face: SHUT },
        "sine",
      ],
      [
        1.85,
        {
          yaw: 78,
          x: 0.36,
          y: -0.27,
          flip: -86,
          armL: [70, 30],
          armR: [10, 80],
          head: [-26, 20, 0],
          face: HAPPY,
        },
        "sine",
      ],
      [2.5, HOLD, "sine"],
      [3, { yaw: 40, x: 0.3, lean: 5, arms: [-50, 10], head: [-20, 8, 0], face: SQUEEZED }],
      [
        3.4,
        {
          yaw: 0,
          x: 0.2,
          crouch: -0.02,
          lean: 6,
          arms: [-56, 6],
          head: [20, 6, 6],
          look: [0.05, -0.03],
        },
        "sine",
      ],
      [3.9, {}, "sine"],
    ],
    osc: { "armL.swing": { f: 3.5, amp: during(20, 1.8, 2.55) } },
    events: [
      { t: 0.98, fx: "puff", at: [0.34, 0.04, 0.2] },
      { t: 1.05, sym: "sparkle", at: "above", dur: 0.8, n: 3 },
    ],
  },
  "cold-shiver": {
    name: "Shivering",
    note: "Both arms wrapped tight, shaking; the breath shows.",
    cycle: [0.6, 3],
    beats: [
      [0, {}],
      [0.6, HUGGING, "sine"],
      [1.4, { ...HUGGING, roll: 3, head: [-8, 8, 3] }, "sine"],
      [2.2, { ...HUGGING, roll: -3, crouch: -0.055, head: [8, 12, -3], face: SAD }, "sine"],
      [3, HUGGING, "sine"],
      [3.5, {}, "sine"],
    ],
    keys: stepping({ from: 0.8, to: 2.8, steps: 8, lift: 0.035, stride: 0, tilt: 0 }),
    osc: {
      "body.roll": { f: 10, amp: during(1.5, 0.3, 3.3, 0.25) },
      "head.roll": { f: 10, ph: 90, amp: during(2.2, 0.3, 3.3, 0.25) },
      "eyes.x": { f: 10, ph: 180, amp: during(0.006, 0.3, 3.3, 0.25) },
      "armL.swing": { f: 5, amp: during(7, 0.3, 3.3, 0.25) },
      "armR.swing": { f: 5, ph: 180, amp: during(7, 0.3, 3.3, 0.25) },
    },
    events: [
      { t: 1.2, fx: "steam", at: [0.05, 0.62, 0.4], dur: 0.4, n: 4 },
      { t: 2.4, fx: "steam", at: [0.05, 0.62, 0.4], dur: 0.4, n: 4 },
    ],
  },
  sneeze: {
    name: "Sneezing",
    note: "It builds up twice, nearly passes, and then bursts out.",
    beats: [
      [0, {}],
      [0.25, { head: [0, -5, 0], look: [0, -0.03], face: WIDE, nubs: 0.02 }, "sine"],
      [
        0.6,
        { crouch: 0.02, lean: -8, arms: [20, 24], head: [0, -14, 0], face: SQUEEZED, nubs: 0.03 },
        "sine",
      ],
      [
        0.85,
        { crouch: 0.01, lean: -5, arms: [16, 20], head: [0, -9, 0], face: HEAVY, nubs: 0.02 },
        "sine",
      ],
      [
        1.2,
        { crouch: 0.045, lean: -17, arms: [34, 44], head: [0, -24, 0], face: SQUEEZED, nubs: 0.04 },
        "sine",
      ],
      [1.6, { keep: true, lean: -18, head: [0, -25, 0] }, "sine"],
      [
        1.72,
        {
          y: 0.07,
          crouch: -0.06,
          lean: 44,
          arms: [-60, 30],
          head: [0, 30, 0],
          face: SHUT,
          legL: { stride: -0.06 },
          legR: { stride: -0.06 },
          nubs: -0.045,
        },
        "in",
      ],
      [
        1.95,
        { crouch: -0.06, lean: 30, arms: [-40, 24], head: [0, 24, 0], face: SHUT, nubs: -0.03 },
        "out",
      ],
      [2.35, { roll: 4, armR: [90, -6], armL: [0, 8], head: [6, 4, 8], face: SHUT }, "sine"],
      [2.8, { roll: 4, armR: [84, -2], armL: [0, 8], head: [-6, 4, 8], face: HAPPY }, "sine"],
      [3.2, {}, "sine"],
    ],
    events: [
      { t: 1.72, fx: "drops", at: [0, 0.55, 0.45], dur: 0.25, n: 10 },
      { t: 1.72, fx: "puff", at: [0, 0.5, 0.45] },
    ],
  },
  "shake-off": {
    name: "Shaking off water",
    note: "Dripping, shakes from the head down like a dog, and puffs up again.",
    beats: [
      [0, {}],
      [
        0.4,
        { crouch: -0.03, lean: 10, arms: [14, 22], head: [0, 14, 0], face: SAD, nubs: -0.045 },
        "sine",
      ],
      [0.9, { keep: true, lean: 12, arms: [14, 26], head: [0, 16, 0] }, "sine"],
      [1.15, { crouch: -0.05, lean: 16, arms: [10, 40], head: [0, 12, 0], face: SQUEEZED }, "sine"],
      [2.1, { crouch: -0.05, lean: 14, arms: [10, 60], head: [0, 8, 0], face: SQUEEZED }, "sine"],
      [
        2.45,
        { crouch: 0.055, lean: -6, arms: [6, 44], head: [0, -10, 0], face: WIDE, nubs: 0.04 },
        "outBack",
      ],
      [
        2.8,
        { crouch: 0.04, lean: -5, arms: [6, 34], head: [0, -8, 4], face: HAPPY, nubs: 0.03 },
        "sine",
      ],
      [3.2, {}, "sine"],
    ],
    osc: {
      "head.yaw": { f: 5, amp: during(38, 1.05, 2, 0.2) },
      "head.roll": { f: 5, ph: 60, amp: during(13, 1.05, 2, 0.2) },
      "body.roll": { f: 5, ph: -60, amp: during(11, 1.25, 2.2, 0.2) },
      "root.yaw": { f: 5, ph: -90, amp: during(16, 1.35, 2.3, 0.2) },
    },
    events: [
      { t: 0.2, fx: "drops", at: "chest", dur: 0.8, n: 8 },
      { t: 1.2, fx: "splash", at: [0, 0.9, 0.3] },
      { t: 1.5, fx: "splash", at: [0, 0.8, 0.3] },
      { t: 1.8, fx: "splash", at: [0, 0.5, 0.3] },
    ],
  },
  "dizzy-spin": {
    name: "Dizzy",
    note: "Twirls for fun, then staggers in a circle until the head settles.",
    layers: WALK,
    beats: [
      [0, {}],
      [
        0.35,
        { yaw: -40, crouch: -0.03, armL: [50, 20], armR: [-30, 40], head: [30, 0, 0], face: GLEE },
        "sine",
      ],
      [1.35, { yaw: 700, crouch: 0.02, arms: [10, 84], head: [0, -8, 0], face: GLEE }, "sine"],
      [
        1.6,
        { yaw: 730, crouch: -0.03, roll: 12, arms: [20, 56], head: [0, 0, 12], face: TINY },
        "sine",
      ],
      [
        1.95,
        { yaw: 712, crouch: -0.04, lean: 14, arms: [20, 50], head: [0, 10, 0], face: TINY },
        "sine",
      ],
      [
        2.3,
        { yaw: 726, crouch: -0.03, roll: -13, arms: [20, 56], head: [0, 0, -12], face: TINY },
        "sine",
      ],
      [
        2.65,
        { yaw: 714, crouch: -0.03, lean: -12, arms: [20, 60], head: [0, -10, 0], face: TINY },
        "sine",
      ],
      [
        3,
        { yaw: 724, crouch: -0.03, roll: 9, arms: [16, 40], head: [0, 0, 9], face: TINY },
        "sine",
      ],
      [
        3.4,
        { yaw: 720, crouch: -0.06, armL: [80, -8], armR: [80, -8], head: [0, 14, 0], face: SHUT },
        "sine",
      ],
      [3.8, { keep: true, crouch: -0.05, head: [0, 12, 4] }, "sine"],
      [4.3, { yaw: 720 }, "sine"],
    ],
    keys: stepping({ from: 1.5, to: 3.3, steps: 8, stride: 0.03 }),
    events: [{ t: 1.6, sym: "sparkle", at: "above", dur: 1.8, n: 3 }],
  },
  "too-hot": {
    name: "Too hot",
    note: "Wilts, fans the face with one flipper and steams.",
    cycle: [0.7, 3.7],
    beats: [
      [0, {}],
      [0.7, WILTING, "sine"],
      [1.6, { ...WILTING, head: [-12, -4, 10], look: [0, 0.03] }, "sine"],
      [
        2.2,
        { ...WILTING, crouch: -0.02, lean: -8, roll: 0, head: [0, -16, 4], face: SHUT },
        "sine",
      ],
      [3, { ...WILTING, crouch: -0.055, lean: 15, head: [4, 16, 10] }, "sine"],
      [3.7, WILTING, "sine"],
      [4.3, {}, "sine"],
    ],
    osc: {
      "armR.raise": { f: 4, amp: during(26, 0.5, 3.9, 0.2) },
      "nub.y": { f: 2, amp: during(0.008, 0.5, 3.9, 0.2) },
    },
    events: [
      { t: 0.9, sym: "sweat", at: "headL", dur: 1.3 },
      { t: 1, fx: "steam", at: "head", dur: 2.4 },
    ],
  },
  "jack-box": {
    name: "The jack-in-the-box",
    note: "Cranks it, waits for it, jumps with fright, and makes friends.",
    items: [
      {
        model: "whoops-jack-box",
        x: 0.52,
        z: 0.07,
        keys: {
          show: [
            [0, 0, "outBack"],
            [0.35, 1],
            [6.65, 1, "inBack"],
            [7, 0],
          ],
          crank: [
            [CRANKING.from, 0, "linear"],
            [CRANKING.to, (CRANKING.to - CRANKING.from) * CRANK_HZ],
          ],
          pop: POP,
          bob: [
            [3.1, 0],
            [3.3, 1],
            [4.4, 0.4],
            [4.8, 0.25],
            [5.4, 0.1],
            [5.6, 0.7],
            [6.2, 0],
          ],
          bow: [
            [4.3, 0, "sine"],
            [4.7, 1],
            [5, 1, "sine"],
            [5.3, 0],
          ],
          squash: [
            [5.35, 0],
            [5.5, 1],
            [5.65, 0],
            [5.8, 1],
            [5.95, 0],
          ],
        },
      },
    ],
    beats: [
      [0, {}],
      [0.35, { lean: 4, head: [30, 10, -4], look: [0.07, -0.03], face: WIDE }, "sine"],
      [CRANKING.from, { ...AT_THE_CRANK }, "sine"],
      [1.9, { ...AT_THE_CRANK, head: [30, 10, -8], face: HAPPY }, "sine"],
      [CRANKING.to, { ...AT_THE_CRANK, lean: 6, head: [36, 12, -4] }, "sine"],
      [2.95, { ...AT_THE_CRANK, lean: 8, head: [38, 12, -4] }, "sine"],
      [
        3.2,
        {
          yaw: 26,
          y: 0.26,
          lean: -14,
          roll: 13,
          arms: [10, 98],
          head: [10, -8, 8],
          face: SHOCK,
          legL: { side: -0.07 },
          legR: { side: 0.05 },
          nubs: 0.045,
        },
        "out2",
      ],
      [
        3.45,
        {
          yaw: 26,
          crouch: -0.065,
          lean: -10,
          roll: 10,
          arms: [88, 10],
          head: [10, 4, 4],
          look: [0.06, 0],
          face: TINY,
          nubs: -0.04,
        },
        "in2",
      ],
      [
        4.2,
        {
          keep: true,
          yaw: 22,
          crouch: -0.06,
          lean: -8,
          head: [14, 2, 4],
          look: [0.07, -0.02],
          nubs: -0.03,
        },
        "sine",
      ],
      [
        4.75,
        {
          yaw: 22,
          crouch: -0.01,
          lean: 6,
          arms: [10, 14],
          head: [18, 4, 10],
          look: [0.06, -0.03],
          face: WIDE,
        },
        "sine",
      ],
      [
        5.1,
        {
          yaw: 22,
          crouch: -0.03,
          lean: 22,
          arms: [-20, 20],
          head: [12, 14, 4],
          look: [0.05, -0.02],
          face: HAPPY,
        },
        "sine",
      ],
      [
        5.45,
        {
          yaw: 16,
          roll: -7,
          lean: 4,
          armR: [30, 84],
          armL: [0, 10],
          head: [24, 2, -6],
          look: [0.06, -0.02],
          face: GLEE,
        },
        "sine",
      ],
      [5.95, HOLD, "sine"],
      [6.4, { lean: -4, arms: [10, 30], head: [10, -6, 6], face: GLEE }, "sine"],
      [7, {}, "sine"],
    ],
    osc: {
      "armR.swing": circling(10, 180),
      "trunk.crouch": circling(0.03, 90),
      "armR.raise": { f: 3.2, amp: during(12, 5.3, 6) },
      "head.roll": { f: 9, amp: during(2.5, 3.4, 4.3, 0.1) },
    },
    events: [{ t: 3.05, sym: "exclaim", at: "headL", dur: 0.9 }],
  },
});
