/**
 * NAME     learning: an experiment, the journal, a game of chess and a treasure map
 * PURPOSE  What Moxel finds out during the week.
 * SCOPE    Clips. Loops are in percent, the pen's path in seconds of the loop.
 */
import { FULL_STOP, onPage, PEN_LENGTH, WORDS } from "../../../props/week/hobbies/journal.ts";
import { r4 } from "../../../rig/maths.ts";
import { sampleKeys } from "../../../rig/sampling.ts";
import type { ChannelKeys, Key, Keys, Triple } from "../../../rig/types.ts";
import { palmFrame, transform } from "../../reach.ts";
import { weekClip } from "../keys.ts";
import { aimed, every } from "./aiming.ts";
import { carried, stageOf } from "./stage.ts";

/**
 * Two oscillations on the R arm make the swirl. Raise runs at phase 0 and swing at phase 90, a
 * quarter turn apart, so the fist goes round instead of to and fro. The slow one hands over to the
 * fast one between `c0 + 2.3` and `c0 + 2.7`, and the fast one has died by `c0 + 3.6`, when the
 * smoke goes off.
 */
function science() {
  const stage = stageOf("science");
  const { loop, at, duration, c0 } = stage;
  // The carrying pose is kept in a constant because it is used twice: spread whole into the clip,
  // and read again for the raise and swing that get the swirl on top.
  const arm = carried(stage, "R", [
    [0, 40, 58],
    [30, 44, 62],
    [49, 46, 66],
    [52, 36, 74],
    [64, 50, 84],
    [84, 44, 70],
    [100, 40, 58],
  ]);
  /** The fist circles, and the flask with it. It is quickest while the liquid fizzes most. */
  const swirl = (ph: number, size: number) => [
    {
      f: 1.25,
      ph,
      amp: [
        [0.5, 0],
        [c0, size],
        [c0 + 2.4, size],
        [c0 + 2.7, 0],
        [at(88), 0],
        [at(100), size],
        [duration - 0.2, 0],
      ] satisfies Keys,
    },
    {
      f: 3,
      ph,
      amp: [
        [c0 + 2.3, 0],
        [c0 + 2.7, size],
        [c0 + 3.4, size],
        [c0 + 3.6, 0],
      ] satisfies Keys,
    },
  ];
  // `...arm` has to come before the R raise and swing, which replace its plain keys with the same
  // keys plus the oscillation. The smoke and the exclaim are set in seconds after `c0`, while the
  // start at 48 to 52 percent is set in shares of the loop. A new loop length moves the second but
  // not the first, and the fright would miss the puff.
  return weekClip("wk-science", {
    name: "An experiment",
    note: "Swirls a flask until it goes off with a puff, and has learnt something.",
    duration,
    cycle: stage.cycle,
    props: [{ kind: "wk2-flask", hand: "r" }],
    events: [
      { t: r4(c0 + 3.6), fx: "smoke", at: "handR", power: 1.6 },
      { t: r4(c0 + 3.6), sym: "exclaim", at: "headL", dur: 0.9 },
      { t: at(70), sym: "bulb", at: "above", dur: 1.5 },
    ],
    keys: {
      ...arm,
      "armR.raise": { keys: arm["armR.raise"] ?? [], osc: swirl(0, 6) },
      "armR.swing": { keys: arm["armR.swing"] ?? [], osc: swirl(90, 8) },
      "propR.show": stage.show,
      "armL.raise": loop([
        [0, 14],
        [30, 20],
        [48, 26],
        [51, 70, "out"],
        [60, 44],
        [68, 20],
        [71, 96, "out"],
        [76, 86],
        [84, 90],
        [92, 14],
        [100, 14],
      ]),
      "body.roll": loop([
        [0, 2],
        [34, 2],
        [48, -5],
        [51.5, 12, "out"],
        [60, 6],
        [70, 0],
        [100, 2],
      ]),
      "trunk.crouch": loop([
        [0, 0],
        [34, -0.01],
        [48, -0.02, "out"],
        [52, 0.03],
        [56, -0.035],
        [64, 0],
        [68, -0.02, "out"],
        [72, 0.024],
        [78, 0],
        [100, 0],
      ]),
      "root.y": loop([
        [0, 0],
        [50, 0, "out2"],
        [52.5, 0.06, "in2"],
        [55, 0],
        [100, 0],
      ]),
      "head.yaw": loop([
        [0, 22],
        [48, 26],
        [52, 4, "out"],
        [62, 20],
        [68, 20],
        [74, 0],
        [90, 0],
        [100, 22],
      ]),
      "head.pitch": loop([
        [0, 4],
        [34, 7],
        [48, 10],
        [51, -8, "out"],
        [60, 2],
        [68, 4],
        [72, -6],
        [88, -3],
        [100, 4],
      ]),
      "head.roll": loop([
        [0, 5],
        [20, 1],
        [34, 7],
        [48, 8],
        [52, -6],
        [56, 5],
        [59, -4],
        [62, 0],
        [73, -5],
        [88, -5],
        [100, 5],
      ]),
      "eyes.x": loop(
        [
          [0, 0.075],
          [48, 0.08],
          [52, 0.03],
          [60, 0.08],
          [68, 0.08],
          [71, 0],
          [90, 0],
          [100, 0.075],
        ],
        [[0.3, 0.07]],
      ),
      "eyes.y": loop([
        [0, -0.045],
        [48, -0.05],
        [52, 0],
        [62, -0.03],
        [70, 0.03],
        [90, 0.01],
        [100, -0.045],
      ]),
      "eyes.lidT": loop([
        [0, 0],
        [30, 0.1],
        [46, 0.36, "out"],
        [49.5, 0],
        [54, 0],
        // Blinks the smoke away.
        [55.5, 0.9],
        [57, 0],
        [58.5, 0.9],
        [60, 0],
        [100, 0],
      ]),
      "eyes.sy": loop([
        [0, 1],
        [48, 1, "out"],
        [51, 1.28],
        [54, 1.1],
        [62, 1],
        [68, 1, "out"],
        [71, 1.15],
        [76, 1],
        [100, 1],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [72, 0],
        [76, 0.65],
        [90, 0.6],
        [95, 0],
        [100, 0],
      ]),
    },
  });
}

/** Stops of the nib: loop second, place on the page, height above it, and the ease that follows. */
type Stop = readonly [s: number, x: number, y: number, above: number, ease?: Key[2]];

/** How far the nib is lifted between two words. */
const LIFT = 0.016;

/** Each word is crossed at an even speed, since it appears evenly. */
function penPath(): Stop[] {
  // A word lists y before x, as `[y, x0, x1, from, to]`, while a `Stop` has x before y. Hence the
  // swapped indices below.
  const [first] = WORDS;
  // Waits above the beginning of the first word. The path starts and ends here, so the pen does
  // not jump when the loop repeats.
  const hover = (s: number): Stop => [s, first[1], first[0], LIFT];
  // Gives three stops a word: down at its start, still down at its end, then lifted 0.04 s later.
  // The slices further down count on this: 15 stops are the first five words.
  const words = WORDS.flatMap(([y, x0, x1, from, to]): Stop[] => [
    [from, x0, y, 0, "linear"],
    [to, x1, y, 0],
    // The next word starts soon after, so the lift is short.
    [r4(to + 0.04), x1 + 0.003, y, 0.6 * LIFT],
  ]);
  // One tap on an empty spot of the page: above it at `s`, down at `s + 0.1`, up again at `s +
  // 0.22`. For 4.3 the nib touches at 4.4 and is clear at 4.52, before the second tap begins at
  // 4.65.
  const doodle = (s: number): Stop[] => [
    [s, 0.1, -0.075, LIFT],
    [r4(s + 0.1), 0.1, -0.075, 0],
    [r4(s + 0.22), 0.104, -0.075, LIFT],
  ];
  const { x, y, from, to } = FULL_STOP;
  // Takes the pen 0.09 off the page, well over the 0.016 between words. The same place is used
  // again at second 9, so the pen rests there from 7.3 on.
  const away: Stop = [7.3, 0.15, 0.03, 0.09];
  // The stops become keys in this order, so their seconds have to rise. After the taps, the stop
  // at 5.4 waits above the sixth word, `WORDS[5]`, where the second slice goes on.
  return [
    hover(0),
    hover(0.35),
    ...words.slice(0, 15),
    ...doodle(4.3),
    ...doodle(4.65),
    [5.4, WORDS[5][1], WORDS[5][0], LIFT],
    ...words.slice(15),
    [from, x, y, 0],
    [to, x, y, LIFT],
    away,
    [9, away[1], away[2], away[3]],
    hover(9.5),
    hover(9.6),
  ];
}

/**
 * Works backwards from the nib. `penPath` says where it is on the page, the L palm carries that
 * place into floor space, `raiseFor` finds an arm pose that puts the R palm a pen's length away,
 * and `aimed` turns the pen onto the spot. The arm alone would get the distance right but not the
 * direction.
 */
function journal() {
  const stage = stageOf("journal");
  const { loop, at, duration, c0, end } = stage;
  // The pose is the same at 0 and 100 percent, so the book holds still through the loop. That is
  // why one palm frame, taken at `c0`, serves for all the writing. If the book is to move,
  // `leftPalm` has to be worked out for the time in question, or the nib will leave the lines.
  const book = carried(stage, "L", [
    [0, 50, -8],
    [100, 50, -8],
  ]);
  const leftPalm = palmFrame(book, "L", c0);
  const stops = penPath();
  // Turns one value of the stops into keys on the clip's clock, so loop second 0.35 becomes `c0 +
  // 0.35`. A stop without an ease gets "inOut", and the start of a word keeps its "linear".
  const along = (value: (stop: Stop) => number): Keys =>
    stops.map((stop): Key => [r4(c0 + stop[0]), r4(value(stop)), stop[4] ?? "inOut"]);
  // Across, down and above are keyed apart, so that the nib can also be sampled between two stops.
  const [xs, ys, zs] = [
    along((stop) => stop[1]),
    along((stop) => stop[2]),
    along((stop) => stop[3]),
  ];
  /** The L hand's frame is mirrored, the page is not. */
  const nibAt = (x: number, y: number, above: number): Triple => {
    const [dx, dy, dz] = onPage(x, y, above);
    return transform(leftPalm, [dx, dy, dz]);
  };
  /** The hand comes down the page with the lines. */
  const swingAt = (y: number) => r4(78 + 90 * y);
  /** The raise that brings the palm a pen's length from the nib. */
  const raiseFor = (nib: Triple, swing: number): number => {
    // Halves the range until the palm is a pen's length from the nib. It counts on the distance
    // growing with the raise: too near moves `low` up, too far moves `high` down. The first try is
    // 30, and if that is too near the next is 50. Twelve halvings of 80 degrees leave about 0.02
    // degrees. With no fitting raise in the range, the result settles at -10 or just under 70, and
    // the nib misses the page.
    let [low, high] = [-10, 70];
    for (let i = 0; i < 12; i++) {
      const raise = (low + high) / 2;
      // A pose of one key a channel, read at time 0, so a swing and raise can be tried without
      // building a clip.
      const pose = { "armR.swing": [[0, swing]], "armR.raise": [[0, raise]] } as const;
      // The origin of the palm's frame is the palm itself.
      const [x, y, z] = transform(palmFrame(pose, "R", 0), [0, 0, 0]);
      if (Math.hypot(x - nib[0], y - nib[1], z - nib[2]) < PEN_LENGTH) low = raise;
      else high = raise;
    }
    // `low` is the near side of the answer, so the palm is at most a hair too close.
    return r4(low);
  };
  // Both channels have their keys at the stops and share their eases. The swing follows the line's
  // height on the page: y of -0.075 gives 78 - 6.75 = 71.25 degrees. The raise is solved for that
  // same swing, so the two have to use the same `swingAt`.
  const arms: ChannelKeys = {
    "armR.swing": along(([, , y]) => swingAt(y)),
    "armR.raise": along(([, x, y, above]) => raiseFor(nibAt(x, y, above), swingAt(y))),
  };
  // The even times alone could fall on either side of a stop, and the nib would be a little off
  // just where a word begins or ends, so the stops' own times are added. They are sorted as
  // numbers because the keys must run forward in time. A time found in both lists is dropped by
  // the `Set` below, which keeps the order.
  const times = [...every(0.1, duration - 0.1), ...xs.map(([t]) => t)].toSorted((a, b) => a - b);
  // The place is sampled on the page first and only then carried into floor space, so the nib
  // keeps its height above the paper between stops.
  const target = (t: number) => nibAt(sampleKeys(xs, t), sampleKeys(ys, t), sampleKeys(zs, t));
  // The pen runs in seconds of the loop but head and eyes in percent. Another loop length would
  // pull the glance up at 41 to 54 percent away from the taps.
  return weekClip("wk-journal", {
    name: "Writing the journal",
    note: "Writes down the day line by line, thinks of the last words, and turns the page.",
    duration,
    cycle: [c0, end],
    props: [
      { kind: "wk2-notebook", hand: "l" },
      { kind: "wk2-pen", hand: "r" },
    ],
    events: [{ t: at(39), sym: "question", at: "headR", dur: 1.4 }],
    keys: {
      ...book,
      ...arms,
      ...aimed(arms, "R", [...new Set(times)], target),
      "propL.show": stage.show,
      "propR.show": stage.show,
      "head.pitch": loop([
        [0, 8],
        [38, 8],
        [42, -5],
        [54, -5],
        [58, 8],
        [70, 9],
        [76, 2],
        [86, 2],
        [94, 8],
        [100, 8],
      ]),
      "head.yaw": loop([
        [0, -2],
        [22, 5],
        [25, -2],
        [38, 5],
        [43, 14],
        [54, 14],
        [58, -1],
        [69, 4],
        [78, 0],
        [92, -6],
        [100, -2],
      ]),
      "head.roll": loop([
        [0, 4],
        [22, 2],
        [38, 4],
        [44, -8],
        [54, -8],
        [58, 4],
        [72, 3],
        [78, -5],
        [88, -5],
        [100, 4],
      ]),
      "eyes.x": loop(
        [
          [0, 0],
          [4, 0],
          [22.5, 0.035],
          [24, 0],
          [38, 0.035],
          [41, 0.07],
          [54, 0.06],
          [57, 0],
          [69, 0.03],
          [75, 0],
          [100, 0],
        ],
        [[0.3, 0]],
      ),
      "eyes.y": loop(
        [
          [0, -0.045],
          [38, -0.055],
          [41, 0.06],
          [54, 0.06],
          [57, -0.06],
          [70, -0.06],
          [76, -0.01],
          [86, -0.01],
          [92, -0.05],
          [100, -0.045],
        ],
        [[0.3, -0.045]],
      ),
      "eyes.lidB": loop([
        [0, 0],
        [72, 0],
        [77, 0.65],
        [87, 0.6],
        [92, 0],
        [100, 0],
      ]),
      "eyes.lidT": loop([
        [0, 0.12],
        [38, 0.12],
        [41, 0],
        [54, 0],
        [58, 0.14],
        [72, 0],
        [94, 0],
        [100, 0.12],
      ]),
    },
  });
}

/**
 * The R arm's keys are set by hand for a table standing here and are not worked out from this
 * place. Moving the table leaves the hand behind, away from the knight.
 */
const TABLE = { x: 0.49, z: 0.08 };

/**
 * Nothing is aimed in this clip. Hand and knight have keys of their own and meet because both use
 * the same percents: the hand arrives at 39.5 to 41 as the hop starts at 41, and comes down at 50
 * with the knight. Retime one and the other has to follow.
 */
function chess() {
  const stage = stageOf("chess");
  const { loop, at, duration } = stage;
  // Puts an item's percents on the clip's clock, with "sine" where no ease is given. Percent 0 is
  // `c0` and not the clip's first instant, so the lists below add their own key at second 0.
  const clip = (frames: Keys): Keys =>
    frames.map(([p, value, ease = "sine"]) => [at(p), value, ease]);
  // The hop encloses the move both ways. Out, it rises from 41 and lands at 50, around a move from
  // 43 to 49. Back, it runs from 78 to 86 around 80 to 85. So the knight is off the board while it
  // travels, though only to 0.35 when it sneaks.
  return weekClip("wk-chess", {
    name: "Playing chess",
    note: "Ponders, makes a bold move with the knight, sees the danger, and sneaks it back.",
    duration,
    cycle: stage.cycle,
    items: [
      {
        model: "wk2-chess-table",
        x: TABLE.x,
        z: TABLE.z,
        keys: {
          move: [
            [0, 0],
            ...clip([
              [43, 0],
              [49, 2],
              [80, 2, "inOut"],
              [85, 0],
            ]),
          ],
          hop: [
            [0, 0],
            ...clip([
              [41, 0],
              [44.5, 1],
              [47.5, 1, "in2"],
              [50, 0],
              [78, 0],
              [81, 0.35],
              [84, 0.35],
              [86, 0],
            ]),
          ],
        },
      },
    ],
    events: [
      { t: at(10), sym: "question", at: "headL", dur: 2.2 },
      { t: at(34), sym: "bulb", at: "above", dur: 0.9 },
      { t: at(69), sym: "sweat", at: "headL", dur: 1.3 },
    ],
    keys: {
      // The hand goes with the knight.
      "armR.raise": loop([
        [0, 12],
        [34, 12],
        [39.5, 44],
        [41, 44],
        [44.5, 58],
        [47.5, 70],
        [50, 62],
        [52, 66],
        [56, 14],
        [74, 14],
        [77, 60],
        [78.5, 62],
        [84, 46],
        [86, 44],
        [90, 12],
        [100, 12],
      ]),
      "armR.swing": loop([
        [0, 6],
        [34, 6],
        [39.5, 44],
        [41, 40],
        [44.5, 88],
        [47.5, 84],
        [50, 26],
        [52, 50],
        [56, 8],
        [74, 8],
        [77, 40],
        [78.5, 26],
        [81, 56],
        [84, 58],
        [86, 40],
        [90, 6],
        [100, 6],
      ]),
      // At the chin while pondering, on the hip when proud, before the eyes when it dawns.
      "armL.swing": loop([
        [0, 82],
        [10, 86],
        [12, 78],
        [14, 86],
        [16, 78],
        [18, 84],
        [32, 84],
        [36, 20],
        [52, 10],
        [57, -12],
        [66, -12],
        [69, 60],
        [75, 60],
        [90, 20],
        [100, 82],
      ]),
      "armL.raise": loop([
        [0, -6],
        [32, -6],
        [36, 12],
        [52, 10],
        [57, 40],
        [66, 40],
        [69, 26],
        [75, 26],
        [90, 8],
        [100, -6],
      ]),
      "body.roll": loop([
        [0, 0],
        [36, 0],
        [42, -5],
        [50, -7],
        [57, 4],
        [66, 4],
        [70, 0],
        [78, -7],
        [86, -4],
        [92, 0],
        [100, 0],
      ]),
      "trunk.crouch": loop([
        [0, -0.012],
        [33, -0.012],
        [36, 0.02, "out"],
        [42, 0],
        [50, -0.01],
        [57, 0.016],
        [66, 0.012],
        [69, -0.02, "out"],
        [76, -0.034],
        [87, -0.034],
        [94, -0.012],
        [100, -0.012],
      ]),
      "head.yaw": loop([
        [0, 24],
        [12, 14],
        [22, 28],
        [40, 26],
        [52, 24],
        [57, -6],
        [65, -6],
        [68, 24],
        // Is anybody looking?
        [72.5, -26],
        [75.5, -26],
        [79, 20],
        [86, 20],
        [89, -18],
        [93, -18],
        [100, 24],
      ]),
      "head.pitch": loop([
        [0, 8],
        [32, 8],
        [35.5, -3],
        [41, 8],
        [50, 9],
        [57, -6],
        [65, -6],
        [68, 10],
        [73, 0],
        [79, 9],
        [86, 9],
        [90, -2],
        [100, 8],
      ]),
      "head.roll": loop([
        [0, -7],
        [20, -3],
        [32, -7],
        [38, 0],
        [57, 6],
        [65, 6],
        [69, 0],
        [90, 4],
        [100, -7],
      ]),
      "eyes.x": loop(
        [
          [0, 0.07],
          [10, 0.03],
          [13, 0.07],
          [20, 0.045],
          [23, 0.08],
          [52, 0.08],
          [55, 0],
          [65, 0],
          [67, 0.08],
          [70, 0.08],
          [71.5, -0.08],
          [75, -0.08],
          [77, 0.08],
          [86, 0.08],
          [88, -0.07],
          [93, -0.07],
          [96, 0.07],
          [100, 0.07],
        ],
        [[0.3, 0.07]],
      ),
      "eyes.y": loop(
        [
          [0, -0.055],
          [32, -0.055],
          [34, 0.03],
          [39, -0.05],
          [52, -0.055],
          [55, 0.01],
          [65, 0.01],
          [67, -0.055],
          [71, -0.055],
          [72, 0],
          [75, 0],
          [77, -0.055],
          [86, -0.055],
          [88, 0.01],
          [93, 0.01],
          [97, -0.055],
          [100, -0.055],
        ],
        [[0.3, -0.05]],
      ),
      "eyes.lidT": loop([
        [0, 0.28],
        [31, 0.3, "out"],
        [34, 0],
        [74, 0],
        [78, 0.24],
        [86, 0.24],
        [90, 0],
        [96, 0.28],
        [100, 0.28],
      ]),
      "eyes.sy": loop([
        [0, 1],
        [32, 1, "out"],
        [34.5, 1.18],
        [38, 1],
        [66, 1, "out"],
        [68.5, 1.3],
        [75, 1.15],
        [78, 1],
        [100, 1],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [52, 0],
        [56, 0.7],
        [65, 0.65, "out"],
        [67, 0],
        [87, 0],
        [90, 0.5],
        [94, 0.4],
        [98, 0],
        [100, 0],
      ]),
    },
  });
}

/**
 * A clip of plain keys in three parts: puzzled up to 22 percent, the L hand off the sheet until
 * 41, then the discovery. The jump is spread over channels that must stay in step: the crouch dips
 * at 51, the root leaves the ground at 51.5 and is back at 55.5. Each loop has the same value at 0
 * and 100, so the cycle closes without a jerk.
 */
function map() {
  const stage = stageOf("map");
  const { loop, at, duration } = stage;
  return weekClip("wk-map", {
    name: "Reading a map",
    note: "Can make nothing of a map, turns it the right way up, and finds the treasure.",
    duration,
    cycle: stage.cycle,
    props: [{ kind: "wk2-map", hand: "r" }],
    events: [
      { t: at(8), sym: "question", at: "headL", dur: 1.8 },
      { t: at(50), sym: "exclaim", at: "headR", dur: 0.9 },
      { t: at(62), sym: "sparkle", at: "headL", dur: 1.2, n: 2 },
    ],
    keys: {
      ...carried(stage, "R", [
        [0, 50, 0],
        [22, 50, 0],
        [30, 60, 4],
        [40, 50, 0],
        [50, 50, 0],
        [54, 62, 2],
        [88, 60, 2],
        [100, 50, 0],
      ]),
      "propR.show": stage.show,
      // Lets go to turn the sheet, then points the way.
      "armL.swing": loop([
        [0, 50],
        [24, 50],
        [28, 70],
        [36, 30],
        [41, 50],
        [54, 54],
        [60, 10],
        [84, 10],
        [92, 50],
        [100, 50],
      ]),
      "armL.raise": loop([
        [0, 0],
        [24, 0],
        [28, 20],
        [34, 40],
        [41, 0],
        [54, 0],
        [60, 92, "out"],
        [64, 82],
        [68, 90],
        [72, 84],
        [82, 88],
        [92, 0],
        [100, 0],
      ]),
      "head.roll": loop([
        [0, 0],
        [4, -9],
        [10, -9],
        [14, 10],
        [21, 12],
        [30, 4],
        [35, -8],
        [41, 0],
        [52, 3],
        [60, -5],
        [84, -5],
        [92, 0],
        [100, 0],
      ]),
      "head.pitch": loop([
        [0, 8],
        [48, 8],
        [52, -6, "out"],
        [57, 4],
        [62, -4],
        [84, -3],
        [92, 8],
        [100, 8],
      ]),
      "head.yaw": loop([
        [0, 0],
        [20, 0],
        [44, 6],
        [56, 6],
        [62, -28],
        [72, -28],
        [76, 0],
        [84, 0],
        [100, 0],
      ]),
      "eyes.x": loop(
        [
          [0, -0.03],
          [5, 0.04],
          [9, -0.04],
          [14, 0.04],
          [20, -0.02],
          [30, 0],
          [42, -0.05],
          [49, 0.05],
          [57, 0.05],
          [60, -0.08],
          [72, -0.08],
          [75, 0],
          [90, 0],
          [100, -0.03],
        ],
        [[0.3, -0.03]],
      ),
      "eyes.y": loop(
        [
          [0, -0.055],
          [56, -0.055],
          [60, 0.02],
          [84, 0.02],
          [90, -0.055],
          [100, -0.055],
        ],
        [[0.3, -0.05]],
      ),
      "eyes.lidT": loop([
        [0, 0.2],
        [22, 0.3],
        [41, 0.15],
        [49, 0.15, "out"],
        [51, 0],
        [90, 0],
        [100, 0.2],
      ]),
      "eyes.sy": loop([
        [0, 1],
        [49, 1, "out"],
        [52, 1.25],
        [58, 1],
        [100, 1],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [60, 0],
        [65, 0.7],
        [86, 0.65],
        [92, 0],
        [100, 0],
      ]),
      "trunk.crouch": loop([
        [0, 0],
        [22, -0.008],
        [48, -0.012],
        [51, -0.03, "out"],
        [54, 0.026],
        [58, 0],
        [61, -0.02, "out"],
        [65, 0.016],
        [84, 0.01],
        [92, 0],
        [100, 0],
      ]),
      "root.y": loop([
        [0, 0],
        [51.5, 0, "out2"],
        [53.5, 0.05, "in2"],
        [55.5, 0],
        [100, 0],
      ]),
      "body.roll": loop([
        [0, 0],
        [8, -3],
        [16, 4],
        [24, 0],
        [54, 0],
        [61, 5],
        [84, 4],
        [92, 0],
        [100, 0],
      ]),
    },
  });
}

/**
 * The clips are built here, once, as the module loads. `LIFT` and `TABLE` are read during these
 * calls, so they have to stay above this line.
 */
export const learning = [science(), journal(), chess(), map()];
