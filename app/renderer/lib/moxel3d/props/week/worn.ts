/**
 * NAME     worn: helmets, scarf, sweatband, counter and backpack
 * PURPOSE  What Moxel wears on a ride, at sport and on the trek.
 * SCOPE    Prop kinds. They are built around the centre of the head.
 */
import { D2R, lerp, smoothstep, TURN } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { PropKind } from "../registry.ts";
import { exactBox } from "../shapes.ts";
import { dome, domeRib, frac, headBand, tail, vis } from "./shapes.ts";
import { JACKS } from "./tables.ts";

export const bikeHelmet: PropKind = {
  mount: "head",
  points: [
    [0, 0.3, 0, 0.4],
    [0, 0.29, 0.4, 0.1],
  ],
  build(kit) {
    const { turquoise, teal } = kit.COLORS;
    // The shell and its three ribs share size and position, so a change to either keeps the ribs
    // on the shell.
    const size: Triple = [0.53, 0.2, 0.38];
    const at: Triple = [0, 0.27, 0];
    return kit.group([
      dome(kit, size, turquoise, { coat: 0.4, at }),
      ...[-0.17, 0, 0.17].map((x) => domeRib(kit, size, { x, width: 0.05, color: teal, at })),
      exactBox(kit, 0.46, 0.018, 0.1, teal, { at: [0, 0.29, 0.4], rot: [-12, 0, 0] }),
    ]);
  },
};

export const motoHelmet: PropKind = {
  mount: "head",
  points: [
    [0, 0.3, 0, 0.4],
    [0, 0.32, 0.39, 0.1],
  ],
  build(kit) {
    const { coral, turquoise, night } = kit.COLORS;
    // Shared by the shell and the rib. The dark strip has its own numbers and must be moved by
    // hand if these change.
    const size: Triple = [0.54, 0.21, 0.39];
    const at: Triple = [0, 0.265, 0];
    return kit.group([
      dome(kit, size, coral, { coat: 0.5, at }),
      domeRib(kit, size, { x: 0, width: 0.1, color: turquoise, at }),
      exactBox(kit, 0.56, 0.07, 0.024, night, {
        coat: 0.8,
        at: [0, 0.318, 0.386],
        rot: [-28, 0, 0],
      }),
    ]);
  },
};

/**
 * Two tails stream from one knot. The first starts at the knot's own centre, the second 0.04
 * beside it, and update swings and stretches them against each other.
 */
export const scarf: PropKind = {
  mount: "head",
  points: [
    [0, -0.32, 0, 0.4],
    [-0.28, -0.4, -0.45, 0.15],
  ],
  build(kit) {
    // In Moxel's own colour it would not show.
    const { coral, roseDeep } = kit.COLORS;
    // In this order the turn about x is applied last, about the parent's axis. So update can write
    // rotation.x alone and swing the whole tail without undoing its other two angles.
    const streaming = { order: "XZY" } as const;
    const tails = [
      tail(kit, 0.34, 0.07, coral, { ...streaming, at: [-0.22, -0.32, -0.21], rot: [62, 60, -20] }),
      tail(kit, 0.27, 0.06, roseDeep, {
        ...streaming,
        at: [-0.18, -0.33, -0.22],
        rot: [74, 50, -10],
      }),
    ] as const;
    return {
      object: kit.group([
        headBand(kit, [-0.365, -0.285], 0.016, coral),
        kit.sphere(0.045, roseDeep, { at: [-0.22, -0.32, -0.21] }),
        ...tails,
      ]),
      update(t) {
        // One flutter lasts 1.2 of t. The offsets inside the sines keep the two tails from
        // reaching their extremes together.
        const u = (TURN * t) / 1.2;
        // The 62 here and the 74 below repeat the angles given in build, and must change with
        // them. The first tail swings between 59 and 65 degrees, the second between 72 and 76.
        tails[0].rotation.x = (62 + 3 * Math.sin(u)) * D2R;
        tails[0].scale.y = 1 + 0.12 * Math.sin(u + 1.4);
        tails[1].rotation.x = (74 - 2 * Math.sin(u + 0.9)) * D2R;
        tails[1].scale.y = 1 - 0.1 * Math.sin(u + 0.3);
      },
    };
  },
};

export const sweatband: PropKind = {
  mount: "head",
  points: [
    [0, 0.3, 0, 0.45],
    [0.53, 0.27, -0.12, 0.06],
  ],
  build(kit) {
    const { coral, roseDeep } = kit.COLORS;
    const tails = [
      tail(kit, 0.13, 0.04, coral, { at: [0.43, 0.3, -0.12], rot: [0, 0, 60] }),
      tail(kit, 0.1, 0.035, roseDeep, { at: [0.43, 0.29, -0.14], rot: [0, 0, 40] }),
    ] as const;
    return {
      object: kit.group([
        headBand(kit, [0.27, 0.33], 0.012, coral),
        kit.sphere(0.024, coral, { at: [0.435, 0.3, -0.12] }),
        ...tails,
      ]),
      update(t) {
        // The tails swing in opposite directions around their built angles of 60 and 40 degrees.
        // The gap is 20 + 19 * s, so it runs from 1 to 39 degrees and they never cross.
        const s = Math.sin((TURN * t) / 0.4);
        tails[0].rotation.z = (60 + 9.5 * s) * D2R;
        tails[1].rotation.z = (40 - 9.5 * s) * D2R;
      },
    };
  },
};

/**
 * The times in countedDot and the places in build are laid out for four. A fifth dot would start
 * at 109.5 percent, beyond the end of the loop.
 */
const DOTS = 4;

/** How large a lit dot of the counter is, at a share of the loop in percent. */
function countedDot(i: number, u: number): number {
  // The dots start at 9.5, 34.5, 59.5 and 84.5 percent. Each springs up within 2 percent and
  // settles to 1 within another 2.5.
  const on = 9.5 + 25 * i;
  const pop = on + 2;
  const top = i === DOTS - 1 ? 1.5 : 1.35;
  if (u < on) return 0;
  let size = 1;
  if (u < pop) size = lerp(0.2, top, (u - on) / 2);
  else if (u < pop + 2.5) size = lerp(top, 1, (u - pop) / 2.5);
  // All lit dots swell together once the count is full. The sine is 0 at 85 and at 91, so the
  // swell starts and ends without a jump, and at 88 it adds 30 percent.
  if (u >= 85 && u < 91) size *= 1 + 0.3 * Math.sin((Math.PI * (u - 85)) / 6);
  // Everything has faded by 99 percent, and the first dot waits until 9.5, so the loop restarts
  // with no visible jump.
  return size * (1 - smoothstep(96, 99, u));
}

export const jacksCounter: PropKind = {
  mount: "head",
  points: [[0, 0.6, 0, 0.2]],
  build(kit) {
    const { teal, tealDeep } = kit.COLORS;
    // The row runs from -0.15 to 0.15 and is centred for four dots only.
    const places = Array.from({ length: DOTS }, (_, i) => [0.1 * i - 0.15, 0.6, 0] as const);
    // Small steps in z put the lit pair in front of the dim dot and the bright disc in front of
    // its darker rim, so that no two discs share a plane.
    const lit = places.map(([x, y]) =>
      kit.group(
        [
          kit.disc(0.03, tealDeep),
          kit.disc(0.026, teal, { at: [0, 0, 0.002], glow: teal, glowK: 0.4 }),
        ],
        { at: [x, y, 0.003] },
      ),
    );
    const dim = places.map((at) => kit.disc(0.026, "#C9D4D1", { at, opacity: 0.7 }));
    return {
      object: kit.group([...dim, ...lit]),
      update(t) {
        // Halfway through the loop u is 50, and the first two dots are lit.
        const u = 100 * frac((t - JACKS.c0) / JACKS.len);
        for (const [i, dot] of lit.entries()) vis(dot, countedDot(i, u));
      },
    };
  },
};

export const trekPack: PropKind = {
  mount: "head",
  points: [[0, -0.47, -0.33, 0.3]],
  build(kit) {
    const { tealDeep, teal, coral, yellow } = kit.COLORS;
    // The parts overlap in depth. The pack's back face is at z -0.435 and the flap's at -0.45, so
    // the pocket and the buckles reach a little further out and stay visible.
    return kit.group([
      exactBox(kit, 0.42, 0.34, 0.21, tealDeep, { r: 0.06, at: [0, -0.47, -0.33] }),
      exactBox(kit, 0.44, 0.08, 0.23, teal, { r: 0.035, at: [0, -0.32, -0.335] }),
      exactBox(kit, 0.24, 0.13, 0.04, coral, { r: 0.015, at: [0, -0.52, -0.445] }),
      ...[-0.1, 0.1].map((x) =>
        exactBox(kit, 0.05, 0.03, 0.02, yellow, { at: [x, -0.36, -0.452] }),
      ),
    ]);
  },
};
