/**
 * NAME     running: the morning run and the marathon
 * PURPOSE  Moxel jogs on the spot; the wind shows the speed.
 * SCOPE    Data only. Loops are in percent.
 */
import { CUP } from "../../props/week/tables.ts";
import { smoothstep } from "../../rig/maths.ts";
import type { Keys } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";
import {
  at,
  fade,
  join,
  loopOf,
  pump,
  rep,
  running,
  shows,
  STRIDE_S,
  turned,
  weekClip,
} from "./keys.ts";

/** The head answers the steps. */
const NOD: readonly LoopFrame[] = [
  [0, 2.5],
  [13, 4.5],
  [27, 1],
  [50, 2.5],
  [63, 4.5],
  [77, 1],
];
/**
 * The second half of a stride repeats the first with the sign turned (1.4 at 13%, -1.4 at 63%), so
 * the head leans once to either side in a stride while it nods twice. There is no frame at 100:
 * the pattern is repeated, and frame 0 of the next round closes it.
 */
const SWAY: readonly LoopFrame[] = [
  [0, 0.6],
  [13, 1.4],
  [27, 0.8],
  [50, -0.6],
  [63, -1.4],
  [77, -0.8],
];

/** Turned aside, so that the arms and the heels show. */
const RUN_YAW = 38;

/**
 * Builds the clip in three stretches: a start from 0 to c0, a loop from c0 to c1, and a slowing
 * down until the duration. A track has to show the same value at c0 and c1, or Moxel jumps where
 * the loop starts again.
 */
function run() {
  // The loop ends at 0.8 + 3.2 = 4 s, which leaves one second to stop in; the last keys lie at c1
  // + 0.9 = 4.9 s. The length has to hold a whole number of STRIDE_S, or the steps do not meet at
  // the seam.
  const [c0, len, duration] = [0.8, 3.2, 5];
  const c1 = c0 + len;
  // Takes lead-in keys in clip seconds and then frames in percent of the loop. The blink at 50%
  // thus falls at 0.8 + 1.6 = 2.4 s.
  const loop = loopOf(c0, len);
  // In full swing a little beyond the loop: a key on either side of it shapes its ends.
  const amp = fade(0.25, c0 - 0.15, c1 + 0.07, c1 + 0.55);
  // Shares its start, its end and its swell with the strides below, so that legs, arms and head
  // gain and lose force together.
  const jog = running(c0, 0.25, c1 + 0.55, amp);
  // The pattern is counted from c0 whatever the window is. A later start therefore cuts off the
  // first steps without shifting the rest: head and arms stay in time with each other though one
  // begins at 0.4 s and the other at 0.35 s.
  const strides = (pattern: readonly LoopFrame[], from: number) =>
    rep(pattern, { from: c0, period: STRIDE_S, window: [from, c1 + 0.55], amp });
  // The delay is in percent of a stride. The left arm gets 60 and the right 10, half a stride
  // apart, so they swing in turn. The wind-up to -16 ends at 0.2 s, before the strides begin at
  // 0.35 s, which keeps the joined keys in time order.
  const arm = (late: number): Keys =>
    join(
      [
        [0, 0],
        [0.2, -16],
      ],
      strides(pump(late), 0.35),
    );
  // In clip seconds and shared by both arms. It stays at 12 from 0.7 s to c1, so the whole loop
  // sees one value and the seam cannot show.
  const raise: Keys = [
    [0, 6],
    [0.3, 10],
    [0.7, 12],
    [c1, 12],
    [c1 + 0.6, 6],
  ];
  // The leg tracks are spread in first, because the crouch after them replaces the one from the
  // jog with a joined version that dips before the first step; spread last, the jog would wipe out
  // that dip. The wind and the puffs are turned by RUN_YAW like the root, so a new angle moves
  // them along. The puffs come in two pairs 1.6 s apart, half of the 3.2 s loop, and so keep their
  // beat over the seam.
  return weekClip("wk-run", {
    name: "Morning run",
    note: "Jogs on the spot, puffing, with the wind streaming past.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-sweatband", hand: "head" }],
    items: [
      {
        model: "wk1-run-wind",
        x: 0,
        z: 0,
        rot: RUN_YAW,
        keys: {
          go: [
            [0, 0],
            [0.5, 0],
            [c0, 1],
            [c1, 1],
            [c1 + 0.5, 0],
          ],
        },
      },
    ],
    events: (
      [
        [0.8192, [0.4, 0.62, 0.3]],
        [0.96, [0.44, 0.57, 0.3]],
        [2.4192, [0.4, 0.62, 0.3]],
        [2.56, [0.44, 0.57, 0.3]],
      ] as const
    ).map(([t, at]) => ({ t, fx: "puff", at: turned(at, RUN_YAW), power: 0.22 }) as const),
    keys: {
      ...jog,
      "root.yaw": [
        [0, 0],
        [0.15, 0, "inOut"],
        [0.6, RUN_YAW],
        [c1, RUN_YAW, "inOut"],
        [c1 + 0.55, 0],
      ],
      "trunk.crouch": join(
        [
          [0, 0],
          [0.12, 0],
          [0.25, -0.02, "out"],
        ],
        jog["trunk.crouch"],
      ),
      "armL.swing": arm(60),
      "armR.swing": arm(10),
      "armL.raise": raise,
      "armR.raise": raise,
      "body.pitch": [
        [0, 0],
        [0.25, -2],
        [0.6, 5],
        [c1, 5],
        [c1 + 0.6, -2],
        [c1 + 0.9, 0],
      ],
      "head.pitch": strides(NOD, 0.4),
      "head.roll": strides(SWAY, 0.4),
      "eyes.lidT": loop(
        [[0, 0]],
        [
          [0, 0],
          [47, 0, "in"],
          [50, 0.62, "out"],
          [54, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0, 0]],
        [
          [0, 0],
          [60, 0],
          [64, 0.045],
          [76, 0.045],
          [81, 0],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.02, 0.36, c1 + 0.5, c1 + 0.9),
    },
  });
}

/** The clip seconds of the rest after the win. */
const WON = { from: 5.42, to: 7.1 } as const;

/**
 * Two runs with the celebration between them, all inside one loop. The clip opens and closes the
 * loop in full jog, so the second run must be back at full swing before c1.
 */
function marathon() {
  // The loop ends at 0.8 + 7.2 = 8 s. Percent frames turn into seconds over 7.2 s, so a change of
  // length moves them against the keys tied to CUP and WON, which stay in clip seconds.
  const [c0, len, duration] = [0.8, 7.2, 9.4];
  const c1 = c0 + len;
  const loop = loopOf(c0, len);
  // Gives the events their clip seconds from loop percent: the confetti at 67% comes at 0.8 +
  // 4.824 = 5.624 s, shortly after WON.from.
  const time = at(c0, len);
  // Rises from 0 to 1 between 2.5 and 2.9 s, stays there until 3.9 s and is back at 0 by 4.3 s.
  // The product of the two steps makes the plateau. The times match the lean back, which lies at
  // 29% to 39% of the loop.
  const drinking = (t: number) => smoothstep(2.5, 2.9, t) * (1 - smoothstep(3.9, 4.3, t));
  // The swell of the run up to the finish. While Moxel drinks it sinks to 1 - 0.65 = 0.35, so the
  // steps go on but smaller. It dies away over the last quarter second before WON.from, leaving
  // the legs quiet for the jump.
  const first = (t: number) =>
    fade(0.25, c0 - 0.15, WON.from - 0.25, WON.from)(t) * (1 - 0.65 * drinking(t));
  // Full from 7.5 s until just past c1. The first swell is full at c0 as well, so the jog has the
  // same force on both sides of the seam.
  const second = fade(WON.to, WON.to + 0.4, c1 + 0.07, c1 + 0.6);
  // Ends at WON.from, where its swell has reached zero, so the steps are not cut off in
  // mid-stride.
  const before = running(c0, 0.25, WON.from, first);
  // Counted from c0 and not from WON.to, so that the steps after the win fall on the same beat as
  // those before it and lead back into the start of the loop.
  const after = running(c0, WON.to, c1 + 0.6, second);
  // Strings a track of the first run, the celebration's own keys and the second run together. The
  // keys in between must lie within WON.from and WON.to, or the times would no longer ascend. The
  // legs pass none; root.y passes two hops, 0.19 high at 5.78 s and 0.12 high at 6.36 s.
  const jog = (name: keyof typeof before, between: Keys = []) =>
    join(before[name], between, after[name]);
  // Unless told otherwise it uses the first swell, which is spent at WON.from. Strides after the
  // win must therefore be given the second one, as both arms do, or they would have no swing.
  const strides = (pattern: readonly LoopFrame[], from: number, to: number, amp = first) =>
    rep(pattern, { from: c0, period: STRIDE_S, window: [from, to], amp });
  // The right arm leaves the stride at 1.75 s for the cup and takes it up again 0.6 s after the
  // throw. Its keys mix CUP times with fixed ones (2.15, 3.75, 3.95), so a change in that table
  // has to keep them in order. The finish line arrives at 65%, about 5.48 s, and the snap starts
  // on that same frame. Both drop back to 0 at 94.1%, while the fade still stands at 1, and the
  // fade itself clears by 95.1%, so the next round begins as the first did.
  return weekClip("wk-marathon", {
    name: "Marathon",
    note: "Catches a cup of water on the run, drinks it, throws it away, and wins the race.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-sweatband", hand: "head" }],
    items: [
      {
        model: "wk1-race-cup",
        x: 0,
        z: 0,
        keys: {
          fly: [
            [CUP.from, 0, "linear"],
            [CUP.gone, 1],
          ],
        },
      },
      {
        model: "wk1-finish-line",
        x: 0,
        z: 0,
        keys: {
          come: loop(
            [[0, 0]],
            [
              [0, 0],
              [47, 0, "linear"],
              [65, 1],
              [94, 1],
              [94.1, 0],
            ],
          ),
          snap: loop(
            [[0, 0]],
            [
              [0, 0],
              [65, 0, "out"],
              [71, 1],
              [94, 1],
              [94.1, 0],
            ],
          ),
          fade: loop(
            [[0, 0]],
            [
              [0, 0],
              [86, 0, "in"],
              [89, 1],
              [95, 1],
              [95.1, 0],
            ],
          ),
        },
      },
    ],
    events: [
      { t: time(22), fx: "drops", at: "handR", power: 0.3 },
      { t: time(67), fx: "confetti", at: "above" },
      { t: time(30), sym: "sweat", at: "headL", dur: 0.9 },
    ],
    keys: {
      "legL.lift": jog("legL.lift"),
      "legL.stride": jog("legL.stride"),
      "legL.strideX": jog("legL.strideX"),
      "legL.tilt": jog("legL.tilt"),
      "legR.lift": jog("legR.lift"),
      "legR.stride": jog("legR.stride"),
      "legR.strideX": jog("legR.strideX"),
      "legR.tilt": jog("legR.tilt"),
      "root.y": jog("root.y", [
        [WON.from + 0.12, 0, "out2"],
        [WON.from + 0.36, 0.19, "in2"],
        [WON.from + 0.6, 0],
        [WON.from + 0.74, 0, "out2"],
        [WON.from + 0.94, 0.12, "in2"],
        [WON.from + 1.14, 0],
      ]),
      "trunk.crouch": jog("trunk.crouch", [
        [WON.from + 0.1, -0.05, "out"],
        [WON.from + 0.3, 0.03],
        [WON.from + 0.56, 0.01, "out"],
        [WON.from + 0.68, -0.05, "out"],
        [WON.from + 0.9, 0.02],
        [WON.from + 1.12, 0.005, "out"],
        [WON.from + 1.24, -0.045],
        [WON.from + 1.46, 0.012],
      ]),
      "body.roll": jog("body.roll", [
        [WON.from + 0.3, 4],
        [WON.from + 0.68, 0],
        [WON.from + 0.95, -4],
        [WON.from + 1.3, 0],
      ]),
      // Turned aside while running. Moxel crosses the line facing the viewer.
      "root.yaw": loop(
        [
          [0, 0],
          [0.15, 0, "inOut"],
        ],
        [
          [0, 30],
          [43, 30],
          [54, 0],
          [90, 0],
          [100, 30],
        ],
        [[c1 + 0.6, 0]],
      ),
      "body.pitch": loop(
        [
          [0, 0],
          [0.25, -2],
          [0.6, 5],
        ],
        [
          [0, 5],
          [22, 5],
          [29, -4],
          [39, -4],
          [45, 8],
          [52, 6],
          [62, 10, "out"],
          [67, -7],
          [84, -4],
          [91, 3],
          [100, 5],
        ],
        [
          [c1 + 0.6, -2],
          [c1 + 0.9, 0],
        ],
      ),
      "armL.swing": join(
        [
          [0, 0],
          [0.2, -16],
        ],
        strides(pump(60), 0.35, WON.from - 0.1),
        [
          [WON.from + 0.24, 12],
          [WON.to - 0.3, 10],
        ],
        strides(pump(60), WON.to, c1 + 0.6, second),
      ),
      "armR.swing": join(
        [
          [0, 0],
          [0.2, -16],
        ],
        strides(pump(10), 0.35, 1.75),
        [
          [2.15, 30],
          [CUP.caught, 36, "out"],
          [CUP.caught + 0.16, 20],
          [CUP.caught + 0.5, 92],
          [3.75, 92, "inOut"],
          [3.95, 50],
          [CUP.thrown, 30, "out"],
          [CUP.thrown + 0.2, -24],
          [CUP.thrown + 0.5, 0],
        ],
        strides(pump(10), CUP.thrown + 0.6, WON.from - 0.1),
        [
          [WON.from + 0.24, 12],
          [WON.to - 0.3, 10],
        ],
        strides(pump(10), WON.to, c1 + 0.6, second),
      ),
      "armL.raise": loop(
        [
          [0, 6],
          [0.3, 10],
          [0.7, 12],
        ],
        [
          [0, 12],
          [62, 12],
          [65.5, 2, "out"],
          [69, 94],
          [72, 84],
          [75, 94],
          [79, 82],
          [82, 92],
          [85, 84],
          [92, 12],
          [100, 12],
        ],
        [[c1 + 0.6, 6]],
      ),
      "armR.raise": loop(
        [
          [0, 6],
          [0.3, 10],
          [0.7, 12],
        ],
        [
          [0, 12],
          [14, 12],
          [20, 84],
          [23.6, 80, "out"],
          [26, 62],
          [30.6, -4],
          [41, -4],
          [43.7, 50],
          [45.6, 80],
          [48, 104],
          [53, 12],
          [62, 12],
          [65.5, 2, "out"],
          [69.5, 94],
          [72.5, 84],
          [75.5, 94],
          [79.5, 82],
          [82.5, 92],
          [85.5, 84],
          [92.5, 12],
          [100, 12],
        ],
        [[c1 + 0.6, 6]],
      ),
      "head.pitch": loop(
        [[0, 0]],
        [
          [0, 2],
          [12, -2],
          [23.6, 2],
          [25, 2],
          [29, -13],
          [34, -10],
          [36, -14],
          [38, -10],
          [40, -13],
          [44, 3],
          [52, 0],
          [62, 4, "out"],
          [68, -9],
          [84, -6],
          [92, 2],
          [100, 2],
        ],
      ),
      "head.yaw": loop(
        [[0, 0]],
        [
          [0, 0],
          [10, 0],
          [15, 16],
          [25, 16],
          [31, 8],
          [43, 8],
          [47, 20],
          [52, 0],
          [100, 0],
        ],
      ),
      "head.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [30, -5],
          [41, -5],
          [47, 0],
          [67, 0],
          [71, 4],
          [78, -4],
          [84, 3],
          [92, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0, 0]],
        [
          [0, 0],
          [9, 0],
          [12, 0.07],
          [24, 0.06],
          [29, 0.02],
          [42, 0.02],
          [45, 0.06],
          [50, 0],
          [100, 0],
        ],
      ),
      "eyes.y": loop(
        [[0, 0]],
        [
          [0, 0],
          [9, 0],
          [13, 0.04],
          [22, 0],
          [27, -0.04],
          [32, 0],
          [100, 0],
        ],
      ),
      // Wide at the cup and at the finish, shut for the drink.
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [11, 1, "out"],
          [14, 1.16],
          [23, 1.1],
          [28, 1],
          [48, 1, "out"],
          [52, 1.2],
          [62, 1.15],
          [66, 1],
          [100, 1],
        ],
      ),
      "eyes.lidT": loop(
        [[0, 0]],
        [
          [0, 0],
          [29, 0],
          [32, 0.88],
          [40, 0.88],
          [43, 0],
          [100, 0],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [65, 0],
          [68, 0.58],
          [87, 0.52],
          [92, 0],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.02, 0.36, c1 + 0.5, c1 + 0.9),
    },
  });
}

/**
 * Both clips are built once, when the module is loaded.
 */
export const runs = [run(), marathon()];
