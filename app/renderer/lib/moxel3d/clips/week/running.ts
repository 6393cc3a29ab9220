/**
 * NAME     running: the morning run
 * PURPOSE  Moxel jogs on the spot; the wind tells that he gets along.
 * SCOPE    Data only. Loops are in percent.
 */
import type { Keys } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";
import { onRide } from "./rides.ts";
import { fade, join, loopOf, pump, rep, running, shows, STRIDE_S, weekClip } from "./keys.ts";

/** The head answers the steps. */
const NOD: readonly LoopFrame[] = [
  [0, 2.5],
  [13, 4.5],
  [27, 1],
  [50, 2.5],
  [63, 4.5],
  [77, 1],
];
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

function run() {
  const [c0, len, duration] = [0.8, 3.2, 5];
  const c1 = c0 + len;
  const loop = loopOf(c0, len);
  // In full swing a little beyond the loop: a key on either side of it shapes its ends.
  const amp = fade(0.25, c0 - 0.15, c1 + 0.07, c1 + 0.55);
  const jog = running(c0, 0.25, c1 + 0.55, amp);
  const strides = (pattern: readonly LoopFrame[], from: number) =>
    rep(pattern, { from: c0, period: STRIDE_S, window: [from, c1 + 0.55], amp });
  const arm = (late: number): Keys =>
    join(
      [
        [0, 0],
        [0.2, -16],
      ],
      strides(pump(late), 0.35),
    );
  const raise: Keys = [
    [0, 6],
    [0.3, 10],
    [0.7, 12],
    [c1, 12],
    [c1 + 0.6, 6],
  ];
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
    ).map(([t, at]) => ({ t, fx: "puff", at: onRide(at, RUN_YAW), power: 0.22 }) as const),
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

export const runs = [run()];
