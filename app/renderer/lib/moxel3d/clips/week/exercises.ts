/**
 * NAME     exercises: lifting, yoga and jumping jacks
 * PURPOSE  Sport on the spot, each at its own pace.
 * SCOPE    Data only. Loops are in percent.
 */
import { JACKS } from "../../props/week/tables.ts";
import type { Keys } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";
import { at, cyclic, fade, join, loopOf, raised, rep, shows, weekClip } from "./keys.ts";

/**
 * The R arm curls first, the L arm second, and both rise after 51 percent. `swing(0.5)` is back
 * down at 24.5 percent, before `swing(26)` starts, and that one ends at 50. So `curl` must stay
 * above 0 and below 27 to keep its keys between those at 0 and 51. In `raise`, the shake with
 * `late` 0 gives 78, 73, 80, 75, 82 and 77 from 66 to 76 percent. `late` must stay under 4, so
 * that the last shake key comes before 80.
 */
function lift() {
  // The loop ends at 0.9 + 6.4 = 7.3 seconds. The slowest way out takes 0.8 seconds more, to 8.1,
  // which still fits into the 8.4 of the clip.
  const [c0, len, duration] = [0.9, 6.4, 8.4];
  const c1 = c0 + len;
  // The first list given to `loop`, and the third where there is one, hold keys in seconds for the
  // way in and out; the middle list is in percent. Each middle list below starts and ends on the
  // same value, such as 28 for the raise, so that the cycle can repeat without a jump.
  const loop = loopOf(c0, len);
  // Events take their times from loop percents as well, so they stay with the poses when `c0` or
  // `len` changes.
  const time = at(c0, len);
  /** An arm curls its dumbbell at one time, and both go up together. */
  const swing = (curl: number): Keys =>
    loop(
      [
        [0, 0],
        [0.4, -8],
        [0.9, 8],
      ],
      [
        [0, 8],
        [curl, 8],
        [curl + 4, 0, "inOut"],
        [curl + 13, 92],
        [curl + 17, 96],
        [curl + 24, 8],
        [51, 8],
        [56, -12, "inOut"],
        [64, 12],
        [86, 12],
        [94, 8],
        [100, 8],
      ],
      [[c1 + 0.7, 0]],
    );
  /** The arms shake under the weight. */
  const raise = (late: number): Keys =>
    loop(
      [
        [0, 6],
        [0.9, 28],
      ],
      [
        [0, 28],
        [51, 28],
        [56, 24, "inOut"],
        [62 + late, 62],
        ...[0, 1, 2, 3, 4, 5].map((i): LoopFrame => [
          66 + late + 2 * i,
          (i % 2 === 0 ? 78 : 72) + i,
        ]),
        [80, 90, "outBack"],
        [86, 86, "inOut"],
        [94, 28],
        [100, 28],
      ],
      [[c1 + 0.8, 6]],
    );
  /** The dumbbells turn in the fists, so that both plates show. */
  const twist = loop(
    [[0, 0]],
    [
      [0, 0],
      [54, 0],
      [64, 24],
      [86, 24],
      [94, 0],
      [100, 0],
    ],
  );
  // Both hands share this list, so the dumbbells come and go together. Its last time, 7.95, lies
  // just before the arms reach rest at 8.0 and 8.1.
  const weights = shows(0.08, 0.5, c1 + 0.2, c1 + 0.65);
  // The channels are tied together by their percents, so move them as a group. The trunk dips at 5
  // and 30, as the two curls start, and the head and eyes change sides between 18 and 27 to follow
  // the working arm. The heave breaks loose after 78: the trunk goes from -0.028 to 0.03 at 81,
  // the arms reach 90 at 80, and the squeezed eyes open from 0.32 to 1.1 at 81. The sparkle at 82
  // marks that moment.
  return weekClip("wk-lift", {
    name: "Lifting weights",
    note: "Curls one dumbbell, then the other, heaves both up with all his might, and is proud.",
    duration,
    cycle: [c0, c1],
    props: [
      { kind: "wk1-dumbbell", hand: "r" },
      { kind: "wk1-dumbbell", hand: "l" },
    ],
    events: [
      { t: time(62), sym: "sweat", at: "headR", dur: 1.1 },
      { t: time(82), sym: "sparkle", at: "hand", dur: 0.8, n: 2 },
    ],
    keys: {
      "propL.show": weights,
      "propR.show": weights,
      "propL.ry": twist,
      "propR.ry": twist,
      "armL.swing": swing(26),
      "armR.swing": swing(0.5),
      "armL.raise": raise(0.6),
      "armR.raise": raise(0),
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.5, -0.02],
          [0.9, 0],
        ],
        [
          [0, 0],
          [5, -0.016, "out"],
          [14, 0.01],
          [25, 0],
          [30, -0.02, "out"],
          [40, 0.01],
          [51, 0],
          [57, -0.06, "inOut"],
          [64, -0.012],
          [70, -0.02],
          [78, -0.028, "out"],
          [81, 0.03],
          [87, 0.012],
          [92, -0.024],
          [97, 0],
          [100, 0],
        ],
      ),
      "body.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [5, -2],
          [15, 4],
          [25, 0],
          [31, 2],
          [41, -4],
          [51, 0],
          [64, 1.5],
          [70, -1.5],
          [76, 1.5],
          [82, 0],
          [100, 0],
        ],
      ),
      "body.pitch": loop(
        [[0, 0]],
        [
          [0, 0],
          [5, 5],
          [14, -5],
          [25, 1],
          [30, 5],
          [40, -6],
          [51, 1],
          [57, 10],
          [65, -3],
          [81, -5],
          [92, 2],
          [100, 0],
        ],
      ),
      "head.yaw": loop(
        [[0, 0]],
        [
          [0, 10],
          [19, 12],
          [27, -12],
          [46, -12],
          [55, 0],
          [90, 0],
          [100, 10],
        ],
        [[c1 + 0.5, 0]],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.3, 6],
        ],
        [
          [0, 6],
          [13, -1],
          [25, 6],
          [39, -1],
          [51, 6],
          [57, 10],
          [65, 3],
          [78, 5, "out"],
          [82, -7],
          [88, -5],
          [96, 6],
          [100, 6],
        ],
        [[c1 + 0.8, 0]],
      ),
      "head.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [57, -4],
          [65, -6],
          [69, -3],
          [73, -7],
          [78, -4],
          [82, 4],
          [90, 4],
          [97, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [
          [0, 0],
          [0.2, 0.05],
        ],
        [
          [0, 0.05],
          [18, 0.05],
          [23, -0.05],
          [45, -0.05],
          [52, 0],
          [90, 0],
          [96, 0.05],
          [100, 0.05],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.2, -0.05],
        ],
        [
          [0, -0.05],
          [11, -0.02],
          [17, -0.02],
          [24, -0.05],
          [37, -0.02],
          [43, -0.02],
          [50, -0.05],
          [60, -0.01],
          [90, 0],
          [96, -0.05],
          [100, -0.05],
        ],
        [[c1 + 0.6, 0]],
      ),
      // Squeezed under the strain, then happy.
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [30, 1],
          [39, 0.8],
          [48, 1],
          [59, 1],
          [64, 0.34],
          [70, 0.42],
          [74, 0.3],
          [78, 0.32, "out"],
          [81, 1.1],
          [86, 1],
          [100, 1],
        ],
      ),
      "eyes.lidT": loop(
        [[0, 0]],
        [
          [0, 0],
          [8, 0.26],
          [20, 0.1],
          [32, 0.3],
          [46, 0.1],
          [55, 0.34],
          [62, 0],
          [100, 0],
        ],
      ),
      "eyes.lidA": loop(
        [[0, 0]],
        [
          [0, 0],
          [8, -16],
          [46, -16],
          [55, -20],
          [62, 0],
          [100, 0],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [79, 0],
          [83, 0.55],
          [91, 0.5],
          [95, 0],
          [100, 0],
        ],
      ),
    },
  });
}

/**
 * Steps out onto the mat, breathes and floats through the loop, then steps home. `steps` and
 * `hops` must get the same `out` and `home` for a leg, because the foot is off the floor just
 * while it slides sideways. The L foot slides from 0.15 to 0.55 and the R foot from 0.25 to 0.65,
 * both before the loop begins at 1.
 */
function yoga() {
  // The loop ends at 13, and the last key on the way out is the trunk's at 13.95, so a longer way
  // home needs a longer `duration`.
  const [c0, len, duration] = [1, 12, 14];
  const c1 = c0 + len;
  const loop = loopOf(c0, len);
  // The trunk's sunk height. Breaths are added to it, so a full one reaches -0.06 + 0.009 =
  // -0.051, and the ways in and out use it too, which keeps both ends of the loop joined.
  const low = -0.06;
  const steps = (sign: 1 | -1, out: number, home: number): Keys => [
    [0, 0],
    [out, 0, "inOut"],
    [out + 0.4, 0.11 * sign],
    [home, 0.11 * sign, "inOut"],
    [home + 0.4, 0],
  ];
  /** The foot leaves the mat half-way through its step. */
  const hops = (out: number, home: number): Keys => [
    [out, 0, "out2"],
    [out + 0.18, 0.035, "in2"],
    [out + 0.4, 0],
    [home, 0, "out2"],
    [home + 0.18, 0.035, "in2"],
    [home + 0.4, 0],
  ];
  // The arms keep 18 through the whole loop and let go at 13.15, the same moment as `breathing`,
  // so that swing and raise come home together at 13.75.
  const onKnee: Keys = [
    [0, 0],
    [0.3, -4],
    [0.9, 18],
    [c1 + 0.15, 18],
    [c1 + 0.75, 0],
  ];
  /** Up a little with each breath. */
  const breathing = loop(
    [
      [0, 6],
      [0.25, 10],
      [0.9, 46],
    ],
    [
      [0, 46],
      [13.333, 50],
      [33.333, 46],
      [46.666, 50],
      [66.666, 46],
      [79.999, 50],
      [88, 46],
      [100, 46],
    ],
    [
      [c1 + 0.15, 46],
      [c1 + 0.75, 6],
    ],
  );
  // Breaths peak at 13.333, 46.666 and 79.999 percent in the arms and the trunk, 4 seconds apart:
  // 1.6 seconds in and 2.4 out, with the last one cut short at 88. The float runs from 22 to 84
  // percent, and the mat's `shade` falls and returns over the same span. At 84 the height is 0
  // again and the trunk sinks to -0.066 to take the landing. The peek sits at the top of the
  // float: the lids open at 49.5 and close by 56.5, while the eyes and head point down.
  return weekClip("wk-yoga", {
    name: "Yoga",
    note: "Breathes with closed eyes until he floats, peeks down, and comes to rest again.",
    duration,
    cycle: [c0, c1],
    items: [
      {
        model: "wk1-yoga-mat",
        x: 0,
        z: 0,
        keys: {
          shade: loop(
            [[0, 1]],
            [
              [0, 1],
              [22, 1],
              [45, 0],
              [67, 0],
              [84, 1],
              [100, 1],
            ],
          ),
        },
      },
    ],
    keys: {
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.2, 0.008],
          [0.8, low],
        ],
        [
          [0, low],
          [13.333, low + 0.009],
          [33.333, low],
          [46.666, low + 0.009],
          [66.666, low],
          [79.999, low + 0.009],
          [84, -0.066],
          [88, low],
          [100, low],
        ],
        [
          [c1 + 0.2, low],
          [c1 + 0.7, 0.01],
          [c1 + 0.95, 0],
        ],
      ),
      "root.y": loop(
        [[0, 0]],
        [
          [0, 0],
          [22, 0],
          [45, 0.076],
          [52, 0.068],
          [60, 0.078],
          [67, 0.07],
          [84, 0],
          [100, 0],
        ],
      ),
      "legL.strideX": steps(-1, 0.15, c1 + 0.25),
      "legR.strideX": steps(1, 0.25, c1 + 0.3),
      "legL.lift": hops(0.15, c1 + 0.25),
      "legR.lift": hops(0.25, c1 + 0.3),
      "armL.swing": onKnee,
      "armR.swing": onKnee,
      "armL.raise": breathing,
      "armR.raise": breathing,
      "head.pitch": loop(
        [
          [0, 0],
          [0.2, 5],
          [0.9, -1],
        ],
        [
          [0, -1],
          [13.333, -3],
          [33.333, 0],
          [46.666, -3],
          [50, 2.5],
          [56, 2.5],
          [62, -2],
          [80, -2],
          [84, 2],
          [90, -1],
          [100, -1],
        ],
        [[c1 + 0.6, 0]],
      ),
      "head.roll": loop(
        [[0.6, 0]],
        [
          [0, 0],
          [17, 2],
          [48, -1],
          [56, 0],
          [75, -2],
          [100, 0],
        ],
      ),
      "eyes.lidT": loop(
        [
          [0, 0],
          [0.5, 0],
          [0.95, 0.9],
        ],
        [
          [0, 0.9],
          [48, 0.9, "out"],
          [49.5, 0.25],
          [50.5, 0.35],
          [54.5, 0.33],
          [56.5, 0.9],
          [100, 0.9],
        ],
        [
          [c1 + 0.35, 0.9],
          [c1 + 0.6, 0],
        ],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.12, -0.04],
          [0.6, -0.04],
        ],
        [
          [0, 0],
          [49, 0],
          [50, -0.045],
          [55, -0.045],
          [57, 0],
          [100, 0],
        ],
      ),
    },
  });
}

/**
 * Two hops make one jack, so leg and arm patterns run over 1.2 seconds and height, crouch and eye
 * squash over 0.6. A time in a hop is half as many percent in a jack: airborne from 14 to 80
 * becomes 7 to 40, and 57 to 90 for the second hop.
 */
function jacks() {
  // Start and length come from the props' table, so a change there moves this clip too. `len` has
  // to be a whole number of 1.2 second jacks for the cycle to close; four of them take 4.8
  // seconds.
  const { c0, len } = JACKS;
  const duration = 6.5;
  const c1 = c0 + len;
  const loop = loopOf(c0, len);
  // These times belong with the window in `hops`, which also ends at c1 + 0.3. Change both
  // together.
  const amp = fade(0.35, c0, c1, c1 + 0.3);
  const hop = 0.6;
  // `from` lies after the lead keys of a joined channel: crouch and head pitch have their last one
  // at 0.4 and start hopping at 0.55. Their closing keys come at c1 + 0.5 or later, after the
  // window has ended.
  const hops = (pattern: readonly LoopFrame[], from: number) =>
    rep(pattern, { from: c0, period: hop, window: [from, c1 + 0.3], amp });
  /** One jack is two hops: out and in. */
  const jack = (pattern: readonly LoopFrame[]) =>
    rep(cyclic(pattern), { from: c0, period: 2 * hop, window: [c0, c1] });
  // Eye scales rest at 1, not 0, hence `about`. The eyes go wide and flat, 1.1 by 0.8, at 84
  // percent, just after the feet land at 80.
  const squash = (pattern: readonly LoopFrame[]) =>
    rep(cyclic(pattern), { from: c0, period: hop, window: [c0, c1], about: 1 });
  // The pattern starts and ends on raised(4), and the way out picks up that same value at c1, so
  // the arms don't jump on leaving the loop. They swing a little past the top, to 110 at 46
  // percent between two keys of 104.
  const raise = join(
    [
      [0, 6],
      [0.3, raised(-3)],
      [0.6, raised(4)],
    ],
    jack([
      [0, raised(4)],
      [6, raised(-3)],
      [38, raised(104)],
      [46, raised(110)],
      [56, raised(104)],
      [88, raised(-3)],
      [100, raised(4)],
    ]),
    [
      [c1, raised(4)],
      [c1 + 0.4, 6],
    ],
  );
  // Starts and ends at 0, the rest value, so it needs no keys for the way in or out. The arms come
  // forward by 8 just while they are overhead, from 38 to 56 percent.
  const swing = jack([
    [0, 0],
    [38, 8],
    [56, 8],
    [88, 0],
    [100, 0],
  ]);
  // The feet move sideways only between 7 and 40 and between 57 and 90 percent, while the body is
  // in the air; other times would make them slide on the floor. `sign` mirrors the legs, so L goes
  // to -0.075 when R goes to 0.075.
  const spread = (sign: 1 | -1): Keys =>
    jack(
      (
        [
          [0, 0],
          [7, 0],
          [23.5, 0.06],
          [40, 0.075],
          [57, 0.075],
          [73.5, 0.025],
          [90, 0],
          [100, 0],
        ] as const
      ).map(([p, value]): LoopFrame => [p, value * sign]),
    );
  // The feet lift highest half-way through each flight: (7 + 40) / 2 = 23.5 and (57 + 90) / 2 =
  // 73.5.
  const step = jack([
    [0, 0],
    [7, 0],
    [23.5, 0.012],
    [40, 0],
    [57, 0],
    [73.5, 0.012],
    [90, 0],
    [100, 0],
  ]);
  // With four jacks, each one fills 25 percent of the loop, so the glances start at 8, 33, 58 and
  // 83. The first holds from 11 to 14 percent, which is 44 to 56 percent of its jack, while the
  // arms are overhead. The last one is held longer, to 96, together with the raised lower lids.
  return weekClip("wk-jacks", {
    name: "Jumping jacks",
    note: "Four jumping jacks; a dot lights for each, and he looks up to count them.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-jacks-counter", hand: "head" }],
    keys: {
      "root.y": hops(
        [
          [0, 0],
          [14, 0, "out2"],
          [47, 0.07, "in2"],
          [80, 0],
          [100, 0],
        ],
        0.35,
      ),
      "trunk.crouch": join(
        [
          [0, 0],
          [0.4, -0.024, "out"],
        ],
        hops(
          cyclic([
            [0, -0.014],
            [8, -0.018],
            [18, 0.007],
            [47, 0],
            [78, 0.003],
            [90, -0.016],
          ]),
          0.55,
        ),
        [
          [c1 + 0.5, -0.018],
          [c1 + 0.8, 0],
        ],
      ),
      "armL.raise": raise,
      "armR.raise": raise,
      "armL.swing": swing,
      "armR.swing": swing,
      "legL.strideX": spread(-1),
      "legR.strideX": spread(1),
      "legL.lift": step,
      "legR.lift": step,
      "head.pitch": join(
        [
          [0, 0],
          [0.4, 4],
        ],
        hops(
          cyclic([
            [0, 3],
            [10, 4],
            [24, 0.5],
            [50, -2],
            [80, 0],
            [92, 3.5],
          ]),
          0.55,
        ),
        [
          [c1 + 0.6, 2],
          [c1 + 0.85, 0],
        ],
      ),
      "eyes.sx": squash([
        [0, 1],
        [76, 1],
        [84, 1.1],
        [94, 0.97],
        [100, 1],
      ]),
      "eyes.sy": squash([
        [0, 1],
        [76, 1],
        [84, 0.8],
        [94, 1.05],
        [100, 1],
      ]),
      "eyes.y": loop(
        [[0, 0]],
        [
          [0, 0],
          ...[8, 33, 58].flatMap((p): LoopFrame[] => [
            [p, 0],
            [p + 3, 0.036],
            [p + 6, 0.036],
            [p + 9, 0],
          ]),
          [83, 0],
          [86, 0.032],
          [96, 0.032],
          [100, 0],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [83, 0],
          [86, 0.5],
          [96, 0.5],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.05, 0.45, c1 + 0.3, c1 + 0.7),
    },
  });
}

/**
 * The clips are built once, when the module loads, and importers share the same objects.
 */
export const exercises = [lift(), yoga(), jacks()];
