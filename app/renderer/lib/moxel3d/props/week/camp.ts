/**
 * NAME     camp: a tent, a lantern and a campfire under the moon
 * PURPOSE  Where Moxel roasts a marshmallow.
 * SCOPE    One prop item. The fire flickers on the clip's clock.
 */
import type { Mesh, Object3D } from "three";
import { D2R, TURN } from "../../rig/maths.ts";
import type { Kit } from "../kit.ts";
import type { PropItem } from "../registry.ts";
import { frac, vis } from "./shapes.ts";

/**
 * The stones, logs, flames, glow disc and sparks are all placed relative to this point, so
 * changing it moves the whole fire together.
 */
const FIRE = { x: 0.82, z: 0.14 } as const;
const LOGS_Y = 0.05;

/** Colour, period in seconds, phase and drift. */
const SPARKS = [
  ["yellow", 1.5, 0, 0.05],
  ["coral", 2, 0.35, -0.06],
  ["yellow", 3, 0.63, 0.03],
] as const;

/**
 * The ridge pole is 0.79 long against a wall depth of 0.7, so it pokes out of the tent. The final
 * turn applies to the wall, door and pole together.
 */
function tent(kit: Kit): Object3D {
  const { turquoise, tealDeep, bark } = kit.COLORS;
  const wall = [
    [-0.36, 0],
    [0.36, 0],
    [0, 0.52],
  ] as const;
  const door = [
    [-0.13, 0],
    [0.13, 0],
    [0, 0.3],
  ] as const;
  return kit.group(
    [
      kit.slab(wall, 0.7, turquoise, { r: 0.012 }),
      kit.slab(door, 0.02, tealDeep, { r: 0.003, at: [0, 0.001, 0.351] }),
      kit.rod([0, 0.52, -0.37], [0, 0.52, 0.42], 0.008, bark),
    ],
    { at: [-0.95, 0, -0.55], rot: [0, 20, 0] },
  );
}

function fireplace(kit: Kit): Object3D[] {
  const { steel, slate, bark, brown } = kit.COLORS;
  const { x, z } = FIRE;
  // The stones stand on an ellipse, 0.15 along x and 0.12 along z. Seven is odd, so the
  // alternating greys meet once: stones 0 and 6 are neighbours and both are steel.
  const stones = Array.from({ length: 7 }, (_, i) => {
    const a = (TURN * i) / 7;
    return kit.sphere(0.045, i % 2 === 0 ? steel : slate, {
      at: [x + 0.15 * Math.cos(a), 0.03, z + 0.12 * Math.sin(a)],
      scale: [1, 0.7, 1],
      rough: 0.9,
    });
  });
  return [
    ...stones,
    kit.rod([x - 0.13, 0.03, z - 0.06], [x + 0.13, 0.05, z + 0.06], 0.026, bark),
    kit.rod([x - 0.12, 0.05, z + 0.07], [x + 0.12, 0.03, z - 0.07], 0.026, brown),
  ];
}

interface Flame {
  readonly mesh: Mesh;
  /**
   * The height before scaling. The update needs it to work out where the middle of a stretched
   * cone belongs.
   */
  readonly h: number;
  /** Its width, height and lean at a clip time. */
  readonly sway: (t: number) => readonly [wide: number, tall: number, lean: number];
}

/**
 * Swings between -1 and 1 once per period. The phase here is in radians, unlike the phase in
 * SPARKS, which is a share of a spark's cycle.
 */
function wave(period: number, phase: number, t: number): number {
  return Math.sin((TURN * t) / period + phase);
}

function flames(kit: Kit): Flame[] {
  const { coral, sun, white, cream } = kit.COLORS;
  const cone = (r: number, h: number, color: string, glow: string, glowK: number, z: number) => ({
    mesh: kit.cone(r, h, color, { glow, glowK, at: [FIRE.x, 0, FIRE.z + z] }),
    h,
  });
  // From coral to white the cones get smaller and move forward along z, so each reaches past the
  // front of the one before: 0.09, then 0.105, then 0.115. With equal z the big cone would swallow
  // the others.
  return [
    {
      ...cone(0.09, 0.26, coral, coral, 0.7, 0),
      sway: (t) => [1 + 0.05 * wave(0.6, 0, t), 1 + 0.1 * wave(0.6, 1.2, t), 5 * wave(0.6, 0.4, t)],
    },
    {
      ...cone(0.06, 0.19, sun, sun, 0.8, 0.045),
      sway: (t) => [1 - 0.08 * wave(0.4, 0, t), 1 + 0.14 * wave(0.4, 0.5, t), -6 * wave(0.4, 1, t)],
    },
    {
      ...cone(0.03, 0.1, white, cream, 0.8, 0.085),
      sway: (t) => [1 + 0.1 * wave(0.8, 0, t), 1 + 0.12 * wave(0.8, 2, t), 0],
    },
  ];
}

function sky(kit: Kit): { object: Object3D; stars: Object3D[] } {
  const { yellow } = kit.COLORS;
  // Gives 11 points with both ends included. Angles are in degrees, and a smaller end angle makes
  // the arc run backwards.
  const arc = (r: number, from: number, to: number, x: number) =>
    Array.from({ length: 11 }, (_, i): [number, number] => {
      const a = (from + ((to - from) * i) / 10) * D2R;
      return [x + r * Math.cos(a), r * Math.sin(a)];
    });
  // The outer arc runs round the left side and the inner arc runs back, which makes one closed
  // crescent. Their ends have to meet: the outer arc starts near (0.075, 0.106), where the inner
  // one ends. A change to one radius, angle or shift calls for a change to the others.
  const moon = kit.slab([...arc(0.13, 55, 305, 0), ...arc(0.107, 276, 84, 0.063)], 0.012, yellow, {
    r: 0.002,
    at: [-1.25, 1.72, -1.5],
    glow: yellow,
    glowK: 0.4,
  });
  // Radii alternate between 0.05 and 0.016 over eight points, which gives a star with four tips.
  // Taking the sine for x puts the first tip at the top.
  const point = Array.from({ length: 8 }, (_, i): [number, number] => {
    const [r, a] = [i % 2 === 0 ? 0.05 : 0.016, (TURN * i) / 8];
    return [r * Math.sin(a), r * Math.cos(a)];
  });
  const stars = [
    [-0.6, 1.9, -1.6],
    [1.25, 1.75, -1.5],
  ].map((at) => kit.slab(point, 0.01, yellow, { r: 0.001, at, glow: yellow, glowK: 0.6 }));
  return { object: kit.group([moon, ...stars]), stars };
}

export const campSite: PropItem = {
  params: {},
  box: [2.7, 1.95, 1.9],
  build(kit) {
    const { sun, ink } = kit.COLORS;
    const { x, z } = FIRE;
    const bulb = kit.sphere(0.04, sun, { glow: sun });
    const lantern = kit.group(
      [
        bulb,
        kit.cyl(0.028, 0.036, 0.02, ink, { at: [0, 0.045, 0] }),
        kit.cyl(0.04, 0.044, 0.02, ink, { at: [0, -0.048, 0] }),
        kit.torus(0.032, 0.005, ink, { at: [0, 0.075, 0] }),
      ],
      { at: [-0.58, 0.06, 0.02] },
    );
    const fire = flames(kit);
    // Kept in a variable because the update fades the glow through this material, between 0.08 and
    // 0.24.
    const light = kit.mat(sun, { opacity: 0.22, tag: "wk1-camp-glow" });
    const glow = kit.disc(0.3, sun, { material: light, at: [x, 0.004, z], rot: [-90, 0, 0] });
    // Same order as SPARKS, because the update pairs a spark with its row by index.
    const sparks = SPARKS.map(([name]) => {
      const color = kit.COLORS[name];
      return kit.sphere(0.012, color, { glow: color });
    });
    const { object: night, stars } = sky(kit);
    return {
      object: kit.group([
        tent(kit),
        lantern,
        ...fireplace(kit),
        ...fire.map(({ mesh }) => mesh),
        glow,
        ...sparks,
        night,
      ]),
      // Everything is worked out from the clip time alone and nothing accumulates, so the clip can
      // jump to any moment or repeat.
      update(_params, t) {
        for (const { mesh, h, sway } of fire) {
          const [wide, tall, lean] = sway(t);
          // The width is used for x and z, so the cone stays round. Stretching works about the
          // cone's middle, hence the shift by half the stretched height: with h 0.26 and tall 1.1
          // the middle goes to 0.05 + 0.143 = 0.193.
          mesh.scale.set(wide, tall, wide);
          mesh.rotation.z = lean * D2R;
          // The foot stays on the logs.
          mesh.position.y = LOGS_Y + (h * tall) / 2;
        }
        light.opacity = 0.16 + 0.08 * wave(1.2, 0, t);
        bulb.scale.setScalar(0.92 + 0.08 * wave(3, 0, t));
        for (const [i, [, period, phase, drift]] of SPARKS.entries()) {
          const spark = sparks[i];
          // The share of the spark's cycle. With period 2 and phase 0.35, one second in gives
          // 0.85.
          const u = frac(t / period + phase);
          spark?.position.set(x + drift * u, 0.2 + 0.3 * u, z);
          // The spark grows during the first sixth of its rise and then shrinks to 0 at the top,
          // so its jump back to the fire can't be seen. Halfway up its size is 0.5.
          if (spark) vis(spark, Math.min(1, 6 * u) * (1 - u));
        }
        stars[0]?.scale.setScalar(0.8 + 0.2 * wave(3, 0, t));
        stars[1]?.scale.setScalar(0.8 + 0.2 * wave(4, 1.6, t));
      },
    };
  },
};
