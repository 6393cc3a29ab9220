/*
 * Pins the numbers that key lists, oscillations and clips give at a clip time, and the hand that
 * counts as main. The table passes each spec through sampleChannel, the clip test checks that a
 * whole pose is overwritten, and the last table goes through the clip's props.
 */
import { expect, test } from "vitest";
import { restPose } from "./channels.ts";
import { EASE, mainHand, sampleChannel, sampleClip } from "./sampling.ts";
import type { ChannelSpec, Clip, Mount } from "./types.ts";

const clip: Clip = {
  id: "a",
  name: "A",
  category: "move",
  duration: 1,
  loop: false,
  layers: {},
  keys: {},
};

// Each row holds a spec, a time and the expected value. In the ease row, 1.25 lies a quarter into
// the linear segment from 0 to 10, hence 2.5. The lone spline has zero tangents, so u = 0.25 gives
// 3/16 - 2/64 = 0.15625. The summed oscillations each add 1 to the rest value: |sin 270°|, and a
// triangle of 2 at half height.
test.each<[string, ChannelSpec, number, number]>([
  ["an empty list gives the rest value", [], 1, 6],
  ["one key holds everywhere", [[1, 3]], 9, 3],
  [
    "the first value holds before the keys",
    [
      [0, 2],
      [1, 10],
    ],
    -1,
    2,
  ],
  [
    "an ease shapes the segment after its key",
    [
      [0, 0, "in"],
      [1, 0, "linear"],
      [2, 10, "in"],
    ],
    1.25,
    2.5,
  ],
  [
    "two keys at one time give the later",
    [
      [0, 0],
      [1, 1],
      [1, 5],
      [2, 9],
    ],
    1,
    5,
  ],
  [
    "a lone spline segment has flat ends",
    [
      [-1, -9],
      [0, 0, "cr"],
      [1, 1],
      [2, 9],
    ],
    0.25,
    0.15625,
  ],
  [
    "a spline through a line stays on it",
    [
      [0, 0, "cr"],
      [1, 2, "cr"],
      [3, 6, "cr"],
      [4, 8],
    ],
    1.5,
    3,
  ],
  ["an oscillation adds to the rest value", { keys: [], osc: { amp: 0.05, f: 2 } }, 0.125, 6.05],
  [
    "oscillations add up",
    {
      osc: [
        { amp: 1, ph: 270, shape: "abs" },
        { amp: 2, ph: 45, shape: "tri" },
      ],
    },
    0,
    8,
  ],
  [
    "a keyed amplitude switches one off",
    {
      osc: {
        amp: [
          [1, 0],
          [2, 5],
        ],
      },
    },
    0.25,
    6,
  ],
])("%s", (_name, spec, t, expected) => {
  expect(sampleChannel(spec, t, 6)).toBeCloseTo(expected, 9);
});

test("every ease runs from 0 to 1, and only the back eases leave that range", () => {
  for (const [name, ease] of Object.entries(EASE)) {
    expect(ease(0)).toBeCloseTo(0);
    expect(ease(1)).toBeCloseTo(1);
    // Near the start inBack dips to about -0.046, and outBack mirrors it to about 1.046 at 0.8.
    expect([ease(0.2) < 0, ease(0.8) > 1]).toEqual([name === "inBack", name === "outBack"]);
  }
});

test("sampling a clip resets the channels that it does not key", () => {
  expect(sampleClip(clip, 0.5, { ...restPose(), "armL.raise": 90 })).toEqual(restPose());
});

test.each<[Mount[], string]>([
  [[], "r"],
  [["l", "head"], "l"],
  [["l", "r"], "r"],
])("the main hand of %j is %s", (hands, expected) => {
  expect(mainHand({ ...clip, props: hands.map((hand) => ({ kind: "mug", hand })) })).toBe(expected);
});
