/**
 * NAME     held: the dumbbell, the walking pole and the stick over the campfire
 * PURPOSE  What Moxel holds at sport and outdoors.
 * SCOPE    Prop kinds, built around the R palm.
 */
import { lerp, smoothstep } from "../../rig/maths.ts";
import type { PropKind } from "../registry.ts";
import { frac, vis } from "./shapes.ts";
import { CAMP } from "./tables.ts";

export const dumbbell: PropKind = {
  mount: "hand",
  points: [
    [-0.09, -0.035, 0, 0.065],
    [0.09, -0.035, 0, 0.065],
  ],
  build(kit) {
    const { steel, yellow } = kit.COLORS;
    // A quarter turn about z lays the cylinders, which stand along y, across the palm along x.
    const across = { rot: [0, 0, 90] };
    return kit.group(
      [
        kit.cyl(0.013, 0.013, 0.2, steel, { ...across, metal: 0.5 }),
        ...[-1, 1].flatMap((side) => [
          kit.cyl(0.06, 0.06, 0.034, yellow, { ...across, at: [0.06 * side, 0, 0] }),
          kit.cyl(0.02, 0.02, 0.02, steel, { ...across, at: [0.092 * side, 0, 0] }),
        ]),
      ],
      { at: [0, -0.035, 0] },
    );
  },
};

/**
 * The group's offset moves the parts by 0.02 along z, while the points carry that 0.02 themselves.
 * A change to one needs the same change in the other.
 */
export const trekPole: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.02, 0.08],
    [0, -0.15, 0.02, 0.08],
    [0, -0.27, 0.02, 0.05],
  ],
  build(kit) {
    const { peach, ink, silver } = kit.COLORS;
    return kit.group(
      [
        kit.cyl(0.022, 0.02, 0.12, peach, { at: [0, -0.01, 0] }),
        kit.sphere(0.024, ink, { at: [0, 0.05, 0] }),
        kit.cyl(0.009, 0.009, 0.24, silver, { at: [0, -0.18, 0], metal: 0.5 }),
        kit.cyl(0.022, 0.022, 0.006, ink, { at: [0, -0.27, 0] }),
        kit.cone(0.008, 0.03, ink, { at: [0, -0.29, 0], rot: [180, 0, 0] }),
      ],
      { at: [0, 0, 0.02] },
    );
  },
};

/** The marshmallow at a share of the loop in percent: its size, and how golden it is. */
function marshmallow(u: number): { size: number; gold: number } {
  // Back to 0 from 63 on, while the marshmallow is gone, so the one that grows at 86 is raw again.
  const gold = u < 63 ? smoothstep(6, 36, u) : 0;
  // Shrinks while still golden, so at 62.25 the size is 0.7. At 63 it drops from 0.4 to 0, and at
  // 86 the next one starts from 0.4.
  if (u >= 61.5 && u < 63) return { gold, size: lerp(1, 0.4, (u - 61.5) / 1.5) };
  if (u >= 63 && u < 86) return { gold, size: 0 };
  if (u >= 86 && u < 90) return { gold, size: lerp(0.4, 1, (u - 86) / 4) };
  return { gold, size: 1 };
}

export const campStick: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.02, 0.05],
    [0.11, -0.12, 0.02, 0.08],
    [0.23, -0.26, 0.02, 0.06],
  ],
  build(kit) {
    const { bark, white, peach } = kit.COLORS;
    // A material of its own, because the update recolours it.
    const material = kit.mat(white, { tag: "wk1-mallow", rough: 0.9 });
    // Fixed ends of the colour blend. They are made once and only read afterwards.
    const [raw, golden] = [new kit.T.Color(white), new kit.T.Color(peach)];
    const sweet = kit.cyl(0.03, 0.03, 0.05, white, {
      material,
      at: [0.24, -0.27, 0.02],
      rot: [0, 0, 42],
    });
    return {
      object: kit.group([kit.rod([-0.02, 0.03, 0.02], [0.24, -0.27, 0.02], 0.008, bark), sweet]),
      update(t) {
        const { size, gold } = marshmallow(100 * frac((t - CAMP.c0) / CAMP.len));
        // Color.lerp changes the colour in place, so each update starts again from raw. Without
        // the copy the gold would build up from call to call and never fade.
        material.color.copy(raw).lerp(golden, gold);
        vis(sweet, size);
      },
    };
  },
};
