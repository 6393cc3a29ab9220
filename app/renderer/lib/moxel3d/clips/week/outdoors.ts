/**
 * NAME     outdoors: a trek in the mountains and a night at the campfire
 * PURPOSE  The pole meets the ground, and the marshmallow the fire and Moxel's face.
 * SCOPE    Data only. Loops are in percent.
 */
import { CAMP } from "../../props/week/tables.ts";
import { clamp, D2R } from "../../rig/maths.ts";
import { sampleChannel } from "../../rig/sampling.ts";
import type { ChannelKeys, Keys } from "../../rig/types.ts";
import { palmFrame } from "../reach.ts";
import type { LoopFrame } from "../rhythm.ts";
import { at, cyclic, fade, join, loopOf, rep, sampled, shows, weekClip } from "./keys.ts";

/** From the palm to the tip of the walking pole. */
const POLE = 0.3;

/**
 * The turn of the pole in the fist with which its tip stays on the ground behind the hand, or as
 * high above it as `lifted` says.
 */
function planted(keys: ChannelKeys, lifted: (t: number) => number, t: number): number {
  // Entry 13 is the height of the palm, where a column-major 4 by 4 matrix keeps its y
  // translation. The palm moves with the arm and the body, so the keys passed in must already hold
  // those channels.
  const palm = palmFrame(keys, "R", t)[13];
  // The pole is the long side of a right triangle and the palm's height above the tip is the
  // upright side, so the arc cosine of their ratio is the slant from vertical. A palm at 0.26 with
  // the tip at 0.005 gives 0.255 / 0.3 = 0.85, about 32 degrees. The clamp keeps the slant between
  // 0 and 60 degrees, and a palm higher than the pole is long gives an upright pole instead of
  // NaN.
  const slant = Math.acos(clamp((palm - lifted(t)) / POLE, 0.5, 1)) / D2R;
  // The pole hangs on the arm, and the arm on the body, so the arm's swing and the body's pitch
  // are taken out first and the slant then counts from true vertical. With swing 60, pitch 9 and
  // slant 32 the turn is 83.
  return sampleChannel(keys["armR.swing"], t, 0) - sampleChannel(keys["body.pitch"], t, 0) + slant;
}

/**
 * Works in two passes. First it builds the channels that move the body and the arms; then planted
 * samples those finished channels to find the turn of the pole. A change to the walk therefore
 * moves the pole along with it, without new numbers for the pole.
 */
function trek() {
  // The loop is six strides long: four of walking and 2.4 s for the view. Before it lies 1 s of
  // getting ready, and after it 9.4 - 8.2 = 1.2 s for the return to rest.
  const [c0, len, duration] = [1, 7.2, 9.4];
  // The end of the loop, at 8.2. The keys after the loop are written as offsets from it, and the
  // latest of them must stay within the duration.
  const c1 = c0 + len;
  // Takes three lists: keys before the loop in seconds, the loop itself in percent, and keys after
  // it in seconds. The percent lists must begin and end on the same value, or the channel jumps
  // when the loop wraps.
  const loop = loopOf(c0, len);
  // Turns a percentage of the loop into clip seconds for the events: 44 becomes 1 + 0.44 * 7.2,
  // about 4.17, while he still walks.
  const time = at(c0, len);
  // Seconds for one step with each foot. The bob of the body uses half of it, because the body
  // rises once per step. The walk ends at 1 + 4 * 1.2 = 5.8, which is about 67 percent of the
  // loop, so a new stride also means moving the percent keys that turn him to the view.
  const stride = 1.2;
  /** Moxel walks for four strides, and then stops for the view. */
  const stop = c0 + 4 * stride;
  // The strength of the walk: it grows from 0 to full between 1 and 1.45, and fades out between
  // 5.5 and 5.8. The right arm does not use it, since its swing goes between 22 and 60 and not
  // about 0, and scaling would pull the hand down off the pole.
  const amp = fade(c0, c0 + 0.45, stop - 0.3, stop);
  // Repeats a pattern given in percent of its period through the walking time only. The zeros at
  // the start of the loop and 0.1 s after the stop bring the channel to rest, so it has the same
  // value at both ends of the loop.
  const steps = (pattern: readonly LoopFrame[], period = stride) =>
    join([[c0, 0]], rep(cyclic(pattern), { from: c0, period, window: [c0, stop], amp }), [
      [stop + 0.1, 0],
    ]);
  /** Down in front, back under the body, and up again. */
  const foot = (late: number, values: readonly [front: number, back: number, up: number]) =>
    steps(
      (
        [
          [0, values[0], "linear"],
          [55, values[1], "sine"],
          [78, values[2], "sine"],
        ] as const
      )
        .map(([p, value, ease]): LoopFrame => [(p + late) % 100, value, ease])
        .toSorted(([a], [b]) => a - b),
    );
  // Each foot spends 55 percent of a stride on the ground, going back at an even speed so that it
  // does not slide. The left foot runs 50 percent late, so its keys at 0, 55 and 78 become 50, 5
  // and 28 and have to be sorted by time again. The two feet share the ground for 5 percent at
  // each change.
  const keys: ChannelKeys = {
    "root.yaw": [
      [0, 0],
      [0.2, 0, "inOut"],
      [0.8, 48],
      [stop, 48, "inOut"],
      [stop + 0.5, 22],
      [c1 - 0.55, 22, "inOut"],
      [c1 - 0.05, 48],
      [c1 + 0.15, 48, "inOut"],
      [c1 + 0.75, 0],
    ],
    "legR.stride": foot(0, [0.07, -0.07, 0]),
    "legL.stride": foot(50, [0.07, -0.07, 0]),
    "legR.lift": foot(0, [0, 0, 0.07]),
    "legL.lift": foot(50, [0, 0, 0.07]),
    "legR.tilt": foot(0, [-6, 10, 4]),
    "legL.tilt": foot(50, [-6, 10, 4]),
    "root.y": steps(
      [
        [0, 0],
        [50, 0.014],
      ],
      stride / 2,
    ),
    "trunk.crouch": join(
      [
        [0, 0],
        [0.3, -0.012],
      ],
      steps(
        [
          [0, -0.016],
          [50, 0.006],
        ],
        stride / 2,
      ),
    ),
    "body.roll": steps([
      [0, -3],
      [50, 3],
    ]),
    // Bent under the load; the body straightens up for the view.
    "body.pitch": loop(
      [
        [0, 0],
        [0.3, 3],
      ],
      [
        [0, 9],
        [62, 9],
        [67, 4],
        [72, -5],
        [90, -5],
        [96, 6],
        [100, 9],
      ],
      [[c1 + 0.7, 0]],
    ),
    "armR.swing": join(
      [
        [0, 0],
        [0.4, 30],
        [c0, 50],
      ],
      rep(
        cyclic([
          [0, 60, "linear"],
          [55, 22, "sine"],
          [80, 52, "sine"],
        ]),
        { from: c0, period: stride, window: [c0 + 0.3, stop] },
      ),
      [
        [stop + 0.5, 50],
        [c1, 50],
        [c1 + 0.6, 0],
      ],
    ),
    "armR.raise": [
      [0, 6],
      [0.8, 16],
      [c1 + 0.2, 16],
      [c1 + 0.7, 6],
    ],
    // The free arm swings, then opens wide to the view.
    "armL.swing": join(
      rep(
        cyclic([
          [0, -18],
          [50, 26],
        ]),
        { from: c0, period: stride, window: [c0, stop], amp },
      ),
      [
        [stop + 0.3, -10],
        [stop + 0.65, 66],
        [stop + 1.7, 66],
        [c1 - 0.3, 0],
      ],
    ),
    "armL.raise": loop(
      [[0, 6]],
      [
        [0, 10],
        [67, 10],
        [71, 4, "out"],
        [76, 88],
        [90, 88],
        [97, 10],
        [100, 10],
      ],
      [[c1 + 0.5, 6]],
    ),
  };
  /** The tip leaves the ground while the arm comes forward. */
  const lifted = (t: number) => {
    // How far the current stride has come, in percent. At 1.948 s it is 0.948 / 1.2, or 79. Before
    // the loop the value would be negative, but the test in the next line keeps it from being used
    // there.
    const u = (((t - c0) / stride) % 1) * 100;
    // The tip stays down until 58 percent, just after the arm turns forward at 55, then follows
    // half a sine wave: 0.05 high at 79 and down again at 100, when the arm is at its foremost.
    // Outside the walk it rests at 0.005.
    return t > c0 && t < stop ? 0.05 * Math.sin(Math.PI * clamp((u - 58) / 42, 0, 1)) : 0.005;
  };
  // The pole's turn is sampled from 0.5 to 8.3 s into ordinary keys, and then eases to 0 by 8.9,
  // the moment the pole has shrunk away. The view lasts from about 72 to 90 percent: the body
  // leans back, the head lifts to -12 and the left arm opens, and the sparkle at 79 falls in the
  // middle of it. The eye scale rests at 1, unlike the other channels here, which rest at 0 or,
  // for the arms' raise, at 6.
  return weekClip("wk-trek", {
    name: "Trek",
    note: "Climbs with pole and pack, stops to look up at the summit, and goes on.",
    duration,
    cycle: [c0, c1],
    props: [
      { kind: "wk1-trek-pole", hand: "r" },
      { kind: "wk1-trek-pack", hand: "head" },
    ],
    items: [{ model: "wk1-trek-peaks", x: 0, z: 0 }],
    events: [
      { t: time(44), sym: "sweat", at: "headL", dur: 1 },
      { t: time(79), sym: "sparkle", at: "headR", dur: 1, n: 2 },
    ],
    keys: {
      ...keys,
      "propR.show": shows(0.08, 0.45, c1 + 0.3, c1 + 0.7),
      "propH.show": shows(0.02, 0.4, c1 + 0.35, c1 + 0.75),
      "propR.rx": join(
        [[0, 0]],
        sampled((t) => planted(keys, lifted, t), 0.5, c1 + 0.1),
        [[c1 + 0.7, 0]],
      ),
      "head.pitch": loop(
        [[0, 0]],
        [
          [0, 4],
          [20, 7],
          [40, 5],
          [60, 8],
          [67, 2],
          [72, -12],
          [90, -12],
          [97, 4],
          [100, 4],
        ],
        [[c1 + 0.7, 0]],
      ),
      "head.yaw": loop(
        [[0, 0]],
        [
          [0, -8],
          [66, -8],
          [74, 14],
          [90, 14],
          [97, -8],
          [100, -8],
        ],
        [[c1 + 0.6, 0]],
      ),
      "head.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [70, 0],
          [76, 5],
          [90, 5],
          [97, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0, 0]],
        [
          [0, 0.02],
          [65, 0.02],
          [69, 0.07],
          [89, 0.07],
          [94, 0.02],
          [100, 0.02],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.y": loop(
        [[0, 0]],
        [
          [0, -0.02],
          [64, -0.03],
          [68, 0.06],
          [89, 0.06],
          [94, -0.02],
          [100, -0.02],
        ],
        [[c1 + 0.4, 0]],
      ),
      // Heavy with the effort, then wide at the view, then happy.
      "eyes.lidT": loop(
        [[0, 0]],
        [
          [0, 0.12],
          [40, 0.3],
          [62, 0.34],
          [68, 0],
          [94, 0],
          [100, 0.12],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [68, 1, "out"],
          [71, 1.18],
          [79, 1.12],
          [83, 1],
          [100, 1],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [80, 0],
          [84, 0.5],
          [91, 0.5],
          [95, 0],
          [100, 0],
        ],
      ),
    },
  });
}

/** The stick turns a little to and fro over the fire. */
const TURNS = [0, 4, -3, 4, -3, 4, -3, 3, 0].map((value, i): LoopFrame => [5 * i, value]);

/**
 * One loop roasts from 0 to 40 percent, brings the stick to the face by 50, blows until 58, bites
 * from 62 to 64, puts on the next marshmallow from 70 to 80 and is back at the fire by 92.
 */
function camp() {
  // The start and length come from the props' table and not from numbers here, so the percent keys
  // stretch by themselves when the table changes.
  const { c0, len } = CAMP;
  // A plain number, unlike the loop. The last key lies 0.95 s after the loop's end, so a longer
  // loop in CAMP may need a longer clip too.
  const duration = 14;
  // The keys for the way back to rest count from here, in seconds.
  const c1 = c0 + len;
  // Same three-part form as in trek. Channels that already stand at their rest value at 100
  // percent can leave out the third list.
  const loop = loopOf(c0, len);
  // Places the two puffs at 51 and 55.5 percent, within the forward moves of the head after the
  // breaths drawn at 49 and 53.5.
  const time = at(c0, len);
  /** The eyes, at the golden colour and again before the bite. */
  const wide = loop(
    [[0, 1]],
    [
      [0, 1],
      [36, 1],
      [39, 1.16],
      [43, 1.16],
      [48, 1.08],
      [60, 1.12],
      [64, 1],
      [100, 1],
    ],
  );
  // How the right arm's raise returns to its rest value of 6. It reaches 10 only at 0.75 s after
  // the loop, when the stick has just shrunk away at 0.7, and settles 0.2 s later.
  const away: Keys = [
    [c1 + 0.75, 10],
    [c1 + 0.95, 6],
  ];
  // The place of the marshmallow depends on armR.raise, armR.swing, propR.rx and propR.rz
  // together, so these share their times from 44 to 70 percent; shift or change one alone and the
  // stick misses the face. TURNS fills 0 to 40 in steps of 5, starting and ending at 0, and the
  // next key must come after 40. The puffs sit at fixed points in space and do not follow the
  // stick. Both eye scales take the same keys, so the eyes grow evenly.
  return weekClip("wk-camp", {
    name: "Camping",
    note: "Roasts a marshmallow, blows on it, eats it with closed eyes, and puts on another.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-camp-stick", hand: "r" }],
    items: [{ model: "wk1-camp-site", x: 0, z: 0 }],
    events: [
      { t: time(51), fx: "puff", at: [0.14, 0.62, 0.42], power: 0.2 },
      { t: time(55.5), fx: "puff", at: [0.14, 0.6, 0.42], power: 0.2 },
    ],
    keys: {
      "propR.show": shows(0.15, 0.55, c1 + 0.3, c1 + 0.7),
      "armR.raise": loop(
        [
          [0, 6],
          [0.3, 20],
          [0.85, 55.4],
        ],
        [
          [0, 55.4],
          [40, 55.4],
          [44, 52.6],
          [50, 15],
          [58, 15],
          [62, 25],
          [64, 25],
          [70, 47.8],
          [80, 47.8],
          [88, 58.3],
          [92, 55.4],
          [100, 55.4],
        ],
        away,
      ),
      "armR.swing": loop(
        [
          [0, 0],
          [0.85, 12],
        ],
        [
          [0, 12],
          [40, 12],
          [44, 16],
          [50, 72],
          [58, 72],
          [62, 66],
          [64, 66],
          [70, 24],
          [80, 24],
          [88, 10],
          [92, 12],
          [100, 12],
        ],
        [[c1 + 0.8, 0]],
      ),
      "propR.rz": loop(
        [[0, 0]],
        [
          ...TURNS,
          [44, 4],
          [50, -71.6],
          [58, -71.6],
          [62, -92.3],
          [64, -92.3],
          [70, -10],
          [80, -10],
          [88, 3],
          [92, 0],
          [100, 0],
        ],
      ),
      "propR.rx": loop(
        [[0, 0]],
        [
          [0, 0],
          [44, 0],
          [50, -52.8],
          [58, -52.8],
          [62, -69.7],
          [64, -69.7],
          [70, 0],
          [100, 0],
        ],
      ),
      "armL.swing": loop(
        [[0, 0]],
        [
          [0, 0],
          [46, 0],
          [52, 25],
          [58, 50],
          [66, 50],
          [71, 30],
          [74, 20],
          [77, 30],
          [80, 20],
          [88, 0],
          [100, 0],
        ],
      ),
      "armL.raise": loop(
        [
          [0, 6],
          [0.8, 11.7],
        ],
        [
          [0, 11.7],
          [46, 11.7],
          [52, 12],
          [58, 22],
          [66, 22],
          [71, 14],
          [80, 14],
          [88, 11.7],
          [100, 11.7],
        ],
        [[c1 + 0.8, 6]],
      ),
      "root.y": loop(
        [[0, 0]],
        [
          [0, 0],
          [71, 0, "out2"],
          [74, 0.026, "in2"],
          [77, 0, "out2"],
          [80, 0.018, "in2"],
          [83, 0],
          [100, 0],
        ],
      ),
      // Three breaths; the third gives way to the munching.
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.3, -0.014],
          [0.7, 0.006],
        ],
        [
          [0, 0],
          [16.667, -0.007],
          [33.333, 0],
          [50, -0.007],
          [60, 0],
          [70.5, -0.012],
          [72, 0.008],
          [76.5, -0.01],
          [78, 0.006],
          [82.5, -0.008],
          [84, 0],
          [100, 0],
        ],
      ),
      "body.roll": loop(
        [[0, 0]],
        [
          [0, -1.6],
          [100, -1.6],
        ],
        [[c1 + 0.7, 0]],
      ),
      "head.yaw": loop(
        [[0.15, 0]],
        [
          [0, 16],
          [44, 16],
          [51, 4],
          [66, 2],
          [72, 0],
          [84, 0],
          [91, 16],
          [100, 16],
        ],
        [[c1 + 0.6, 0]],
      ),
      "head.pitch": loop(
        [[0, 0]],
        [
          [0, 5],
          [20, 4],
          [38, 6],
          [44, 4],
          // Draws breath, and blows, twice.
          [49, -4, "out"],
          [51.5, 4],
          [53.5, -3, "out"],
          [56, 5],
          [60, -4],
          [64, -7],
          [68, 2],
          [74, -4],
          [84, -2],
          [91, 5],
          [100, 5],
        ],
        [[c1 + 0.6, 0]],
      ),
      "head.roll": loop(
        [[0, 0]],
        [
          [0, 3],
          [30, 5],
          [44, 3],
          [51, 0],
          [64, -3],
          [71, 4],
          [74, -4],
          [77, 4],
          [80, -4],
          [84, 0],
          [100, 3],
        ],
        [[c1 + 0.6, 0]],
      ),
      "eyes.x": loop(
        [
          [0, 0],
          [0.15, 0.06],
        ],
        [
          [0, 0.065],
          [42, 0.065],
          [47, 0.025],
          [64, 0.015],
          [70, 0],
          [84, 0],
          [88, 0.065],
          [100, 0.065],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.15, -0.04],
        ],
        [
          [0, -0.045],
          [42, -0.045],
          [47, -0.05],
          [62, -0.05],
          [70, 0],
          [84, 0],
          [88, -0.045],
          [100, -0.045],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.lidT": loop(
        [[0, 0]],
        [
          [0, 0],
          [49, 0],
          [51, 0.65],
          [57, 0.65],
          [59, 0],
          [61, 0],
          [63, 0.92],
          [71, 0.92],
          [73, 0],
          [100, 0],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [71, 0],
          [74, 0.5],
          [84, 0.5],
          [88, 0],
          [100, 0],
        ],
      ),
      "eyes.sx": wide,
      "eyes.sy": wide,
    },
  });
}

/**
 * Both functions run once, when the module loads, so the sampling of the pole is done before
 * playback and the result is plain keys.
 */
export const outdoors = [trek(), camp()];
