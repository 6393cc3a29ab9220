/**
 * NAME     vehicles: a drive in the convertible and a flight in the balloon
 * PURPOSE  The vehicle and Moxel rise and turn by the same keys.
 * SCOPE    Data only. Loops are in percent.
 */
import { CAR } from "../../props/week/tables.ts";
import { r4 } from "../../rig/maths.ts";
import type { Keys } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";
import { at, crank, loopOf, raised, sampled, shows, turnKeys, turned, weekClip } from "./keys.ts";

/** Degrees that an arm swings for each degree of the steering wheel, so that the hand stays on it. */
const ARM_PER_STEER = 1.54;

/**
 * Moxel climbs in, the car turns and drives, and the end runs the same way backwards. Three lists
 * are shared between car and rider, so that a change to a bump or a bend reaches both.
 */
function car() {
  // The loop runs from 1 s to 7 s. The latest keys lie at c1 + 1.15 = 8.15 s, just inside the
  // duration of 8.2 s; a longer ending needs a longer clip.
  const [c0, len, duration] = [1, 6, 8.2];
  const c1 = c0 + len;
  // Lead-in and ending are in clip seconds and the frames between them in percent. One percent is
  // 0.06 s here.
  const loop = loopOf(c0, len);
  // Places the two puffs in the loop: 0.4% is 1.024 s, just after the car gets going, and 50% is 4
  // s.
  const time = at(c0, len);
  // The height of the seat for Moxel's root. It is reached at 0.4 s and left after c1 + 0.6, and
  // the bumps are added to it.
  const { h } = CAR;
  // Drives the yaw of the car and of the root alike. The turn starts at 0.45 s, after the climb
  // ends at 0.4 s, and is over by c1 + 0.6, when Moxel starts to step down. Both turns lie outside
  // the loop, so the heading is the same at its two ends.
  const turn = turnKeys(0.45, 0.95, c1 + 0.05, c1 + 0.6);
  // The wheels start before the loop and stop after it, so they are already rolling at the seam.
  // The item needs keys, which is why the motion is sampled over the whole clip.
  const turns = crank({ ts: 0.5, c0, c1, te: c1 + 0.6, f: 1 });
  // Three bumps, each lower than the last: 0.024, 0.018 and 0.012. The car takes them as they are
  // and the root takes them on top of the seat height, so at 20%, or 2.2 s, both stand 0.024
  // higher and Moxel stays in the seat. The crouch has frames of its own that sink a little later,
  // at 23%, 55% and 84%; they must be moved by hand when a bump moves.
  const bump: readonly LoopFrame[] = [
    [0, 0],
    [18, 0],
    [20, 0.024],
    [22.5, -0.006],
    [25, 0],
    [50, 0],
    [52, 0.018],
    [54.5, -0.005],
    [57, 0],
    [78, 0],
    [80.5, 0.012],
    [83, 0],
    [100, 0],
  ];
  // Degrees of the steering wheel. The car, both arms and the roll of the body read this list, and
  // it starts and ends at 0 so that those tracks close at the seam.
  const steer: readonly LoopFrame[] = [
    [0, 0],
    [14, -6],
    [30, 3],
    [44, 0],
    [66, 5],
    [84, -3],
    [100, 0],
  ];
  // The side turns the sign, so one hand goes up as the other comes down. With the wheel at -6 the
  // right arm stands at 70 + 1.54 * 6 = 79.24 and the left at 70 - 9.24 = 60.76. With the wheel
  // straight both are at 70, the value that the lead-in ends on and the ending starts from, so the
  // hands take and leave the wheel without a jump.
  const steering = (side: 1 | -1): Keys =>
    loop(
      [
        [0, 0],
        [0.25, -6],
        [0.6, 74, "out"],
        [0.85, 70],
      ],
      steer.map(([p, value]) => [p, r4(70 - side * ARM_PER_STEER * value)]),
      [
        [c1 + 0.45, 70],
        [c1 + 0.8, -4],
        [c1 + 1.05, 0],
      ],
    );
  // Keeps both arms close, at 2, from 0.62 s until c1 + 0.5. The steering lets go at c1 + 0.45,
  // and the arms spread to 12 as they swing down, before they come to rest at 6.
  const hold: Keys = [
    [0, 6],
    [0.3, 9],
    [0.62, 2],
    [c1 + 0.5, 2],
    [c1 + 0.8, 12],
    [c1 + 1.08, 6],
  ];
  // The body leans into the bends by 0.35 of the steering, so -6 gives a roll of -2.1. Most tracks
  // come back to their first value at 100%, and that value need not be 0: the eyes begin and end
  // at 0.03. The tree is different, since it runs from 0 to 1 at an even pace and starts again at
  // 0 with the next round, so the model has to look alike at both ends. The starting and stopping
  // jolts of the body lie outside the loop and are not repeated with it.
  return weekClip("wk-car", {
    name: "Sunday drive",
    note: "Steps into the convertible, drives over three bumps, and admires a tree on the way.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-drive-scarf", hand: "head" }],
    items: [
      {
        model: "wk1-convertible",
        x: 0,
        z: 0,
        keys: {
          turn,
          roll: sampled(turns, 0, duration, 0.1),
          bob: loop([[0, 0]], bump),
          steer: loop([[0, 0]], steer),
          tree: [
            [c0, 0, "linear"],
            [c1, 1],
          ],
          go: [
            [0, 0],
            [0.5, 0],
            [c0, 1],
            [c1, 1],
            [c1 + 0.55, 0],
          ],
        },
      },
    ],
    events: [time(0.4), time(50)].map(
      (t) => ({ t, fx: "puff", at: turned([0.24, 0.12, -0.9]), power: 0.5 }) as const,
    ),
    keys: {
      "root.y": loop(
        [
          [0, 0],
          [0.2, 0],
          [0.4, h],
        ],
        bump.map(([p, value]) => [p, r4(h + value)]),
        [
          [c1 + 0.6, h],
          [c1 + 0.9, 0],
        ],
      ),
      "root.yaw": turn,
      "armL.swing": steering(-1),
      "armR.swing": steering(1),
      "armL.raise": hold,
      "armR.raise": hold,
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.18, -0.022, "out"],
          [0.36, 0.01],
          [0.55, -0.016],
          [0.8, 0],
        ],
        [
          [0, 0],
          [19, 0.006],
          [23, -0.02],
          [28, 0.004],
          [33, 0],
          [51, 0.005],
          [55, -0.015],
          [60, 0.003],
          [64, 0],
          [80, 0.003],
          [84, -0.01],
          [89, 0],
          [100, 0],
        ],
        [
          [c1 + 0.55, 0],
          [c1 + 0.68, 0.01],
          [c1 + 0.92, -0.022],
          [c1 + 1.15, 0],
        ],
      ),
      "body.pitch": [
        [0, 0],
        [0.2, 3],
        [0.5, 2],
        // Pressed into the seat as the car starts, thrown forward as it stops.
        [0.78, -3],
        [c0, 0],
        [c1, 0],
        [c1 + 0.35, 3.5],
        [c1 + 0.65, -1],
        [c1 + 0.95, 1.5],
        [c1 + 1.15, 0],
      ],
      "body.roll": loop(
        [[0.9, 0]],
        steer.map(([p, value]) => [p, r4(0.35 * value)]),
        [[c1 + 0.4, 0]],
      ),
      "head.yaw": loop(
        [[0.8, 0]],
        [
          [0, 0],
          [15, 8],
          [26, 8],
          [38, -4],
          [46, -4],
          [56, 0],
          [100, 0],
        ],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.16, 6],
          [0.5, 5],
          [0.85, 0],
        ],
        [
          [0, 0],
          [15, -4],
          [20, -6],
          [24, -1],
          [36, -4],
          [46, -2],
          [54, 3],
          [60, 0],
          [84, -3],
          [94, -3],
          [100, 0],
        ],
        [
          [c1 + 0.35, 4],
          [c1 + 0.6, 0],
          [c1 + 0.9, 5],
          [c1 + 1.15, 0],
        ],
      ),
      "head.roll": loop(
        [[0.8, 0]],
        [
          [0, 0],
          [18, 3],
          [30, 0],
          [42, -5],
          [54, 0],
          [84, 5],
          [94, 5],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0.6, 0]],
        [
          [0, 0.03],
          [12, 0.03],
          [16, 0.085],
          [24, 0.085],
          [33, -0.035],
          [48, -0.035],
          [56, 0.02],
          [100, 0.03],
        ],
        [[c1 + 0.35, 0]],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.08, -0.045],
          [0.45, -0.045],
          [0.7, 0],
        ],
        [
          [0, 0],
          [12, 0],
          [16, 0.025],
          [24, 0.025],
          [36, 0.02],
          [48, 0.01],
          [56, 0],
          [100, 0],
        ],
        [
          [c1 + 0.45, -0.035],
          [c1 + 0.85, -0.035],
          [c1 + 1.1, 0],
        ],
      ),
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [12, 1],
          [16, 1.12],
          [20, 1.12],
          [27, 1],
          [100, 1],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [81, 0],
          [85, 0.45],
          [93, 0.45],
          [97, 0],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.05, 0.4, c1 + 0.6, c1 + 1),
    },
  });
}

/**
 * Basket and rider share the rise, and the hands rest on the rim except while the right one waves.
 * The arms therefore use a few common heights, which have to change together.
 */
function balloon() {
  // The loop runs from 1 s to 9 s, so one percent is 0.08 s. The hands are back at rest at c1 +
  // 0.85 = 9.85 s, just before the end.
  const [c0, len, duration] = [1, 8, 10];
  const c1 = c0 + len;
  const loop = loopOf(c0, len);
  // Waits on the ground until 8%, or 1.64 s, is highest at 46%, or 4.68 s, and sinks again for the
  // rest of the loop. It starts and ends at 0, so the balloon needs no landing after c1. The root
  // takes the same list; with a copy of its own Moxel could drift out of the basket.
  const rise: readonly LoopFrame[] = [
    [0, 0],
    [8, 0],
    [46, 0.05],
    [100, 0],
  ];
  // The resting height of the hands. The lead-in ends on it, the loop starts and ends on it, and
  // the ending starts from it.
  const rim = raised(65);
  // Four more than at rest, held from 16% to 38% while the body is tipped forward by 5 and the
  // head by 12 to look down.
  const leaning = raised(69);
  // The arms first drop to 3, then reach a little above the rim at 0.72 s and settle on it at 0.92
  // s, before the loop begins. The first two values are plain key values and the others go through
  // raised, so the two sorts must not be mixed up.
  const onto: Keys = [
    [0, 6],
    [0.35, 3, "out"],
    [0.72, raised(72)],
    [0.92, rim],
  ];
  // Repeats the resting height at c1 + 0.2 so that the hands stay on the rim until then; without
  // that key they would start to sink as soon as the loop ends.
  const off: Keys = [
    [c1 + 0.2, rim, "inOut"],
    [c1 + 0.6, 2],
    [c1 + 0.85, 6],
  ];
  // The flame swells at 2% and again at 8%, the frame on which the rise begins, so the blast comes
  // before the lift. Both arms share their frames up to 44%; then the left stays on the rim while
  // the right waves between 78 and 110, one sweep in 4% or 0.32 s, and is back on the rim at 80%.
  // The clouds run from 0 to 1 and start anew with each round, one evenly and one with a sine
  // ease, so the model has to look alike at 0 and 1.
  return weekClip("wk-balloon", {
    name: "Hot-air balloon",
    note: "Gives the burner a blast, floats up, looks down over the rim, and waves to the ground.",
    duration,
    cycle: [c0, c1],
    items: [
      {
        model: "wk1-balloon",
        x: 0,
        z: 0,
        keys: {
          rise: loop([[0, 0]], rise),
          flame: loop(
            [[0, 0.9]],
            [
              [0, 0.9],
              [2, 2.1],
              [5, 1.7],
              [8, 2.2],
              [13, 1],
              [50, 0.8],
              [100, 0.9],
            ],
          ),
          cloud: [
            [c0, 0, "linear"],
            [c1, 1],
          ],
          cloudhi: [
            [c0, 0, "sine"],
            [c1, 1],
          ],
        },
      },
    ],
    keys: {
      "root.y": loop([[0, 0]], rise),
      "armL.raise": loop(
        onto,
        [
          [0, rim],
          [12, rim],
          [16, leaning],
          [38, leaning],
          [44, rim],
          [100, rim],
        ],
        off,
      ),
      "armR.raise": loop(
        onto,
        [
          [0, rim],
          [12, rim],
          [16, leaning],
          [38, leaning],
          [44, rim],
          [49, raised(100)],
          [53, raised(110)],
          [57, raised(78)],
          [61, raised(110)],
          [65, raised(78)],
          [69, raised(108)],
          [73, raised(96)],
          [80, rim],
          [100, rim],
        ],
        off,
      ),
      "armR.swing": loop(
        [[0, 0]],
        [
          [0, 0],
          [44, 0],
          [49, 14],
          [73, 14],
          [80, 0],
          [100, 0],
        ],
      ),
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.3, -0.016],
          [0.7, 0.008],
        ],
        [
          [0, 0],
          [4, -0.014, "out"],
          [11, 0.012],
          [17, -0.008],
          [38, -0.008],
          [47, 0.014],
          [74, 0.01],
          [82, -0.012],
          [90, 0],
          [100, 0],
        ],
        [
          [c1 + 0.4, -0.014],
          [c1 + 0.8, 0],
        ],
      ),
      "body.pitch": loop(
        [
          [0, 0],
          [0.4, -3],
          [0.8, -1],
        ],
        [
          [0, 0],
          [5, -3],
          [11, -2],
          [16, 5],
          [38, 5],
          [45, 0],
          [100, 0],
        ],
      ),
      "body.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [18, -1.5],
          [28, 1.5],
          [42, 0],
          [50, 2.4],
          [73, 2.4],
          [81, 0],
          [100, 0],
        ],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.3, -9],
          [0.62, -9],
          [0.95, 0],
        ],
        [
          [0, 0],
          [4.5, -11],
          [10, -9],
          [16, 12],
          [38, 12],
          [46, 2],
          [54, 4],
          [73, 4],
          [82, -2],
          [92, 0],
          [100, 0],
        ],
      ),
      "head.yaw": loop(
        [[0, 0]],
        [
          [0, 0],
          [16, 0],
          [20, -10],
          [26, -10],
          [32, 12],
          [38, 12],
          [46, 0],
          [100, 0],
        ],
      ),
      "head.roll": loop(
        [[0, 0]],
        [
          [0, 0],
          [46, 0],
          [52, 7],
          [73, 7],
          [82, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0, 0]],
        [
          [0, 0],
          [15, 0],
          [18, -0.05],
          [25, -0.05],
          [30, 0.05],
          [38, 0.05],
          [44, 0],
          [100, 0],
        ],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.18, 0.07],
          [0.6, 0.07],
          [0.85, 0],
        ],
        [
          [0, 0],
          [2, 0],
          [4, 0.07],
          [9, 0.07],
          [15, -0.07],
          [40, -0.07],
          [46, -0.03],
          [73, -0.03],
          [80, 0],
          [100, 0],
        ],
      ),
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [1, 1, "out"],
          [3, 1.14],
          [5, 1.14],
          [11, 1],
          [100, 1],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [48, 0],
          [53, 0.5],
          [72, 0.5],
          [78, 0],
          [100, 0],
        ],
      ),
    },
  });
}

/**
 * Both clips are built once, when the module is loaded, and keep this order.
 */
export const vehicles = [car(), balloon()];
