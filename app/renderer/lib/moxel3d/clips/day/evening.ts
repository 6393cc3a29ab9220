/**
 * NAME     evening: lunch, television, a doze, a video game and the stars
 * PURPOSE  The easy part of Moxel's day.
 * SCOPE    Data only. Beats are in percent of the loop.
 */
import { r4 } from "../../rig/maths.ts";
import type { Keys, SymbolEvent } from "../../rig/types.ts";
import { upright } from "../reach.ts";
import type { LoopFrame } from "../rhythm.ts";
import { mapPat } from "./patterns.ts";
import { DAY_FRAMES, dayClip, inPercent, shown } from "./tracks.ts";

/** Where the telescope's tripod stands, and the height of its head. */
export const GAZE_TRIPOD = Object.freeze({ x: 0.7, z: 0.12, h: 0.5 });

/**
 * Keeps a channel at one value through the loop, with equal keys at both ends. The second key
 * stands at the loop's length L and not at 100, so the result goes straight into a beat and not
 * through a function such as `eat`, which takes percents.
 */
function held(id: keyof typeof DAY_FRAMES, value: number): Keys {
  return [
    [0, value],
    [DAY_FRAMES[id].L, value],
  ];
}

/**
 * Takes the percents of lunch. DAY_FRAMES has an entry for each clip, so the keys of one clip must
 * go through the function made for that clip.
 */
const eat = inPercent("lunch");
/**
 * Drives both the arm's swing and the bowl's `rx`, so the two angles have the same keys and an
 * edit changes both. The high part, 55 from 36.667 to 55 percent, falls while the chopsticks are
 * at the face. The first and last values are equal, or the loop would jump.
 */
const BOWL_SWING = eat([
  [0, 48],
  [21.667, 48],
  [36.667, 55],
  [55, 55],
  [71.667, 46],
  [80, 49],
  [100, 48],
]);
/** Three picks in the bowl, up to the face, and back down. */
const STICKS: LoopFrame[] = [
  [0, 40],
  [5.833, 44],
  [8.75, 39],
  [11.667, 44],
  [14.6, 39],
  [17.5, 44],
  [21.667, 46, "in"],
  [34.167, 59, "out"],
  [39, 57],
  [43, 58.5],
  [47, 57],
  [51, 58.5],
  [58.333, 57],
  [70, 36, "out"],
  [88.333, 40],
  [100, 40],
];
/**
 * Picks out the STICKS keys from 34.167 to 58.333 percent; the neighbours at 21.667 and 70 stay
 * outside. The bounds sit close to the outer two keys, so moving one of those in STICKS means
 * moving the bound as well. For `propR.rx` the keys run 46 at 21.667, 20 from 34.167 to 58.333,
 * and 36 at 70.
 */
const isAtFace = (percent: number) => percent > 34 && percent < 58.4;

/**
 * The tracks share one timetable. The chopsticks dip until 17.5 percent, rise to the face by
 * 34.167, stay there until 58.333 and are back down at 70. The head nods with the slurps between
 * 37.5 and 50.833, and turns up at 72.5, after the hand has sunk. A new time for one stage has to
 * be carried through all these tracks. Where a beat has a `pre`, its value equals the first of the
 * loop, such as -0.05 for `eyes.y`, so the loop begins without a jump. The first and last values
 * of each loop agree for the same reason.
 */
const lunch = dayClip("lunch", {
  name: "Lunch",
  note: "Picks noodles from a steaming bowl, slurps them up, and looks up satisfied.",
  props: [
    { kind: "day-noodle-bowl", hand: "l" },
    { kind: "day-chopsticks", hand: "r" },
  ],
  beats: {
    "propL.show": shown("lunch", 0.06, 0.5, 0.1),
    "propR.show": shown("lunch", 0.12, 0.55, 0.12),
    "armL.swing": BOWL_SWING,
    "propL.rx": BOWL_SWING,
    "propL.rz": eat([
      [0, 0],
      [36, 0],
      [39.167, -3],
      [50, 1],
      [74.167, 2.5],
      [82, -1],
      [90, 0],
      [100, 0],
    ]),
    "armL.raise": held("lunch", -5),
    "armR.raise": held("lunch", -5),
    "armR.swing": eat(STICKS),
    // The tips are turned up at the face.
    "propR.rx": eat(mapPat(STICKS, (swing, percent) => (isAtFace(percent) ? 20 : swing))),
    "propR.ry": eat(mapPat(STICKS, (_, percent) => (isAtFace(percent) ? 24 : 3))),
    "propR.rz": eat([
      [0, 4],
      [5.833, 9],
      [8.75, 2],
      [11.667, 9],
      [14.6, 2],
      [17.5, 9],
      [21.667, 3],
      [45, 5.5],
      [70, 3],
      [88, 4],
      [100, 4],
    ]),
    "head.pitch": eat([
      [0, 4.4],
      [24, 4.4],
      [37.5, 3.2],
      [40.8, 6.8],
      [44.1, 3.4],
      [47.5, 6.4],
      [50.833, 3.6],
      [60, 4.4],
      [72.5, -1.2, "out"],
      [78, 1.5],
      [83, -0.6],
      [88, 1.2],
      [100, 4.4],
    ]),
    "head.roll": eat([
      [0, 0],
      [58, 0],
      [72.5, -4],
      [80, 3],
      [87, -2],
      [94, 0],
      [100, 0],
    ]),
    "trunk.crouch": eat([
      [0, 0],
      [36, 0],
      [40, -0.008],
      [51, -0.008],
      [72.5, 0.012, "out"],
      [80, 0],
      [100, 0],
    ]),
    "eyes.x": {
      pre: [[0.3, 0.01]],
      loop: eat([
        [0, 0.01],
        [20, 0.01],
        [30, 0.03],
        [56, 0.03],
        [66, 0],
        [88, 0],
        [100, 0.01],
      ]),
    },
    "eyes.y": {
      pre: [[0.3, -0.05]],
      loop: eat([
        [0, -0.05],
        [21, -0.05],
        [31.667, -0.02],
        [55, -0.03],
        [68, 0.005],
        [86, 0.005],
        [93, -0.05],
        [100, -0.05],
      ]),
    },
    "eyes.lidB": eat([
      [0, 0],
      [38, 0],
      [42.5, 0.5],
      [65, 0.5],
      [69, 0.3],
      [82, 0.3],
      [87, 0],
      [100, 0],
    ]),
  },
});

/**
 * Serves the beats alone. The keys of the television set count from the start of the clip and get
 * their times from `tvTime`, although both start from the same percents.
 */
const watch = inPercent("tv");
/** The presses of the remote, as in the prop. */
const [FIRST, SECOND, LAST] = [22.8, 28.8, 86.3] as const;
/**
 * Turns a percent of the loop into a time of the clip: 0 gives c0, and 100 gives c0 + L. Through
 * it the screen changes at the moment when the arm's jab is at its furthest.
 */
const tvTime = (percent: number) => r4(DAY_FRAMES.tv.c0 + (DAY_FRAMES.tv.L * percent) / 100);
/**
 * Makes a step out of two keys 0.01 apart, since a single key would let the channel slide over the
 * whole time before it. `from` must be the value that the step before left behind. The three
 * presses therefore chain 0 to 1, 1 to 2 and 2 to 0, and the last one restores the channel with
 * which the loop begins.
 */
const switched = (percent: number, from: number, to: number): Keys => [
  [tvTime(percent), from, "linear"],
  [tvTime(percent) + 0.01, to],
];
/**
 * A short blink that is brightest at the press itself, when `switched` begins its step. It starts
 * 0.02 before the press and is gone 0.3 after it. Two presses must lie more than 0.32 apart in
 * time, or their keys would no longer rise.
 */
const flashed = (percent: number): Keys => [
  [tvTime(percent) - 0.02, 0, "linear"],
  [tvTime(percent), 1, "out"],
  [tvTime(percent) + 0.3, 0],
];
/** The arm draws back a little, jabs the remote at the screen, and lets it sink. */
const jab = (percent: number): LoopFrame[] => [
  [percent - 1.6, 38, "in2"],
  [percent, 62, "out"],
  [percent + 2.2, 50],
];
/**
 * The percents at which a laugh begins. Three tracks turn each into two keys: for 42, the head
 * goes to 2 at 42 and to -7 at 43.5, the trunk sinks and rises at the same two times, and the
 * drumming arm follows half a percent later, at 42.5 and 44. The laughs must stay more than 1.5
 * apart and end before the tracks' next keys, the earliest of which is at 62 percent.
 */
const LAUGHS = [42, 45, 48, 51, 54, 57];

/**
 * The presses set the order of events. A jab adds three keys around its percent: FIRST gives 38 at
 * 21.2, 62 at 22.8 and 50 at 25, which must fit between the keys written out on either side. After
 * SECOND the lids open fully and the body hops, from 31.4 to 35 percent, and then come the laughs.
 * LAST brings back the first channel while the lids begin to sink again. Some tracks repeat a
 * press as a plain number, such as 28.8 in `trunk.crouch`, and do not follow when the constant
 * changes.
 */
const tv = dayClip("tv", {
  name: "Television",
  note: "Zaps past two dull channels, finds one that makes the whole body shake with laughter.",
  props: [{ kind: "day-tv-remote", hand: "l" }],
  items: [
    {
      model: "day-tv-set",
      x: -0.8,
      z: 0.2,
      rot: 16,
      keys: {
        channel: [
          [0, 0],
          ...switched(FIRST, 0, 1),
          ...switched(SECOND, 1, 2),
          ...switched(LAST, 2, 0),
        ],
        flash: [[0, 0], ...flashed(FIRST), ...flashed(SECOND), ...flashed(LAST)],
      },
    },
  ],
  beats: {
    "propL.show": shown("tv", 0.08, 0.5, 0.1),
    "root.yaw": -26,
    "armL.raise": watch([
      [0, 14],
      [17, 14],
      ...jab(FIRST),
      ...jab(SECOND),
      [35, 14],
      [81, 14],
      ...jab(LAST),
      [92, 14],
      [100, 14],
    ]),
    "armL.swing": watch([
      [0, 24],
      [17, 24],
      [FIRST, 14],
      [32, 14],
      [36, 24],
      [81, 24],
      [LAST, 14],
      [92, 24],
      [100, 24],
    ]),
    // The other arm drums on the belly while laughing.
    "armR.swing": watch([
      [0, 0],
      [36, 0],
      [41, 46],
      ...LAUGHS.flatMap((p): LoopFrame[] => [
        [p + 0.5, 46],
        [p + 2, 30],
      ]),
      [63, 0],
      [100, 0],
    ]),
    "armR.raise": watch([
      [0, 6],
      [31, 6, "in"],
      [34, 52, "out"],
      [40, -2],
      [60, -2],
      [64, 6],
      [100, 6],
    ]),
    "head.yaw": watch([
      [0, -12],
      [24, -12],
      [25.2, -20],
      [26.4, -6],
      [27.6, -14],
      [33, -14],
      [60, -14],
      [66, 8],
      [72, 8],
      [77, -12],
      [100, -12],
    ]),
    "head.pitch": watch([
      [0, 7],
      [10, 9],
      [20, 7],
      [31.5, 7],
      [33.5, -6],
      [38, 4],
      ...LAUGHS.flatMap((p): LoopFrame[] => [
        [p, 2],
        [p + 1.5, -7],
      ]),
      [62, 4],
      [78, 5],
      [100, 7],
    ]),
    "head.roll": watch([
      [0, 8],
      [18, 8],
      [22, 0],
      [36, 0],
      [42, -6],
      [58, -6],
      [66, 5],
      [74, 5],
      [80, 0],
      [90, 4],
      [100, 8],
    ]),
    "eyes.x": {
      pre: [[0.25, -0.07]],
      loop: watch([
        [0, -0.07],
        [60, -0.07],
        [62.5, 0.05],
        [72, 0.05],
        [74.5, -0.07],
        [100, -0.07],
      ]),
    },
    "eyes.y": {
      pre: [[0.25, -0.045]],
      loop: watch([
        [0, -0.045],
        [60, -0.045],
        [63, 0],
        [72, 0],
        [75, -0.045],
        [100, -0.045],
      ]),
    },
    // Bored, then wide awake, then laughing.
    "eyes.lidT": watch([
      [0, 0.42],
      [18, 0.42],
      [20.5, 0.1],
      [27, 0.35],
      [30.5, 0.3, "out"],
      [32, 0],
      [80, 0],
      [90, 0.3],
      [100, 0.42],
    ]),
    "eyes.sy": watch([
      [0, 1],
      [30.5, 1, "out"],
      [32.5, 1.22],
      [38, 1.1],
      [40, 1],
      [100, 1],
    ]),
    "eyes.lidB": watch([
      [0, 0],
      [38, 0],
      [41, 0.7],
      [70, 0.55],
      [77, 0],
      [100, 0],
    ]),
    "trunk.crouch": watch([
      [0, -0.012],
      [28.8, -0.012],
      [31, -0.03, "out"],
      [33.5, 0.02],
      [37, 0],
      ...LAUGHS.flatMap((p): LoopFrame[] => [
        [p, -0.022],
        [p + 1.5, 0.016],
      ]),
      [63, 0],
      [85, 0],
      [100, -0.012],
    ]),
    "root.y": watch([
      [0, 0],
      [31.4, 0, "out2"],
      [33.2, 0.06, "in2"],
      [35, 0],
      [100, 0],
    ]),
    "body.roll": watch([
      [0, 2.5],
      [20, 2.5],
      [24, 0],
      [40, 0],
      [44, 4],
      [50, -3],
      [56, 4],
      [62, 0],
      [90, 0],
      [100, 2.5],
    ]),
  },
});

/**
 * Also used by `sleepyArm`, whose twitch must be over before the start at 65.8 percent. The later
 * twitch, at 57.917, is back at 6 by 60.917; an `at` of 62.8 or more would put the keys out of
 * order.
 */
const doze = inPercent("dozing");
/** Both arms fly up at the start, and each twitches once in the sleep. */
const sleepyArm = (at: number, twitch: number) =>
  doze([
    [0, 6],
    [at - 1, 6],
    [at, twitch],
    [at + 3, 6],
    [65.8, 6],
    [66.833, 30.7, "out"],
    [70, 6],
    [100, 6],
  ]);

/**
 * The start from sleep is spread over many tracks and must stay together. The head sinks to its
 * lowest at 65.417 percent and is thrown back at 66.667, when the lids are open, the eyes tallest
 * and the hop highest; the arms peak just after, at 66.833. In the look round the eyes lead: they
 * reach their side at 70.833 and 76.667, the head at 72.083 and 77.917. Two blinks follow, at
 * 81.667 and 84.167. The event counts in clip time and not in percent, so it does not move when
 * the loop's frame changes.
 */
const dozing = dayClip("dozing", {
  name: "Dozing",
  note: "Nods off on both feet, wakes with a start, looks round, and nods off again.",
  breath: "sleep",
  events: [{ t: 3, sym: "zzz", at: "headR", dur: 5.4 }],
  beats: {
    "eyes.lidT": {
      pre: [[0.5, 0.5]],
      loop: doze([
        [0, 0.5],
        [10.833, 0.72, "out"],
        [12.917, 0.38],
        [19.167, 0.6],
        [33.333, 0.86],
        [65.833, 0.86, "linear"],
        [66.667, 0, "out"],
        [78.333, 0, "sine"],
        [81.667, 0.92, "sine"],
        [82.9, 0.13, "sine"],
        [84.167, 0.92, "sine"],
        [86.667, 0.2],
        [93.333, 0.38],
        [100, 0.5],
      ]),
    },
    "head.pitch": doze([
      [0, 3],
      [11.667, 5.5],
      [35, 10.5],
      [50, 12],
      [60.833, 11, "in"],
      [65.417, 18, "in"],
      [66.667, -6.5, "out"],
      [76.667, 0],
      [100, 3],
    ]),
    "head.roll": doze([
      [0, 0],
      [11.667, -1.5],
      [35, -5],
      [50, -6],
      [60.833, -5.5, "in"],
      [65.417, -8.5, "in"],
      [66.667, 2.5, "out"],
      [76.667, 0],
      [100, 0],
    ]),
    "body.roll": doze([
      [0, 0],
      [20, -1.2, "sine"],
      [36, -3, "sine"],
      [50, -2, "sine"],
      [65.417, -4.5, "in"],
      [66.833, 1.5, "out"],
      [74, 0],
      [100, 0],
    ]),
    "root.y": doze([
      [0, 0],
      [65.417, 0, "out2"],
      [66.667, 0.026, "in2"],
      [68.75, 0],
      [100, 0],
    ]),
    "eyes.sy": doze([
      [0, 1],
      [65.833, 1, "linear"],
      [66.667, 1.2, "out"],
      [78.333, 1],
      [100, 1],
    ]),
    "armR.raise": sleepyArm(51.667, 14.5),
    "armL.raise": sleepyArm(57.917, 11.7),
    "eyes.x": doze([
      [0, 0],
      [69, 0, "out"],
      [70.833, -0.07],
      [72.917, -0.07],
      [76.667, 0.065],
      [79.167, 0.065],
      [83.333, 0],
      [100, 0],
    ]),
    "head.yaw": doze([
      [0, 0],
      [69.5, 0],
      [72.083, -12],
      [74.167, -12],
      [77.917, 12],
      [80.417, 12],
      [84.583, 0],
      [100, 0],
    ]),
    "trunk.crouch": doze([
      [0, -0.006, "sine"],
      [10, -0.018, "sine"],
      [22, -0.008, "sine"],
      [34, -0.022, "sine"],
      [46, -0.01, "sine"],
      [58, -0.022, "sine"],
      [65.6, -0.016, "out"],
      [66.833, 0.016],
      [72, 0],
      [100, -0.006],
    ]),
  },
});

/**
 * Takes the percents of the race. `foot` uses it too, so the lift and tilt of both legs keep time
 * with the lean of the body.
 */
const game = inPercent("gaming");
/**
 * Both arms hold this swing of 50, together with a raise of -5. The call of `upright` below
 * repeats the two numbers to work out the turn of the pad. A change to the pose of the arms has to
 * be made there as well, or the pad tips out of place.
 */
const PAD_UP = held("gaming", 50);
/** Tips the pad so that its buttons show, with both halves in line. */
const [PAD_RX, PAD_RY, PAD_RZ] = upright([50, -5], { tilt: [66, 0] });
/**
 * Both halves get the same three angles for the whole loop. This works because the arms stay still
 * in swing and raise: if only one arm moved, its half would part from the other.
 */
const padTurn = {
  "propL.rx": held("gaming", PAD_RX),
  "propR.rx": held("gaming", PAD_RX),
  "propL.ry": held("gaming", PAD_RY),
  "propR.ry": held("gaming", PAD_RY),
  "propL.rz": held("gaming", PAD_RZ),
  "propR.rz": held("gaming", PAD_RZ),
};
/** One foot lifts while the body leans into a turn, and both in the jump. */
const foot = (from: number, to: number, jump: number, lean: number) =>
  game([
    [0, 0],
    ...(from > 20 ? ([[from - 6, 0]] as const) : []),
    [from, lean],
    [to, lean],
    [to + 4, 0],
    [66, 0, "out2"],
    [69.5, jump, "in2"],
    [73.5, 0],
    [100, 0],
  ]);

/**
 * The eyes go into a turn first, at 16 percent, and the body follows at 23; for the other side it
 * is 37 and 40. The right foot's lift runs 0 at 17, 0.012 from 23 to 32 and 0 at 36, which is
 * where the left foot starts to rise, so the two do not overlap in the turns. In the jump the
 * trunk crouches until 66, the root is highest at 69.5 and down at 73.2, and the trunk gives way
 * at 73.5. Both feet peak with the root at 69.5, so these times must move as one.
 */
const gaming = dayClip("gaming", {
  name: "Gaming",
  note: "Leans into every turn of a race, jumps with the last hill, and has won.",
  props: [
    { kind: "day-gamepad-stick-half", hand: "l" },
    { kind: "day-gamepad-button-half", hand: "r" },
  ],
  beats: {
    "propL.show": shown("gaming", 0.08, 0.5, 0.1),
    "propR.show": shown("gaming", 0.08, 0.5, 0.1),
    "armL.swing": PAD_UP,
    "armR.swing": PAD_UP,
    ...padTurn,
    "armL.raise": held("gaming", -5),
    "armR.raise": held("gaming", -5),
    "body.roll": game([
      [0, 0],
      [14, 0],
      [23, 6.5],
      [32, 7.2],
      [40, -6.5],
      [49, -7.2],
      [56, 0],
      [100, 0],
    ]),
    "head.roll": game([
      [0, 0],
      [16, 0],
      [25, 4],
      [33, 4],
      [42, -4],
      [50, -4],
      [58, 0],
      [76, 0],
      [80, 5],
      [84, -5],
      [88, 3],
      [93, 0],
      [100, 0],
    ]),
    "eyes.x": game([
      [0, 0],
      [12, 0, "out"],
      [16, -0.06],
      [32, -0.065],
      [37, 0.06],
      [49, 0.065],
      [54, 0],
      [100, 0],
    ]),
    "eyes.y": { pre: [[0.3, -0.02]], loop: held("gaming", -0.02) },
    "head.pitch": game([
      [0, 4],
      [60, 4],
      [66, 7],
      [69.5, -4],
      [74, 6],
      [79, 0],
      [92, 0],
      [100, 4],
    ]),
    "legR.lift": foot(23, 32, 0.014, 0.012),
    "legR.tilt": foot(23, 32, 9, -4),
    "legL.lift": foot(42, 49, 0.014, 0.012),
    "legL.tilt": foot(42, 49, 9, -4),
    "trunk.crouch": game([
      [0, -0.006],
      [57, -0.006],
      [64, -0.026],
      [66, -0.026, "out"],
      [68, 0.012],
      [72, 0],
      [73.5, -0.024, "out"],
      [79, 0.006],
      [84, -0.006],
      [100, -0.006],
    ]),
    "root.y": game([
      [0, 0],
      [66, 0, "out2"],
      [69.5, 0.11, "in2"],
      [73.2, 0],
      [100, 0],
    ]),
    "eyes.lidT": game([
      [0, 0.2],
      [65, 0.2, "out"],
      [67, 0],
      [88, 0],
      [92, 0.2],
      [100, 0.2],
    ]),
    "eyes.sx": game([
      [0, 1],
      [66, 1, "out"],
      [68.5, 1.08],
      [74, 1.1],
      [88, 1.1],
      [92, 1],
      [100, 1],
    ]),
    "eyes.sy": game([
      [0, 1],
      [66, 1, "out"],
      [68.5, 1.12],
      [73.5, 1],
      [100, 1],
    ]),
    "eyes.lidB": game([
      [0, 0],
      [73.5, 0],
      [76.5, 0.5],
      [88, 0.5],
      [92, 0],
      [100, 0],
    ]),
  },
});

/**
 * Beats only, in percent. The star's run and the sparkles take their times from `starTime`.
 */
const gaze = inPercent("stars");
/**
 * Takes a time from the start of the loop, where `tvTime` takes a percent. The star and its
 * sparkle therefore write a share times 9: 0.51 * 9 is 4.59 after c0. If the loop gets another
 * length, those factors need the same change to stay in step with the beats.
 */
const starTime = (s: number) => r4(DAY_FRAMES.stars.c0 + s);
/**
 * Three rounds of three, one sparkle after the other: above, left, right. The second round starts
 * 3, 4 and 5 after c0. Each lasts until the next is due, except the right one, which ends 0.05
 * early. The last is over 8.95 after c0.
 */
const SKY_SPARKLES = [0, 1, 2].flatMap((k): SymbolEvent[] => [
  { t: starTime(3 * k), sym: "sparkle", at: "above", dur: 1 },
  { t: starTime(1 + 3 * k), sym: "sparkle", at: "headL", dur: 1 },
  { t: starTime(2 + 3 * k), sym: "sparkle", at: "headR", dur: 0.95 },
]);
/** The 2D angle of the arm that points at the shooting star. */
const POINTING: LoopFrame[] = [
  [0, 0],
  [45, 0],
  [48, -9, "in"],
  [52.5, 118, "out"],
  [56, 106],
  [60, 117],
  [65, 110],
  [72, 110, "in"],
  [78, -12, "out"],
  [82, 2],
  [86, 0],
  [100, 0],
];

/**
 * The one 2D angle of POINTING is split over two channels. Above zero it lifts the arm: 118 gives
 * a raise of 88.6. Below zero it leaves the raise at 6 and becomes swing, so -9 draws the arm back
 * by 9. From 52.5 to 72 percent the swing is a fixed 22. The arm is up at 52.5, just after the
 * star sets off at 51. The telescope appears from 0.4, as the other arm gets to 70.6 at 0.45, and
 * that arm stays up until 10.1, while the telescope vanishes by 10.15. These times count from the
 * start of the clip and do not follow the loop.
 */
const stars = dayClip("stars", {
  name: "Stargazing",
  note: "Looks up at the stars beside a telescope, and points at a shooting star.",
  props: [{ kind: "day-stargaze-scope", hand: "r" }],
  items: [
    { model: "day-stargaze-tripod", x: GAZE_TRIPOD.x, z: GAZE_TRIPOD.z },
    {
      model: "day-shooting-star",
      x: -0.55,
      y: 1.75,
      z: -0.5,
      keys: {
        run: [
          [0, 0],
          [starTime(0.51 * 9), 0, "linear"],
          [starTime(0.65 * 9), 1],
          [starTime(0.66 * 9), 0],
        ],
      },
    },
  ],
  events: [...SKY_SPARKLES, { t: starTime(0.53 * 9), sym: "sparkle", at: "headL", dur: 1.1, n: 2 }],
  beats: {
    "propR.show": {
      pre: [
        [0.4, 0, "outBack"],
        [0.75, 1],
      ],
      loop: held("stars", 1),
      post: [
        [9.82, 1, "in"],
        [10.15, 0],
      ],
    },
    "armR.raise": {
      pre: [
        [0.1, 4, "out"],
        [0.45, 70.6],
      ],
      loop: gaze([
        [0, 70.6],
        [16, 72],
        [39, 72],
        [42, 67.4],
        [45, 74],
        [48, 70.6],
        [52.5, 74.5],
        [72, 75],
        [80, 70.6],
        [100, 70.6],
      ]),
      post: [[10.1, 70.6]],
      home: 10.5,
    },
    "armL.raise": gaze(mapPat(POINTING, (angle) => 6 + 0.7 * Math.max(0, angle))),
    "armL.swing": gaze(
      mapPat(POINTING, (angle, percent) =>
        percent > 49 && percent < 76 ? 22 : Math.max(0, -angle),
      ),
    ),
    "head.pitch": {
      pre: [[0.5, -8]],
      loop: gaze([
        [0, -8],
        [8, -8],
        [16, -14],
        [39, -14],
        [42, -8],
        [45, -8],
        [52.5, -13],
        [63, -12],
        [82, -12],
        [86, -8],
        [100, -8],
      ]),
    },
    "head.roll": gaze([
      [0, 0],
      [16, 3],
      [39, 3],
      [45, 0],
      [53, -5],
      [72, 4],
      [84, 0],
      [100, 0],
    ]),
    "head.yaw": gaze([
      [0, 6],
      [8, 6],
      [16, 12],
      [38, 12],
      [42, 18],
      [47, 18],
      [53, -12],
      [58, -12],
      [66, 4],
      [82, 4],
      [90, 6],
      [100, 6],
    ]),
    "eyes.y": {
      pre: [[0.3, 0.04]],
      loop: gaze([
        [0, 0.04],
        [6, 0.04],
        [14, 0.055],
        [38, 0.055],
        [41, 0.01],
        [47, 0.01],
        [50.5, 0.055],
        [72, 0.055],
        [84, 0.04],
        [100, 0.04],
      ]),
    },
    "eyes.x": gaze([
      [0, 0],
      [6, 0],
      [14, 0.09],
      [39, 0.09],
      [48, 0.08, "out"],
      [51.5, -0.07],
      [55.5, -0.07],
      [63, 0.04],
      [82, 0.04],
      [90, 0],
      [100, 0],
    ]),
    "eyes.sx": gaze([
      [0, 1],
      [16, 1],
      [35, 1.1],
      [39, 1.1],
      [42, 1],
      [50, 1, "out"],
      [52.5, 1.1],
      [62, 1],
      [100, 1],
    ]),
    "eyes.sy": gaze([
      [0, 1],
      [16, 1],
      [35, 1.2],
      [39, 1.2],
      [42, 0.85],
      [47, 0.85],
      [50, 1, "out"],
      [52.5, 1.2],
      [62, 1],
      [100, 1],
    ]),
    "eyes.lidB": gaze([
      [0, 0],
      [62, 0],
      [66, 0.45],
      [82, 0.45],
      [86, 0],
      [100, 0],
    ]),
    "body.roll": gaze([
      [0, 0],
      [10, 0],
      [16, -1.2],
      [39, -1.4],
      [45, 0],
      [52.5, -3.4],
      [72, -4],
      [80, 0],
      [100, 0],
    ]),
    "trunk.crouch": gaze([
      [0, 0],
      [48, 0],
      [50, -0.016, "out"],
      [53, 0.018],
      [72, 0.01],
      [80, 0],
      [100, 0],
    ]),
  },
});

/**
 * The order counts: the clip test compares the ids of the day with CLIP_IDS one by one.
 */
export const evening = [lunch, tv, dozing, gaming, stars];
