/**
 * NAME     rides: bicycle, scooter and skateboard
 * PURPOSE  A ride moves by the same keys as Moxel on it.
 * SCOPE    Data only. Loops are in percent.
 */
import { BIKE, SCOOTER, SKATE } from "../../props/week/tables.ts";
import { D2R, smoothstep, TURN } from "../../rig/maths.ts";
import { sampleKeys } from "../../rig/sampling.ts";
import type { Keys } from "../../rig/types.ts";
import { at, crank, loopOf, sampled, shows, turned, turnKeys, weekClip } from "./keys.ts";

/**
 * Builds the bicycle clip in three stretches: getting on from 0 to c0, a repeating ride from c0 to
 * c1, and getting off after c1. The crank is worked out first, and both the pedals and the legs
 * are sampled from it, so the feet follow the pedals without leg keys of their own.
 */
function bike() {
  // All in seconds: the ride starts at 1.4, lasts 4.8, and the clip ends at 7.6. The fade in `on`
  // uses plain numbers, 6.82 and 7.06, which are c1 + 0.62 and c1 + 0.86. Changing c0 or len moves
  // the keys written from c1 but not those two, so they must be changed by hand or the feet leave
  // the pedals at the wrong moment.
  const [c0, len, duration] = [1.4, 4.8, 7.6];
  // 6.2 seconds. Getting-off keys are written as offsets from here, the last at c1 + 1.25 = 7.45,
  // which leaves 0.15 seconds of rest before the clip ends.
  const c1 = c0 + len;
  // Takes up to three lists: keys in seconds before the ride, keys in percent of the ride, and
  // keys in seconds after it. A list that has keys at 0 and 100 percent gives both the same value,
  // so that going from c1 back to c0 shows no jump. Keep the two equal when editing either.
  const loop = loopOf(c0, len);
  // Turns a percent of the ride into clip seconds, for events, which are timed in seconds. 64
  // percent is 1.4 + 0.64 * 4.8 = 4.472.
  const time = at(c0, len);
  // The seat of the motion: h is the level root.y holds from 0.8 until c1 + 0.6, while R and RZ
  // shape the foot path. Lift runs between 0 and 2R, and stride swings by RZ to either side of zl
  // or zr.
  const { h, R, RZ, zl, zr } = BIKE;
  // Turns per second. Over the 4.8 second ride this makes 4.8 / 1.2 = 4 whole turns, so the pedals
  // and feet are in the same place at c0 and c1. The body's dips use the same f, and their phase
  // is -60 degrees: at c0, 360 * f * 1.4 = 420, and 420 - 60 = 360, a full cycle. Changing len or
  // f needs a product that is still whole.
  const f = 1 / 1.2;
  // A function of time that gives the crank's position in turns, not degrees; `follow` multiplies
  // it by TURN to get the angle for sine and cosine. The end time, c1 + 0.6 = 6.8, comes just
  // before `on` begins to fade at 6.82, so the pedals have finished before the feet let go.
  const turns = crank({ th0: 0.75, ts: 0.8, c0, c1, te: c1 + 0.6, f });
  // The same keys go to the bike's `turn` and to root.yaw, so the two cannot drift apart. The turn
  // starts at 0.55, after the hop reaches its top at 0.5, and is over at c1 + 0.62, just as Moxel
  // leaves the pedals.
  const turn = turnKeys(0.55, 1.1, c1 + 0.1, c1 + 0.62);
  /** 1 while the feet are on the pedals. */
  const on = (t: number) => smoothstep(0.32, 0.52, t) * (1 - smoothstep(6.82, 7.06, t));
  // Makes leg keys for the whole clip from a function of the crank angle. Multiplying by `on`
  // brings each offset to zero while Moxel stands on the ground, and fades it in and out around
  // the hops. The legs use opposite signs, which puts them half a turn apart: at angle 0 the left
  // lift is 2R and the right is 0, and at half a turn they have changed places.
  const follow = (fn: (angle: number) => number) =>
    sampled((t) => on(t) * fn(TURN * turns(t)), 0, duration);
  /** Two dips in each turn of the crank, on the down-strokes. */
  const dips = (size: number) => ({
    f,
    ph: 360 * (1 - f * c0),
    shape: "abs" as const,
    amp: [
      [0.9, 0],
      [c0, size],
      [c1, size],
      [c1 + 0.5, 0],
    ] as Keys,
  });
  // The bell is one gesture spread over several tracks, so its times belong together. The right
  // arm prepares at 61 percent and strikes at 63.5, the bell starts to swing at 63, the sparkle
  // comes at 64, and the eyes look down from 60 to 67. Move one and the others must follow. When
  // getting on, the right arm runs 0.02 seconds behind the left, which keeps the two from moving
  // as one piece.
  return weekClip("wk-bike", {
    name: "Bike ride",
    note: "Hops onto the pedals, rides along looking at the view, rings the bell, and hops off.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-bike-helmet", hand: "head" }],
    items: [
      {
        model: "wk1-bike",
        x: 0,
        z: 0,
        keys: {
          turn,
          crank: sampled(turns, 0, duration),
          bell: loop(
            [[0, 0]],
            [
              [63, 0, "out"],
              [65, -16],
              [67.5, 13],
              [70, -8],
              [73, 4],
              [76, 0],
            ],
          ),
          go: [
            [0, 0],
            [0.7, 0],
            [c0, 1],
            [c1, 1],
            [c1 + 0.55, 0],
          ],
        },
      },
    ],
    events: [{ t: time(64), sym: "sparkle", at: "hand", dur: 0.8, n: 2 }],
    keys: {
      "root.y": [
        [0, 0],
        [0.3, 0, "out2"],
        [0.5, h + 0.016],
        [0.64, h - 0.004],
        [0.8, h],
        [c1 + 0.6, h, "out2"],
        [c1 + 0.72, h + 0.016, "in2"],
        [c1 + 0.9, 0],
      ],
      "root.yaw": turn,
      "legL.lift": follow((a) => R + R * Math.cos(a)),
      "legR.lift": follow((a) => R - R * Math.cos(a)),
      "legL.stride": follow((a) => zl + RZ * Math.sin(a)),
      "legR.stride": follow((a) => zr - RZ * Math.sin(a)),
      "trunk.crouch": {
        keys: [
          [0, 0],
          [0.14, 0],
          [0.28, -0.03, "out"],
          [0.44, 0.014],
          [0.62, -0.014],
          [0.85, 0],
          [c1 + 0.46, 0],
          [c1 + 0.6, -0.012, "out"],
          [c1 + 0.74, 0.01],
          [c1 + 0.95, -0.026],
          [c1 + 1.2, 0],
        ],
        osc: dips(-0.005),
      },
      "body.pitch": {
        keys: [
          [0, 0],
          [0.28, 3],
          [0.5, -2],
          [0.95, 7],
          [c0, 6],
          [c1, 6],
          [c1 + 0.3, -1.5],
          [c1 + 0.62, 2],
          [c1 + 0.95, 3],
          [c1 + 1.25, 0],
        ],
        osc: dips(0.8),
      },
      "armL.swing": [
        [0, 0],
        [0.2, -14, "out"],
        [0.52, 66],
        [0.75, 62],
        [c1 + 0.45, 62],
        [c1 + 0.58, 70, "inOut"],
        [c1 + 0.9, -6],
        [c1 + 1.2, 0],
      ],
      "armL.raise": [
        [0, 6],
        [0.24, 10],
        [0.52, 16],
        [0.75, 14],
        [c1 + 0.5, 14],
        [c1 + 0.9, 16],
        [c1 + 1.2, 6],
      ],
      "armR.swing": loop(
        [
          [0, 0],
          [0.22, -14, "out"],
          [0.54, 66],
          [0.77, 62],
        ],
        [
          [0, 62],
          [58, 62],
          [61, 66],
          [63.5, 56, "out"],
          [66.5, 61],
          [70, 62],
          [100, 62],
        ],
        [
          [c1 + 0.47, 62],
          [c1 + 0.6, 70, "inOut"],
          [c1 + 0.92, -6],
          [c1 + 1.22, 0],
        ],
      ),
      "armR.raise": loop(
        [
          [0, 6],
          [0.26, 10],
          [0.54, 16],
          [0.77, 14],
        ],
        [
          [0, 14],
          [58, 14],
          [61, 17],
          [63.5, 5, "out"],
          [66.5, 13],
          [70, 14],
          [100, 14],
        ],
        [
          [c1 + 0.52, 14],
          [c1 + 0.92, 16],
          [c1 + 1.22, 6],
        ],
      ),
      "head.yaw": loop(
        [
          [0, 0],
          [0.75, 0],
        ],
        [
          [0, 12],
          [36, 12],
          [42, -6],
          [52, -6],
          [60, 14],
          [67, 14],
          [74, 12],
          [100, 12],
        ],
        [[c1 + 0.5, 0]],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.16, 6],
          [0.45, 5],
          [0.85, 0],
        ],
        [
          [0, 1],
          [20, -1],
          [42, 1],
          [58, 3],
          [66, 5],
          [75, -1],
          [100, 1],
        ],
        [
          [c1 + 0.5, 5],
          [c1 + 0.85, 5],
          [c1 + 1.25, 0],
        ],
      ),
      "head.roll": loop(
        [[0.8, 0]],
        [
          [0, 0],
          [12, 2.5],
          [36, 2.5],
          [44, -2],
          [54, -2],
          [66, 4],
          [86, 3],
          [100, 0],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.x": loop(
        [
          [0, 0],
          [0.5, 0],
        ],
        [
          [0, 0.04],
          [33, 0.045],
          [38, -0.04],
          [50, -0.04],
          [56, 0.05],
          [75, 0.045],
          [100, 0.04],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.08, -0.045],
          [0.5, -0.045],
          [0.75, 0],
        ],
        [
          [0, 0.01],
          [30, 0.02],
          [56, 0],
          [60, -0.035],
          [67, -0.035],
          [73, 0.01],
          [100, 0.01],
        ],
        [
          [c1 + 0.35, -0.04],
          [c1 + 0.85, -0.04],
          [c1 + 1.15, 0],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [69, 0],
          [73, 0.45],
          [87, 0.45],
          [91, 0],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.05, 0.42, c1 + 0.75, c1 + 1.15),
    },
  });
}

/**
 * Builds the scooter clip. Moxel stands still on the deck, so there are no leg keys; the life
 * comes from one list of small heights that moves both the scooter and the body, with the head,
 * eyes and trunk reacting to the bump in it.
 */
function scooter() {
  // The ride starts at 1.3 seconds and the clip ends at 7.4. The throttle keys at 0.9 and 1.1 must
  // stay before c0, or the twist would fall inside the part that repeats.
  const [c0, len, duration] = [1.3, 4.8, 7.4];
  // 6.1 seconds. The last getting-off keys are at c1 + 1.25 = 7.35, so only 0.05 seconds are left
  // for any later key.
  const c1 = c0 + len;
  // The right arm does without this: its keys are plain seconds, holding 64 and 14 right through
  // the ride, so its ends match with no percent list.
  const loop = loopOf(c0, len);
  // Places the exhaust puffs at 25, 50 and 75 percent, which are 2.5, 3.7 and 4.9 seconds. The
  // first puff, at 0.9, is given directly in seconds because it falls before the ride.
  const time = at(c0, len);
  // Added to every value in `bumps` to make root.y, since the scooter's `bob` is measured from its
  // own rest while the body is measured from the ground. At the top of the bump the scooter is at
  // 0.036 and the body at h + 0.036.
  const { h } = SCOOTER;
  // The road joins after an even number of turns.
  const turns = crank({ ts: 0.8, c0, c1, te: c1 + 0.6, f: 8 / len });
  // Begins at 0.5, the moment root.y settles at h, and ends at c1 + 0.6, the moment the hop down
  // starts. The puffs use `turned` with no angle, to match this call, which gives none either.
  const turn = turnKeys(0.5, 1, c1 + 0.1, c1 + 0.6);
  /** The engine's putter, and a bump in the road. */
  const putter = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11].flatMap((i): [number, number][] => [
    [i * 6, 0],
    [i * 6 + 3, 0.006],
  ]);
  // Heights by percent of the ride, shared by `bob` and root.y so that the feet stay on the deck.
  // The putter's twelve pairs run from 0 to 69, and the bump takes over at 72; a thirteenth pair
  // would land on 72 and 75 and clash with it. After the bump the putter's rhythm returns at 88,
  // and the list ends at 0, as it began.
  const bumps = [
    ...putter,
    [72, 0, "out2"],
    [75, 0.036, "in2"],
    [79, -0.01],
    [82, 0.006],
    [85, 0],
    [88, 0.006],
    [91, 0],
    [94, 0.006],
    [97, 0],
    [100, 0],
  ] as const;
  // Two moments tie the tracks together. For the wave, the eyes go first at 29 percent, the head
  // has turned by 35, and the left arm swings between 41 and 57 before returning to the bar by 70.
  // For the bump at 75, the trunk starts to move at 71, the eyes widen at 74, and the body tips
  // forward at 81, after the landing. The mapping of `bumps` adds an ease only where the source
  // key has one.
  return weekClip("wk-moto", {
    name: "Scooter ride",
    note: "Steps onto the scooter, opens the throttle, waves to a friend, and takes a bump.",
    duration,
    cycle: [c0, c1],
    props: [{ kind: "wk1-moto-helmet", hand: "head" }],
    items: [
      {
        model: "wk1-scooter",
        x: 0,
        z: 0,
        keys: {
          turn,
          roll: sampled(turns, 0, duration),
          bob: loop(
            [
              [0, 0],
              [0.8, 0],
            ],
            bumps,
            [[c1 + 0.1, 0]],
          ),
          go: [
            [0, 0],
            [0.8, 0],
            [c0, 1],
            [c1, 1],
            [c1 + 0.5, 0],
          ],
        },
      },
    ],
    events: [0.9, time(25), time(50), time(75)].map(
      (t) => ({ t, fx: "puff", at: turned([0.16, 0.1, -0.74]), power: 0.4 }) as const,
    ),
    keys: {
      "root.y": loop(
        [
          [0, 0],
          [0.2, 0, "out2"],
          [0.36, h + 0.03, "in2"],
          [0.5, h],
        ],
        bumps.map(([p, value, ease]) => (ease ? [p, h + value, ease] : [p, h + value])),
        [
          [c1 + 0.6, h, "out2"],
          [c1 + 0.72, h + 0.03, "in2"],
          [c1 + 0.9, 0],
        ],
      ),
      "root.yaw": turn,
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.18, -0.028, "out"],
          [0.34, 0.012],
          [0.54, -0.024],
          [0.78, 0],
        ],
        [
          [0, 0],
          [71, -0.004, "out2"],
          [75, 0.014, "in2"],
          [80, -0.034],
          [87, 0.006],
          [92, 0],
          [100, 0],
        ],
        [
          [c1 + 0.44, 0],
          [c1 + 0.58, -0.014, "out"],
          [c1 + 0.72, 0.01],
          [c1 + 0.94, -0.03],
          [c1 + 1.2, 0],
        ],
      ),
      // Moxel is pressed back as it starts, and forward as it stops.
      "body.pitch": loop(
        [
          [0, 0],
          [0.18, 4],
          [0.5, 3],
          [0.8, 5, "out"],
          [1.02, -3],
        ],
        [
          [0, 4],
          [70, 4],
          [76, -1],
          [81, 8],
          [88, 4],
          [100, 4],
        ],
        [
          [c1 + 0.24, 9],
          [c1 + 0.55, 1],
          [c1 + 0.92, 4],
          [c1 + 1.25, 0],
        ],
      ),
      // Leans into a bend to the one side, then to the other.
      "body.roll": loop(
        [[0.9, 0]],
        [
          [0, 0],
          [10, -4],
          [22, -4],
          [34, 3],
          [58, 3],
          [68, 0],
          [100, 0],
        ],
      ),
      "armL.swing": loop(
        [
          [0, 0],
          [0.2, -12, "out"],
          [0.52, 68],
          [0.74, 64],
        ],
        [
          [0, 64],
          [31, 64],
          [35, 70, "inOut"],
          [40, 18],
          [60, 18],
          [66, 68],
          [70, 64],
          [100, 64],
        ],
        [
          [c1 + 0.5, 64],
          [c1 + 0.9, -8],
          [c1 + 1.2, 0],
        ],
      ),
      "armL.raise": loop(
        [
          [0, 6],
          [0.52, 17],
          [0.74, 14],
        ],
        [
          [0, 14],
          [31, 14],
          [35, 10, "out"],
          [41, 106],
          [45, 74],
          [49, 106],
          [53, 76],
          [57, 102],
          [60, 96],
          [66, 18],
          [70, 14],
          [100, 14],
        ],
        [
          [c1 + 0.55, 14],
          [c1 + 0.92, 18],
          [c1 + 1.22, 6],
        ],
      ),
      "armR.swing": [
        [0, 0],
        [0.22, -12, "out"],
        [0.55, 68],
        [0.77, 64],
        [c1 + 0.52, 64],
        [c1 + 0.93, -8],
        [c1 + 1.23, 0],
      ],
      "armR.raise": [
        [0, 6],
        [0.55, 17],
        [0.77, 14],
        // The wrist opens the throttle.
        [0.9, 9],
        [1.1, 14],
        [c1 + 0.57, 14],
        [c1 + 0.95, 18],
        [c1 + 1.25, 6],
      ],
      "head.yaw": loop(
        [[0.7, 0]],
        [
          [0, 8],
          [26, 8],
          [35, -44],
          [58, -44],
          [67, 8],
          [100, 8],
        ],
        [[c1 + 0.5, 0]],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.14, 7],
          [0.44, 7],
          [0.8, 2, "out"],
          [1, -4],
        ],
        [
          [0, 0],
          [36, 0],
          [44, -3],
          [58, -3],
          [71, 2],
          [76, -5],
          [82, 7],
          [90, 0],
          [100, 0],
        ],
        [
          [c1 + 0.26, 5],
          [c1 + 0.55, 2],
          [c1 + 0.9, 6],
          [c1 + 1.25, 0],
        ],
      ),
      "head.roll": loop(
        [[0.9, 0]],
        [
          [0, 0],
          [12, 5],
          [24, 5],
          [36, -6],
          [58, -6],
          [68, 0],
          [100, 0],
        ],
      ),
      "eyes.x": loop(
        [[0.6, 0]],
        [
          [0, 0.04],
          [24, 0.04],
          [29, -0.07],
          [56, -0.05],
          [62, 0.04],
          [100, 0.04],
        ],
        [[c1 + 0.4, 0]],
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
          [66, 0],
          [69, -0.03],
          [74, 0.02],
          [82, 0],
          [100, 0],
        ],
        [
          [c1 + 0.45, -0.04],
          [c1 + 0.85, -0.04],
          [c1 + 1.15, 0],
        ],
      ),
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [71, 1, "out"],
          [74, 1.2],
          [79, 0.7],
          [84, 1],
          [100, 1],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [38, 0],
          [43, 0.5],
          [59, 0.5],
          [64, 0],
          [84, 0],
          [88, 0.4],
          [95, 0.4],
          [99, 0],
          [100, 0],
        ],
      ),
      "propH.show": shows(0.05, 0.42, c1 + 0.7, c1 + 1.1),
    },
  });
}

/** The board's tail end, about which it pops, and the edges of the feet that it lifts. */
const TAIL_X = -0.33;
/**
 * This foot carries the body: its lift goes into root.y. It stands 0.27 from the tail, so a deck
 * tilted by 24 degrees raises it by 0.27 * sin 24, about 0.11.
 */
const BACK_FOOT_X = -0.06;
/**
 * Stands 0.5 from the tail, so the same 24 degrees raise it by about 0.2. The right leg is given
 * only the part beyond the back foot's lift, about 0.09, because root.y has already raised the
 * whole body by the rest.
 */
const FRONT_FOOT_X = 0.17;

/**
 * Builds the skateboard clip. The board's height and tilt are keyed first, then the body's height
 * and the front leg's lift are computed from them, so a change to the pop carries the feet with
 * it. The trunk, arms and head are keyed by hand and have to be retimed separately.
 */
function skateboard() {
  // The ride starts at 1.2 seconds and the clip ends at 7.2. No key may come later than c1 + 1.2,
  // which head.pitch already uses.
  const [c0, len, duration] = [1.2, 4.8, 7.2];
  // 6 seconds. The step down starts at c1 + 0.62, after the turn back has finished at c1 + 0.6.
  const c1 = c0 + len;
  // Also makes `rise` and `pitch`, whose results are used twice: as the board's keys, and as input
  // to `sampleKeys`, which reads them at a time in clip seconds rather than percent.
  const loop = loopOf(c0, len);
  // Gives the bounds of the sampled stretch as well as the event times: 50 percent is 3.6 seconds
  // and 76 percent is 4.848.
  const time = at(c0, len);
  // The body's level on the deck at rest. During the pop, root.y is this plus `air`, which is 0 at
  // both ends of the sampled stretch, so it meets the plain h keys on either side without a step.
  const { h } = SKATE;
  // The road joins after a multiple of four turns.
  const turns = crank({ ts: 0.75, c0, c1, te: c1 + 0.55, f: 16 / len });
  // Riding side-on, Moxel turns to look ahead.
  const turn = turnKeys(0.5, 1, c1 + 0.05, c1 + 0.6, -40);
  // Height of the whole board. It leaves the ground at 56.5 percent, two percent after the tilt
  // begins, so the tail is pressed first and the jump follows. It is back to 0 at 72, together
  // with the tilt.
  const rise = loop(
    [[0, 0]],
    [
      [0, 0],
      [56.5, 0, "out2"],
      [64, 0.3, "in2"],
      [72, 0],
      [100, 0],
    ],
  );
  // Tilt in degrees, positive with the front end up. It peaks at 24, levels out at 64 where `rise`
  // is highest, and dips to -7 before landing. `lifted` counts a negative tilt as 0, so that dip
  // moves the board but neither foot.
  const pitch = loop(
    [[0, 0]],
    [
      [0, 0],
      [54.5, 0, "out"],
      [57.5, 24],
      [64, 0],
      [69, -7],
      [72, 0],
      [100, 0],
    ],
  );
  /** How far the pop lifts the deck at a place along the board. */
  const lifted = (x: number, t: number) =>
    (x - TAIL_X) * Math.sin(Math.max(0, sampleKeys(pitch, t)) * D2R);
  // Body height above the deck's rest level: the board's own rise plus what the tilt adds under
  // the back foot. At 55 percent only the tilt counts; at 64 the tilt is 0 and the result is the
  // full 0.3.
  const air = (t: number) => sampleKeys(rise, t) + lifted(BACK_FOOT_X, t);
  // The -40 given to `turned` for the puff must match the -40 in `turn`, or the dust appears away
  // from the board. The puff is at 72 percent, when both rise and tilt reach 0. Root height and
  // leg lift are sampled every 0.04 seconds from 50 or 52 to 76 percent, wide enough to hold the
  // whole pop from 54.5 to 72; a longer or earlier pop needs wider bounds, or the feet part from
  // the deck.
  return weekClip("wk-skate", {
    name: "Skateboarding",
    note: "Carves left and right with his arms out, pops the board, lands it, and is proud.",
    duration,
    cycle: [c0, c1],
    items: [
      {
        model: "wk1-skateboard",
        x: 0,
        z: 0,
        keys: {
          turn,
          rise,
          pitch,
          roll: sampled(turns, 0, duration),
          go: [
            [0, 0],
            [0.7, 0],
            [c0, 1],
            [c1, 1],
            [c1 + 0.5, 0],
          ],
        },
      },
    ],
    events: [
      { t: time(72), fx: "puff", at: turned([-0.2, 0.04, 0.12], -40), power: 0.5 },
      { t: time(78), sym: "sparkle", at: "headR", dur: 0.9, n: 2 },
    ],
    keys: {
      "root.y": [
        [0, 0],
        [0.22, 0, "out2"],
        [0.38, h + 0.03, "in2"],
        [0.52, h],
        ...sampled((t) => h + air(t), time(50), time(76), 0.04),
        // Late, since the board lies where Moxel lands.
        [c1 + 0.62, h, "out2"],
        [c1 + 0.8, h + 0.07, "in2"],
        [c1 + 1.02, 0],
      ],
      "root.yaw": turn,
      "legR.lift": [
        [time(50), 0],
        ...sampled(
          (t) => lifted(FRONT_FOOT_X, t) - lifted(BACK_FOOT_X, t),
          time(52),
          time(76),
          0.04,
        ),
      ],
      "trunk.crouch": loop(
        [
          [0, 0],
          [0.2, -0.03, "out"],
          [0.36, 0.014],
          [0.56, -0.03],
          [0.8, -0.016],
        ],
        [
          [0, -0.02],
          [12, -0.034],
          [24, -0.02],
          [36, -0.034],
          [47, -0.02],
          [54, -0.07, "out"],
          [58, 0.03],
          [66, -0.03],
          [71.5, -0.01, "out"],
          [75, -0.07],
          [82, 0.02],
          [90, 0],
          [100, -0.02],
        ],
        [
          [c1 + 0.55, -0.02, "out"],
          [c1 + 0.72, 0.012],
          [c1 + 0.94, -0.03],
          [c1 + 1.18, 0],
        ],
      ),
      "body.roll": loop(
        [
          [0, 0],
          [0.56, 0],
        ],
        [
          [0, 0],
          [12, -9],
          [26, 0],
          [37, 9],
          [50, 2],
          [54, 6],
          [58, -6],
          [66, 2],
          [75, 4],
          [84, -4],
          [93, 0],
          [100, 0],
        ],
      ),
      "body.pitch": loop(
        [[0.8, 0]],
        [
          [0, 4],
          [12, 8],
          [26, 4],
          [37, -4],
          [50, 3],
          [55, 9],
          [60, 0],
          [75, 8],
          [83, -3],
          [94, 4],
          [100, 4],
        ],
        [[c1 + 0.6, 0]],
      ),
      "armL.raise": loop(
        [
          [0, 6],
          [0.22, 2, "out"],
          [0.42, 70],
          [0.7, 50],
        ],
        [
          [0, 62],
          [13, 84],
          [27, 62],
          [38, 40],
          [49, 55],
          [55, 12, "out"],
          [60, 90],
          [71, 84],
          [76, 34, "out"],
          [82, 84],
          [92, 80],
          [100, 62],
        ],
        [
          [c1 + 0.6, 50, "out"],
          [c1 + 0.78, 70],
          [c1 + 1.1, 6],
        ],
      ),
      "armR.raise": loop(
        [
          [0, 6],
          [0.24, 2, "out"],
          [0.44, 70],
          [0.72, 50],
        ],
        [
          [0, 62],
          [13, 40],
          [27, 62],
          [38, 84],
          [49, 55],
          [55.5, 12, "out"],
          [60.5, 90],
          [71, 84],
          [76.5, 34, "out"],
          [82.5, 84],
          [92, 80],
          [100, 62],
        ],
        [
          [c1 + 0.62, 50, "out"],
          [c1 + 0.8, 70],
          [c1 + 1.12, 6],
        ],
      ),
      "head.yaw": loop(
        [[0.5, 0]],
        [
          [0, 52],
          [54, 52],
          [72, 52],
          [79, 30],
          [91, 30],
          [97, 52],
          [100, 52],
        ],
        [[c1 + 0.55, 0]],
      ),
      "head.roll": loop(
        [[0.7, 0]],
        [
          [0, 0],
          [13, 6],
          [27, 0],
          [38, -6],
          [50, 0],
          [79, 0],
          [84, 5],
          [91, 5],
          [98, 0],
          [100, 0],
        ],
      ),
      "head.pitch": loop(
        [
          [0, 0],
          [0.14, 7],
          [0.44, 6],
          [0.8, 0],
        ],
        [
          [0, 0],
          [50, 0],
          [55, 7, "out"],
          [60, -5],
          [68, 6],
          [75, 8],
          [82, -6],
          [91, -5],
          [98, 0],
          [100, 0],
        ],
        [
          [c1 + 0.5, 5],
          [c1 + 0.9, 6],
          [c1 + 1.2, 0],
        ],
      ),
      "eyes.x": loop(
        [[0.45, 0]],
        [
          [0, 0.05],
          [72, 0.05],
          [76, 0],
          [91, 0],
          [95, 0.05],
          [100, 0.05],
        ],
        [[c1 + 0.4, 0]],
      ),
      "eyes.y": loop(
        [
          [0, 0],
          [0.08, -0.045],
          [0.44, -0.045],
          [0.7, 0],
        ],
        [
          [0, 0],
          [48, 0],
          [52, -0.04],
          [57, 0.02],
          [65, -0.045],
          [73, -0.03],
          [78, 0],
          [100, 0],
        ],
        [
          [c1 + 0.4, -0.04],
          [c1 + 0.85, -0.04],
          [c1 + 1.15, 0],
        ],
      ),
      "eyes.sy": loop(
        [[0, 1]],
        [
          [0, 1],
          [55, 1, "out"],
          [59, 1.2],
          [70, 1.15],
          [74, 0.72],
          [79, 1],
          [100, 1],
        ],
      ),
      "eyes.lidB": loop(
        [[0, 0]],
        [
          [0, 0],
          [77, 0],
          [81, 0.5],
          [92, 0.5],
          [96, 0],
          [100, 0],
        ],
      ),
    },
  });
}

/**
 * The three clips are built once, when the module loads. This has to stay below the foot and tail
 * constants: `skateboard` reads them while it runs, and a `const` read before its declaration
 * throws.
 */
export const rides = [bike(), scooter(), skateboard()];
