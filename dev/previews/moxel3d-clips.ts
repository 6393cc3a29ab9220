/**
 * NAME     moxel3d-clips: the clips that the 3D viewer offers
 * PURPOSE  The viewer and the clip check read one list.
 * SCOPE    Exports CLIPS, by family.
 */
import type { Clip } from "#page/lib/moxel3d/rig/index.ts";

const hello: Clip = {
  id: "hello",
  name: "Hello",
  category: "talk",
  duration: 2.4,
  loop: false,
  layers: { breath: true, blink: true },
  keys: {
    "armR.raise": [
      [0, 6],
      [0.2, 0, "out"],
      [0.6, 104],
      [1.7, 104],
      [2.1, 6],
    ],
    "armR.swing": {
      osc: {
        f: 3,
        amp: [
          [0.5, 0],
          [0.7, 22],
          [1.5, 22],
          [1.7, 0],
        ],
      },
    },
    "head.roll": [
      [0, 0],
      [0.5, -9],
      [1.7, -9],
      [2.2, 0],
    ],
    "eyes.lidB": [
      [0, 0],
      [0.5, 0.8],
      [1.7, 0.8],
      [2, 0],
    ],
    "trunk.crouch": [
      [0, 0],
      [0.2, -0.03],
      [0.5, 0.01],
      [0.8, 0],
    ],
  },
  events: [{ t: 0.5, sym: "heart", dur: 1.4 }],
};

export const CLIPS: Readonly<Record<string, readonly Clip[]>> = { talk: [hello] };
