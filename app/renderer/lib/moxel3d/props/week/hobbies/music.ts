/**
 * NAME     music: the guitar, the drum with its cymbal and sticks, and the microphone
 * PURPOSE  What Moxel plays and sings with.
 * SCOPE    Prop kinds and items. The guitar is built as it hangs in front of the body.
 */
import { TURN } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { Kit } from "../../kit.ts";
import type { PropItem, PropKind } from "../../registry.ts";
import { exactBox, grow } from "../../shapes.ts";
import { frac } from "../shapes.ts";
import { LOOPS } from "./loops.ts";

const EDGE = "#B9713F";
/**
 * Seconds from one strum to the next. Eight of them fill the guitar's loop of 4.8 seconds, so a
 * change to either should keep a whole number.
 */
const BEAT_S = 0.6;
/**
 * The strings' places across the neck, 0.013 apart.
 */
const STRINGS = [-0.0195, -0.0065, 0.0065, 0.0195];

/** Its x runs along the neck, away from the body, and the strings face z. */
export const guitar: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.03, 0.08],
    [0.14, 0.02, 0.03, 0.08],
    [-0.15, -0.02, 0.03, 0.08],
    [-0.39, -0.03, 0.03, 0.11],
    [-0.54, -0.05, 0.03, 0.14],
  ],
  build(kit) {
    const { brown, peach, silver, woodDark, ink } = kit.COLORS;
    // Cylinders stand along y. This turn lays them down, so that their round faces look along z
    // like the strings.
    const flat = { rot: [90, 0, 0] };
    // One round half of the body: a thick edge, and a thin front at 0.93 of its radius that leaves
    // a rim of the edge's colour.
    const bout = (r: number, x: number) => [
      kit.cyl(r, r, 0.036, EDGE, { ...flat, at: [x, 0, 0.007], seg: 40 }),
      kit.cyl(0.93 * r, 0.93 * r, 0.006, peach, { ...flat, at: [x, 0, 0.025], seg: 40 }),
    ];
    const strings = STRINGS.map((y) =>
      kit.box(0.7, 0.0026, 0.0026, silver, { r: 0, at: [-0.25, y, 0.032] }),
    );
    const pegs = [0.12, 0.16].flatMap((x) =>
      [-1, 1].map((side) => kit.sphere(0.01, silver, { at: [x, 0.034 * side, 0.01] })),
    );
    const object = kit.group(
      [
        ...bout(0.12, -0.54),
        ...bout(0.092, -0.39),
        kit.torus(0.038, 0.005, brown, { at: [-0.44, 0, 0.028] }),
        kit.disc(0.036, ink, { at: [-0.44, 0, 0.0285] }),
        exactBox(kit, 0.018, 0.07, 0.012, brown, { at: [-0.59, 0, 0.028] }),
        exactBox(kit, 0.45, 0.05, 0.026, woodDark, { at: [-0.1, 0, 0.008] }),
        exactBox(kit, 0.46, 0.052, 0.006, brown, { at: [-0.13, 0, 0.024] }),
        exactBox(kit, 0.1, 0.058, 0.02, EDGE, { at: [0.14, 0, 0.006] }),
        ...pegs,
        ...strings,
      ],
      { at: [0, 0.012, 0.035], rot: [0, 0, 6] },
    );
    return {
      object: kit.group([object]),
      update(t) {
        const since = t - LOOPS.guitar.c0;
        // Seconds since the last strum, from 0 up to 0.6.
        const beat = BEAT_S * frac(since / BEAT_S);
        // The swing starts at 0.0016 with each strum and falls to about a third within 0.18
        // seconds. Before the loop starts the strings are still.
        const amp = since < 0 ? 0 : 0.0016 * Math.exp(-beat / 0.18);
        // The shift of 1.7 radians per string keeps them from moving as one. The place is set from
        // the resting 0.032 each time, so the swings do not add up.
        for (const [i, string] of strings.entries())
          string.position.z = 0.032 + amp * Math.sin(TURN * 31 * t + 1.7 * i);
      },
    };
  },
};

const STICK = "#E3B778";
/** How far the drumstick's tip is from the palm. */
export const STICK_LENGTH = 0.26;

/**
 * A thicker grip and a thinner shaft meet at y -0.15, and the stick points down from the palm.
 */
export const drumstick: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [0, -0.13, 0, 0.1],
    [0, -0.25, 0, 0.04],
  ],
  build: (kit) =>
    kit.group([
      kit.rod([0, 0.035, 0], [0, -0.15, 0], 0.011, STICK),
      kit.rod([0, -0.15, 0], [0, 0.01 - STICK_LENGTH, 0], 0.0085, STICK),
      kit.sphere(0.012, STICK, { at: [0, 0.035, 0] }),
      kit.sphere(0.015, STICK, { at: [0, 0.01 - STICK_LENGTH, 0], scale: [1, 1.3, 1] }),
    ]),
};

/** Three feet that meet under a stand. */
function stand(kit: Kit, height: number, spread: number) {
  const { slate } = kit.COLORS;
  return [0, 1, 2].map((i) => {
    // The legs are 120 degrees apart. The start of 0.5 radians only turns the whole stand.
    const angle = 0.5 + (TURN * i) / 3;
    // The feet end just over the floor, about as high as the rod is thick on one side.
    const foot: Triple = [spread * Math.cos(angle), 0.008, spread * Math.sin(angle)];
    return kit.rod([0, height, 0], foot, 0.009, slate);
  });
}

/** The head's height above the floor. */
export const DRUM_HEAD_Y = 0.196;

/**
 * Each param lists its lowest value, its highest and its default. Unlike the props in the hand,
 * this one is moved by these values and not by the time, so the clip decides when it is hit.
 */
export const drum: PropItem = {
  params: { show: [0, 1, 1], hit: [0, 1, 0] },
  box: [0.26, 0.21, 0.26],
  build(kit) {
    const { coral, white, silver, yellow } = kit.COLORS;
    // Six lugs, 60 degrees apart, the first at 30 degrees.
    const lugs = [0, 1, 2, 3, 4, 5].map((i) => {
      const angle = (TURN * i) / 6 + TURN / 12;
      const at = [0.112 * Math.cos(angle), 0.155, 0.112 * Math.sin(angle)];
      return exactBox(kit, 0.012, 0.05, 0.012, yellow, { at });
    });
    // The shell is a group apart from the stand, so that a hit can push it down while the feet
    // stay put.
    const shell = kit.group([
      kit.cyl(0.11, 0.11, 0.08, coral, { at: [0, 0.155, 0], seg: 40 }),
      kit.cyl(0.106, 0.106, 0.004, white, { at: [0, 0.1955, 0], seg: 40 }),
      kit.torus(0.112, 0.006, silver, { at: [0, 0.193, 0], rot: [90, 0, 0], metal: 0.4 }),
      kit.torus(0.112, 0.006, silver, { at: [0, 0.117, 0], rot: [90, 0, 0], metal: 0.4 }),
      ...lugs,
    ]);
    const object = kit.group([...stand(kit, 0.11, 0.12), shell]);
    return {
      object: kit.group([object]),
      update({ show = 1, hit = 0 }) {
        // Growing acts on the inner group, and the outer one that is handed back keeps its own
        // transform.
        grow(object, show);
        // A full hit lowers the head by 0.009, from DRUM_HEAD_Y to 0.187. The value is set and not
        // added, so hit 0 brings it back.
        shell.position.y = -0.009 * hit;
      },
    };
  },
};

/**
 * The height of the plate's pivot and of the top of its rod. Both must use it, or the plate would
 * float.
 */
export const CYMBAL_Y = 0.43;

export const cymbal: PropItem = {
  params: { show: [0, 1, 1], tilt: [-30, 30, 0] },
  box: [0.28, 0.46, 0.28],
  build(kit) {
    const { yellow, silver, slate } = kit.COLORS;
    // The plate is shaped around its own origin and then lifted, so it tilts about the top of the
    // rod and not about the floor.
    const plate = kit.group(
      [
        kit.lathe(
          [
            [0, 0.016],
            [0.03, 0.014],
            [0.04, 0.006],
            [0.13, -0.008],
          ],
          yellow,
          { metal: 0.35, rough: 0.3 },
        ),
        kit.sphere(0.012, silver, { at: [0, 0.02, 0] }),
      ],
      { at: [0, CYMBAL_Y, 0] },
    );
    const object = kit.group([
      ...stand(kit, 0.12, 0.11),
      kit.rod([0, 0.1, 0], [0, CYMBAL_Y, 0], 0.008, slate),
      plate,
    ]);
    return {
      object: kit.group([object]),
      update({ show = 1, tilt = 0 }) {
        grow(object, show);
        // The plate leans 8 degrees toward z at rest. A positive tilt lowers its x side: at 30
        // degrees the edge, 0.13 out, sinks by about 0.065.
        plate.rotation.set(8 * kit.D2R, 0, -tilt * kit.D2R);
      },
    };
  },
};

/** Held upright in front of the lower face. */
export const microphone: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [0, 0.11, 0, 0.05],
    [0, 0.2, 0, 0.06],
  ],
  // The two parts of the handle meet at y 0.05 with the same radius of 0.017, so no step shows
  // between them.
  build(kit) {
    const { white, coral, silver, steel } = kit.COLORS;
    return kit.group([
      kit.sphere(0.015, white, { at: [0, -0.05, 0] }),
      kit.cyl(0.017, 0.015, 0.1, white, { at: [0, 0, 0] }),
      kit.cyl(0.024, 0.017, 0.1, white, { at: [0, 0.1, 0] }),
      kit.cyl(0.0255, 0.0245, 0.02, coral, { at: [0, 0.135, 0] }),
      kit.sphere(0.056, silver, { at: [0, 0.19, 0], metal: 0.5, rough: 0.45 }),
      kit.torus(0.056, 0.006, steel, { at: [0, 0.188, 0], rot: [90, 0, 0] }),
    ]);
  },
};
