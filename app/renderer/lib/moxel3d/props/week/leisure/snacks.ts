/**
 * NAME     snacks: pizza, popcorn, the sandwich and the juice, tea and its pot
 * PURPOSE  What Moxel eats and drinks in free time.
 * SCOPE    Prop kinds. What is eaten follows from the clip's time alone.
 */
import { attempt } from "../../../../common/attempt.ts";
import { smoothstep } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { PropKind } from "../../registry.ts";
import { exactBox, setRod, unitRod } from "../../shapes.ts";
import { stripedWall } from "./shapes.ts";
import { CUP_Y, loopTime, T_PICNIC, T_PIZZA, T_POPCORN, T_TEA } from "./timing.ts";

/** Keeps a pale or turned-away surface from going grey in the figure's shade. */
const lit = (color: string) => ({ glow: color, glowK: 0.22 });

/** The slice's outline, bitten off at a height. */
function slice(bittenAt?: number): [x: number, y: number][] {
  const [foot, tip] = [-0.012, 0.19];
  // Half the slice's width at a height, falling evenly from 0.055 at the foot to 0 at the tip. At
  // 0.13 it is about 0.016.
  const half = (y: number) => (0.055 * (tip - y)) / (tip - foot);
  const base: [number, number][] = [
    [-0.055, foot],
    [0.055, foot],
  ];
  // Tested against undefined and not for truth, so that a bite at height 0 would still count as
  // one.
  if (bittenAt === undefined) return [...base, [0, tip]];
  const edge = half(bittenAt);
  const steps = 12;
  // Thirteen points run from the right edge to the left, going on from the base's right corner so
  // that the outline never crosses itself. The sine's absolute value makes two hollows, 0.014 deep
  // at the 4th and 10th points, with a ridge between them at the bite's height.
  const bites = Array.from({ length: steps + 1 }, (_, i): [number, number] => {
    const share = i / steps;
    return [edge * (1 - 2 * share), bittenAt - 0.014 * Math.abs(Math.sin(2 * Math.PI * share))];
  });
  return [...base, ...bites];
}

/**
 * Seconds of the loop. The slice is whole again from 6.95, before the loop ends at 7.2, so the
 * next round starts from the same look.
 */
const BITES = { first: 1.15, second: 4.05, fresh: 6.95 } as const;

export const pizzaSlice: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.06, 0.075],
    [0, 0.08, 0.06, 0.06],
    [0, 0.15, 0.06, 0.045],
  ],
  build(kit) {
    const { yellow, rose, peach, sun } = kit.COLORS;
    const cheese = (bittenAt?: number) =>
      kit.slab(slice(bittenAt), 0.012, yellow, { ...lit(yellow), r: 0.003, at: [0, 0, 0.06] });
    const pepperoni = (x: number, y: number) => kit.disc(0.016, rose, { at: [x, y, 0.0675] });
    // The three states are built once and update shows one of them, so that no outline has to be
    // made anew while the clip runs.
    const [whole, once, twice] = [cheese(), cheese(0.13), cheese(0.07)] as const;
    // These two reach just above the cuts at 0.13 and 0.07 and would stick out over the bitten
    // edge, so each goes with its bite. `low` lies under both cuts and stays.
    const [top, middle] = [pepperoni(0, 0.115), pepperoni(0.02, 0.055)] as const;
    const strand = kit.cyl(0.0035, 0.0035, 0.05, sun);
    const crust = kit.capsule(0.017, 0.1, peach, { at: [0, -0.02, 0.06], rot: [0, 0, 90] });
    const low = pepperoni(-0.022, 0.02);
    const object = kit.group([whole, once, twice, top, middle, low, strand, crust]);
    return {
      object,
      update(t) {
        const u = loopTime(t, T_PIZZA);
        const isFresh = u < BITES.first || u >= BITES.fresh;
        const isTwice = !isFresh && u >= BITES.second;
        whole.visible = top.visible = isFresh;
        once.visible = !isFresh && !isTwice;
        twice.visible = isTwice;
        middle.visible = !isTwice;
        // The strand snaps at 2.19, a moment after it has reached its full length at 2.1.
        const isStretched = u >= BITES.first && u < 2.19;
        const stretch = isStretched ? 1 + 0.9 * smoothstep(BITES.first, 2.1, u) : 0;
        strand.visible = isStretched;
        strand.scale.y = Math.max(0.01, stretch);
        // The centre rises by half the strand's length, which keeps its lower end at the first
        // cut. Fully stretched it is 0.095 long, with its centre at 0.1775, and runs from 0.13 to
        // 0.225.
        strand.position.set(0, 0.13 + 0.025 * stretch, 0.06);
      },
    };
  },
};

/** Where the heap's kernels lie, with their sizes. */
const HEAP: readonly (readonly [x: number, y: number, z: number, r: number])[] = [
  [0, 0.112, 0, 0.032],
  [0.042, 0.098, 0.02, 0.028],
  [-0.042, 0.098, 0.016, 0.03],
  [0.008, 0.096, 0.05, 0.028],
  [-0.01, 0.096, -0.05, 0.028],
  [0.058, 0.086, -0.018, 0.024],
  [-0.056, 0.086, -0.022, 0.024],
  [-0.03, 0.084, 0.056, 0.022],
];

export const popcornBucket: PropKind = {
  mount: "hand",
  points: [
    [-0.11, 0.02, 0.08, 0.12],
    [-0.11, 0.16, 0.08, 0.1],
    [-0.27, 0.08, 0.08, 0.08],
    [0.05, 0.08, 0.08, 0.08],
  ],
  build(kit) {
    const { rose, white, cream } = kit.COLORS;
    const kernel = (r: number, color: string) =>
      kit.sphere(r, color, { seg: 8, scale: [1, 0.85, 1] });
    const hopping = [kernel(0.017, cream), kernel(0.016, white)];
    const spilling = [cream, white, cream, white].map((color) => kernel(0.017, color));
    // Heights in here count from the middle of the wall. It is 0.16 tall, so the rim is at 0.08
    // and the heap's centres lie just above it. The group's offset then carries the whole bucket,
    // hopping and spilling kernels included, to its place at the hand.
    const bucket = kit.group(
      [
        stripedWall(kit, {
          top: 0.085,
          bottom: 0.065,
          height: 0.16,
          stripes: 10,
          colors: [rose, white],
        }),
        kit.disc(0.065, white, { at: [0, -0.079, 0], rot: [90, 0, 0] }),
        kit.torus(0.085, 0.006, white, { at: [0, 0.08, 0], rot: [90, 0, 0] }),
        ...HEAP.map(([x, y, z, r], i) =>
          kit.sphere(r, i % 2 ? cream : white, { seg: 10, at: [x, y, z], scale: [1, 0.85, 1] }),
        ),
        ...hopping,
        ...spilling,
      ],
      { at: [-0.11, 0, 0.08] },
    );
    return {
      object: kit.group([bucket]),
      update(t) {
        const u = loopTime(t, T_POPCORN);
        for (const [i, corn] of hopping.entries()) {
          // The two kernels take turns, half of the 2.5 s apart.
          const phase = ((u + 1.25 * i) % 2.5) / 2.5;
          // A hop fills the first 0.3 of the cycle, 0.75 s, and peaks at 0.07 in its middle. Both
          // kernels lie still at u = 0 and at u = 9.6, so the loop closes without a jerk.
          const lift = phase < 0.3 ? Math.sin((Math.PI * phase) / 0.3) : 0;
          const side = i === 0 ? 1 : -1;
          corn.position.set(0.03 * side, 0.11 + 0.07 * lift, -0.01 * side);
        }
        // Share of the spill, which lasts from 5 to 5.8. Outside that time it leaves the range 0
        // to 1 and the kernels are hidden.
        const s = (u - 5) / 0.8;
        for (const [i, corn] of spilling.entries()) {
          corn.visible = s > 0 && s < 1;
          // Two kernels fly to either side, one near and one far: -0.15, -0.22, 0.15 and 0.22.
          const reach = (i < 2 ? -1 : 1) * (i % 2 ? 0.22 : 0.15);
          // A sine throws the kernel up and the squared term pulls it down. It starts at 0.1,
          // above the rim, is at about 0.15 halfway and ends at -0.12. Holding the sine's share at
          // 1 stops it from pushing the kernel down as well.
          const height = 0.1 + 0.12 * Math.sin(Math.PI * Math.min(1, 1.3 * s)) - 0.22 * s * s;
          corn.position.set(reach * s, height, 0.04 * (i - 1.5) * s);
          corn.scale.setScalar(corn.visible ? Math.max(0.001, 1 - smoothstep(0.75, 1, s)) : 0.001);
        }
      },
    };
  },
};

/** The height left of the sandwich. It comes out of the basket and is gone in the end. */
function sandwichHeight(u: number): number {
  // Besides coming and going, the sandwich loses height in steps, at 2.64, 3.72 and 7.62, with one
  // bite at each. It is gone at both ends of the loop, so the start over doesn't show.
  if (u < 0.85 || u >= 8.2) return 0;
  if (u < 2.64) return 0.15;
  if (u < 3.72) return 0.11;
  return u < 7.62 ? 0.075 : 0.04;
}

export const sandwich: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.06, 0.07],
    [0, 0.08, 0.06, 0.07],
  ],
  build(kit) {
    const { cream, leaf, rose, peach } = kit.COLORS;
    // Each layer is one unit tall and stands on y = 0, so the stack's scale is its height in rig
    // units. The foot stays put and bites come off the top: a height of 0.11 leaves it from -0.03
    // to 0.08 in the hand.
    const layer = (w: number, d: number, z: number, color: string) =>
      exactBox(kit, w, 1, d, color, { ...lit(color), r: 0.004, at: [0, 0.5, z] });
    const stack = kit.group(
      [
        layer(0.116, 0.014, -0.019, peach),
        layer(0.1, 0.014, -0.017, cream),
        layer(0.122, 0.01, -0.006, leaf),
        layer(0.108, 0.012, 0.004, rose),
        layer(0.116, 0.012, 0.016, peach),
        layer(0.1, 0.014, 0.02, cream),
      ],
      // Turned, so that the filling shows.
      { at: [0, -0.03, 0.06], rot: [0, -66, 0] },
    );
    return {
      object: kit.group([stack]),
      update(t) {
        const height = sandwichHeight(loopTime(t, T_PICNIC));
        stack.visible = height > 0;
        // Kept above 0 even while hidden, since a scale of 0 flattens the stack into a matrix that
        // can't be inverted.
        stack.scale.y = Math.max(0.001, height);
      },
    };
  },
};

export const juiceBox: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.06, 0.065],
    [0, 0.09, 0.06, 0.04],
  ],
  build(kit) {
    const { yellow, coral, white, leafDeep } = kit.COLORS;
    const box = kit.group([
      exactBox(kit, 0.055, 0.09, 0.04, yellow, { r: 0.005 }),
      exactBox(kit, 0.057, 0.04, 0.042, coral, { r: 0.002, at: [0, -0.008, 0] }),
      kit.disc(0.012, yellow, { at: [0, -0.01, 0.0218] }),
      kit.disc(0.006, leafDeep, { at: [0.007, 0.001, 0.0222] }),
    ]);
    const straw = kit.rod([0, 0.03, 0], [0, 0.115, 0], 0.005, white);
    // The straw stands beside the box and not in it, so a squeeze narrows the box and leaves the
    // straw as it is.
    return {
      object: kit.group([kit.group([box, straw], { at: [0, 0, 0.06] })]),
      update(t) {
        const u = loopTime(t, T_PICNIC);
        // One short pulse for each sip, 1 at its moment and about 0.37 a further 0.12 s away.
        // Taking the greater of the two, not their sum, keeps the squeeze at 1 or less, so the box
        // never gets narrower than 0.82 of its width.
        const squeeze = Math.max(...[5.6, 6.3].map((sip) => Math.exp(-(((u - sip) / 0.12) ** 2))));
        box.scale.set(1 - 0.18 * squeeze, 1, 1 - 0.1 * squeeze);
      },
    };
  },
};

/** The end of the spout. */
const TIP: Triple = [-0.222, 0.067, 0.1];
/**
 * The stream starts at `from`, lets go of the spout at `lifts` and is gone at `until`. The 0.15 s
 * between the last two is also the divisor in `fall`; change them together.
 */
const POUR = { from: 2.35, lifts: 3.4, until: 3.55 } as const;

export const teapot: PropKind = {
  mount: "hand",
  points: [
    [-0.09, 0.02, 0.1, 0.1],
    [-0.2, 0.06, 0.1, 0.05],
    [-0.22, -0.06, 0.1, 0.06],
  ],
  build(kit) {
    const { coral, white, clay } = kit.COLORS;
    const [x, y, z] = [-0.09, 0.02, 0.1];
    const stream = unitRod(kit, 0.006, clay);
    const [tipX, tipY, tipZ] = TIP;
    // The parts sit at their places in the hand's space and not around the pot's centre, so TIP
    // can be used with the group as it is. The spout is two rods, with a ball that fills the bend
    // between them.
    const object = kit.group([
      kit.sphere(0.068, coral, { at: [x, y, z], scale: [1, 0.86, 1], coat: 0.5 }),
      kit.torus(0.0665, 0.005, white, { at: [x, y, z], rot: [90, 0, 0], scale: [1, 1, 2] }),
      kit.sphere(0.04, coral, { at: [x, y + 0.048, z], scale: [1, 0.4, 1], coat: 0.5 }),
      kit.sphere(0.012, white, { at: [x, y + 0.072, z] }),
      kit.torus(0.036, 0.009, coral, {
        at: [x + 0.064, y + 0.004, z],
        rot: [0, 0, -100],
        arc: 200,
      }),
      kit.rod([x - 0.05, y - 0.012, z], [-0.186, y + 0.012, z], 0.017, coral, { coat: 0.5 }),
      kit.sphere(0.017, coral, { at: [-0.186, y + 0.012, z], coat: 0.5 }),
      kit.rod([-0.186, y + 0.012, z], [tipX, tipY - 0.004, tipZ], 0.012, coral, { coat: 0.5 }),
      stream,
    ]);
    /** The two ends in the pot's own space. It falls plumb, however the hand is turned. */
    const fall = (u: number): [Triple, Triple] => {
      // Brings the matrices of the pot and of its parents up to date first, so that the stream
      // starts from the spout as the hand holds it in this frame.
      object.updateWorldMatrix(true, false);
      const top = object.localToWorld(new kit.T.Vector3(...TIP));
      // The fall ends at the tea, or 0.02 under the spout when the spout is lower than that. From
      // 0.4 it ends at 0.27, from 0.28 at 0.26, so it never points upward.
      const bottom = top.clone().setY(Math.min(top.y - 0.02, CUP_Y));
      // The clones matter, because lerp and the space conversions change the vector they work on.
      // The lower end reaches the tea in 0.12 s; after `lifts` the upper end follows, halfway down
      // at 3.475.
      const upper = top.clone().lerp(bottom, Math.max(0, (u - POUR.lifts) / 0.15));
      const lower = top.clone().lerp(bottom, Math.min(1, (u - POUR.from) / 0.12));
      const end = object.worldToLocal(lower);
      // At the first moment both ends are the same point. The tiny shift gives the rod a length
      // and so a direction.
      return [object.worldToLocal(upper).toArray(), [end.x, end.y + 0.0001, end.z]];
    };
    return {
      object,
      update(t) {
        const u = loopTime(t, T_TEA);
        stream.visible = u >= POUR.from && u < POUR.until;
        if (!stream.visible) return;
        // Should `attempt` give nothing, the stream hangs 0.1 down along the pot's own y, which is
        // plumb only while the pot is upright.
        const ends = attempt(() => fall(u)) ?? [TIP, [tipX, tipY - 0.1, tipZ]];
        setRod(kit, stream, ends[0], ends[1]);
      },
    };
  },
};

export const teacup: PropKind = {
  mount: "hand",
  points: [
    [-0.18, -0.05, 0.16, 0.1],
    [-0.06, -0.07, 0.13, 0.05],
  ],
  build(kit) {
    const { white, coral, clay } = kit.COLORS;
    const [x, y, z] = [-0.2, -0.085, 0.16];
    // The lathe profiles are pairs of radius and height, up the outside and back along the inside,
    // which gives the walls a thickness. The tea's disc is a little wider than the inside at its
    // height, so its edge is hidden in the wall.
    return kit.group([
      kit.lathe(
        [
          [0, -0.006],
          [0.06, -0.006],
          [0.13, 0.006],
          [0.126, 0.01],
          [0.06, 0],
          [0, 0],
        ],
        white,
        { at: [-0.16, -0.09, 0.15], scale: [1, 1, 0.58], ...lit(white) },
      ),
      kit.lathe(
        [
          [0, 0],
          [0.026, 0],
          [0.04, 0.02],
          [0.047, 0.065],
          [0.043, 0.065],
          [0.036, 0.022],
          [0, 0.008],
        ],
        white,
        { at: [x, y, z], ...lit(white) },
      ),
      kit.torus(0.0462, 0.0035, coral, { at: [x, y + 0.054, z], rot: [90, 0, 0] }),
      kit.disc(0.042, clay, { at: [x, y + 0.053, z], rot: [-90, 0, 0] }),
      kit.torus(0.018, 0.005, white, { at: [x + 0.056, y + 0.036, z] }),
    ]);
  },
};
