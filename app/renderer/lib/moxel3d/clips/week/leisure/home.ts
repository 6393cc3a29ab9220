/**
 * NAME     home: gardening, a picnic, tea, knitting, the globe, bowling and the hammock
 * PURPOSE  The week's quiet hours.
 * SCOPE    Data only. Times are clip seconds.
 */
import { LANE, T_KNIT, T_PICNIC, T_TEA } from "../../../props/week/leisure/timing.ts";
import { GLEE, HAPPY, HEAVY, SHOCK, SHUT, SQUEEZED, STERN, TINY, WIDE } from "../../faces.ts";
import { during, type Stance } from "../../keying.ts";
import { holdL, holdR, leisureClip, shown } from "./script.ts";

/** Bent over the mound, the trowel just above the soil. */
const OVER_SOIL: Stance = {
  yaw: 24,
  lean: 16,
  roll: -5,
  crouch: -0.03,
  head: [10, 10, 0],
  look: [0.05, -0.05],
  armL: [-20, 24],
  ...holdR([40, 30], { lean: 16, tilt: [10, 0] }),
};
/**
 * The trowel at its deepest. Against OVER_SOIL the body leans 8 more, sinks to -0.06 and brings
 * the right arm down from [40, 30] to [24, 26]. The lean is written twice, once for the body and
 * once for holdR, which needs it to work out the angle of the prop; change both together or the
 * trowel tilts by the difference.
 */
const DIGGING: Stance = {
  ...OVER_SOIL,
  lean: 24,
  crouch: -0.06,
  head: [10, 14, 0],
  ...holdR([24, 26], { lean: 24, tilt: [-14, 0] }),
};
/**
 * Comes 0.2 s after DIGGING in both strokes (1.75 to 1.95 and 2.55 to 2.75). The arm's raise jumps
 * from 26 to 84 and the inward tilt of 110 turns the blade over toward the other hand, which makes
 * the throw readable.
 */
const FLINGING: Stance = { ...OVER_SOIL, lean: 8, ...holdR([40, 84], { lean: 8, tilt: [0, 110] }) };
/**
 * The inward tilt of 60 lays the trowel over, so that its flat meets the soil. The beats alternate
 * it with a copy raised to [50, 44] at lean 12, which gives two pats, at 4.15 and 4.5.
 */
const PATTING: Stance = {
  ...OVER_SOIL,
  lean: 22,
  crouch: -0.06,
  ...holdR([40, 22], { lean: 22, tilt: [-8, 60] }),
};
/**
 * The larger yaw brings the left side round over the mound, while the right arm goes back to swing
 * -10 with the trowel upright, out of the way. The four beats that use this pose replace armL,
 * going between 104 and 84 to shake the hand twice.
 */
const SOWING: Stance = {
  ...OVER_SOIL,
  yaw: 42,
  lean: 18,
  head: [-4, 10, 0],
  ...holdR([-10, 34], { lean: 18 }),
};
/**
 * Built from scratch and not from OVER_SOIL, so it has no roll and the left arm comes forward to
 * swing 40. The beats from 4.9 to 6.55 change its lean from 10 to 16, then 2, then 0: he bends
 * closer, then draws back as the sprout comes up.
 */
const WAITING: Stance = {
  yaw: 20,
  lean: 10,
  crouch: -0.04,
  head: [10, 8, 0],
  look: [0.05, -0.05],
  face: WIDE,
  armL: [40, 0],
  ...holdR([20, 16], { lean: 10 }),
};

/**
 * The loop runs from 0.9 to 0.9 + 8 = 8.9, and OVER_SOIL stands at both ends. The mound grows
 * after 0.9 and is gone by 8.85, so nothing of it shows where the loop wraps. That is why sprout
 * can drop to 0 at 8.87 unseen, and why leaves needs no key to bring it back. The dig steps follow
 * the two DIGGING beats, and each fling starts as the trowel leaves the soil, then resets within
 * 0.01 s. In keys an ease stands on the key a move starts from, in beats on the pose it arrives
 * at.
 */
const garden = leisureClip("wk-garden", {
  name: "Gardening",
  note: "Digs, flings the soil, pats it flat over the seed, and cannot wait until it sprouts.",
  loop: [0.9, 8],
  props: [{ kind: "wk3-trowel", hand: "r" }],
  items: [
    {
      model: "wk3-garden-mound",
      x: 0.43,
      z: 0,
      keys: {
        show: [
          [0, 0],
          [0.9, 0, "outBack"],
          [1.2, 1],
          [8.55, 1, "inBack"],
          [8.85, 0],
        ],
        dig: [
          [1.55, 0],
          [1.75, 0.6],
          [2.35, 0.6],
          [2.55, 1],
          [3.85, 1],
          [4.3, 0],
        ],
        fling: [
          [1.75, 0, "linear"],
          [2.3, 1],
          [2.31, 0],
          [2.55, 0, "linear"],
          [3.1, 1],
          [3.11, 0],
        ],
        sprout: [
          [5.3, 0, "outBack"],
          [6.1, 1],
          [8.86, 1, "linear"],
          [8.87, 0],
        ],
        leaves: [
          [6.2, 0, "outBack"],
          [6.7, 1],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [0.45, { head: [14, 8, 0], look: [0.06, -0.05], ...holdR([20, 16]) }, "sine"],
    [0.9, OVER_SOIL, "sine"],
    [1.3, { ...OVER_SOIL, lean: 6, ...holdR([80, 34], { lean: 6, tilt: [10, 0] }) }, "sine"],
    [1.6, DIGGING, "in"],
    [1.75, DIGGING],
    [1.95, FLINGING, "out"],
    [2.2, { ...OVER_SOIL, lean: 8, ...holdR([76, 34], { lean: 8, tilt: [10, 0] }) }, "sine"],
    [2.42, DIGGING, "in"],
    [2.55, DIGGING],
    [2.75, FLINGING, "out"],
    // The other hand drops the seeds.
    [3.2, { ...SOWING, armL: [104, -6] }, "sine"],
    [3.42, { ...SOWING, armL: [84, 0] }, "sine"],
    [3.62, { ...SOWING, armL: [104, -6] }, "sine"],
    [3.8, { ...SOWING, armL: [84, 0] }, "sine"],
    [4.02, { ...PATTING, lean: 12, ...holdR([50, 44], { lean: 12, tilt: [0, 62] }) }, "sine"],
    [4.15, PATTING, "in"],
    [4.33, { ...PATTING, lean: 12, ...holdR([50, 44], { lean: 12, tilt: [0, 62] }) }, "sine"],
    [4.5, PATTING, "in"],
    [4.9, WAITING, "sine"],
    [5.4, { ...WAITING, lean: 16, crouch: -0.06, head: [12, 12, 4] }, "sine"],
    [6.1, { ...WAITING, lean: 2, crouch: 0, head: [12, 4, 0] }, "out"],
    [
      6.55,
      { ...WAITING, lean: 0, crouch: -0.03, head: [12, 4, 0], armL: [10, 20], face: GLEE },
      "sine",
    ],
    [
      6.8,
      { yaw: 12, y: 0.13, armL: [10, 98], ...holdR([10, 98]), head: [4, -8, 5], face: GLEE },
      "out2",
    ],
    [
      7.02,
      { yaw: 12, crouch: -0.04, armL: [10, 84], ...holdR([10, 84]), head: [4, 2, 5], face: GLEE },
      "in2",
    ],
    [
      7.6,
      {
        yaw: 14,
        armL: [-20, 24],
        ...holdR([20, 20]),
        head: [12, 6, -6],
        look: [0.05, -0.04],
        face: HAPPY,
      },
      "sine",
    ],
    [
      8.3,
      {
        yaw: 14,
        armL: [-20, 24],
        ...holdR([20, 20]),
        head: [12, 6, 6],
        look: [0.05, -0.04],
        face: HAPPY,
      },
      "sine",
    ],
    [8.9, OVER_SOIL, "sine"],
    [9.3, { ...holdR([16, 18]), head: [4, 2, 0], face: HAPPY }, "sine"],
    [9.9, {}, "sine"],
  ],
});

/** Seated: the soles point at the viewer. */
const SITTING: Stance = {
  y: -0.075,
  legL: { stride: 0.15, tilt: -52, side: -0.03 },
  legR: { stride: 0.15, tilt: -52, side: 0.03 },
};
/**
 * Stands at 1, 1.85 and 9.4, so the search in the basket begins and ends in one pose. The right
 * arm is set directly, without holdR, because the hand is in the basket here and this pose asks
 * for no angle of the sandwich.
 */
const AT_BASKET: Stance = {
  ...SITTING,
  roll: -9,
  head: [24, 8, -4],
  look: [0.08, -0.05],
  armR: [0, 62],
  ...holdL([40, 2]),
};
/**
 * One bite: the right hand is at the mouth with the sandwich tipped 26 forward. It is written
 * twice in a row for each bite, at 3.62, 4.7 and 8.6 and again about 0.2 s later, so that the hand
 * rests at the mouth before it drops.
 */
const EATING: Stance = {
  ...SITTING,
  lean: 3,
  ...holdR([92, -4], { lean: 3, tilt: [26, 6] }),
  ...holdL([34, 6]),
  head: [5, 3, -5],
  look: [0.03, -0.05],
  face: SQUEEZED,
};
/**
 * The mirror of EATING for the left hand: the head turn, the head roll and the sideways look
 * change sign, so that the face meets the juice box. It is held from 6.2 to 7.5.
 */
const SIPPING: Stance = {
  ...SITTING,
  lean: 3,
  ...holdL([92, -6], { lean: 3, tilt: [22, 6] }),
  ...holdR([40, 10]),
  head: [-5, 3, 5],
  look: [-0.03, -0.05],
  face: { ...SHUT },
};
/**
 * Both hands lowered from the mouth. It sets no head, so each beat adds its own, and the small
 * changes from beat to beat do the munching. A beat that moves a hand must go through holdR or
 * holdL again, since these replace the arm and its prop together.
 */
const CHEWING: Stance = { ...SITTING, ...holdR([52, 8]), ...holdL([36, 6]), face: HAPPY };

/**
 * While he sits, each pose spreads SITTING; the first beat without it, at 10.05, is the hop back
 * to his feet. T_PICNIC sets the loop, but the beats are plain clip seconds, so a new start or
 * length there means moving the beats at its two ends by hand. The same holds for the blanket: the
 * 10.6 given to shown repeats the time of the last beat. It makes the blanket grow from 0.02 to
 * 0.37 and shrink from 10 to 10.35, just before he lands at 10.22. The two props use the same rule
 * but start at 0.1.
 */
const picnic = leisureClip("wk-picnic", {
  name: "A picnic",
  note: "Finds a sandwich in the basket, eats it in three bites, and squeezes the juice box dry.",
  loop: T_PICNIC,
  props: [
    { kind: "wk3-sandwich", hand: "r" },
    { kind: "wk3-juice-box", hand: "l" },
  ],
  items: [{ model: "wk3-picnic-blanket", x: -0.06, z: 0, keys: { show: shown(10.6) } }],
  beats: [
    [0, {}],
    [
      0.35,
      { crouch: 0.02, head: [0, 10, 0], look: [0, -0.06], arms: [-10, 30], face: WIDE },
      "sine",
    ],
    [0.65, { ...SITTING, arms: [10, 40], face: SQUEEZED }, "in"],
    [1, AT_BASKET, "sine"],
    [1.5, { ...AT_BASKET, roll: -12, armR: [0, 54], head: [26, 12, -4] }, "sine"],
    [1.85, AT_BASKET, "sine"],
    [
      2.4,
      { ...CHEWING, ...holdR([64, 10]), head: [8, 6, 0], look: [0.05, -0.05], face: WIDE },
      "sine",
    ],
    [
      3.2,
      { ...CHEWING, ...holdR([64, 10]), head: [8, 0, -6], look: [0.05, -0.04], face: WIDE },
      "sine",
    ],
    [3.62, EATING, "in"],
    [3.8, EATING],
    [4.1, { ...CHEWING, head: [0, 0, 5] }, "sine"],
    [4.4, { ...CHEWING, head: [0, 3, 2] }, "sine"],
    [4.7, EATING, "in"],
    [4.88, EATING],
    [5.2, { ...CHEWING, head: [0, 0, 5] }, "sine"],
    [5.7, { ...CHEWING, head: [0, 2, -4] }, "sine"],
    [6.2, SIPPING, "sine"],
    [7.5, SIPPING],
    [7.9, { ...CHEWING, lean: -7, head: [0, -12, 0], face: SHUT }, "sine"],
    [8.25, { ...CHEWING, head: [0, -2, 0] }, "sine"],
    [8.6, EATING, "in"],
    [8.8, EATING],
    [9.1, { ...CHEWING, ...holdR([48, 10]), head: [0, 0, 5], face: GLEE }, "sine"],
    [9.4, AT_BASKET, "sine"],
    [
      9.75,
      { ...SITTING, crouch: -0.03, lean: 10, arms: [10, 30], head: [0, 8, 0], face: HAPPY },
      "sine",
    ],
    [10.05, { y: 0.05, arms: [0, 40], face: HAPPY }, "out2"],
    [10.22, { crouch: -0.03, arms: [0, 20], face: HAPPY }, "in2"],
    [10.6, {}, "sine"],
  ],
});

/**
 * One fixed place for the cup, with the arm and the prop's angle worked out together. SERVING
 * takes it over and POURING inherits it, so the cup keeps still from 0.9 to 5.1 while the pot
 * moves. The lean of 4 has to equal the one in SERVING.
 */
const CUP = { ...holdL([43, -10], { lean: 4 }) } as const;
/**
 * The resting pose of the tea, at 0.9 and again at 10.5. Beats that lift or lower the pot from
 * here replace only the right hand through holdR, with the same lean of 4, and leave the cup
 * alone.
 */
const SERVING: Stance = {
  lean: 4,
  ...CUP,
  ...holdR([62, 8], { lean: 4 }),
  head: [0, 8, 0],
  look: [0, -0.05],
};
/**
 * The pot moves in from raise 8 to -10 and tilts 26 inward, which is toward the other hand and so
 * toward the cup. The cup itself is inherited without change, so the spout has a fixed target.
 */
const POURING: Stance = {
  ...SERVING,
  ...holdR([76, -10], { lean: 4, tilt: [-6, 26] }),
  head: [-4, 9, 3],
  look: [-0.01, -0.06],
};
/**
 * Does not build on SERVING: the cup rises to swing 92, the pot sinks to 24 and the lean drops to
 * 2. The sips reuse it with the cup a little higher and tilted back, first by 14 and then by 22.
 */
const SNIFFING: Stance = {
  lean: 2,
  ...holdL([92, -8], { lean: 2 }),
  ...holdR([24, 16], { lean: 2 }),
  head: [-4, 10, 4],
  look: [-0.02, -0.05],
  face: SHUT,
};

/**
 * Before the pour the pot is lifted to swing 84 at 2.4, then POURING is held from 3.2 to 4.22 so
 * that the cup has time to fill. The steam events start at 4.9, after the pour, and come from the
 * left hand, so they travel with the cup as it rises to the face. They pause from 6 to 8.4, while
 * he breathes in and sips. T_TEA sets the loop, and SERVING must stay the pose at both of its
 * ends. The const assertion keeps the fx and at names as literal types instead of plain strings.
 */
const tea = leisureClip("wk-tea", {
  name: "A cup of tea",
  note: "Pours without spilling a drop, breathes in the steam, and sips with closed eyes.",
  loop: T_TEA,
  props: [
    { kind: "wk3-teapot", hand: "r" },
    { kind: "wk3-teacup", hand: "l" },
  ],
  events: [4.9, 5.4, 6, 8.4, 9].map((t) => ({ t, fx: "steam", at: "handL", power: 0.6 }) as const),
  beats: [
    [0, {}],
    [0.45, { ...holdL([30, 4]), ...holdR([30, 14]), head: [6, 8, 0], look: [0.04, -0.05] }, "sine"],
    [0.9, SERVING, "sine"],
    [1.8, { ...SERVING, head: [6, 6, 0], look: [0.03, -0.05] }, "sine"],
    [2.4, { ...SERVING, ...holdR([84, -4], { lean: 4 }), head: [0, 8, 0] }, "sine"],
    [3.2, POURING, "sine"],
    [4.22, POURING],
    [4.55, { ...SERVING, ...holdR([76, 0], { lean: 4 }), face: HAPPY }, "out"],
    [5.1, { ...SERVING, ...holdR([24, 16], { lean: 4 }) }, "sine"],
    [5.7, SNIFFING, "sine"],
    [6.3, { ...SNIFFING, lean: -4, crouch: 0.025, head: [-4, 2, 6] }, "sine"],
    [7, { ...SNIFFING, crouch: -0.01 }, "sine"],
    [
      7.35,
      { ...SNIFFING, ...holdL([98, -10], { lean: 2, tilt: [-14, 0] }), head: [-4, 7, 4] },
      "sine",
    ],
    [
      8.1,
      { ...SNIFFING, ...holdL([98, -10], { lean: 2, tilt: [-22, 0] }), head: [-4, 4, 4] },
      "sine",
    ],
    [
      8.6,
      { ...holdL([56, -4]), ...holdR([24, 16]), lean: -3, head: [0, -6, 5], face: SHUT },
      "sine",
    ],
    [
      9.4,
      { ...holdL([50, -4]), ...holdR([26, 16]), lean: -3, head: [0, -4, -5], face: HAPPY },
      "sine",
    ],
    [10.5, SERVING, "sine"],
    [11, { ...holdL([34, 2]), ...holdR([34, 12]), head: [0, 3, 0], face: HAPPY }, "sine"],
    [11.6, {}, "sine"],
  ],
});

/**
 * Both hands take the same swing and raise, so the needles meet in the middle. The pose itself is
 * still; the clicking is added on top by the oscillations, and so the beats at 0.9, 3.2 and 5.5
 * only have to turn the head.
 */
const KNITTING: Stance = {
  lean: 3,
  ...holdR([62, -4], { lean: 3 }),
  ...holdL([62, -4], { lean: 3 }),
  head: [2, 10, 0],
  look: [0.01, -0.055],
  face: HEAVY,
};
/**
 * The second value of T_KNIT is the length of the loop, so this fits exactly 20 clicks into one
 * loop: a length of 10 s would give 2 per second. Whole clicks bring the phase back to where it
 * began when the loop wraps. The head nods at half this rate, 10 times a loop, which is whole as
 * well.
 */
const CLICKS = 20 / T_KNIT[1];
/**
 * Fades one arm oscillation in and out. The amplitude is 0 at 0.9 and at 10.5, and also from 5.6
 * to 8.1, so the hands are quiet at the loop's ends and while he looks the scarf over. These are
 * clip seconds and must follow the beats if those move.
 */
const clicking = (amp: number, ph: number) => ({
  f: CLICKS,
  ph,
  amp: [
    [0.9, 0],
    [1.2, amp],
    [5.4, amp],
    [5.6, 0],
    [8.1, 0],
    [8.3, amp],
    [10.2, amp],
    [10.5, 0],
  ] as const,
});

/**
 * The yarn stays visible where the loop wraps, so its spin has to end on whole turns: 360 at 5.5,
 * a rest while the scarf is held up, then 720 at 10.5, which looks the same as 0. The second turn
 * takes 2.3 s against 4.6 s for the first. In the oscillations the two swings are half a period
 * apart, so one needle goes forward as the other comes back, while both raises share phase 90 and
 * move together. The 11.6 given to shown must equal the last beat.
 */
const knit = leisureClip("wk-knit", {
  name: "Knitting",
  note: "The needles click row after row; he holds the scarf up, is pleased, and knits on.",
  loop: T_KNIT,
  props: [
    { kind: "wk3-knitting", hand: "r" },
    { kind: "wk3-knitting-needle", hand: "l" },
  ],
  items: [
    {
      model: "wk3-yarn",
      x: 0.62,
      z: 0.12,
      keys: {
        show: shown(11.6),
        spin: [
          [0, 0],
          [0.9, 0, "linear"],
          [5.5, 360, "linear"],
          [8.2, 360, "linear"],
          [10.5, 720],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [0.45, { ...holdR([40, 6]), ...holdL([40, 6]), head: [10, 6, 0], look: [0.05, -0.05] }, "sine"],
    [0.9, KNITTING, "sine"],
    [3.2, { ...KNITTING, head: [-3, 10, 4] }, "sine"],
    [5.5, { ...KNITTING, head: [3, 10, -3] }, "sine"],
    // Holds it up and looks it over.
    [
      6.1,
      {
        lean: -6,
        ...holdR([98, 10], { lean: -6 }),
        ...holdL([66, 20]),
        head: [12, -2, 0],
        look: [0.06, -0.04],
        face: WIDE,
      },
      "sine",
    ],
    [
      6.7,
      {
        lean: -6,
        ...holdR([98, 10], { lean: -6 }),
        ...holdL([66, 20]),
        head: [14, -2, -9],
        look: [0.06, -0.04],
        face: WIDE,
      },
      "sine",
    ],
    [
      7.4,
      {
        lean: -4,
        ...holdR([96, 8], { lean: -4 }),
        ...holdL([60, 16]),
        head: [10, -4, 8],
        look: [0.05, -0.04],
        face: HAPPY,
      },
      "sine",
    ],
    [8.1, { ...KNITTING, face: HAPPY }, "sine"],
    [9.3, { ...KNITTING, head: [-3, 10, 4] }, "sine"],
    [10.5, KNITTING, "sine"],
    [11, { ...holdR([40, 8]), ...holdL([40, 8]), head: [0, 2, 0], face: HAPPY }, "sine"],
    [11.6, {}, "sine"],
  ],
  osc: {
    "armR.swing": clicking(5, 0),
    "armL.swing": clicking(5, 180),
    "armR.raise": clicking(3, 90),
    "armL.raise": clicking(3, 90),
    "head.pitch": { f: CLICKS / 2, amp: during(0.8, 0.9, 5.5) },
  },
});

/**
 * The arms are set directly because he holds nothing in this clip. It stands at 0.9 and 8.9, the
 * two ends of the loop, and is the base of the beats in which he watches the globe turn.
 */
const AT_GLOBE: Stance = {
  yaw: 14,
  head: [22, -2, 0],
  look: [0.08, 0],
  armL: [-8, 14],
  armR: [10, 30],
};
/**
 * The top of the hop: 0.2 off the ground and 0.1 toward the globe, with both feet tipped. It plays
 * twice within 0.1 s, with the right arm's swing going from 60 to -10, and that sweep is the slap.
 */
const STRETCHED: Stance = {
  x: 0.1,
  yaw: 8,
  y: 0.2,
  roll: -4,
  armL: [-20, 50],
  armR: [24, 110],
  head: [16, -4, -3],
  look: [0.08, 0],
  legL: { tilt: 16 },
  legR: { tilt: 16 },
  face: STERN,
};

/**
 * The spin starts at 1.62, between the two beats of the slap at 1.56 and 1.66, so the hand seems
 * to cause it; move one and the other must follow. It covers 1440 degrees, four whole turns, and
 * slows to a stop at 5.6. Whole turns matter because the globe is still in view at 8.9, when the
 * loop jumps back to a spin of 0. The wobble peaks at 1.75 and has died away by 4.6. The darting
 * eyes are limited to the time of the spin, and the exclamation mark at 6.1 meets the hop at 6.15.
 */
const globe = leisureClip("wk-globe", {
  name: "Spinning the globe",
  note: "Hops up to give the globe a slap, watches the world go by, and points at where it stops.",
  loop: [0.9, 8],
  items: [
    {
      model: "wk3-globe",
      x: 0.76,
      z: 0.1,
      keys: {
        show: shown(9.9),
        spin: [
          [0, 0],
          [1.62, 0, "out2"],
          [5.6, 1440],
        ],
        wobble: [
          [1.62, 0, "out"],
          [1.75, 1],
          [4.6, 0],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [0.45, { head: [18, 0, 0], look: [0.08, 0], face: WIDE }, "sine"],
    [0.9, AT_GLOBE, "sine"],
    [
      1.3,
      { ...AT_GLOBE, crouch: -0.07, lean: 6, armL: [-30, 24], armR: [-34, 40], head: [20, -8, 0] },
      "sine",
    ],
    [1.56, { ...STRETCHED, armR: [60, 110] }, "out2"],
    [1.66, { ...STRETCHED, armR: [-10, 108] }, "sine"],
    [
      1.9,
      {
        x: 0.05,
        yaw: 14,
        crouch: -0.05,
        armL: [10, 40],
        armR: [-20, 50],
        head: [20, 0, 0],
        look: [0.08, 0],
        face: SQUEEZED,
      },
      "in2",
    ],
    [2.3, { ...AT_GLOBE, face: WIDE }, "sine"],
    [4.4, { ...AT_GLOBE, lean: 5, head: [24, 2, 4], face: WIDE }, "sine"],
    [
      5.5,
      { ...AT_GLOBE, lean: 9, head: [26, 2, -8], armL: [50, 0], armR: [10, 16], face: TINY },
      "sine",
    ],
    [
      5.9,
      { ...AT_GLOBE, lean: 9, crouch: -0.03, head: [26, 2, -8], armL: [50, 0], face: TINY },
      "sine",
    ],
    [
      6.15,
      {
        yaw: 10,
        y: 0.1,
        roll: 2,
        armL: [0, 50],
        armR: [10, 100],
        head: [18, -6, 4],
        look: [0.07, 0],
        face: GLEE,
      },
      "out2",
    ],
    [
      6.36,
      {
        yaw: 10,
        crouch: -0.03,
        roll: -3,
        armL: [-20, 24],
        armR: [20, 100],
        head: [20, 0, 4],
        look: [0.07, 0],
        face: GLEE,
      },
      "in2",
    ],
    [
      7.2,
      { yaw: 8, roll: -3, armL: [-20, 20], armR: [20, 98], head: [-4, 0, 6], face: HAPPY },
      "sine",
    ],
    [
      8,
      { yaw: 8, roll: -3, armL: [-20, 20], armR: [20, 98], head: [-4, 2, 6], face: HAPPY },
      "sine",
    ],
    [8.9, AT_GLOBE, "sine"],
    [9.3, { head: [10, 0, 3], armR: [0, 16], face: HAPPY }, "sine"],
    [9.9, {}, "sine"],
  ],
  // The eyes catch one country after another.
  osc: { "eyes.x": { f: 2.5, amp: during(0.022, 2.2, 4.8, 0.4) } },
  events: [{ t: 6.1, sym: "exclaim", at: "headL", dur: 1 }],
});

/** Where the ball leaves the hand. */
const LINE = { x: 0.18, z: 0.32 } as const;
/**
 * The moment of release, in clip seconds, between the beats at 2.55 and 2.8 where the left arm
 * swings from 50 to 104. The rolling ball and the held ball both read it, but the beats, the
 * ball's arrival at 3.85 and the pins' fall at 3.14 are plain numbers and need retiming by hand.
 */
const LET_GO = 2.6;
/**
 * Turned toward the lane, with the head turned back the other way by 16 so that the face stays in
 * sight. The beats at the release raise the yaw to 76 and turn the head by 24.
 */
const TO_LANE: Stance = { yaw: 62, head: [-16, -2, 0], look: [0.03, 0] };
/**
 * Stands at 0.9 and at 8.5, the ends of the loop. The ball has to be back in the left hand by the
 * second of these, which it is from 7.41 on.
 */
const AIMING: Stance = { ...TO_LANE, armL: [72, 4], armR: [60, 0], lean: 4, face: STERN };

/**
 * Two balls take turns. At the release the rolling one appears from 2.59 to 2.6 and the held one
 * goes from 2.6 to 2.61, so there is no moment without a ball; at the pick-up, from 7.4 to 7.47,
 * they overlap again. At 7.2 the body is back in the pose of 2.55, which puts the hand at LINE.
 * The pins stand up again, by knock, while their size is 0 between 5.2 and 5.8, then drop from 0.5
 * with a small bounce. The given propL.show replaces the one leisureClip would make, with the same
 * start and end.
 */
const bowling = leisureClip("wk-bowling", {
  name: "Bowling",
  note: "Aims, swings, lets go low, helps the ball along with his whole body, and it is a strike.",
  loop: [0.9, 7.6],
  props: [{ kind: "wk3-held-ball", hand: "l" }],
  items: [
    {
      model: "wk3-bowling-ball",
      ...LINE,
      keys: {
        pos: [
          [0, 0],
          [LET_GO, 0, "out2"],
          [3.85, 1],
          [5.2, 1, "inOut2"],
          [7.4, 0],
        ],
        vis: [
          [0, 0],
          [LET_GO - 0.01, 0, "linear"],
          [LET_GO, 1],
          [4, 1, "linear"],
          [4.01, 0],
          [5.2, 0, "linear"],
          [5.21, 1],
          [7.46, 1, "linear"],
          [7.47, 0],
        ],
      },
    },
    {
      model: "wk3-bowling-pins",
      x: LINE.x + 0.76 * LANE.x,
      z: LINE.z + 0.76 * LANE.z,
      keys: {
        show: [
          [0, 0, "outBack"],
          [0.4, 1],
          [4.9, 1, "in"],
          [5.2, 0],
          [5.8, 0, "out"],
          [6, 1],
          [8.9, 1, "inBack"],
          [9.25, 0],
        ],
        knock: [
          [3.14, 0, "out"],
          [3.94, 1, "linear"],
          [5.7, 1, "linear"],
          [5.71, 0],
        ],
        lift: [
          [5.7, 0, "linear"],
          [5.71, 0.5],
          [6, 0.5, "in2"],
          [6.4, 0, "out2"],
          [6.5, 0.04, "in2"],
          [6.6, 0],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [0.45, { yaw: 30, head: [0, 4, 0], look: [0.04, -0.04], armL: [60, 4], armR: [50, 4] }, "sine"],
    [0.9, AIMING, "sine"],
    [1.5, { ...AIMING, lean: 8, crouch: -0.02, armL: [84, 2], armR: [70, -4] }, "sine"],
    // Backswing on one step.
    [
      2.15,
      {
        ...TO_LANE,
        lean: 20,
        crouch: -0.05,
        armL: [-66, 10],
        armR: [40, 40],
        legR: { stride: 0.12 },
        face: STERN,
      },
      "sine",
    ],
    [
      2.55,
      {
        ...TO_LANE,
        yaw: 76,
        lean: 24,
        crouch: -0.07,
        armL: [50, 6],
        armR: [-20, 60],
        legR: { stride: 0.14 },
        legL: { stride: -0.14, tilt: 24 },
        head: [-24, 0, 0],
        face: STERN,
      },
      "in",
    ],
    [
      2.8,
      {
        ...TO_LANE,
        yaw: 76,
        lean: 22,
        crouch: -0.06,
        armL: [104, 14],
        armR: [-30, 60],
        legR: { stride: 0.14 },
        legL: { stride: -0.14, tilt: 30 },
        head: [-24, -8, 0],
        face: WIDE,
      },
      "out",
    ],
    // Body language for the ball.
    [
      3.15,
      {
        yaw: 50,
        roll: -10,
        lean: 6,
        armL: [60, 50],
        armR: [10, 60],
        head: [6, 0, -8],
        look: [0.06, -0.02],
        face: TINY,
      },
      "sine",
    ],
    [
      3.45,
      {
        yaw: 50,
        roll: -12,
        lean: 8,
        armL: [60, 56],
        armR: [10, 64],
        head: [6, 0, -10],
        look: [0.07, -0.02],
        face: TINY,
      },
      "sine",
    ],
    [
      3.65,
      {
        yaw: 30,
        crouch: -0.06,
        arms: [10, 30],
        head: [10, 0, 0],
        look: [0.07, -0.02],
        face: SHOCK,
      },
      "out",
    ],
    [3.95, { yaw: 16, y: 0.2, arms: [10, 104], head: [0, -8, 6], face: GLEE }, "out2"],
    [4.25, { yaw: 8, crouch: -0.04, arms: [10, 80], head: [0, 4, 6], face: GLEE }, "in2"],
    [4.55, { yaw: 4, y: 0.12, arms: [10, 104], head: [0, -8, -6], face: GLEE }, "out2"],
    [4.8, { crouch: -0.04, arms: [10, 70], head: [0, 4, -6], face: GLEE }, "in2"],
    [5.3, { arms: [-30, 40], lean: -4, head: [0, -6, 4], face: HAPPY }, "sine"],
    [5.9, { yaw: 30, arms: [-20, 26], head: [12, 0, 0], look: [0.06, -0.02] }, "sine"],
    [6.8, { yaw: 56, arms: [10, 16], lean: 10, head: [-10, 6, 0], look: [0.04, -0.04] }, "sine"],
    [
      7.2,
      {
        ...TO_LANE,
        yaw: 76,
        lean: 24,
        crouch: -0.07,
        armL: [50, 6],
        armR: [40, 20],
        head: [-24, 6, 0],
        look: [0.02, -0.05],
      },
      "sine",
    ],
    [
      7.55,
      {
        ...TO_LANE,
        yaw: 76,
        lean: 24,
        crouch: -0.07,
        armL: [50, 6],
        armR: [50, 6],
        head: [-24, 6, 0],
        look: [0.02, -0.05],
        face: HAPPY,
      },
    ],
    [8.5, AIMING, "sine"],
    [8.9, { yaw: 20, armL: [40, 8], armR: [20, 8], head: [0, 2, 3], face: HAPPY }, "sine"],
    [9.5, {}, "sine"],
  ],
  keys: {
    "propL.show": [
      [0, 0],
      [0.1, 0, "outBack"],
      [0.45, 1],
      [LET_GO, 1, "linear"],
      [LET_GO + 0.01, 0],
      [7.4, 0, "linear"],
      [7.41, 1],
      [8.9, 1, "inBack"],
      [9.25, 0],
    ],
  },
  events: [{ t: 3.9, sym: "sparkle", at: "headR", dur: 1.2, n: 3 }],
});

/**
 * How far Moxel lies to the side of the cloth's middle, as the hammock itself stands at x 0. The
 * sway in root.x is added around this value.
 */
const HAMMOCK_X = -0.1;
/** Lying sideways in the cloth. */
const LYING: Stance = {
  x: HAMMOCK_X,
  y: 0.18,
  bank: 72,
  armL: [70, -8],
  armR: [34, 4],
  head: [0, 6, 0],
  legL: { side: 0.02 },
  legR: { tilt: -12 },
  face: SHUT,
};

/** Moxel swings with the cloth, about the middle between the posts. */
const swinging = (amp: number) => ({
  f: 1 / 6,
  amp: [
    [1, 0],
    [1.8, amp],
    [13.8, amp],
    [14.1, 0],
  ] as const,
});

/**
 * The sway is at full strength at both ends of the loop, 1.8 and 13.8, so here the phase must
 * match: one swing takes 6 s, and two fill the 12 s exactly. The cloth's own swing channel fades
 * at the same four times as swinging, from 1 to 1.8 and from 13.8 to 14.1; keep them equal or he
 * slides against the cloth. The leaf drifts down until 8, he stirs at 8.15, and it flies off from
 * 10.1, just after he draws breath at 10.05. The first two snores, each 1.9 s long, end by 7.9,
 * before he wakes.
 */
const hammock = leisureClip("wk-hammock", {
  name: "In the hammock",
  note: "Hops in, sways and dozes; a leaf lands on him, he blows it away, and dozes on.",
  loop: [1.8, 12],
  items: [
    {
      model: "wk3-hammock",
      x: 0,
      z: 0,
      keys: {
        show: [
          [0, 0],
          [0.44, 0, "outBack"],
          [0.8, 1],
          [14.15, 1, "inBack"],
          [14.45, 0],
        ],
        swing: [
          [0, 0],
          [1, 0],
          [1.8, 1],
          [13.8, 1],
          [14.1, 0],
        ],
        leaf: [
          [4.4, 0, "linear"],
          [8, 1],
          [10.1, 1, "out"],
          [11.2, 2],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [0.3, { crouch: -0.07, lean: 10, arms: [-40, 24], head: [0, -6, 0], face: HAPPY }, "sine"],
    [0.68, { x: -0.06, y: 0.62, bank: 30, arms: [10, 80], head: [0, -4, 6], face: GLEE }, "out2"],
    [1.05, { ...LYING, y: 0.16, armR: [30, 60], face: SQUEEZED }, "in2"],
    [1.35, { ...LYING, y: 0.22, armR: [30, 30], face: HAPPY }, "sine"],
    [1.8, LYING, "sine"],
    [7.9, LYING],
    // The leaf.
    [8.15, { ...LYING, head: [0, 10, -5], face: { sy: 0.3 } }, "out"],
    [8.6, { ...LYING, head: [0, 10, -8], look: [0, -0.03], face: { lidT: 0.45 } }, "sine"],
    [9.5, { ...LYING, head: [0, 2, -4], look: [0, -0.03], face: WIDE }, "sine"],
    [10.05, { ...LYING, head: [0, 14, -10], look: [0, -0.03], face: SQUEEZED }, "in"],
    [10.5, { ...LYING, head: [0, 12, -8], face: SQUEEZED }],
    [11.3, { ...LYING, head: [0, 4, 0], face: HAPPY }, "sine"],
    [12.3, LYING, "sine"],
    [13.8, LYING],
    [14.05, { ...LYING, y: 0.13, face: WIDE }, "sine"],
    [14.35, { x: -0.04, y: 0.6, bank: 24, arms: [10, 84], face: WIDE }, "out2"],
    [14.65, { crouch: -0.06, lean: 6, arms: [20, 50], face: HAPPY }, "in2"],
    [15.2, {}, "sine"],
  ],
  osc: { "root.bank": swinging(2.6), "root.x": swinging(0.02) },
  events: [3, 6, 12.2].map((t) => ({ t, sym: "zzz", at: "headL", dur: 1.9 }) as const),
});

/**
 * The clips are built once, when the module loads, so these are finished clips and not functions
 * to call.
 */
export const home = [garden, picnic, tea, knit, globe, bowling, hammock];
