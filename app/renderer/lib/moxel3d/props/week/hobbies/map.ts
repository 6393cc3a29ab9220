/**
 * NAME     map: a treasure map
 * PURPOSE  It is turned the right way up, and a star marks the end of its route.
 * SCOPE    A prop kind, built upright around the R palm.
 */
import type { Triple } from "../../../rig/types.ts";
import { TURN } from "../../../rig/maths.ts";
import type { PropKind } from "../../registry.ts";
import { exactBox } from "../../shapes.ts";
import { vis } from "../shapes.ts";
import { type Curve, curve, loopPercent } from "./loops.ts";

/**
 * The place is from the palm, and the lean is in degrees about x.
 */
const SHEET = { w: 0.44, h: 0.25, at: [-0.25, -0.005, 0.095] as const, lean: -14 };
const LAND = "#CFE3A8";
/**
 * Degrees by percent of the loop. The sheet first swings 10 degrees the other way, then goes
 * through -90 to -180 and stays there.
 */
const TURNS: Curve = [
  [0, 0],
  [23, 0],
  [26, 10],
  [29, 10],
  [34.5, -90],
  [40, -180],
];
/**
 * It peaks at 34.5 percent, just when the sheet stands on end. The sheet is then 0.72 of its size,
 * so its long side of 0.44 takes only about 0.32 of height.
 */
const SQUEEZE: Curve = [
  [29, 0],
  [34.5, 1],
  [40, 0],
];
/**
 * The star pops up a quarter too large, settles at 1, and shrinks away over the same percents in
 * which STAR_LEAVES spins it once.
 */
const STAR_SIZE: Curve = [
  [50, 0],
  [51.5, 1.25],
  [53, 1],
  [89.5, 1],
  [94, 0],
];
const STAR_FALLS: Curve = [
  [50, 0],
  [51.5, 1],
];
const STAR_LEAVES: Curve = [
  [89.5, 0],
  [94, 1],
];
const RIPPLE: Curve = [
  [51.2, 0],
  [56, 1],
];
/** The route's end, as it lies before the map is turned. */
const GOAL = [0.17, -0.08] as const;

export const treasureMap: PropKind = {
  mount: "hand",
  points: [[...SHEET.at, 0.27]],
  build(kit) {
    const { sky, coral, yellow, brown } = kit.COLORS;
    const outline = [
      [-0.07, 0.01],
      [-0.045, 0.05],
      [0.005, 0.058],
      [0.06, 0.04],
      [0.075, -0.005],
      [0.03, -0.045],
      [-0.04, -0.04],
    ] as const;
    // The second island is the first one turned half round the sheet's middle. The lakes, river
    // and route have the same symmetry, so the map looks alike at 0 and at -180 degrees, and the
    // loop can start again without a visible jump. Land that is added on one side needs its twin
    // on the other.
    const island = (x: number, y: number, turn: number) =>
      kit.slab(outline, 0.003, LAND, { r: 0.001, at: [x, y, 0.003], rot: [0, 0, turn] });
    const river: readonly Triple[] = [
      [-0.2, -0.1, 0.0048],
      [-0.13, -0.08, 0.0048],
      [-0.07, -0.03, 0.0048],
      [0, 0, 0.0048],
      [0.07, 0.03, 0.0048],
      [0.13, 0.08, 0.0048],
      [0.2, 0.1, 0.0048],
    ];
    // Thirteen dots run in a slight S from (-0.17, 0.08). The sine is zero at both ends, so the
    // last dot lies exactly on GOAL.
    const route = Array.from({ length: 13 }, (_, i) => {
      const u = i / 12 - 0.5;
      return kit.disc(0.0075, coral, {
        at: [0.34 * u, -0.16 * u - 0.025 * Math.sin(TURN * u), 0.0072],
      });
    });
    // Ten corners alternate between the radii 0.032 and 0.014. Starting at a quarter turn points
    // one tip straight up.
    const points = Array.from({ length: 10 }, (_, i): [number, number] => {
      const [r, angle] = [i % 2 ? 0.014 : 0.032, TURN / 4 + (TURN * i) / 10];
      return [r * Math.cos(angle), r * Math.sin(angle)];
    });
    const star = kit.slab(points, 0.008, yellow, { r: 0.002, glow: yellow, glowK: 0.4 });
    // The ring has a material to itself, since the update changes its opacity.
    const ringLook = kit.mat(yellow, { opacity: 0, tag: "map-ring" });
    const ring = kit.torus(0.04, 0.003, null, { material: ringLook, at: [...GOAL, 0.008] });
    const sheet = kit.group([
      exactBox(kit, SHEET.w, SHEET.h, 0.005, "#F4E4BC", { r: 0.002 }),
      exactBox(kit, SHEET.w + 0.008, 0.014, 0.014, brown, { r: 0.003, at: [0, SHEET.h / 2, 0] }),
      exactBox(kit, SHEET.w + 0.008, 0.014, 0.014, brown, { r: 0.003, at: [0, -SHEET.h / 2, 0] }),
      island(0.11, 0.04, 0),
      island(-0.11, -0.04, 180),
      kit.disc(0.022, sky, { at: [-0.05, -0.075, 0.0035] }),
      kit.disc(0.022, sky, { at: [0.05, 0.075, 0.0035] }),
      ...river.slice(1).map((end, i) => kit.rod(river[i] ?? end, end, 0.0045, sky)),
      ...route,
      star,
      ring,
    ]);
    // The lean is on an outer group, so that the sheet can turn within its own plane.
    const held = kit.group([sheet], { at: SHEET.at, rot: [SHEET.lean, 0, 0] });
    return {
      object: kit.group([held]),
      update(t) {
        const u = loopPercent("map", t);
        sheet.rotation.z = curve(TURNS, u) * kit.D2R;
        sheet.scale.setScalar(1 - 0.28 * curve(SQUEEZE, u));
        vis(star, curve(STAR_SIZE, u));
        // The star comes down from 0.08 above its resting height and lands at 51.5 percent.
        star.position.set(...GOAL, 0.009 + 0.08 * (1 - curve(STAR_FALLS, u)));
        // The rocking is not at zero when it sets in at 50 percent, but the star's size is 0
        // there, so no jerk shows.
        const rocking = u > 50 ? 14 * kit.D2R * Math.sin((TURN * t) / 1.2) : 0;
        // The star stands upright although its map was turned over.
        star.rotation.z = Math.PI + rocking + TURN * curve(STAR_LEAVES, u);
        // The ring widens from 0.3 to 1.7 of its size. Its opacity is zero at both ends and
        // highest halfway, so it appears and goes softly.
        const spread = curve(RIPPLE, u);
        ring.scale.setScalar(0.3 + 1.4 * spread);
        ringLook.opacity = 0.8 * Math.sin(Math.PI * spread);
      },
    };
  },
};
