/**
 * NAME     kitchen: the chef's hat, the mixing bowl with its batter, the whisk, and the flask
 * PURPOSE  What Moxel bakes and experiments with.
 * SCOPE    Prop kinds. Bowl and flask are built upright around the palm.
 */
import { DIM } from "../../../rig/measures.ts";
import { TURN } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { PropKind } from "../../registry.ts";
import { frac, vis } from "../shapes.ts";
import { LOOPS, loopPercent, loopSecond } from "./loops.ts";

/**
 * The hat takes its heights from the top of the head's range in DIM, so it moves along if that
 * measure changes.
 */
export const chefHat: PropKind = {
  mount: "head",
  points: [
    [0, 0.42, 0, 0.28],
    [0, 0.54, 0, 0.2],
  ],
  build(kit) {
    const { white, cream } = kit.COLORS;
    const crown = DIM.head.h[1];
    // Five puffs stand 72 degrees apart on an oval, 0.15 wide and 0.1 deep. The quarter turn puts
    // the first one at x 0 and z 0.1, in the middle of one side.
    const puffs = [0, 1, 2, 3, 4].map((i) => {
      const angle = (TURN * i) / 5 + TURN / 4;
      return kit.sphere(0.115, white, {
        at: [0.15 * Math.cos(angle), crown + 0.14, 0.1 * Math.sin(angle)],
      });
    });
    // The band is squashed in z but its trim in y. The ring is drawn upright and then laid flat by
    // 90 degrees about x, which turns its y into depth.
    return kit.group([
      kit.cyl(0.212, 0.222, 0.13, white, { at: [0, crown + 0.02, 0], scale: [1.1, 1, 0.92] }),
      kit.torus(0.222, 0.006, cream, {
        at: [0, crown - 0.005, 0],
        rot: [90, 0, 0],
        scale: [1.1, 0.92, 1],
      }),
      kit.sphere(0.15, white, { at: [0, crown + 0.18, 0] }),
      ...puffs,
    ]);
  },
};

/** The middle of the mixing bowl, from the palm. It is large enough for the whisk to reach in. */
export const BOWL_AT: Triple = [-0.175, -0.02, 0.115];
/**
 * This scales the bowl about its own middle, so BOWL_AT stays where it is. The rim's radius of
 * 0.104 becomes about 0.125 in the hand.
 */
const BOWL_SIZE = 1.2;

export const mixingBowl: PropKind = {
  mount: "hand",
  points: [[...BOWL_AT, 0.15]],
  build(kit) {
    const { coral } = kit.COLORS;
    // Each row holds a radius, the length of the arc and its turn about y. The arcs are left open
    // because a full ring would look the same however far it turned.
    const arcs = [
      [0.05, 200, 0],
      [0.028, 220, 140],
      [0.068, 120, 250],
    ] as const;
    // Each ring is laid flat in its own group, and an outer group turns it, so the two rotations
    // stay apart. The swirl's height of 0.013 is just over the batter's top at 0.011.
    const swirl = kit.group(
      arcs.map(([r, arc, turn]) =>
        kit.group([kit.torus(r, 0.0055, "#E8C98A", { arc, rot: [90, 0, 0] })], {
          rot: [0, turn, 0],
        }),
      ),
      { at: [0, 0.013, 0] },
    );
    const bowl = kit.group(
      [
        kit.lathe(
          [
            [0, -0.056],
            [0.05, -0.055],
            [0.086, -0.03],
            [0.101, 0.01],
            [0.104, 0.04],
          ],
          "#FDFBF4",
          { rough: 0.35 },
        ),
        kit.torus(0.104, 0.007, coral, { at: [0, 0.04, 0], rot: [90, 0, 0] }),
        kit.torus(0.0985, 0.008, coral, { at: [0, 0.006, 0], rot: [90, 0, 0] }),
        kit.cyl(0.094, 0.094, 0.006, "#F6E3B4", { at: [0, 0.008, 0] }),
        swirl,
      ],
      { at: BOWL_AT, scale: BOWL_SIZE },
    );
    return {
      object: kit.group([bowl]),
      update(t) {
        const u = loopPercent("bake", t);
        // Up to 40 percent the batter makes one turn per 10 percent, then one per 5, and it stops
        // at 6. Both halves give 4 at 40 percent, so nothing jumps: 45 gives 5, and 50 gives 6.
        // Ending on a whole turn makes the last look match the first when the loop starts again.
        const turns = u < 40 ? u / 10 : Math.min(6, 4 + (u - 40) / 5);
        swirl.rotation.y = -TURN * turns;
      },
    };
  },
};

/** How far the end of the wires is from the palm. */
export const WHISK_LENGTH = 0.29;

export const whisk: PropKind = {
  mount: "hand",
  points: [
    [0, -0.03, 0, 0.08],
    [0, -0.22, 0, 0.09],
  ],
  build(kit) {
    const { clay, silver, steel } = kit.COLORS;
    // A ring covers both sides of the handle, so four rings over half a turn make eight wires all
    // round. Stretched by 1.9 about y -0.223, they end close to WHISK_LENGTH below the palm.
    const wires = [0, 45, 90, 135].map((turn) =>
      kit.torus(0.034, 0.0022, steel, {
        at: [0, 0.067 - WHISK_LENGTH, 0],
        rot: [0, turn, 0],
        scale: [1, 1.9, 1],
        metal: 0.4,
      }),
    );
    return kit.group([
      kit.cyl(0.013, 0.016, 0.16, clay, { at: [0, -0.05, 0] }),
      kit.sphere(0.016, clay, { at: [0, 0.03, 0] }),
      kit.cyl(0.016, 0.012, 0.03, silver, { at: [0, -0.145, 0] }),
      ...wires,
    ]);
  },
};

const LIQUID = "#8BE04E";
/** The fizz: loop seconds and beads a second. It is fastest while the flask is swirled hardest. */
const RATE = [
  [0, 0.9],
  [2.4, 0.9],
  [2.6, 2.6],
  [3.55, 2.6],
  [3.7, 0.25],
  [LOOPS.science.len, 0.25],
] as const;

/** How many beads have risen by a second of the loop. */
function fizzed(s: number): number {
  let sum = 0;
  // Between two rows the rate changes in a straight line, so each stretch adds its time multiplied
  // by its mean rate. At 2.5 seconds the first stretch gives 2.4 * 0.9 = 2.16, and 0.1 of the next
  // gives 0.1 * 1.325, in all about 2.29. The first row has no row before it, starts and ends at
  // 0, and is skipped, which also avoids a division by zero.
  for (const [i, [end, rate]] of RATE.entries()) {
    const [start, before] = RATE[i - 1] ?? [0, rate];
    if (s <= start || end === start) continue;
    const e = Math.min(s, end) - start;
    sum += e * (before + ((rate - before) * e) / (2 * (end - start)));
  }
  return sum;
}

/**
 * The table comes to about 6.07 beads for one loop.
 */
const WHOLE = fizzed(LOOPS.science.len);

export const flask: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.06],
    [0, -0.12, 0, 0.1],
  ],
  build(kit) {
    const { white, silver } = kit.COLORS;
    const glass = kit.lathe(
      [
        [0, -0.176],
        [0.076, -0.176],
        [0.079, -0.166],
        [0.024, -0.05],
        [0.022, 0.058],
      ],
      "#A9DCEB",
      { opacity: 0.42, rough: 0.1, coat: 1 },
    );
    const liquid = kit.lathe(
      [
        [0, -0.172],
        [0.072, -0.172],
        [0.0745, -0.165],
        [0.034, -0.075],
        [0, -0.075],
      ],
      LIQUID,
      { glow: LIQUID, glowK: 0.5 },
    );
    // The seven beads share one material, so a change to it shows on all of them.
    const bubble = kit.mat(white, { opacity: 0.85 });
    const beads = Array.from({ length: 7 }, () =>
      kit.sphere(0.0085, null, { material: bubble, seg: 8 }),
    );
    return {
      object: kit.group([
        kit.group(
          [
            liquid,
            ...beads,
            glass,
            kit.torus(0.023, 0.005, silver, { at: [0, 0.058, 0], rot: [90, 0, 0] }),
          ],
          { scale: 1.25 },
        ),
      ]),
      update(t) {
        // Dividing by WHOLE and multiplying by its rounded value stretches the count to exactly 6
        // at the loop's end. A whole number brings each bead back to where it began, so the loop
        // closes without a jump.
        const risen = (fizzed(loopSecond("science", t)) / WHOLE) * Math.round(WHOLE);
        for (const [i, bead] of beads.entries()) {
          const u = frac(risen + i / beads.length);
          const y = -0.16 + 0.24 * u;
          // The room for a bead shrinks with the glass, from 0.06 at the bottom to about 0.024 at
          // y -0.05, and is 0.012 in the neck. These are sizes before the group's scale of 1.25.
          const widest = y < -0.05 ? 0.06 - 0.33 * (y + 0.16) : 0.012;
          // Steps of 2.4 radians, about 137 degrees, keep neighbouring beads from rising in one
          // line.
          const [r, angle] = [0.55 * widest, 2.4 * i];
          bead.position.set(r * Math.cos(angle), y, r * Math.sin(angle));
          // The bead gets 0 for the last 3 percent of its rise, so that its leap from the neck
          // back to the bottom is not seen.
          vis(bead, u > 0.97 ? 0 : 1 - 0.4 * u);
        }
      },
    };
  },
};
