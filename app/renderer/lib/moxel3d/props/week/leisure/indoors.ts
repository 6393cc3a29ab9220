/**
 * NAME     indoors: the globe, the pizza box, the bowling alley and the yarn
 * PURPOSE  What stands beside Moxel in free time at home.
 * SCOPE    Prop items.
 */
import { clamp, D2R, smoothstep, TURN } from "../../../rig/maths.ts";
import type { Kit } from "../../kit.ts";
import type { PropItem } from "../../registry.ts";
import { exactBox, grow } from "../../shapes.ts";
import { bowlingBall } from "./shapes.ts";
import { BALL_R, LANE } from "./timing.ts";

/** Degrees north and east, and how wide and high. */
const CONTINENTS = [
  [35, 0, 0.07, 0.055],
  [-12, 28, 0.045, 0.062],
  [42, 88, 0.075, 0.05],
  [-24, 132, 0.04, 0.03],
  [40, -98, 0.062, 0.05],
  [-14, -60, 0.04, 0.06],
] as const;

/**
 * The spin is in degrees, up to ten turns either way. The sphere sits inside the tilting group, so
 * it spins about the leaning axis and not about the vertical.
 */
export const globe: PropItem = {
  params: { show: [0, 1, 1], spin: [-3600, 3600, 0], wobble: [0, 1, 0] },
  box: [0.46, 0.9, 0.4],
  build(kit) {
    const { wood, woodDark, clay, turquoise, tealDeep, leaf } = kit.COLORS;
    const R = 0.155;
    // The four sign pairs, one for each table leg. The legs splay from 0.16 by 0.13 under the top
    // to 0.18 by 0.15 on the floor.
    const corners = [-1, 1].flatMap((x) => [-1, 1].map((z) => [x, z] as const));
    const table = [
      exactBox(kit, 0.4, 0.03, 0.34, wood, { r: 0.01, at: [0, 0.415, 0] }),
      exactBox(kit, 0.34, 0.05, 0.28, woodDark, { r: 0.006, at: [0, 0.378, 0] }),
      ...corners.map(([x, z]) =>
        kit.rod([0.16 * x, 0.36, 0.13 * z], [0.18 * x, 0, 0.15 * z], 0.014, woodDark),
      ),
    ];
    // Pairs of radius and height. The outline starts at 0.43, the table's upper face, and both
    // ends have radius 0, which closes the shape.
    const stand = kit.lathe(
      [
        [0, 0.43],
        [0.085, 0.43],
        [0.08, 0.445],
        [0.022, 0.46],
        [0.014, 0.49],
        [0.02, 0.535],
        [0, 0.535],
      ],
      clay,
    );
    // Three full rings, 60 degrees apart, give six meridians. A continent is a unit sphere
    // squashed to a lens and set just under the surface, so it stands out by 0.008. It is first
    // raised to its latitude and then turned to its longitude, which the order YXZ ensures; the
    // minus makes north go up.
    const sphere = kit.group([
      kit.sphere(R, turquoise, { coat: 0.6 }),
      ...[0, 60, 120].map((turn) => kit.torus(R, 0.0025, tealDeep, { rot: [0, turn, 0] })),
      ...CONTINENTS.map(([north, east, w, h]) =>
        kit.group([kit.sphere(1, leaf, { at: [0, 0, R - 0.006], scale: [w, h, 0.014] })], {
          rot: [-north, east, 0],
          order: "YXZ",
        }),
      ),
    ]);
    // The group's origin is the globe's centre, so the lean and the wobble turn about it. The arc
    // runs from -100 to 100 degrees and leaves the other side open.
    const tilting = kit.group(
      [
        sphere,
        kit.torus(0.178, 0.009, clay, { arc: 200, rot: [0, 0, -100] }),
        kit.rod([0, -0.18, 0], [0, 0.18, 0], 0.008, clay),
      ],
      { at: [0, 0.69, 0] },
    );
    const object = kit.group([...table, stand, tilting]);
    return {
      object,
      update({ show = 1, spin = 0, wobble = 0 }, t) {
        grow(object, show);
        sphere.rotation.y = -spin * D2R;
        const phase = TURN * 3.5 * t;
        // At rest the axis leans 23 degrees. A full wobble swings it between 17 and 29, 3.5 times
        // a second, while the smaller nod runs a quarter swing apart, so the axis circles instead
        // of rocking.
        tilting.rotation.set(
          3 * wobble * Math.cos(phase) * D2R,
          0,
          (-23 + 6 * wobble * Math.sin(phase)) * D2R,
        );
      },
    };
  },
};

export const pizzaBox: PropItem = {
  params: { show: [0, 1, 1] },
  box: [0.4, 0.55, 0.4],
  build(kit) {
    const { wood, woodDark, yellow, peach, rose } = kit.COLORS;
    const legs = [45, 135, 225, 315].map((turn) => {
      const [x, z] = [Math.cos(turn * D2R), Math.sin(turn * D2R)];
      return kit.rod([0.11 * x, 0.125, 0.11 * z], [0.15 * x, 0, 0.15 * z], 0.016, woodDark);
    });
    // Six slices at 60 degrees, by turns 0.095 and 0.05 from the middle. They lie at 0.029, just
    // above the cheese, whose top is at 0.027.
    const toppings = Array.from({ length: 6 }, (_, i) => {
      const a = (TURN * i) / 6 + 0.3;
      const from = i % 2 ? 0.05 : 0.095;
      return kit.disc(0.022, rose, {
        at: [from * Math.cos(a), 0.029, from * Math.sin(a)],
        rot: [-90, 0, 0],
      });
    });
    const pizza = [
      kit.cyl(0.14, 0.14, 0.014, yellow, { at: [0, 0.02, 0] }),
      kit.torus(0.134, 0.014, peach, { at: [0, 0.024, 0], rot: [90, 0, 0] }),
      ...toppings,
    ];
    // The lid leans back 12 degrees within the box, but the box itself tips 28 forward, so in the
    // end it leans 16 degrees toward the viewer.
    const lid = exactBox(kit, 0.34, 0.34, 0.02, woodDark, {
      r: 0.006,
      at: [0, 0.16, -0.2],
      rot: [-12, 0, 0],
    });
    // The box leans toward the viewer, who looks straight on and would see the pizza from its edge.
    const box = kit.group(
      [exactBox(kit, 0.34, 0.03, 0.34, woodDark, { r: 0.006 }), ...pizza, lid],
      { at: [0, 0.235, 0], rot: [28, 0, 0] },
    );
    const object = kit.group([
      kit.cyl(0.17, 0.16, 0.03, wood, { at: [0, 0.137, 0] }),
      ...legs,
      box,
    ]);
    return { object, update: ({ show = 1 }) => grow(object, show) };
  },
};

export const rollingBall: PropItem = {
  params: { pos: [0, 1, 0], vis: [0, 1, 0] },
  box: [0.15, 0.15, 0.15],
  build(kit) {
    const roller = kit.group([bowlingBall(kit)]);
    // The ball goes 95 percent of the lane. LANE must not be zero, because the axle below is
    // divided by this length.
    const way = new kit.T.Vector3(0.95 * LANE.x, 0, 0.95 * LANE.z);
    const length = way.length();
    // The axle is level and square to the path, its sign chosen so that the ball rolls forward and
    // not backward.
    const axle = new kit.T.Vector3(way.z / length, 0, -way.x / length);
    return {
      object: kit.group([roller]),
      update({ pos = 0, vis = 0 }) {
        roller.visible = vis > 0.5;
        // The ball leaves the hand 0.06 above its rolling height and comes down evenly over the
        // first 6 percent of the way. At pos 0.03 it is still 0.03 up.
        const air = 0.06 * Math.max(0, 1 - pos / 0.06);
        roller.position.set(way.x * pos, BALL_R + air, way.z * pos);
        // Distance divided by radius is the angle in radians, so the ball rolls without sliding.
        // The angle comes from pos alone, so scrubbing backward works.
        roller.quaternion.setFromAxisAngle(axle, (pos * length) / BALL_R);
      },
    };
  },
};

/** A place in the alley: along the lane, and across it. */
function onLane(along: number, across: number): { x: number; z: number } {
  // The second direction is the lane turned by a right angle. Distances keep their size only if
  // LANE has length 1.
  return { x: LANE.x * along - LANE.z * across, z: LANE.z * along + LANE.x * across };
}

/**
 * The foot is at the origin, so the tipping in bowlingPins turns a pin about its foot.
 */
function pin(kit: Kit) {
  const { white, rose } = kit.COLORS;
  return kit.group([
    kit.lathe(
      [
        [0, 0],
        [0.026, 0],
        [0.036, 0.04],
        [0.042, 0.08],
        [0.036, 0.12],
        [0.018, 0.16],
        [0.015, 0.18],
        [0.022, 0.21],
        [0.018, 0.232],
        [0, 0.24],
      ],
      white,
      { coat: 0.5, seg: 12 },
    ),
    kit.torus(0.0175, 0.004, rose, { at: [0, 0.165, 0], rot: [90, 0, 0] }),
    kit.torus(0.0155, 0.004, rose, { at: [0, 0.18, 0], rot: [90, 0, 0] }),
  ]);
}

/** Where each pin stands; those without a flight tip over and stay. */
const PINS: readonly {
  at: readonly [along: number, across: number];
  /**
   * The flight's way is added to the standing place and uses the same lane directions; the spin is
   * in degrees.
   */
  flight?: { by: readonly [along: number, across: number]; height: number; spin: number };
}[] = [
  { at: [0, 0], flight: { by: [0.5, 0.15], height: 0.5, spin: 200 } },
  { at: [0.09, -0.07] },
  { at: [0.09, 0.07] },
  { at: [0.18, -0.14], flight: { by: [0.45, -0.4], height: 0.45, spin: -200 } },
  { at: [0.18, 0.14], flight: { by: [0.45, 0.45], height: 0.4, spin: 200 } },
];

export const bowlingPins: PropItem = {
  params: { show: [0, 1, 1], knock: [0, 1, 0], lift: [0, 2, 0] },
  box: [0.35, 0.24, 0.4],
  build(kit) {
    // Built in the order of PINS, which update relies on to pair a pin with its place by index.
    const pins = PINS.map(() => pin(kit));
    const object = kit.group(pins);
    return {
      object,
      update({ show = 1, knock = 0, lift = 0 }) {
        grow(object, show);
        for (const [i, { at, flight }] of PINS.entries()) {
          const one = pins[i];
          if (!one) continue;
          const spot = onLane(...at);
          if (!flight) {
            // Pins without a flight are down at half the knock, and stop at 84 degrees rather than
            // lying flat.
            const tipped = smoothstep(0, 0.5, knock) * 84 * D2R;
            // Tipped about its foot, it would lie half in the floor.
            one.position.set(spot.x, lift + 0.034 * Math.sin(tipped), spot.z);
            // The angle is shared between x and z by the lane's direction, so the pin falls along
            // the lane, the way the ball rolls.
            one.rotation.set(LANE.z * tipped, 0, -LANE.x * tipped);
            continue;
          }
          const s = smoothstep(0, 1, knock);
          const by = onLane(...flight.by);
          // The factor 1.2 brings the pin back down when s is 5/6; after that it slides along the
          // floor. The arc is highest at s = 5/12.
          const arc = flight.height * Math.sin(Math.PI * Math.min(1, 1.2 * s));
          one.position.set(spot.x + s * by.x, lift + arc, spot.z + s * by.z);
          one.rotation.set(-300 * s * D2R, 0, flight.spin * s * D2R);
          one.visible = knock < 0.92;
          // The pin shrinks from 0.6 onward, so that little is left to see when it is hidden at
          // 0.92.
          grow(one, 1 - smoothstep(0.6, 0.92, knock));
        }
      },
    };
  },
};

export const yarn: PropItem = {
  params: { show: [0, 1, 1], spin: [-3600, 3600, 0] },
  box: [0.36, 0.13, 0.2],
  build(kit) {
    const { purple, yellow } = kit.COLORS;
    const heap = (x: number, y: number, z: number, w: number, color: string) =>
      kit.sphere(w, color, { at: [x, y, z], scale: [1, 0.42, 0.75] });
    // The centre is one radius above the floor. The strands are part of the group; without them
    // the turning of a plain sphere would not show.
    const ball = kit.group(
      [
        kit.sphere(0.065, purple),
        ...[
          [0, 0, 0],
          [70, 30, 0],
          [20, 80, 0],
          [110, 60, 0],
        ].map((rot) => kit.torus(0.064, 0.0055, "#5a4290", { rot })),
      ],
      { at: [0.16, 0.065, 0.06] },
    );
    const object = kit.group([
      heap(-0.05, 0.03, 0, 0.08, purple),
      heap(0.03, 0.028, 0.02, 0.07, yellow),
      heap(-0.02, 0.055, 0.005, 0.06, yellow),
      ball,
    ]);
    return {
      object,
      update({ show = 1, spin = 0 }) {
        grow(object, show);
        // The limit equals the range in params, ten turns either way, and holds even for a value
        // passed in from outside it.
        ball.rotation.y = clamp(spin, -3600, 3600) * D2R;
      },
    };
  },
};
