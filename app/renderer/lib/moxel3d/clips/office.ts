/**
 * NAME     office: the clips of Team Moxel's office moves
 * PURPOSE  What a member does at each spot of the office, over and over.
 * SCOPE    Plain data. The props in props/office are placed by these keys: their flights follow a
 *          change here by themselves.
 */
import type { Keys, Triple } from "../rig/types.ts";
import { GLEE, HAPPY, SHUT, SQUEEZED, STERN, WIDE } from "./faces.ts";
import { during, type Face, family, type Stance, stepping, MOVING, HOLD } from "./keying.ts";
import { upright } from "./reach.ts";

/** A prop that is there from just before the loop until just after it. */
function inHand([start, end]: readonly [number, number]): Keys {
  // The ease on a key shapes the way out of that key, so "outBack" belongs to the growth and
  // "inBack" to the vanishing. For the loop 0.5 to 2.9 the prop grows from 0.2 to 0.48, stays at 1
  // until 2.9 and is gone at 3.18. It is whole at both ends of the loop, so the jump back shows no
  // change. The start must be at least 0.3, and the clip must run 0.28 past the end. These keys do
  // not come from beats, so the lag of hands and props does not move them.
  return [
    [start - 0.3, 0, "outBack"],
    [start - 0.02, 1],
    [end, 1, "inBack"],
    [end + 0.28, 0],
  ];
}

/**
 * The same pair as the arms of a stance, so one value can pose the arm and also be handed to
 * upright.
 */
type Arm = readonly [swing: number, raise: number];
/**
 * Taken from the second parameter of upright, so the options cannot drift from what reach.ts
 * accepts. The poses below use its lean and its tilt.
 */
type Grip = Parameters<typeof upright>[1];
/** An arm that keeps what it holds upright. */
function heldR(arm: Arm, grip: Grip = {}): { armR: Arm; propR: Triple } {
  // Arm and prop turn come back together, to be spread into a stance. Spread the result after a
  // base pose so that it replaces both; a new armR alone would keep the turn worked out for the
  // old arm. The lean is not read from the stance: whoever changes the lean of a pose must pass
  // the same number here, as the callers below do.
  return { armR: arm, propR: upright(arm, grip) };
}
/**
 * The left twin, used for the cup in coffeepour. Nothing tells upright which side it works for, so
 * equal arms and grips give equal prop turns on both sides.
 */
function heldL(arm: Arm, grip: Grip = {}): { armL: Arm; propL: Triple } {
  return { armL: arm, propL: upright(arm, grip) };
}

/**
 * Feeds both the cycle and the bat's inHand, so the two move together. The beats repeat 0.5 and
 * 2.9 as plain numbers and must be changed along with it. The loop lasts 2.4 s, with the forehand
 * at 1.1 and the backhand at 2.3, so strokes follow each other every 1.2 s, across the seam as
 * well: 2.9 + 0.6 is 3.5, again 1.2 after 2.3.
 */
const RALLY = [0.5, 2.9] as const;
/**
 * The base that the five strokes spread; it leaves the right arm to each of them. Side counts
 * toward the viewer's right on either leg, so the opposite signs set the feet apart. That goes to
 * the strideX channels, which stepping does not write. The small steps of the rally replace lift,
 * tilt and stride only, and the feet stay apart meanwhile.
 */
const READY: Stance = {
  crouch: -0.035,
  lean: 9,
  armL: [30, 24],
  legL: { side: -0.05 },
  legR: { side: 0.05 },
};
/**
 * Stands at both ends of the loop, 0.5 and 2.9, so any change here keeps the seam closed. The body
 * turns right while the head turns left, toward the other player. The beat at 0.82 spreads it with
 * a deeper crouch and the arm drawn to [20, 76], a last wind-up before the stroke.
 */
const FOREHAND_BACK: Stance = {
  ...READY,
  yaw: 12,
  roll: -4,
  armR: [40, 66],
  propR: [0, 30, 0],
  head: [-26, 0, 0],
  look: [-0.07, 0.01],
  face: WIDE,
};
/**
 * From the wind-up at 0.82 the body turns from 12 to -22 in 0.28 s. The beat stands at 1.1, but
 * keysOf spreads the arrival: the eyes get there at 1.03, the head at 1.08, the body at 1.1, the
 * right arm and the bat at 1.15. Whatever has to meet the bat goes by the later time.
 */
const FOREHAND: Stance = {
  ...READY,
  yaw: -22,
  roll: 3,
  armR: [74, 20],
  propR: [0, 30, 0],
  head: [10, 2, 0],
  look: [0.03, -0.01],
  face: STERN,
};
/**
 * The follow-through at 1.3 carries on in the direction of the stroke. With yaw -34 and the arm at
 * a raise of -8 it ends close to the backhand's wind-up (-42 and -10), so the way there is short
 * and the two steps from 1.35 to 1.75 fit over it.
 */
const FOREHAND_ON: Stance = {
  ...READY,
  yaw: -34,
  roll: 6,
  armR: [84, -8],
  propR: [0, 30, 0],
  head: [-4, 0, 0],
  look: [-0.06, 0.01],
  face: HAPPY,
};
/**
 * The far end of the rally's turn. It is held from 1.7 to 2.02, where just the crouch deepens.
 * From here the body unwinds to the right without turning back: yaw -42, -24, -4 and then 12 at
 * the seam.
 */
const BACKHAND_BACK: Stance = {
  ...READY,
  yaw: -42,
  roll: 6,
  armR: [70, -10],
  propR: [0, 10, 0],
  head: [10, 0, 0],
  look: [-0.07, 0.01],
  face: WIDE,
};
/**
 * The beat at 2.5 spreads this pose for its follow-through and replaces yaw and arm alone, so head
 * and face stay as in the stroke. The raise of the arm climbs steadily through -10, 14, 44 and 66,
 * which leads straight into the forehand's wind-up.
 */
const BACKHAND: Stance = {
  ...READY,
  yaw: -24,
  roll: 2,
  armR: [76, 14],
  propR: [0, 20, 0],
  head: [10, 2, 0],
  look: [0.02, -0.01],
  face: STERN,
};

/**
 * Opens and closes the arcade loop, and the bends from 1.2 to 3.7 spread it. It sets both arms
 * with the shared pair, and channelsOf falls back to that pair side by side: a bend that gives
 * armL [62, 14] still leaves the right arm at [66, 4]. The hammering of that arm is an
 * oscillation, which has faded to nothing by 3.7, before the jump.
 */
const PLAYING: Stance = {
  yaw: -52,
  crouch: -0.02,
  lean: 16,
  arms: [66, 4],
  head: [20, 2, 0],
  look: [-0.04, -0.01],
  face: WIDE,
};
/**
 * Opens and closes the loop. The beat at 2.4 leaves the right arm as it is here, so from 0.6 on
 * the arm keys stand still and the loops are drawn by the oscillations alone: raise and swing at
 * the same pace, 90 apart, trace a round path. At 1.8 turns a second, the 1.9 s give about three
 * and a half loops.
 */
const AT_BOARD: Stance = {
  yaw: 34,
  crouch: 0.01,
  armL: [-16, 8],
  armR: [20, 98],
  head: [16, -6, 0],
  look: [0.05, 0.03],
};
/**
 * Opens and closes the loop with the arm at the first place. A tap is a quick drop and a smaller
 * rebound: the raise goes 98, 84, 94. The second place lies lower and repeats this with 66, 54,
 * 62, where the keep beats hold the rest of the pose.
 */
const SHOWING: Stance = {
  yaw: 8,
  armL: [10, 10],
  armR: [10, 98],
  head: [30, -6, -4],
  look: [0.06, 0.02],
};

/**
 * A face is replaced as a whole, never blended field by field, since stances are spread one level
 * deep. When the keep beat at 3.1 sets HAPPY, the narrowed eye and the upper lid from here return
 * to rest.
 */
const CAREFUL: Face = { sy: 0.9, lidT: 0.16 };
/**
 * Shared by the beats from 0.7 to 3.5 and by the one at 5.7, so the cup stays put while the pot
 * comes and goes. It is worked out for a body without lean, and those beats have none. A beat that
 * leans needs its own heldL, as at 4.1 and 4.7.
 */
const CUP_UP = heldL([30, -10]);
/**
 * The pot just before the pour, at 1.6, and just after it, at 3.5. Going through the same pose
 * both ways makes the pot tip and right itself over the cup.
 */
const POT_UP = heldR([78, -10], { tilt: [0, 4] });
/**
 * Tips the pot from 4 to 25 while the arm swings from 78 to 90. The pour is reached at 2.3 and
 * lasts until 3.1, because the keep beat there changes just the head and the face.
 */
const POURING = heldR([90, -10], { tilt: [0, 25] });
/**
 * The base of carry and post. The parcel hangs on the right hand alone; the left arm merely copies
 * [62, -7] to look as if it helps, so change both arms together. The lean of -7, a little
 * backward, stands twice for the same reason. Both arms are set by side here, so a beat that
 * spreads this pose cannot move them with the shared arms pair: armL and armR would win.
 */
const HOLDING_PARCEL: Stance = {
  crouch: -0.02,
  lean: -7,
  ...heldR([62, -7], { lean: -7 }),
  armL: [62, -7],
};

/**
 * Held at 1.3 and drawn further back at 1.9. That second beat changes the lean to -13 and
 * therefore calls heldR again with -13, after the spread, so that the plane's turn fits the new
 * lean.
 */
const AIMING: Stance = {
  yaw: -66,
  lean: -9,
  armL: [56, 20],
  ...heldR([30, 60], { lean: -9 }),
  head: [40, -4, 0],
  look: [-0.04, 0.02],
  face: STERN,
};

/**
 * Opens and closes the loop; the scooping comes from the oscillations on top. The loop lasts 3.6
 * s, which holds six whole turns of the arms at 0.6 s each and twelve of the crouch, so the motion
 * is at the same point on both sides of the jump. Their fades end at 0.55 and begin again at 4.25,
 * outside the loop. A new loop length should stay a multiple of 0.6 s.
 */
const JUGGLING: Stance = { arms: [58, 10], head: [0, -9, 0], look: [0, 0.03], face: WIDE };

/**
 * The end of each stroke, at 1, 1.8 and 2.6. The puffs of dust are events at those same times,
 * written out separately, so a moved stroke has to take its puff along.
 */
const SWEEP_L: Stance = {
  yaw: -30,
  lean: 8,
  roll: 5,
  ...heldR([64, -8], { lean: 8, tilt: [0, 30] }),
  armL: [56, 0],
  head: [-8, 12, 0],
  look: [-0.04, -0.03],
};
/**
 * The start of each stroke, and the pose at both ends of the loop. Between here and SWEEP_L the
 * broom's tilt goes from -26 to 30 in 0.4 s. The leans differ, 6 against 8, and each heldR repeats
 * its own.
 */
const SWEEP_R: Stance = {
  yaw: 14,
  lean: 6,
  roll: -4,
  ...heldR([44, 40], { lean: 6, tilt: [0, -26] }),
  armL: [64, -8],
  head: [12, 12, 0],
  look: [0.05, -0.03],
};

/**
 * The head turns 26 against the body's 34, so the face stays nearly toward the viewer while the
 * body twists. The loop makes eight twists of 0.4 s; it takes an even number to end on this side,
 * where it began.
 */
const TWIST_L: Stance = {
  yaw: -34,
  armL: [-50, 20],
  armR: [70, 20],
  head: [26, -4, 0],
  face: GLEE,
};
/**
 * The mirror of TWIST_L: the arms change places and both yaws change sign, while the pitch of the
 * head has no side and stays. Change the two together. The beats add their own crouch and lean,
 * down to -0.072 at 1.6 and 2, then up to 0.02 at 3.2.
 */
const TWIST_R: Stance = {
  yaw: 34,
  armL: [70, 20],
  armR: [-50, 20],
  head: [-26, -4, 0],
  face: GLEE,
};

/**
 * Opens and closes the loop. Beats that move the right arm call heldR again after spreading this
 * pose, with the lean they end up with: 6 where they keep this one, 12 for the low leaf at 2.94.
 */
const SPRAYING: Stance = {
  yaw: 12,
  lean: 6,
  roll: -5,
  ...heldR([40, 62], { lean: 6 }),
  armL: [-10, 10],
  head: [24, 2, -6],
  look: [0.06, -0.01],
  face: HAPPY,
};
/**
 * Feeds the cycle, the bottle's inHand and the times of the squirts. With the shares below, the
 * squeezes fall at about 1.79, 2.94 and 4.09, and each steam event starts 0.03 s earlier. The
 * beats at 1.79 and 2.94 are plain numbers set to match the first two, so changing this range or
 * the shares means moving those beats by hand.
 */
const MISTING = [0.6, 4.2] as const;
/** The bottle squeezes at these shares of the loop. */
const MISTS = [0.33, 0.65, 0.97] as const;

/**
 * The scripts must cover each id of the office family, or the types reject the call; the order of
 * the clips comes from the id list. Each script starts and ends at rest. Where there is a cycle,
 * the stances at its two times are identical and keysOf does not lag them, which keeps the jump
 * back unseen; post and wave have none and do not loop. Entries under keys replace whole channels
 * built from the beats, and layers in a script replace MOVING, which is why present spreads it.
 */
export const office = family("office", MOVING, {
  pingpong: {
    name: "Ping-pong",
    note: "A rally with somebody on the left: a forehand, then a backhand.",
    cycle: RALLY,
    props: [{ kind: "office-bat", hand: "r" }],
    beats: [
      [0, {}],
      [0.5, FOREHAND_BACK, "sine"],
      [0.82, { ...FOREHAND_BACK, crouch: -0.05, armR: [20, 76] }, "sine"],
      [1.1, FOREHAND, "in2"],
      [1.3, FOREHAND_ON, "out2"],
      [1.7, BACKHAND_BACK, "sine"],
      [2.02, { ...BACKHAND_BACK, crouch: -0.05 }, "sine"],
      [2.3, BACKHAND, "in2"],
      [2.5, { ...BACKHAND, yaw: -4, armR: [60, 44] }, "out2"],
      [2.9, FOREHAND_BACK, "sine"],
      [3.4, {}, "sine"],
    ],
    keys: {
      "propR.show": inHand(RALLY),
      ...stepping(
        { from: 1.35, to: 1.75, steps: 2, lift: 0.03, stride: 0 },
        { from: 2.5, to: 2.85, steps: 2, lift: 0.03, stride: 0 },
      ),
    },
  },
  arcade: {
    name: "At the arcade",
    note: "Steers with one hand, hammers with the other, leans into the bends and wins.",
    cycle: [0.5, 5.3],
    beats: [
      [0, {}],
      [0.5, PLAYING, "sine"],
      [1.2, { ...PLAYING, roll: 9, armL: [62, 14], head: [14, 2, 9] }, "sine"],
      [1.9, { ...PLAYING, roll: -10, armL: [62, 2], head: [24, 2, -9], face: STERN }, "sine"],
      [2.6, { ...PLAYING, lean: 23, crouch: -0.04, head: [20, 2, 0], face: STERN }, "sine"],
      [
        3.3,
        { ...PLAYING, lean: 20, roll: 12, armL: [62, 16], head: [14, 4, 10], face: SQUEEZED },
        "sine",
      ],
      [3.7, { ...PLAYING, lean: 20, crouch: -0.06, face: WIDE }, "out"],
      [
        4,
        {
          yaw: -10,
          y: 0.14,
          lean: -8,
          armL: [30, 20],
          armR: [10, 104],
          head: [4, -10, 6],
          face: GLEE,
        },
        "out2",
      ],
      [
        4.2,
        { yaw: -10, crouch: -0.04, armL: [60, 0], armR: [40, 70], head: [4, -4, 6], face: GLEE },
        "in2",
      ],
      [
        4.6,
        { yaw: -16, lean: -4, armL: [60, 0], armR: [10, 100], head: [4, -8, 6], face: GLEE },
        "sine",
      ],
      [5.3, PLAYING, "sine"],
      [5.8, {}, "sine"],
    ],
    osc: {
      "armR.swing": { f: 6, amp: during(18, 0.5, 3.7), shape: "abs" },
      "armL.raise": { f: 2.5, amp: during(10, 0.5, 3.7) },
    },
    events: [{ t: 3.95, sym: "sparkle", at: "above", dur: 0.9, n: 3 }],
  },
  whiteboard: {
    name: "At the whiteboard",
    note: "Draws in big loops, steps back to judge it, adds a dot and turns to the room.",
    cycle: [0.6, 5.4],
    props: [{ kind: "office-marker", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, AT_BOARD, "sine"],
      [2.4, { ...AT_BOARD, yaw: 46, roll: -7, head: [12, -2, -4], look: [0.05, -0.01] }, "sine"],
      [
        2.9,
        {
          yaw: 20,
          lean: -9,
          armL: [-16, 12],
          armR: [50, 24],
          head: [20, -2, 12],
          look: [0.06, 0.02],
        },
        "sine",
      ],
      [3.4, { keep: true, lean: -10, head: [20, -2, -10] }, "sine"],
      [3.7, { ...AT_BOARD, lean: 4, armR: [20, 84] }, "in2"],
      [3.85, { ...AT_BOARD, armR: [30, 76] }, "out"],
      [4.3, { yaw: -8, armL: [40, 50], armR: [16, 84], head: [-4, -3, 4], face: HAPPY }, "sine"],
      [4.9, { keep: true, armL: [40, 54], head: [-4, 6, 4] }, "sine"],
      [5.4, AT_BOARD, "sine"],
      [5.9, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.6, 5.4]) },
    osc: {
      "armR.raise": { f: 1.8, amp: during(13, 0.6, 2.5, 0.2) },
      "armR.swing": { f: 1.8, ph: 90, amp: during(14, 0.6, 2.5, 0.2) },
    },
  },
  present: {
    name: "Presenting",
    note: "Taps two places with the pointer and explains them to the room.",
    layers: { ...MOVING, voice: true },
    cycle: [0.6, 6],
    props: [{ kind: "office-pointer", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, SHOWING, "sine"],
      [0.95, { ...SHOWING, armR: [10, 84] }, "in2"],
      [1.15, { ...SHOWING, armR: [10, 94] }, "out"],
      [1.6, { yaw: -6, armL: [46, 46], armR: [8, 92], head: [-8, -3, 5], face: HAPPY }, "sine"],
      [2.5, { yaw: -8, armL: [40, 60], armR: [8, 92], head: [-14, -2, 4], face: HAPPY }, "sine"],
      [
        3,
        {
          ...SHOWING,
          crouch: -0.03,
          roll: -6,
          armR: [14, 66],
          head: [30, 4, -8],
          look: [0.06, -0.03],
        },
        "sine",
      ],
      [3.3, { keep: true, armR: [14, 54], head: [30, 5, -8] }, "in2"],
      [3.5, { keep: true, armR: [14, 62] }, "out"],
      [
        4.1,
        { yaw: 0, lean: 5, armL: [50, 40], armR: [40, 40], head: [6, -4, 0], face: WIDE },
        "sine",
      ],
      [
        5,
        { yaw: 0, lean: 3, armL: [40, 56], armR: [36, 56], head: [-6, -2, 4], face: HAPPY },
        "sine",
      ],
      [6, SHOWING, "sine"],
      [6.5, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.6, 6]) },
    voice: {
      e: {
        keys: [
          [0.5, 0],
          [0.9, 0.4],
          [5.9, 0.4],
          [6.3, 0],
        ],
        osc: { f: 4.2, amp: during(0.3, 0.6, 6.2) },
      },
    },
  },
  coffeepour: {
    name: "Pouring coffee",
    note: "Pours with great care, breathes in the steam and lifts the cup to the room.",
    cycle: [0.7, 5.7],
    props: [
      { kind: "office-coffee-pot", hand: "r" },
      { kind: "office-cup", hand: "l" },
    ],
    beats: [
      [0, {}],
      [0.7, { ...CUP_UP, ...heldR([60, 6]), head: [0, 6, 0], look: [0, -0.03] }, "sine"],
      [
        1.6,
        { ...CUP_UP, ...POT_UP, head: [-4, 12, 4], look: [-0.01, -0.035], face: CAREFUL },
        "sine",
      ],
      [
        2.3,
        { ...CUP_UP, ...POURING, head: [-4, 13, 5], look: [-0.01, -0.035], face: CAREFUL },
        "sine",
      ],
      [3.1, { keep: true, head: [-4, 13, 6], face: HAPPY }, "sine"],
      [3.5, { ...CUP_UP, ...POT_UP, head: [0, 8, 0], look: [-0.01, -0.03], face: HAPPY }, "sine"],
      [
        4.1,
        {
          lean: -3,
          ...heldL([76, -6], { lean: -3 }),
          ...heldR([36, 20], { lean: -3 }),
          head: [-6, 8, 6],
          face: SHUT,
        },
        "sine",
      ],
      [
        4.7,
        {
          lean: -7,
          ...heldL([74, -6], { lean: -7 }),
          ...heldR([36, 20], { lean: -7 }),
          head: [-6, -9, 8],
          face: SHUT,
        },
        "sine",
      ],
      [5.2, { ...heldL([66, 30]), ...heldR([36, 20]), head: [6, -2, 4], face: HAPPY }, "sine"],
      [5.7, { ...CUP_UP, ...heldR([60, 6]), head: [0, 6, 0], look: [0, -0.03] }, "sine"],
      [6.2, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.7, 5.7]), "propL.show": inHand([0.7, 5.7]) },
    events: [{ t: 3.3, fx: "steam", at: "handL", dur: 1.6 }],
  },
  carry: {
    name: "Carrying a task",
    note: "Trudges under the parcel, hitches it up and peeks round it.",
    cycle: [0.6, 4.2],
    props: [{ kind: "office-parcel", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, HOLDING_PARCEL, "sine"],
      [1.2, { ...HOLDING_PARCEL, roll: 4, head: [0, 2, 4] }, "sine"],
      [1.8, { ...HOLDING_PARCEL, roll: -4, head: [0, 2, -4], face: STERN }, "sine"],
      [2.2, { ...HOLDING_PARCEL, crouch: -0.06, head: [0, 6, 0], face: SQUEEZED }, "sine"],
      [2.4, { keep: true, y: 0.05, crouch: 0.03, head: [0, -6, 0] }, "out2"],
      [2.6, { ...HOLDING_PARCEL, crouch: -0.04 }, "in2"],
      [
        3.1,
        { ...HOLDING_PARCEL, roll: -8, head: [22, 8, -14], look: [0.04, -0.035], face: WIDE },
        "sine",
      ],
      [3.6, HOLD, "sine"],
      [4.2, HOLDING_PARCEL, "sine"],
      [4.7, {}, "sine"],
    ],
    keys: {
      "propR.show": inHand([0.6, 4.2]),
      ...stepping(
        { from: 0.6, to: 2.1, steps: 5, stride: 0.04 },
        { from: 3.6, to: 4.2, steps: 2, stride: 0.04 },
      ),
    },
  },
  post: {
    name: "Posting a task",
    note: "Lifts the parcel, pushes it home, dusts off both hands and nods.",
    props: [{ kind: "office-parcel", hand: "r" }],
    beats: [
      [0, {}],
      [0.45, HOLDING_PARCEL, "sine"],
      [0.9, { ...HOLDING_PARCEL, crouch: -0.05, head: [0, 4, 0], face: STERN }, "sine"],
      [
        1.25,
        {
          crouch: 0.04,
          lean: 12,
          ...heldR([96, -7], { lean: 12 }),
          armL: [96, -7],
          head: [0, -6, 0],
          face: STERN,
        },
        "out",
      ],
      [
        1.5,
        {
          crouch: 0.02,
          lean: 22,
          ...heldR([100, -7], { lean: 22 }),
          armL: [100, -7],
          head: [0, -4, 0],
          face: SQUEEZED,
        },
        "sine",
      ],
      [1.9, { lean: -4, arms: [60, 24], head: [0, 2, 0], face: HAPPY }, "sine"],
      [2.05, { armL: [74, -10], armR: [60, -10], head: [0, 6, 4], face: HAPPY }, "sine"],
      [2.25, { keep: true, armL: [58, -10], armR: [76, -10] }, "sine"],
      [2.45, { keep: true, armL: [74, -10], armR: [60, -10] }, "sine"],
      [2.65, { keep: true, armL: [58, -10], armR: [76, -10] }, "sine"],
      [2.95, { crouch: 0.02, lean: -6, arms: [-14, 34], head: [0, -8, 0], face: HAPPY }, "sine"],
      [3.25, { arms: [-10, 24], head: [0, 10, 0], face: HAPPY }, "sine"],
      [3.6, {}, "sine"],
    ],
    keys: {
      "propR.show": [
        [0.1, 0, "outBack"],
        [0.42, 1],
        [1.48, 1, "inBack"],
        [1.75, 0],
      ],
    },
    events: [{ t: 1.72, sym: "sparkle", at: "chest", dur: 0.6 }],
  },
  cheer: {
    name: "Cheering the team on",
    note: "Claps twice, punches one diagonal, claps again and punches the other.",
    cycle: [0.4, 3.2],
    beats: [
      [0, {}],
      [0.4, { crouch: -0.03, arms: [76, -8], face: HAPPY }, "sine"],
      [0.6, { arms: [70, 26], face: HAPPY }, "sine"],
      [0.8, { crouch: -0.03, arms: [76, -8], face: HAPPY }, "in2"],
      [
        1.1,
        {
          y: 0.09,
          yaw: -16,
          roll: 10,
          armL: [-10, 40],
          armR: [10, 108],
          head: [10, -8, 6],
          face: GLEE,
        },
        "out2",
      ],
      [
        1.3,
        {
          yaw: -16,
          crouch: -0.05,
          roll: 6,
          armL: [-10, 40],
          armR: [10, 96],
          head: [10, -4, 6],
          face: GLEE,
        },
        "in2",
      ],
      [1.8, { crouch: -0.03, arms: [76, -8], face: HAPPY }, "sine"],
      [2, { arms: [70, 26], face: HAPPY }, "sine"],
      [2.2, { crouch: -0.03, arms: [76, -8], face: HAPPY }, "in2"],
      [
        2.5,
        {
          y: 0.09,
          yaw: 16,
          roll: -10,
          armR: [-10, 40],
          armL: [10, 108],
          head: [-10, -8, -6],
          face: GLEE,
        },
        "out2",
      ],
      [
        2.7,
        {
          yaw: 16,
          crouch: -0.05,
          roll: -6,
          armR: [-10, 40],
          armL: [10, 96],
          head: [-10, -4, -6],
          face: GLEE,
        },
        "in2",
      ],
      [3.2, { crouch: -0.03, arms: [76, -8], face: HAPPY }, "sine"],
      [3.6, {}, "sine"],
    ],
  },
  wave: {
    name: "Waving across the room",
    note: "Stretches to be seen over the desks, and waves with the whole arm.",
    beats: [
      [0, {}],
      [
        0.35,
        { yaw: -20, lean: 4, head: [-20, -8, 0], look: [-0.06, 0.02], face: WIDE, nubs: 0.03 },
        "sine",
      ],
      [
        0.7,
        {
          yaw: -14,
          crouch: 0.058,
          roll: -9,
          armL: [0, 108],
          armR: [0, 10],
          head: [-10, -10, -8],
          face: GLEE,
          legL: { tilt: 22 },
          legR: { tilt: 22 },
        },
        "outBack",
      ],
      [
        1.1,
        {
          keep: true,
          crouch: 0.05,
          roll: -4,
          armL: [0, 46],
          head: [-10, -8, -4],
          legL: { tilt: 20 },
          legR: { tilt: 20 },
        },
        "sine",
      ],
      [
        1.5,
        {
          keep: true,
          crouch: 0.058,
          roll: -9,
          armL: [0, 110],
          head: [-10, -10, -8],
          legL: { tilt: 22 },
          legR: { tilt: 22 },
        },
        "sine",
      ],
      [
        1.9,
        {
          keep: true,
          crouch: 0.05,
          roll: -4,
          armL: [0, 46],
          head: [-10, -8, -4],
          legL: { tilt: 20 },
          legR: { tilt: 20 },
        },
        "sine",
      ],
      [
        2.3,
        {
          keep: true,
          crouch: 0.058,
          roll: -9,
          armL: [0, 108],
          head: [-10, -10, -8],
          legL: { tilt: 22 },
          legR: { tilt: 22 },
        },
        "sine",
      ],
      [2.65, { crouch: -0.03, arms: [6, 20], head: [-6, 8, 0], face: HAPPY }, "sine"],
      [3.1, {}, "sine"],
    ],
  },
  plane: {
    name: "Paper planes",
    note: "Takes aim, lets it fly, watches it go and folds the next.",
    cycle: [0.6, 4.6],
    props: [{ kind: "office-paper-plane", hand: "r" }],
    beats: [
      [0, {}],
      [
        0.6,
        {
          yaw: -50,
          ...heldR([64, 10]),
          armL: [30, 4],
          head: [34, 6, 0],
          look: [0.03, -0.02],
          face: HAPPY,
        },
        "sine",
      ],
      [1.3, AIMING, "sine"],
      [1.9, { ...AIMING, lean: -13, ...heldR([10, 68], { lean: -13 }) }, "sine"],
      [
        2.36,
        {
          yaw: -70,
          lean: 14,
          armL: [-30, 20],
          ...heldR([88, 0], { lean: 14 }),
          head: [34, -4, 0],
          look: [-0.03, 0.02],
          face: STERN,
        },
        "in2",
      ],
      [
        2.6,
        {
          yaw: -70,
          lean: 16,
          armL: [-34, 24],
          ...heldR([96, -8], { lean: 16 }),
          head: [30, -8, 0],
          look: [-0.06, 0.03],
          face: WIDE,
        },
        "out",
      ],
      [
        3.4,
        {
          yaw: -40,
          lean: 4,
          armL: [0, 14],
          ...heldR([60, 4], { lean: 4 }),
          head: [-10, -12, 4],
          look: [-0.08, 0.05],
          face: WIDE,
        },
        "sine",
      ],
      [
        3.9,
        {
          arms: [72, -9],
          propR: upright([72, -9]),
          head: [0, 12, 0],
          look: [0, -0.035],
          face: STERN,
        },
        "sine",
      ],
      [
        4.25,
        {
          armL: [64, -9],
          armR: [78, -9],
          propR: upright([78, -9]),
          head: [0, 12, 4],
          look: [0, -0.035],
          face: STERN,
        },
        "sine",
      ],
      [
        4.6,
        {
          yaw: -50,
          ...heldR([64, 10]),
          armL: [30, 4],
          head: [34, 6, 0],
          look: [0.03, -0.02],
          face: HAPPY,
        },
        "sine",
      ],
      [5.1, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.6, 4.6]) },
  },
  juggle: {
    name: "Juggling",
    note: "Three balls in a cascade; the eyes never leave them.",
    cycle: [0.6, 4.2],
    props: [{ kind: "office-juggling-balls", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, JUGGLING, "sine"],
      [1.5, { ...JUGGLING, roll: 3, head: [-6, -9, 4] }, "sine"],
      [2.4, { ...JUGGLING, face: HAPPY }, "sine"],
      [3.3, { ...JUGGLING, roll: -3, head: [6, -9, -4], face: HAPPY }, "sine"],
      [4.2, JUGGLING, "sine"],
      [4.7, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.6, 4.2]) },
    // Each hand scoops once in 0.6 s, half a turn apart.
    osc: {
      "armR.swing": { f: 5 / 3, amp: during(16, 0.3, 4.5, 0.25) },
      "armL.swing": { f: 5 / 3, ph: 180, amp: during(16, 0.3, 4.5, 0.25) },
      "armR.raise": { f: 5 / 3, ph: 90, amp: during(10, 0.3, 4.5, 0.25) },
      "armL.raise": { f: 5 / 3, ph: 270, amp: during(10, 0.3, 4.5, 0.25) },
      "eyes.x": { f: 5 / 3, amp: during(0.025, 0.3, 4.5, 0.25) },
      "trunk.crouch": { f: 10 / 3, amp: during(0.006, 0.3, 4.5, 0.25) },
    },
  },
  sweep: {
    name: "Sweeping",
    note: "Three strokes with the broom, then a rest on it to admire the floor.",
    cycle: [0.6, 5],
    props: [{ kind: "office-broom", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, SWEEP_R, "sine"],
      [1, SWEEP_L, "sine"],
      [1.4, SWEEP_R, "sine"],
      [1.8, SWEEP_L, "sine"],
      [2.2, SWEEP_R, "sine"],
      [2.6, SWEEP_L, "sine"],
      [
        3.2,
        {
          yaw: 10,
          roll: -8,
          ...heldR([40, 44], { tilt: [0, -4] }),
          armL: [-14, 20],
          head: [-12, 8, -8],
          look: [-0.05, -0.03],
          face: HAPPY,
        },
        "sine",
      ],
      [4.3, { keep: true, roll: -9, head: [14, 6, -10], look: [0.03, -0.03] }, "sine"],
      [5, SWEEP_R, "sine"],
      [5.5, {}, "sine"],
    ],
    keys: { "propR.show": inHand([0.6, 5]) },
    events: [
      { t: 1, fx: "puff", at: [-0.1, 0.04, 0.3], power: 0.4 },
      { t: 1.8, fx: "puff", at: [-0.1, 0.04, 0.3], power: 0.4 },
      { t: 2.6, fx: "puff", at: [-0.1, 0.04, 0.3], power: 0.4 },
    ],
  },
  dance: {
    name: "The twist",
    note: "Twists down to the floor and up again, arms against the hips.",
    cycle: [0.4, 3.6],
    beats: [
      [0, {}],
      [0.4, TWIST_L, "sine"],
      [0.8, { ...TWIST_R, crouch: -0.025 }, "sine"],
      [1.2, { ...TWIST_L, crouch: -0.05, lean: 8 }, "sine"],
      [1.6, { ...TWIST_R, crouch: -0.072, lean: 14 }, "sine"],
      [2, { ...TWIST_L, crouch: -0.072, lean: 14 }, "sine"],
      [2.4, { ...TWIST_R, crouch: -0.05, lean: 6 }, "sine"],
      [2.8, { ...TWIST_L, crouch: -0.02, lean: -6 }, "sine"],
      [3.2, { ...TWIST_R, crouch: 0.02, lean: -10, legL: { lift: 0.08, side: -0.05 } }, "sine"],
      [3.6, TWIST_L, "sine"],
      [4, {}, "sine"],
    ],
    osc: {
      "legL.tilt": { f: 2.5, amp: during(9, 0.4, 3.6) },
      "legR.tilt": { f: 2.5, ph: 180, amp: during(9, 0.4, 3.6) },
    },
    events: [{ t: 0.6, sym: "notes", at: "headL", dur: 2.4 }],
  },
  mist: {
    name: "Misting the plants",
    note: "Three squirts, each at another leaf, and a proud look at how it grows.",
    cycle: MISTING,
    props: [{ kind: "office-spray-bottle", hand: "r" }],
    beats: [
      [0, {}],
      [0.6, SPRAYING, "sine"],
      [
        1.79,
        {
          ...SPRAYING,
          crouch: 0.03,
          ...heldR([40, 84], { lean: 6, tilt: [0, -14] }),
          head: [26, -8, -6],
          look: [0.06, 0.03],
        },
        "sine",
      ],
      [
        2.2,
        {
          ...SPRAYING,
          crouch: 0.02,
          ...heldR([40, 78], { lean: 6 }),
          head: [26, -6, -6],
          look: [0.06, 0.02],
        },
        "sine",
      ],
      [
        2.94,
        {
          ...SPRAYING,
          crouch: -0.05,
          lean: 12,
          ...heldR([46, 40], { lean: 12, tilt: [0, 10] }),
          head: [24, 12, -4],
          look: [0.06, -0.03],
        },
        "sine",
      ],
      [
        3.4,
        {
          yaw: 16,
          lean: 16,
          roll: -8,
          ...heldR([50, 16], { lean: 16 }),
          armL: [-30, 14],
          head: [22, 2, -12],
          look: [0.06, 0],
          face: WIDE,
        },
        "sine",
      ],
      [4.2, SPRAYING, "sine"],
      [4.7, {}, "sine"],
    ],
    keys: { "propR.show": inHand(MISTING) },
    events: MISTS.map((share) => ({
      t: MISTING[0] + share * (MISTING[1] - MISTING[0]) - 0.03,
      fx: "steam",
      at: [0.62, share === 0.65 ? 0.36 : 0.5, 0.2],
      dur: 0.25,
      n: 6,
    })),
  },
});
