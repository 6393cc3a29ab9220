/**
 * NAME     fun: pizza, a film with popcorn, the yo-yo and soap bubbles
 * PURPOSE  The week's fun.
 * SCOPE    Data only. Times are clip seconds; comments name the seconds of the loop.
 */
import { JAR } from "../../../props/week/leisure/outdoors.ts";
import { T_PIZZA, T_POPCORN, T_SOAP, T_YOYO } from "../../../props/week/leisure/timing.ts";
import { GLEE, HAPPY, SHOCK, SHUT, SQUEEZED, TINY, WIDE } from "../../faces.ts";
import { during, type Stance } from "../../keying.ts";
import { holdL, holdR, leisureClip, shown } from "./script.ts";

/** The hand in the pizza box, the slice's tip outward. */
const AT_BOX: Stance = {
  yaw: 16,
  roll: -9,
  head: [20, 9, -4],
  look: [0.07, -0.045],
  armL: [-8, 16],
  ...holdR([16, 64], { tilt: [0, -75] }),
};
/**
 * The clip uses this stance for two beats in a row at each bite, 2.05 to 2.3 and 4.95 to 5.2,
 * which keeps the slice at the mouth for a quarter of a second. The lean is written twice, once
 * for `holdR` and once for the body, and neither follows the other: a new lean has to go in both
 * places.
 */
const BITE: Stance = {
  ...holdR([98, -4], { tilt: [24, 10], lean: 3 }),
  lean: 3,
  head: [6, 3, -6],
  look: [0.03, -0.05],
  face: SQUEEZED,
};

/**
 * After the bite the body and the slice draw apart: from 2.3 to 3.12 the lean goes from 3 to -8
 * while the arm's first number falls from 98 to 44. The last stretch, from 3 to 3.12, is the snap,
 * so it is far shorter than the 0.7 seconds of pulling before it. The closing time 9.2 is also
 * given to `shown` for the box and for the slice, and all three have to move together or the props
 * and the pose end at different times.
 */
const pizza = leisureClip("wk-pizza", {
  name: "A slice of pizza",
  note: "Takes a slice, bites, and pulls until the cheese snaps; then he needs another one.",
  loop: T_PIZZA,
  props: [{ kind: "wk3-pizza-slice", hand: "r" }],
  items: [{ model: "wk3-pizza-box", x: 0.74, z: 0.02, keys: { show: shown(9.2) } }],
  beats: [
    [0, {}],
    [0.4, { head: [16, 4, -2], look: [0.08, -0.04], face: WIDE, arms: [0, 12] }, "sine"],
    [0.9, AT_BOX, "sine"],
    [1.35, { ...holdR([58, 22]), head: [6, 6, -4], look: [0.05, -0.04], face: WIDE }, "out"],
    [
      1.8,
      { ...holdR([70, 8]), lean: -3, head: [4, -6, -2], look: [0.04, -0.04], face: WIDE },
      "sine",
    ],
    [2.05, BITE, "in"],
    [2.3, BITE, "sine"],
    [
      3,
      { ...holdR([52, 14]), lean: -6, head: [-6, -9, 4], look: [0.05, -0.05], face: WIDE },
      "sine",
    ],
    [3.12, { ...holdR([44, 22]), lean: -8, head: [-8, -13, 6], face: WIDE }, "out"],
    [3.5, { ...holdR([50, 16]), head: [0, 2, 3], face: HAPPY }, "sine"],
    [4.6, { ...holdR([56, 14]), head: [0, 2, -3], face: HAPPY }, "sine"],
    [4.95, BITE, "in"],
    [5.2, BITE, "sine"],
    [5.6, { ...holdR([52, 16]), head: [0, -4, 5], face: SHUT, armL: [36, -4] }, "sine"],
    [6.9, { ...holdR([50, 18]), head: [0, -4, -5], face: SHUT, armL: [36, -4] }, "sine"],
    [7.3, { ...holdR([40, 30]), head: [14, 6, 0], look: [0.08, -0.04], face: WIDE }, "sine"],
    [7.75, AT_BOX, "sine"],
    [8.1, AT_BOX],
    [8.5, { armR: [10, 30], propR: [0, 0, -60], head: [6, 2, 4], face: HAPPY }, "sine"],
    [9.2, {}, "sine"],
  ],
  // The slice comes out of the box.
  keys: { "propR.show": shown(9.2, 0.5) },
});

/** The bucket before the chest, the eyes on the film. */
const WATCHING: Stance = {
  yaw: 12,
  lean: -2,
  head: [6, -5, 0],
  look: [0.03, 0.03],
  ...holdL([58, -6]),
  armR: [10, 8],
};
/**
 * Fields after the spread win, so the right arm, head and eyes are replaced, while yaw, lean and
 * the bucket's arm stay as in `WATCHING`. The eyes move by no more than 0.01, which keeps them on
 * the film instead of on the hand.
 */
const REACHING: Stance = { ...WATCHING, armR: [74, -10], head: [4, -2, 3], look: [0.03, 0.02] };
/**
 * Taking the hand from the bucket to the mouth raises the arm's first number from 74 to 102. The
 * first handful reaches at 1.5, waits until 1.9 and is at the mouth from 2.3 to 2.6; the second
 * does the same from 3.5 to 4.6. A change to `WATCHING` carries over to both stances.
 */
const MUNCHING: Stance = { ...WATCHING, armR: [102, -8], head: [6, 0, -3], look: [0.04, 0.03] };
/**
 * This stance does not build on `WATCHING`, so its yaw of 12 is a copy, as it is in the two beats
 * of the jump; change them together or he turns as he ducks. `holdL` runs once, when the constant
 * is made, with a lean of 6. The peek at 7.95 sets the body's lean to 2 after the spread, and the
 * arm and bucket keep what was worked out for 6.
 */
const HIDING: Stance = {
  yaw: 12,
  crouch: -0.05,
  lean: 6,
  head: [-8, 8, 4],
  face: SHUT,
  ...holdL([84, -8], { lean: 6, tilt: [16, 0] }),
  armR: [92, -8],
};

/**
 * The jump needs its beats close together: a dip at 5.88, the top with `y` at 0.14 at 6.06, a
 * landing with a crouch of -0.05 at 6.26, and the hiding pose at 6.6. The roll's oscillation is
 * timed apart from the beats. Its 6.6 and 7.7 enclose the two `HIDING` beats and end before the
 * peek at 7.95, so moving the hiding means moving those times too.
 */
const movie = leisureClip("wk-movie", {
  name: "A film with popcorn",
  note: "Munches without looking, jumps at the scare, hides behind the bucket, and peeks out.",
  loop: T_POPCORN,
  props: [
    { kind: "wk3-popcorn-bucket", hand: "l" },
    { kind: "wk3-film-glasses", hand: "head" },
  ],
  beats: [
    [0, {}],
    [0.45, { ...holdL([60, 24]), head: [-6, 6, 0], look: [-0.03, -0.04], armR: [30, 10] }, "sine"],
    [0.9, WATCHING, "sine"],
    [1.5, REACHING, "sine"],
    [1.9, REACHING],
    [2.3, MUNCHING, "sine"],
    [2.6, { ...MUNCHING, face: HAPPY }, "sine"],
    [3, { ...WATCHING, face: HAPPY }, "sine"],
    [3.5, REACHING, "sine"],
    [3.8, REACHING],
    [4.2, MUNCHING, "sine"],
    [4.6, { ...MUNCHING, head: [8, -2, -2] }, "sine"],
    // Leans in: something is about to happen.
    [5.3, { ...WATCHING, lean: 8, head: [8, -2, 0], armR: [84, -6], face: TINY }, "sine"],
    [
      5.88,
      { ...WATCHING, lean: 9, crouch: -0.03, head: [8, -2, 0], armR: [84, -6], face: TINY },
      "sine",
    ],
    [
      6.06,
      {
        yaw: 12,
        y: 0.14,
        lean: -10,
        crouch: 0.03,
        head: [4, -8, 0],
        face: SHOCK,
        ...holdL([60, 40]),
        armR: [30, 96],
        nubs: 0.04,
      },
      "out2",
    ],
    [
      6.26,
      { yaw: 12, crouch: -0.05, head: [4, 4, 0], face: SHOCK, ...holdL([70, 10]), armR: [60, 40] },
      "in2",
    ],
    [6.6, HIDING, "out"],
    [7.6, HIDING],
    // One look past the bucket.
    [7.95, { ...HIDING, lean: 2, head: [18, 0, -10], look: [0.06, 0.03], face: WIDE }, "out"],
    [8.7, { ...HIDING, lean: 2, head: [18, 0, -10], look: [0.06, 0.03], face: WIDE }],
    [9.3, { ...WATCHING, crouch: 0.01, head: [0, -6, 6], face: GLEE, armR: [30, 20] }, "sine"],
    [9.9, { ...WATCHING, head: [0, -4, 4], face: HAPPY }, "sine"],
    [10.5, WATCHING, "sine"],
    [11.1, { ...holdL([40, 6]), head: [0, 3, 0], face: HAPPY }, "sine"],
    [11.6, {}, "sine"],
  ],
  osc: { "body.roll": { f: 11, amp: during(1.4, 6.6, 7.7) } },
});

/** The hand out to the side, so that the string hangs clear of the body. */
const THROWN: Stance = {
  yaw: -12,
  roll: 3,
  ...holdR([20, 78]),
  armL: [-10, 30],
  head: [22, 10, 0],
  look: [0.06, -0.05],
};
/**
 * The second `holdR` comes after the spread, so it replaces the arm that `THROWN` had set. Several
 * beats do this once more, with a third `holdR` on top of this stance; there too the order of the
 * spreads decides which arm counts.
 */
const LOADED: Stance = { ...THROWN, ...holdR([50, 96]), head: [16, 0, 2], look: [0.06, 0] };

/**
 * Each throw winds up to a second arm number of 110 and drops to 70 in 0.22 seconds. Round the
 * world, the hand makes a small circle, from [20, 78] through [40, 84], [20, 98] and [0, 86] back
 * to [20, 78] between 3.4 and 4.7, and the look rises and falls with it. The sparkle at 5.6 comes
 * just before the top of the hop at 5.65.
 */
const yoyo = leisureClip("wk-yoyo", {
  name: "The yo-yo",
  note: "One throw down and back, then all the way round the world, and a small triumph.",
  loop: T_YOYO,
  props: [{ kind: "wk3-yoyo", hand: "r" }],
  beats: [
    [0, {}],
    [0.4, { ...holdR([60, 30]), head: [14, 8, 0], look: [0.05, -0.05], armL: [0, 14] }, "sine"],
    [0.8, LOADED, "sine"],
    [1.08, { ...LOADED, ...holdR([50, 110]), crouch: 0.02, roll: -2 }, "sine"],
    // Down.
    [1.3, { ...THROWN, ...holdR([20, 70]), crouch: -0.03 }, "in"],
    [1.55, { ...THROWN, face: WIDE }, "sine"],
    [2.1, { ...THROWN, face: WIDE }],
    // And back.
    [2.24, { ...THROWN, ...holdR([20, 92]), crouch: 0.015, head: [20, 4, 0] }, "out"],
    [2.6, { ...LOADED, ...holdR([40, 86]), face: HAPPY }, "sine"],
    [2.92, { ...LOADED, ...holdR([50, 110]), crouch: 0.02, roll: -2 }, "sine"],
    [3.14, { ...THROWN, ...holdR([20, 70]), crouch: -0.04 }, "in"],
    [3.4, { ...THROWN, face: WIDE }, "sine"],
    // Round the world: the eyes and head go round with it.
    [
      3.75,
      { ...THROWN, ...holdR([40, 84]), head: [20, 2, 0], look: [0.08, -0.01], face: WIDE },
      "sine",
    ],
    [
      4.05,
      {
        ...THROWN,
        ...holdR([20, 98]),
        roll: 7,
        head: [20, -14, 6],
        look: [0.08, 0.06],
        face: WIDE,
      },
      "sine",
    ],
    [
      4.35,
      { ...THROWN, ...holdR([0, 86]), roll: 5, head: [24, -2, 0], look: [0.08, 0.01], face: WIDE },
      "sine",
    ],
    [4.7, { ...THROWN, face: WIDE }, "sine"],
    [4.9, { ...THROWN, ...holdR([20, 92]), crouch: 0.015 }, "out"],
    [
      5.35,
      { ...LOADED, ...holdR([40, 80]), crouch: -0.045, head: [14, 8, 0], face: HAPPY },
      "sine",
    ],
    [
      5.65,
      { y: 0.11, yaw: -6, armL: [10, 96], ...holdR([20, 100]), head: [0, -8, 5], face: GLEE },
      "out2",
    ],
    [
      5.9,
      { yaw: -6, crouch: -0.035, armL: [10, 90], ...holdR([20, 94]), head: [0, 2, 5], face: GLEE },
      "in2",
    ],
    [6.5, { yaw: -8, armL: [10, 80], ...holdR([30, 92]), head: [0, -4, -5], face: GLEE }, "sine"],
    [7.2, LOADED, "sine"],
    [7.6, { ...holdR([50, 20]), head: [8, 4, 0], face: HAPPY }, "sine"],
    [8.2, {}, "sine"],
  ],
  events: [{ t: 5.6, sym: "sparkle", at: "headR", dur: 1, n: 3 }],
});

/** The wand stands in the jar. */
const DIPPED: Stance = {
  yaw: 10,
  lean: 4,
  roll: -12,
  head: [20, 10, -4],
  look: [0.07, -0.05],
  armL: [-6, 16],
  ...holdR([60, 30], { lean: 4, tilt: [-16, -135] }),
};
/** The ring before the face, where the globes' paths begin. */
const BLOWING: Stance = {
  lean: 5,
  ...holdR([60, 10], { lean: 5, tilt: [35, 20] }),
  armL: [-10, 20],
  head: [10, 5, 0],
  look: [0.04, -0.05],
};

/**
 * The jar's `float` starts at 2.9, while he is still blowing, and runs evenly to 1 at 6.3, so it
 * is halfway at 4.6, where a beat turns the head and eyes up. `pop` begins at 6.72 and is full at
 * 6.84, just before the startled beat at 6.86. `float` goes back to 0 while `pop` is still 1, and
 * `pop` follows 0.3 seconds later. These keys do not follow the beats, so a shift in one needs the
 * same shift in the other.
 */
const bubbles = leisureClip("wk-bubbles", {
  name: "Soap bubbles",
  note: "Blows a big one and three small ones; the last comes back, sits on his face, and pops.",
  loop: T_SOAP,
  props: [{ kind: "wk3-soap-wand", hand: "r" }],
  items: [
    {
      model: "wk3-soap-jar",
      x: JAR.x,
      z: JAR.z,
      keys: {
        show: shown(9.2),
        float: [
          [0, 0],
          [2.9, 0, "linear"],
          [6.3, 1],
          [6.9, 1],
          [6.95, 0],
        ],
        pop: [
          [0, 0],
          [6.72, 0, "in"],
          [6.84, 1],
          [7.2, 1],
          [7.25, 0],
        ],
      },
    },
  ],
  beats: [
    [0, {}],
    [
      0.45,
      { head: [16, 6, 0], look: [0.07, -0.05], ...holdR([20, 40], { tilt: [0, -60] }) },
      "sine",
    ],
    [0.9, DIPPED, "sine"],
    [1.2, DIPPED],
    [1.7, { ...BLOWING, lean: -6, crouch: 0.025, head: [8, -6, 0], face: WIDE }, "sine"],
    [2.1, { ...BLOWING, lean: -7, crouch: 0.03, head: [8, -7, 0], face: WIDE }, "sine"],
    [2.3, { ...BLOWING, face: SQUEEZED }, "inOut"],
    [3.3, { ...BLOWING, face: SQUEEZED }],
    // The big one leaves, and the eyes go with it.
    [
      3.8,
      {
        ...holdR([40, 16], { tilt: [10, -36] }),
        head: [18, -8, 0],
        look: [0.07, 0.04],
        face: WIDE,
      },
      "sine",
    ],
    [
      4.6,
      {
        ...holdR([36, 18], { tilt: [10, -36] }),
        lean: -6,
        head: [14, -18, 4],
        look: [0.05, 0.07],
        face: WIDE,
      },
      "sine",
    ],
    [
      5.4,
      {
        ...holdR([36, 18], { tilt: [10, -36] }),
        lean: -6,
        head: [-2, -18, 0],
        look: [-0.01, 0.08],
        face: WIDE,
      },
      "sine",
    ],
    [
      6.25,
      { ...holdR([36, 18], { tilt: [10, -36] }), head: [0, 0, 0], look: [-0.01, 0.02], face: WIDE },
      "sine",
    ],
    [
      6.7,
      { ...holdR([36, 18], { tilt: [10, -36] }), head: [0, 0, 0], look: [-0.01, 0], face: TINY },
      "sine",
    ],
    [
      6.86,
      {
        ...holdR([30, 40], { tilt: [10, -36] }),
        y: 0.05,
        lean: -8,
        armL: [10, 60],
        head: [0, -8, 0],
        face: SQUEEZED,
      },
      "out",
    ],
    [
      7.15,
      { ...holdR([40, 30], { tilt: [0, -50] }), armL: [10, 30], head: [0, 3, 4], face: GLEE },
      "sine",
    ],
    [7.4, { ...holdR([40, 40], { tilt: [0, -70] }), head: [14, 4, 0], face: HAPPY }, "sine"],
    [7.7, DIPPED, "sine"],
    [8.1, DIPPED],
    [8.6, { ...holdR([20, 44], { tilt: [0, -110] }), head: [4, 2, 4], face: HAPPY }, "sine"],
    [9.2, {}, "sine"],
  ],
});

/**
 * The week's index gathers this list with the others and sorts them by their place in `WEEK_IDS`,
 * so the order here does not decide the order of the week. An id that is missing there gets place
 * -1 and sorts to the front.
 */
export const fun = [pizza, movie, yoyo, bubbles];
