/**
 * NAME     scenes: the runner's wind, the race, the yoga mat, the mountains and the camp
 * PURPOSE  What stands around Moxel at sport and outdoors.
 * SCOPE    Prop items. What moves follows from the keyed parameters and the clip's time alone.
 */
import type { Object3D } from "three";
import { clamp, D2R, lerp, smoothstep, TURN } from "../../rig/maths.ts";
import type { Kit } from "../kit.ts";
import type { PropItem } from "../registry.ts";
import { exactBox } from "../shapes.ts";
import { frac, vis } from "./shapes.ts";
import { cupFlight } from "./cup-flight.ts";

/** Side, height and phase of each line. */
const GUSTS = [
  [-1, 0.62, 0],
  [-1, 0.45, 0.5],
  [1, 0.68, 0.25],
  [1, 0.5, 0.75],
] as const;

export const runWind: PropItem = {
  params: { go: [0, 1, 0] },
  box: [1.5, 0.7, 0.1],
  build(kit) {
    const lines = GUSTS.map(([side, y]) =>
      kit.group([kit.capsule(0.007, 0.08, kit.COLORS.steel, { rot: [0, 0, 90] })], {
        at: [0.62 * side, y, 0.05],
      }),
    );
    return {
      object: kit.group(lines),
      update({ go = 0 }, t) {
        for (const [i, [side, , phase]] of GUSTS.entries()) {
          const line = lines[i];
          // One gust takes 0.8 s. The phases are quarters apart, so the four lines never start
          // together.
          const u = frac(t / 0.8 + phase);
          if (!line) continue;
          // Both sides drift outward from 0.6 to 0.7. This replaces the x given when the lines
          // were built.
          line.position.x = side * (0.6 + 0.1 * u);
          // Fades in over the first quarter, is strongest there at 0.75 and reaches 0 as u does 1,
          // so the jump back to the start isn't seen.
          vis(line, go * Math.min(1, 4 * u) * (1 - u));
        }
      },
    };
  },
};

function raceCup(kit: Kit): Object3D {
  const { white, teal } = kit.COLORS;
  return kit.group([
    kit.lathe(
      [
        [0.001, -0.045],
        [0.026, -0.045],
        [0.034, 0.04],
        [0.036, 0.042],
        [0.033, 0.042],
      ],
      white,
    ),
    kit.lathe(
      [
        [0.029, -0.012],
        [0.032, 0.012],
      ],
      teal,
    ),
    kit.disc(0.031, "#9CCFE0", { at: [0, 0.036, 0], rot: [-90, 0, 0] }),
  ]);
}

export const flyingCup: PropItem = {
  params: { fly: [0, 1, 0] },
  box: [0.07, 0.09, 0.07],
  build(kit) {
    const cup = raceCup(kit);
    const path = cupFlight();
    return {
      object: kit.group([cup]),
      update({ fly = 0 }) {
        // Hidden at both ends, so the cup shows neither before its flight nor after it.
        if (fly <= 0.001 || fly >= 0.999) return vis(cup, 0);
        // Spreads `fly` evenly over the path's steps. With 5 points, 0.6 gives 2.4: the cup is 0.4
        // of the way from the point at index 2 to the next.
        const way = fly * (path.length - 1);
        // Stopping at the last but one index leaves a next point to blend toward, even if rounding
        // brings `way` up to the end.
        const i = Math.min(path.length - 2, Math.floor(way));
        const [from, to] = [path[i], path[i + 1]];
        if (!from || !to) return;
        const [x, y, z, tilt] = [0, 1, 2, 3].map((n) => lerp(from[n] ?? 0, to[n] ?? 0, way - i));
        cup.position.set(x ?? 0, y ?? 0, z ?? 0);
        cup.rotation.z = -(tilt ?? 0) * D2R;
        vis(cup, 1 - smoothstep(0.85, 1, fly));
      },
    };
  },
};

export const finishLine: PropItem = {
  params: { come: [0, 1, 0], fade: [0, 1, 0], snap: [0, 1, 0] },
  box: [1.64, 0.68, 0.16],
  build(kit) {
    const { white, yellow, slate, coral } = kit.COLORS;
    const [half, height] = [0.74, 0.4];
    // Each half of the tape has its origin at its post and reaches inward to x = 0, where the two
    // meet. Turning and shrinking it therefore happens about the post.
    const tapes = [-1, 1].map((side) =>
      kit.group(
        [exactBox(kit, half, 0.035, 0.008, coral, { r: 0.003, at: [(-side * half) / 2, 0, 0] })],
        { at: [side * half, height, 0] },
      ),
    );
    const posts = [-half, half].flatMap((x) => [
      kit.cyl(0.022, 0.026, 0.62, white, { at: [x, 0.31, 0] }),
      kit.sphere(0.04, yellow, { at: [x, 0.64, 0] }),
      kit.cyl(0.07, 0.08, 0.02, slate, { at: [x, 0.01, 0] }),
    ]);
    const line = kit.group([...posts, ...tapes]);
    return {
      object: kit.group([line]),
      update({ come = 0, fade = 0, snap = 0 }) {
        // The line comes from the front, 1.7 away, and stops at 0.22. It fades in over the first
        // 0.3 of the way.
        line.position.z = lerp(1.7, 0.22, come);
        vis(line, smoothstep(0, 0.3, come) * (1 - fade));
        for (const [i, tape] of tapes.entries()) {
          // Opposite signs make both loose ends swing down.
          tape.rotation.z = (i === 0 ? -76 : 76) * snap * D2R;
          // The tape is 0.74 long but hangs at a height of 0.4, so it would swing through the
          // floor at full length. It has shrunk to 0.36 of that, about 0.27, when `snap` reaches
          // 0.8.
          tape.scale.x = lerp(1, 0.36, clamp(1.25 * snap, 0, 1));
        }
      },
    };
  },
};

const DEEP_PURPLE = "#4E3A78";

/** Place, radius and head start of each light that rises from the mat. */
const ORBS = [
  [-0.62, 0.22, 0.05, 0.021, 0],
  [0.64, 0.26, 0.02, 0.021, 2],
  [0.72, 0.5, -0.04, 0.015, 4],
] as const;

export const yogaMat: PropItem = {
  params: { shade: [0, 1, 1] },
  box: [1.12, 0.01, 0.74],
  build(kit) {
    const { turquoise, white, purple } = kit.COLORS;
    // Held in a variable of its own because update changes its opacity.
    const dark = kit.mat(DEEP_PURPLE, { opacity: 0.35, tag: "wk1-yoga-shade" });
    const shadow = kit.disc(0.32, DEEP_PURPLE, {
      material: dark,
      at: [0, 0.0095, 0.02],
      rot: [-90, 0, 0],
    });
    const orbs = ORBS.map(([, , , r], i) => {
      const color = i === 1 ? white : turquoise;
      return kit.sphere(r, color, { glow: color, glowK: 0.25 });
    });
    // The lights are outside the leaning group, so they rise straight up and not along the mat's
    // tilt.
    return {
      object: kit.group([
        // The camera looks straight on, so the mat leans toward the viewer to show its face.
        kit.group(
          [
            exactBox(kit, 1.1, 0.008, 0.72, purple, { r: 0.003, at: [0, 0.004, 0.02] }),
            exactBox(kit, 1.12, 0.006, 0.74, DEEP_PURPLE, { r: 0.002, at: [0, 0.002, 0.02] }),
            // Its end is still rolled up.
            kit.cyl(0.045, 0.045, 0.74, purple, { at: [-0.6, 0.047, 0.02], rot: [90, 0, 0] }),
            ...[0.036, 0.022, 0.008].map((r) =>
              kit.torus(r, 0.004, "#B9A3E0", { at: [-0.6, 0.047, 0.391] }),
            ),
            shadow,
          ],
          { rot: [9, 0, 0] },
        ),
        ...orbs,
      ]),
      update({ shade = 1 }, t) {
        const k = lerp(0.72, 1, shade);
        // The disc lies flat, so its own y is the depth on the mat and the 0.7 makes the shadow an
        // oval. With `shade` at 0 it is smaller, 0.72 of its size, and fainter, at an opacity of
        // about 0.19.
        shadow.scale.set(k, 0.7 * k, 1);
        dark.opacity = 0.35 * lerp(0.55, 1, shade);
        for (const [i, [x, y, z, , start]] of ORBS.entries()) {
          // Head starts of 0, 2 and 4 s in a cycle of 6 s space the lights a third apart.
          const u = frac((t + start) / 6);
          const orb = orbs[i];
          if (!orb) continue;
          orb.position.set(x + 0.015 * Math.sin(TURN * u), y + 0.32 * u, z);
          // Fades in during the first fifth and out during the last, so the fall back to the mat
          // goes unseen.
          vis(orb, Math.min(1, 5 * u) * (1 - smoothstep(0.8, 1, u)));
        }
      },
    };
  },
};

export const trekPeaks: PropItem = {
  params: {},
  box: [4, 1.58, 1.55],
  build(kit) {
    const { steel, silver, slate, white, ink, coral } = kit.COLORS;
    const rough = { seg: 7, rough: 0.9 };
    // Each cone is centred at half its height and so stands on y = 0. The snow is 0.32 of the
    // height, centred at 0.84 of it, and thus covers the part from 0.68 up to the summit.
    const peaks = (
      [
        [-1.2, -1.9, 0.6, 1, steel],
        [-0.35, -1.7, 0.45, 0.72, silver],
        [0.75, -2.05, 0.75, 1.36, slate],
        [1.65, -1.8, 0.55, 0.9, steel],
      ] as const
    ).flatMap(([x, z, r, h, color]) => [
      kit.cone(r, h, color, { ...rough, at: [x, h / 2, z] }),
      // The snow lies a little outside the rock, so that the two never flicker.
      kit.cone(0.33 * r, 0.32 * h, white, { ...rough, at: [x, 0.84 * h + 0.002, z] }),
    ]);
    const pennant = kit.group([
      kit.slab(
        [
          [0, 0],
          [0.16, -0.045],
          [0, -0.09],
        ],
        0.008,
        coral,
        { r: 0.002, at: [0.012, 0, 0] },
      ),
    ]);
    // The origin is at the pole, so the flutter squeezes and tilts the cloth from there and never
    // pulls it off.
    pennant.position.set(0.75, 1.57, -2.05);
    return {
      object: kit.group([
        ...peaks,
        kit.rod([0.75, 1.33, -2.05], [0.75, 1.58, -2.05], 0.008, ink),
        pennant,
      ]),
      update(_params, t) {
        // Swings from 0 to 1 and back every 0.8 s, starting at 0. At t = 0.4 the cloth is at its
        // shortest, 0.74 of its length, and hangs 5 degrees lower.
        const u = (1 - Math.cos((TURN * t) / 0.8)) / 2;
        pennant.scale.x = lerp(1, 0.74, u);
        pennant.rotation.z = -5 * u * D2R;
      },
    };
  },
};
