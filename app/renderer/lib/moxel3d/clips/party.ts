/**
 * NAME     party: the clips of celebrations
 * PURPOSE  Dances and victory poses, each with a beat and a silhouette of its own.
 * SCOPE    Plain data; holds no props. Every clip starts and ends at rest.
 */
import type { ChannelKeys } from "../rig/types.ts";
import { GLEE, HAPPY, SHUT, STERN, WIDE } from "./faces.ts";
import { during, family, type Stance, stepping, MOVING } from "./keying.ts";
import { hold, snaps, times, track } from "./rhythm.ts";

/** Eight beats of 0.45 s from 0.6 s to 4.2 s. */
const GR = track(0.6, 3.6, 4.65, 4.8);
/** A pose on every beat of 0.4 s. */
const RB = snaps;

/**
 * Each track takes its rest value, then keys in percent of the 3.6 s dance: a beat is 12.5, and 50
 * falls at 0.6 + 1.8 = 2.4 s, where the arms change figure. Every channel ends on the value it
 * starts with, because the groove clip cycles over this span and a difference would show as a
 * jump. In the arm swings, times(4) fills 0 to 100 and the map squeezes that into 50 to 100: a key
 * at 6.25 lands on 53.125. The slice drops the closing 60 so that 12 can close the loop.
 */
const GROOVE: ChannelKeys = {
  "trunk.crouch": GR(
    0,
    times(8, [
      [0, 0.012],
      [50, -0.05, "out2"],
      [100, 0.012, "in2"],
    ]),
  ),
  "body.roll": GR(
    0,
    times(4, [
      [0, -9],
      [50, 9],
      [100, -9],
    ]),
  ),
  "root.yaw": GR(0, [
    [0, -20],
    [44, -20, "inOut"],
    [56, 20],
    [94, 20, "inOut"],
    [100, -20],
  ]),
  "head.roll": GR(
    0,
    times(4, [
      [0, 8],
      [50, -8],
      [100, 8],
    ]),
  ),
  "head.pitch": GR(
    0,
    times(8, [
      [0, -4],
      [40, 8],
      [100, -4],
    ]),
  ),
  "eyes.lidB": GR(0, hold(0.42)),
  // Four beats of alternating arms, then four with both rolling in front.
  "armR.raise": GR(6, [
    [0, 14],
    [12.5, 96],
    [25, 14],
    [37.5, 96],
    [50, 24],
    [56, 8],
    [94, 8],
    [100, 14],
  ]),
  "armL.raise": GR(6, [
    [0, 96],
    [12.5, 14],
    [25, 96],
    [37.5, 14],
    [50, 24],
    [56, 8],
    [94, 8],
    [100, 96],
  ]),
  "armR.swing": GR(0, [
    [0, 12],
    [50, 12],
    ...times(4, [
      [25, 86],
      [75, 34],
      [100, 60],
    ])
      .map(([p, v]) => [50 + p / 2, v] as const)
      .slice(0, -1),
    [100, 12],
  ]),
  "armL.swing": GR(0, [
    [0, 12],
    [50, 12],
    ...times(4, [
      [25, 34],
      [75, 86],
      [100, 60],
    ])
      .map(([p, v]) => [50 + p / 2, v] as const)
      .slice(0, -1),
    [100, 12],
  ]),
  "legL.lift": GR(
    0,
    times(4, [
      [0, 0],
      [10, 0],
      [25, 0.055],
      [40, 0],
      [100, 0],
    ]),
  ),
  "legR.lift": GR(
    0,
    times(4, [
      [0, 0],
      [60, 0],
      [75, 0.055],
      [90, 0],
      [100, 0],
    ]),
  ),
  "legL.strideX": GR(
    0,
    times(4, [
      [0, -0.02],
      [30, -0.06],
      [60, -0.02],
      [100, -0.02],
    ]),
  ),
  "legR.strideX": GR(
    0,
    times(4, [
      [0, 0.02],
      [50, 0.02],
      [80, 0.06],
      [100, 0.02],
    ]),
  ),
};

/**
 * Times here are plain seconds, all multiples of 0.4, and the first argument is the rest value of
 * the channel: 6 for the raise of an arm, 1 for eyes.sy. A channel lists just the beats on which
 * its value changes. For each arm, swing and raise are keyed on the same beats, since the two
 * together make one pose: the right arm goes from swing 90 and raise 0 at 0.4 s to swing 0 and
 * raise 90 at 0.8 s. Retime both or the pose falls apart. The last pose comes at 4 s, which leaves
 * 0.8 s before the clip ends.
 */
const ROBOT: ChannelKeys = {
  "root.yaw": RB(
    0,
    [
      [0.4, -30],
      [1.2, 0],
      [1.6, 32],
      [2.8, 0],
      [3.6, -20],
    ],
    { kick: 0.08 },
  ),
  "head.yaw": RB(
    0,
    [
      [0.4, 34],
      [0.8, -10],
      [1.2, 0],
      [2, -34],
      [2.4, 6],
      [2.8, 0],
      [3.6, 24],
    ],
    { kick: 0.15 },
  ),
  "head.roll": RB(
    0,
    [
      [1.2, 16],
      [1.6, 0],
      [3.2, -16],
      [3.6, 0],
    ],
    { kick: 0.15 },
  ),
  "body.pitch": RB(
    0,
    [
      [2.8, 34],
      [3.2, 12],
      [3.6, 0],
    ],
    { kick: 0.06 },
  ),
  "body.roll": RB(
    0,
    [
      [1.2, -8],
      [1.6, 0],
      [4, 10],
    ],
    { kick: 0.1 },
  ),
  "trunk.crouch": RB(0, [
    [0.8, -0.03],
    [1.2, 0],
    [2, -0.05],
    [2.4, 0],
    [4, -0.03],
  ]),
  "armR.swing": RB(
    0,
    [
      [0.4, 90],
      [0.8, 0],
      [1.6, 90],
      [2, 20],
      [2.4, 90],
      [2.8, 30],
      [3.2, 0],
      [3.6, 90],
      [4, -50],
    ],
    { kick: 0.08 },
  ),
  "armR.raise": RB(
    6,
    [
      [0.4, 0],
      [0.8, 90],
      [1.6, 0],
      [2, 90],
      [2.4, 4],
      [2.8, 6],
      [3.2, 90],
      [3.6, 4],
      [4, 20],
    ],
    { kick: 0.06 },
  ),
  "armL.swing": RB(
    0,
    [
      [0.8, 90],
      [1.2, 0],
      [1.6, -60],
      [2, 90],
      [2.4, 20],
      [2.8, 30],
      [3.2, 90],
      [3.6, -60],
      [4, 90],
    ],
    { kick: 0.08 },
  ),
  "armL.raise": RB(
    6,
    [
      [0.8, 0],
      [1.2, 90],
      [1.6, 6],
      [2, 0],
      [2.4, 90],
      [2.8, 6],
      [3.2, 0],
      [3.6, 10],
      [4, 0],
    ],
    { kick: 0.06 },
  ),
  "eyes.sy": RB(
    1,
    [
      [0.4, 0.62],
      [1.2, 0.3],
      [1.6, 0.62],
      [2.8, 0.2],
      [3.2, 0.62],
    ],
    { snap: 0.05 },
  ),
  "eyes.x": RB(
    0,
    [
      [0.8, 0.06],
      [1.2, 0],
      [2, -0.06],
      [2.4, 0.06],
      [2.8, 0],
    ],
    { snap: 0.05 },
  ),
  "legL.lift": RB(0, [
    [1.6, 0.09],
    [2, 0],
    [3.6, 0.09],
    [4, 0],
  ]),
  "nub.y": RB(0, [
    [0.8, 0.04],
    [1.2, -0.03],
    [2, 0.04],
    [2.8, -0.03],
    [3.6, 0.04],
  ]),
};

/**
 * The top of a pump with the right fist, shared by three beats of the victory dance so that the
 * fist returns to exactly the same height. Each beat spreads it first and then writes its own
 * fields, and the later field wins: at 0.5 s armR is [10, 98], at 0.75 s the override pulls it
 * down to [30, 60], and at 1 s the plain spread puts it back to [10, 98]. An override placed
 * before the spread would be lost. The other arm, the head and the face stay put through the pump.
 */
const FIST_UP: Stance = { armR: [10, 98], armL: [64, -8], head: [10, -9, 8], face: GLEE };
/**
 * The mirror image of FIST_UP, written out by hand: the two arm pairs trade sides, and the first
 * and third head numbers change sign while the middle one stays at -9. Nothing derives one from
 * the other, so a change to either pose has to be repeated here or there to keep the dance
 * symmetrical. The body roll is not part of the pose; the beats add it, 12 at the top of the first
 * side's pumps and -12 at the top of this side's.
 */
const OTHER_UP: Stance = { armL: [10, 98], armR: [64, -8], head: [-10, -9, -8], face: GLEE };
/**
 * The held end pose of hero-spin. Its yaw is 360 and not 0 because the spin runs upward from -40
 * through 130; with 0 the body would whirl back instead of finishing the turn. For the same reason
 * the clip's last beat is { yaw: 360 }, which looks like rest but does not unwind. The landing at
 * 0.95 s already spreads this pose and overrides the crouch, lean, right arm, head and nubs, so
 * the wide legs are in place on touchdown and the feet don't slide while the body rises to the
 * full pose at 1.5 s.
 */
const HERO: Stance = {
  yaw: 360,
  crouch: -0.045,
  lean: 4,
  armL: [-24, 44],
  armR: [10, 104],
  head: [16, -12, 4],
  face: STERN,
  legL: { side: -0.09 },
  legR: { side: 0.06 },
  nubs: 0.025,
};

/**
 * A beat is a time in seconds, a stance and the curve that leads into it, so a leap takes "out2"
 * on the way up and "in2" on the way down. An empty stance is rest, and keep carries the previous
 * stance on with the given fields changed. Times must rise within a clip. Events and extra keys
 * repeat the times of the beats by hand: the puff of hero-spin at 0.96 s follows the landing at
 * 0.95 s, and the flaps of happy-flaps fade by 1.9 s, just before the startled look at 1.95 s.
 * Retiming a beat means retiming these too.
 */
export const party = family("party", MOVING, {
  "victory-dance": {
    name: "Victory dance",
    note: "Bumps the hips from side to side and pumps one fist after the other.",
    beats: [
      [0, {}],
      [0.25, { crouch: -0.06, arms: [50, -4], head: [0, 8, 0], face: STERN }, "sine"],
      [0.5, { ...FIST_UP, y: 0.08, roll: 12, legR: { side: 0.03 } }, "outBack"],
      [0.75, { ...FIST_UP, crouch: -0.05, roll: 4, armR: [30, 60] }, "in2"],
      [1, { ...FIST_UP, y: 0.08, roll: 12 }, "out2"],
      [1.25, { crouch: -0.05, arms: [50, 0], face: GLEE }, "in2"],
      [1.5, { ...OTHER_UP, y: 0.08, roll: -12 }, "outBack"],
      [1.75, { ...OTHER_UP, crouch: -0.05, roll: -4, armL: [30, 60] }, "in2"],
      [2, { ...OTHER_UP, y: 0.08, roll: -12 }, "out2"],
      [2.25, { crouch: -0.065, lean: 10, arms: [-30, 20], face: GLEE }, "in2"],
      [
        2.6,
        { crouch: 0.03, lean: -12, arms: [10, 88], head: [0, -14, 0], face: GLEE, nubs: 0.03 },
        "outBack",
      ],
      [3.2, { keep: true, arms: [10, 84] }, "sine"],
      [3.7, {}],
    ],
    events: [{ t: 2.55, fx: "confetti", at: "above" }],
  },
  "jump-for-joy": {
    name: "Jumping for joy",
    note: "Leaps to one side and clicks the heels, then to the other.",
    beats: [
      [0, {}],
      [
        0.3,
        { x: -0.04, crouch: -0.068, roll: -6, arms: [-10, 20], head: [0, 6, 0], face: HAPPY },
        "sine",
      ],
      [
        0.62,
        {
          x: 0.1,
          y: 0.38,
          roll: 15,
          armL: [6, 60],
          armR: [6, 100],
          head: [8, -8, 8],
          face: GLEE,
          legL: { side: 0.1, tilt: 20 },
          legR: { side: 0.05, tilt: 20 },
        },
        "out2",
      ],
      [
        0.94,
        { x: 0.2, crouch: -0.06, roll: -4, arms: [10, 40], head: [0, 7, 0], face: GLEE },
        "in2",
      ],
      [1.15, { keep: true, crouch: -0.066, roll: 6, arms: [-10, 20], head: [0, 5, 0] }, "sine"],
      [
        1.5,
        {
          x: 0.04,
          y: 0.42,
          roll: -15,
          armL: [6, 100],
          armR: [6, 60],
          head: [-8, -8, -8],
          face: GLEE,
          legR: { side: -0.1, tilt: 20 },
          legL: { side: -0.05, tilt: 20 },
        },
        "out2",
      ],
      [
        1.85,
        { x: -0.1, crouch: -0.06, roll: 4, arms: [10, 40], head: [0, 7, 0], face: GLEE },
        "in2",
      ],
      [2.15, { x: -0.08, crouch: 0.02, arms: [6, 30], head: [0, -5, 0], face: HAPPY }, "sine"],
      [2.4, { x: -0.03, legR: { lift: 0.03 }, arms: [4, 14], face: HAPPY }, "sine"],
      [2.7, {}, "sine"],
    ],
    events: [
      { t: 0.55, sym: "sparkle", at: "feet", dur: 0.6 },
      { t: 1.43, sym: "sparkle", at: "feet", dur: 0.6 },
    ],
  },
  "happy-flaps": {
    name: "Happy flaps",
    note: "Flaps until both feet leave the floor, hangs there in delight, and drops.",
    beats: [
      [0, {}],
      [0.25, { crouch: -0.04, arms: [0, 14], face: HAPPY }, "sine"],
      [
        0.7,
        {
          crouch: 0.05,
          arms: [4, 60],
          head: [0, -9, 0],
          face: GLEE,
          legL: { tilt: 20 },
          legR: { tilt: 20 },
        },
        "sine",
      ],
      [
        1.25,
        {
          y: 0.16,
          crouch: 0.05,
          lean: 6,
          arms: [4, 62],
          head: [0, -8, 8],
          face: GLEE,
          legL: { tilt: 36, stride: -0.05 },
          legR: { tilt: 36, stride: -0.05 },
        },
        "sine",
      ],
      [1.75, { keep: true, y: 0.2, head: [0, -8, -8] }, "sine"],
      [1.95, { y: 0.19, arms: [6, 96], head: [0, 6, 0], look: [0, -0.035], face: WIDE }, "sine"],
      [2.15, { crouch: -0.07, lean: 8, arms: [20, 50], head: [0, 12, 0], face: SHUT }, "in2"],
      [2.5, { crouch: 0.01, arms: [2, 14], head: [0, -3, 0], face: HAPPY }, "sine"],
      [2.9, {}, "sine"],
    ],
    osc: {
      "armL.raise": { f: 6, amp: during(38, 0.35, 1.9) },
      "armR.raise": { f: 6, amp: during(38, 0.35, 1.9) },
      "root.y": { f: 6, ph: 180, amp: during(0.012, 1, 1.8) },
    },
    events: [{ t: 2.15, fx: "puff", at: [0, 0.04, 0.15], power: 0.6 }],
  },
  "robot-dance": {
    name: "Robot dance",
    note: "Snaps into a new pose on every beat of 0.4 s.",
    beats: [
      [0, {}],
      [4.8, {}],
    ],
    keys: ROBOT,
  },
  groove: {
    name: "Groove",
    note: "Eight beats of 0.45 s: four with alternating arms, four rolling both in front.",
    cycle: [0.6, 4.2],
    beats: [
      [0, {}],
      [4.8, {}],
    ],
    keys: GROOVE,
    events: [{ t: 1, sym: "notes", at: "headR", dur: 2.4 }],
  },
  "hero-spin": {
    name: "Spin into a hero pose",
    note: "Whirls up, drops into a wide stance with one fist high, and holds it.",
    beats: [
      [0, {}],
      [
        0.35,
        {
          yaw: -40,
          crouch: -0.055,
          armL: [60, 10],
          armR: [-30, 40],
          head: [30, 6, 0],
          face: STERN,
        },
        "sine",
      ],
      [
        0.62,
        { yaw: 130, y: 0.16, crouch: 0.03, arms: [80, -8], head: [10, 0, 0], face: STERN },
        "out2",
      ],
      [
        0.95,
        { ...HERO, crouch: -0.074, lean: 16, armR: [60, 20], head: [10, 14, 0], nubs: -0.03 },
        "in2",
      ],
      [1.2, { keep: true, crouch: -0.07, armR: [60, 16] }],
      [1.5, HERO, "outBack"],
      [2.4, { ...HERO, head: [18, -14, 4] }, "sine"],
      [2.9, { yaw: 360 }],
    ],
    events: [
      { t: 0.96, fx: "puff", at: [0, 0.04, 0.15], power: 1 },
      { t: 1.5, sym: "sparkle", at: "handR", dur: 0.9 },
    ],
  },
  encore: {
    name: "Encore",
    note: "Bows to both sides, cups a hand to one ear for more, and gives in with a flourish.",
    beats: [
      [0, {}],
      [
        0.45,
        { yaw: -30, crouch: -0.03, lean: 34, arms: [-30, 40], head: [0, 20, 0], face: SHUT },
        "sine",
      ],
      [0.8, { crouch: 0.02, lean: -3, arms: [4, 40], head: [0, -6, 0], face: HAPPY }, "sine"],
      [
        1.2,
        { yaw: 30, crouch: -0.03, lean: 34, arms: [-30, 40], head: [0, 20, 0], face: SHUT },
        "sine",
      ],
      [
        1.6,
        {
          yaw: -10,
          roll: -10,
          lean: 4,
          armR: [20, 112],
          armL: [-20, 14],
          head: [-22, -2, -14],
          look: [0.05, 0.02],
          face: WIDE,
          nubs: 0.045,
        },
        "outBack",
      ],
      [2.35, { keep: true, roll: -12, lean: 5, head: [-24, -2, -16] }, "sine"],
      [2.65, { crouch: -0.06, arms: [40, 0], head: [0, 6, 0], face: GLEE }, "sine"],
      [2.95, { yaw: 180, y: 0.2, arms: [20, 60], face: GLEE }, "out2"],
      [
        3.25,
        {
          yaw: 360,
          crouch: -0.05,
          lean: 4,
          arms: [14, 80],
          head: [0, -4, 0],
          face: GLEE,
          legL: { side: -0.05 },
          legR: { side: 0.05 },
        },
        "in2",
      ],
      [3.8, { keep: true, crouch: 0.01, lean: -6, arms: [14, 88], head: [0, -10, 0] }, "sine"],
      [4.3, { yaw: 360 }],
    ],
  },
  "high-five-run": {
    name: "Running high five",
    note: "Takes a run, slaps a hand in the air at the top of the leap, and trots home.",
    beats: [
      [0, {}],
      [
        0.25,
        {
          yaw: 40,
          x: -0.06,
          crouch: -0.045,
          lean: 10,
          armL: [40, 10],
          armR: [-40, 10],
          head: [-20, 0, 0],
          face: GLEE,
        },
        "sine",
      ],
      [
        0.8,
        {
          yaw: 55,
          x: 0.12,
          lean: 14,
          armL: [-30, 14],
          armR: [30, 14],
          head: [-30, -6, 0],
          face: GLEE,
        },
        "in2",
      ],
      [
        0.92,
        {
          yaw: 50,
          x: 0.18,
          crouch: -0.06,
          lean: 8,
          armL: [20, 14],
          armR: [-50, 20],
          head: [-26, -8, 0],
          face: GLEE,
        },
        "linear",
      ],
      [
        1.2,
        {
          yaw: 20,
          x: 0.3,
          y: 0.42,
          roll: -10,
          armL: [-20, 40],
          armR: [20, 110],
          head: [6, -12, -4],
          face: GLEE,
          legL: { stride: -0.1, tilt: 40 },
          legR: { lift: 0.1 },
        },
        "out2",
      ],
      [
        1.5,
        {
          yaw: 0,
          x: 0.34,
          crouch: -0.068,
          lean: 10,
          armL: [20, 50],
          armR: [30, 60],
          head: [0, 8, 0],
          face: GLEE,
        },
        "in2",
      ],
      [
        1.85,
        {
          yaw: -30,
          x: 0.34,
          crouch: 0.01,
          armL: [4, 10],
          armR: [70, 6],
          head: [30, 4, 0],
          face: HAPPY,
        },
        "sine",
      ],
      [
        2.5,
        {
          yaw: -50,
          x: 0.08,
          lean: 4,
          armL: [20, 12],
          armR: [-20, 12],
          head: [40, -4, 0],
          face: HAPPY,
        },
        "sine",
      ],
      [2.8, { yaw: -10, armL: [4, 8], armR: [4, 8], head: [8, 0, 0], face: HAPPY }, "sine"],
      [3.2, {}, "sine"],
    ],
    keys: stepping(
      { from: 0.25, to: 0.9, steps: 5, lift: 0.08, stride: 0.1, tilt: 20 },
      { from: 1.9, to: 2.8, steps: 5, lift: 0.05, stride: 0.07 },
    ),
    events: [{ t: 1.2, sym: "sparkle", at: "handR", dur: 0.5 }],
  },
});
