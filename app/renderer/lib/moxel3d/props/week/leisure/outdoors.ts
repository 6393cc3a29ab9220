/**
 * NAME     outdoors: the soap jar with its globes, the garden, the picnic blanket and the hammock
 * PURPOSE  What stands around Moxel in free time outside.
 * SCOPE    Prop items.
 */
import { clamp, D2R, smoothstep, TURN } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { PropItem } from "../../registry.ts";
import { exactBox, grow, setRod, unitRod } from "../../shapes.ts";

/** Where the clip stands the jar. The globes' paths are given in the clip's space. */
export const JAR = { x: 0.52, z: 0.15 } as const;

/**
 * The three points describe a quadratic curve: it starts at a, is pulled toward b without passing
 * through it, and ends at c.
 */
interface Globe {
  r: number;
  /** The value of `float` at which it lets go. */
  go: number;
  a: Triple;
  b: Triple;
  c: Triple;
  /** The share of its way after which it is gone. */
  fade?: number;
}
/**
 * The first globe takes over from the bubble on the wand, so its start must match the place where
 * the wand lets go. The last one has no fade, and update treats it differently throughout: it ends
 * by pop.
 */
const GLOBES: readonly Globe[] = [
  { r: 0.07, go: 0, a: [0.2, 0.465, 0.41], b: [0.5, 0.95, 0.55], c: [0.8, 1.45, 0.35], fade: 0.75 },
  {
    r: 0.048,
    go: 0.036,
    a: [0.19, 0.465, 0.4],
    b: [0.32, 0.7, 0.6],
    c: [0.6, 1.15, 0.65],
    fade: 0.85,
  },
  {
    r: 0.042,
    go: 0.09,
    a: [0.19, 0.465, 0.4],
    b: [-0.2, 0.8, 0.62],
    c: [-0.65, 1.05, 0.45],
    fade: 0.9,
  },
  // Comes down on the face and stays until it pops.
  { r: 0.05, go: 0.143, a: [0.19, 0.465, 0.4], b: [0.12, 1.9, 0.15], c: [-0.09, 0.84, 0.476] },
];

export const soapJar: PropItem = {
  params: { show: [0, 1, 1], float: [0, 1, 0], pop: [0, 1, 0] },
  box: [0.12, 0.17, 0.12],
  build(kit) {
    const { teal, turquoise, tealDeep, white, purple } = kit.COLORS;
    const jar = kit.group([
      kit.cyl(0.05, 0.05, 0.12, turquoise, { at: [0, 0.064, 0] }),
      kit.cyl(0.056, 0.056, 0.17, teal, { at: [0, 0.085, 0], opacity: 0.85, open: true }),
      kit.cyl(0.056, 0.056, 0.006, teal, { at: [0, 0.003, 0] }),
      kit.torus(0.056, 0.008, tealDeep, { at: [0, 0.168, 0], rot: [90, 0, 0] }),
    ]);
    // Highlight and rim are sized from the radius, so a new globe needs nothing but an entry in
    // GLOBES.
    const globes = GLOBES.map(({ r }) =>
      kit.group([
        kit.sphere(r, turquoise, { opacity: 0.3, rough: 0.1, coat: 1 }),
        kit.sphere(0.16 * r, white, { seg: 8, at: [-0.38 * r, 0.45 * r, 0.75 * r] }),
        // Without a clear rim nobody sees them on a light desktop.
        kit.torus(0.97 * r, 0.08 * r, purple, { opacity: 0.7 }),
      ]),
    );
    const object = kit.group([jar, ...globes]);
    return {
      object,
      update({ show = 1, float = 0, pop = 0 }, t) {
        grow(object, show);
        for (const [i, { go, a, b, c, fade }] of GLOBES.entries()) {
          const globe = globes[i];
          if (!globe) continue;
          // Each globe's own progress: 0 when it lets go, 1 when float reaches 1. For the third
          // globe at float 0.5, u is 0.41 / 0.91, about 0.45.
          const u = clamp((float - go) / (1 - go), 0, 1);
          // A fading globe covers its whole curve by the time it is gone. With u at 0.45 and fade
          // at 0.9, s is 0.5, halfway along.
          const s = fade === undefined ? u : Math.min(1, u / fade);
          // The small margin keeps the first globe hidden at float 0, since its go is 0 as well.
          globe.visible = float > go + 0.001 && (fade === undefined ? pop < 0.99 : u < fade);
          // One coordinate of the curve. Halfway, the weights are a quarter, a half and a quarter.
          const on = (k: 0 | 1 | 2) => (1 - s) ** 2 * a[k] + 2 * s * (1 - s) * b[k] + s * s * c[k];
          // The index shifts the sway, so that the globes do not move in unison. For the globe
          // that settles on the face the sway dies away, or it would slide about there.
          const drift = 0.02 * Math.sin(2.3 * t + 1.7 * i) * (fade === undefined ? 1 - s : 1);
          // The paths are in the clip's space but the item stands at JAR, so that offset is taken
          // off again. If the clip moves the jar, JAR must follow.
          globe.position.set(on(0) + drift - JAR.x, on(1), on(2) - JAR.z);
          // The lasting globe swells to 1.6 times its size as it pops; the others shrink over the
          // last fifth of their way.
          const end = fade === undefined ? 1 + 0.6 * pop : 1 - smoothstep(0.8, 1, s);
          // A globe starts at 0.4 of its size and is full at u = 0.06.
          grow(globe, Math.min(1, 0.4 + 10 * u) * end);
        }
      },
    };
  },
};

/** From its top down to the floor. */
const MOUND = [0, 15, 30, 45, 60, 75, 90].map(
  (angle) => [0.17 * Math.sin(angle * D2R), 0.0714 * Math.cos(angle * D2R)] as const,
);

/**
 * The five params are independent, and the order of digging, flinging and growing is left to
 * whoever sets them.
 */
export const gardenMound: PropItem = {
  params: {
    show: [0, 1, 1],
    dig: [0, 1, 0],
    fling: [0, 1, 0],
    sprout: [0, 1, 0],
    leaves: [0, 1, 0],
  },
  box: [0.34, 0.2, 0.31],
  build(kit) {
    const { soil, leaf, leafDeep } = kit.COLORS;
    const hole = kit.sphere(0.05, "#3f2a1f", { at: [0, 0.066, 0.02] });
    const clods = [0, 1, 2].map(() => kit.sphere(0.018, soil, { seg: 8, rough: 0.9 }));
    // One unit long, so that its scale in y is its height.
    const stem = kit.cyl(0.007, 0.009, 1, leafDeep, { seg: 8 });
    const [left, right] = [kit.sphere(0.036, leaf), kit.sphere(0.036, "#6BC283")];
    const sprouting = kit.group([stem, left, right], { at: [0, 0.07, 0.02] });
    const object = kit.group([
      kit.lathe(MOUND, soil, { rough: 0.9, scale: [1, 1, 0.9] }),
      hole,
      ...clods,
      sprouting,
    ]);
    return {
      object,
      update({ show = 1, dig = 0, fling = 0, sprout = 0, leaves = 0 }) {
        grow(object, show);
        hole.visible = dig > 0.05;
        // A scale of exactly 0 would give a matrix that cannot be inverted, so it stops at 0.001.
        // The same holds for the sprout below.
        const d = Math.max(0.001, dig);
        hole.scale.set(d, 0.3 * d, d);
        for (const [i, clod] of clods.entries()) {
          clod.visible = fling > 0.01 && fling < 0.99;
          // The clods fly off at 35, 60 and 85 degrees.
          const angle = (35 + 25 * i) * D2R;
          // Up and down in one arch, highest at half the fling and back at 0.07 at its end. Each
          // clod rises 15 percent of the height less than the one before, so the third reaches
          // 0.154 above its start.
          clod.position.set(
            0.05 + 0.3 * fling * Math.cos(angle),
            0.07 + 0.22 * Math.sin(Math.PI * fling) * (1 - 0.15 * i),
            0.02 + 0.12 * fling * Math.sin(angle) - 0.04 * i * fling,
          );
        }
        sprouting.visible = sprout > 0.01;
        const s = Math.max(0.001, sprout);
        const height = Math.max(0.001, 0.11 * sprout);
        stem.scale.set(s, height, s);
        // The cylinder is centred on its middle, so half the height keeps its foot in the soil as
        // it grows.
        stem.position.y = height / 2;
        // The leaves open from a steep 70 degrees to 25, while their length goes from 0.4 to full.
        const raised = (70 - 45 * leaves) * D2R;
        const size = 0.4 + 0.6 * leaves;
        for (const [side, one] of [
          [-1, left],
          [1, right],
        ] as const) {
          one.position.set(0.03 * s * size * side, height + 0.012 * size, 0);
          // The sign mirrors the turn, so both outer tips point up.
          one.rotation.z = side * raised;
          one.scale.set(s * size, 0.35 * s, 0.6 * s);
        }
      },
    };
  },
};

export const picnicBlanket: PropItem = {
  params: { show: [0, 1, 1] },
  box: [1.6, 0.3, 1],
  build(kit) {
    const { white, coral, clay, peach } = kit.COLORS;
    const tile = 0.25;
    // Six columns by four rows, 1.5 by 1 in all. The offsets 2.5 and 1.5 centre them: the columns
    // run from -0.625 to 0.625. An even sum of column and row is coral, an odd one white.
    const tiles = Array.from({ length: 24 }, (_, n) => {
      const [i, j] = [n % 6, Math.floor(n / 6)];
      return kit.box(tile, 0.008, tile, (i + j) % 2 ? white : coral, {
        r: 0,
        at: [(i - 2.5) * tile, 0, (j - 1.5) * tile],
      });
    });
    // Three bands at 0.026, 0.06 and 0.094, each wider than the basket by 0.006, so that they
    // stand out from its sides.
    const weave = [-1, 0, 1].map((row) =>
      exactBox(kit, 0.286, 0.008, 0.206, peach, { r: 0.003, at: [0, 0.06 + 0.034 * row, 0] }),
    );
    const basket = kit.group(
      [
        exactBox(kit, 0.28, 0.14, 0.2, clay, { r: 0.02, at: [0, 0.07, 0] }),
        ...weave,
        exactBox(kit, 0.3, 0.024, 0.22, peach, { r: 0.008, at: [0, 0.14, 0] }),
        kit.torus(0.11, 0.011, clay, { arc: 180, at: [0, 0.145, 0] }),
      ],
      { at: [0.66, 0, -0.12], rot: [0, -12, 0] },
    );
    // The basket is outside the sloping group and therefore stands upright.
    const object = kit.group([
      // It slopes toward the viewer, who looks straight on and would see it from its edge.
      kit.group(tiles, { rot: [SLOPE, 0, 0] }),
      basket,
    ]);
    return { object, update: ({ show = 1 }) => grow(object, show) };
  },
};
/**
 * In degrees. It is read when build runs, not when the item is declared, so it may stand below its
 * use. Over the blanket's depth of 1 it makes a rise of about 0.16.
 */
const SLOPE = 9;

/**
 * The point about which the bed swings, far above the cloth, so that the swing carries it sideways
 * more than it tips it.
 */
const PIVOT = { x: 0, y: 1.18, z: -0.02 } as const;
const BED_Y = 0.32;
/** Just before the lying figure's head. */
const LEAF_Z = 0.42;
const END = { length: 0.32, rises: 25 } as const;
/**
 * The outer edge of the right end at rest, about 0.79 across and 0.46 up. The ropes are tied here,
 * so it is worked out from the same numbers as the cloth.
 */
const CORNER = {
  x: 0.5 + END.length * Math.cos(END.rises * D2R),
  y: BED_Y + END.length * Math.sin(END.rises * D2R),
} as const;

export const hammock: PropItem = {
  params: { show: [0, 1, 1], swing: [0, 1, 0], leaf: [0, 2, 0] },
  box: [2.24, 1.26, 0.42],
  build(kit) {
    const { bark, woodDark, coral, yellow, white, turquoise, cream, leaf, leafDeep } = kit.COLORS;
    const sides = [-1, 1] as const;
    const posts = sides.flatMap((side) => [
      kit.cyl(0.034, 0.042, 1.2, bark, { at: [1.08 * side, 0.6, -0.05] }),
      kit.sphere(0.048, woodDark, { at: [1.08 * side, 1.21, -0.05] }),
    ]);
    /** A stretch of the cloth with stripes along it. Its edges stand up, so that Moxel lies in it. */
    const cloth = (length: number) => [
      exactBox(kit, length, 0.016, 0.4, coral, { r: 0.004 }),
      ...sides.map((side) =>
        kit.group(
          [coral, yellow, white, turquoise, coral].map((color, i) =>
            exactBox(kit, length, 0.027, 0.012, color, { r: 0.002, at: [0, 0.012 + 0.026 * i, 0] }),
          ),
          { at: [0, 0, 0.2 * side], rot: [14 * side, 0, 0] },
        ),
      ),
    ];
    // The inner group is moved by half its length, which puts the hinge at the edge of the middle
    // cloth. Both ends then slope up and outward.
    const ends = sides.map((side) =>
      kit.group([kit.group(cloth(END.length), { at: [(side * END.length) / 2, 0, 0] })], {
        at: [0.5 * side, 0, 0],
        rot: [0, 0, END.rises * side],
      }),
    );
    // The inner offset takes the pivot off again, so at rest the cloth is at BED_Y, while a turn
    // of the outer group swings it about PIVOT.
    const bed = kit.group(
      [
        kit.group([kit.group(cloth(1)), ...ends], {
          at: [-PIVOT.x, BED_Y - PIVOT.y, 0.02 - PIVOT.z],
        }),
      ],
      { at: [PIVOT.x, PIVOT.y, PIVOT.z] },
    );
    // Four ropes, front and back on both sides. They are not part of the bed, because one end
    // stays on the post while the other swings, so their length and direction change.
    const ropes = sides.flatMap((side) =>
      sides.map((front) => ({
        rod: unitRod(kit, 0.007, cream),
        post: [1.08 * side, 1.12, -0.05] as Triple,
        corner: [CORNER.x * side, CORNER.y, 0.16 * front] as Triple,
      })),
    );
    const fallen = kit.group([
      kit.sphere(0.055, leaf, { scale: [1, 0.55, 0.16] }),
      kit.rod([-0.04, 0, 0.009], [0.085, 0.01, 0], 0.006, leafDeep),
    ]);
    const object = kit.group([...posts, bed, ...ropes.map(({ rod }) => rod), fallen]);
    return {
      object,
      // The param is renamed to way, since leaf is already a colour in build.
      update({ show = 1, swing = 0, leaf: way = 0 }, t) {
        grow(object, show);
        // At most 2.6 degrees either way, in a period of 6 s.
        const angle = 2.6 * swing * Math.sin((TURN * t) / 6) * D2R;
        bed.rotation.z = angle;
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
        for (const { rod, post, corner } of ropes) {
          const [x, y] = [corner[0] - PIVOT.x, corner[1] - PIVOT.y];
          // The corner is turned about the pivot by the bed's own angle, so that the rope stays on
          // the cloth. At 2.6 degrees the right corner goes from about (0.79, 0.46) to (0.82,
          // 0.49). The 0.02 is the cloth's offset in z.
          setRod(kit, rod, post, [
            PIVOT.x + cos * x - sin * y,
            PIVOT.y + sin * x + cos * y,
            corner[2] + 0.02,
          ]);
        }
        // Both ends of the way are hidden, so the leaf can be put back to its start unseen.
        fallen.visible = way > 0.01 && way < 1.98;
        // Up to 1 the leaf sinks from 1.6 to 0.9, swaying as it goes; beyond that it is blown
        // aside.
        if (way <= 1) {
          const y = 1.6 - 0.7 * smoothstep(0, 1, way);
          fallen.position.set(0.15 + 0.12 * Math.sin(7 * way), y, LEAF_Z);
          fallen.rotation.set(0.4 * Math.sin(9 * way), 0, 0.5 * Math.sin(6 * way));
        } else {
          const w = way - 1;
          // Begins at 0.23 and 0.9, where the fall ends: 0.15 + 0.12 * sin(7) is about 0.229.
          // Change one branch and the other must follow, or the leaf jumps.
          fallen.position.set(0.23 + 0.9 * w, 0.9 + 0.35 * Math.sin(2.4 * w), LEAF_Z + 0.15 * w);
          fallen.rotation.set(4 * w, 0, 6 * w);
        }
      },
    };
  },
};
