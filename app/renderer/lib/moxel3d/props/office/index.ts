/**
 * NAME     office: what is held in the office moves
 * PURPOSE  Bat, marker, pointer, coffee, parcel, paper plane, juggling balls, broom and spray bottle.
 * SCOPE    Exports Moxel3DPropsOffice. Moving parts follow from the clip time alone.
 */
import { smoothstep } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropKind, PropSet } from "../registry.ts";
import { exactBox, grow } from "../shapes.ts";
import { cycleOf, juggle, parcel, phaseOf, pingpong, plane, pour, read } from "./flights.ts";

const bat: PropKind = {
  mount: "hand",
  points: [
    [0, -0.1, 0.035, 0.12],
    [0, -0.6, 0, 0.7],
  ],
  build(kit) {
    const { woodDark, coral, ink, white } = kit.COLORS;
    // The radius of 0.024 plus half the blade's thickness, 0.0065, comes to 0.0305. That fits the
    // 0.031 by which pingpong() sets the ball's centre to either side of the blade at a stroke, so
    // a change to one needs the other changed too.
    const ball = kit.sphere(0.024, white, { rough: 0.35 });
    const object = kit.group([
      kit.capsule(0.017, 0.06, woodDark, { at: [0, -0.03, 0.035] }),
      kit.cyl(0.02, 0.02, 0.016, woodDark, { rot: [0, 0, 90], at: [0, -0.072, 0.035] }),
      kit.cyl(0.064, 0.064, 0.013, coral, { rot: [0, 0, 90], at: [0, -0.13, 0.035], seg: 40 }),
      kit.torus(0.064, 0.0045, ink, { rot: [0, 90, 0], at: [0, -0.13, 0.035], seg: 40 }),
      ball,
    ]);
    // The whole flight is worked out once here, and each update only blends two rows of it.
    const flight = pingpong();
    const [start, end] = cycleOf("pingpong");
    const place = [0, 0, 0];
    return {
      object,
      update(tau) {
        // Rises from 0 to 1 in the 0.14 s before the loop and falls back in the 0.14 s after it.
        // In both spells read() holds the ball at the first or last row, so it swells and shrinks
        // on the spot instead of flying.
        const grown = smoothstep(start - 0.14, start, tau) - smoothstep(end, end + 0.14, tau);
        ball.visible = grown > 0.01;
        read(flight, tau, place);
        ball.position.fromArray(place);
        grow(ball, grown);
      },
    };
  },
};

/**
 * Nothing here moves by itself, so build returns the bare group, without the object and update
 * pair that the moving props return.
 */
const marker: PropKind = {
  mount: "hand",
  points: [[0, -0.03, 0.035, 0.12]],
  build(kit) {
    const { white, purple, ink } = kit.COLORS;
    return kit.group([
      kit.capsule(0.017, 0.1, white, { at: [0, -0.015, 0.035] }),
      kit.cyl(0.0185, 0.0185, 0.04, purple, { at: [0, -0.085, 0.035] }),
      kit.cone(0.012, 0.024, purple, { rot: [180, 0, 0], at: [0, -0.115, 0.035] }),
      kit.cyl(0.0188, 0.0188, 0.006, ink, { at: [0, 0.05, 0.035] }),
    ]);
  },
};

const pointer: PropKind = {
  mount: "hand",
  points: [[0, -0.18, 0.04, 0.19]],
  build: (kit) =>
    kit.group([
      kit.rod([0, -0.022, 0.04], [0, -0.33, 0.04], 0.0075, kit.COLORS.ink),
      kit.capsule(0.0095, 0.02, kit.COLORS.ink, { at: [0, -0.042, 0.04] }),
      kit.sphere(0.019, kit.COLORS.yellow, { at: [0, -0.34, 0.04] }),
    ]),
};

/**
 * Both numbers shape the tube and also turn steps into a draw range, so the geometry and update
 * must go on sharing them.
 */
const STREAM_STEPS = 16;
const STREAM_SIDES = 8;

const coffeePot: PropKind = {
  mount: "hand",
  points: [
    [-0.07, 0, 0.07, 0.08],
    [-0.24, 0.04, 0.07, 0.12],
  ],
  build(kit) {
    const { T } = kit;
    // pour() fixes the curve in the R palm's frame at share 0.42 of the loop. That lies between
    // the head's arrival at 0.365 and the tail's start at 0.48, when the stream is whole. At other
    // times the curve keeps its shape and simply moves with the pot.
    const curve = new T.QuadraticBezierCurve3(...vectors(kit, pour()));
    const stream = new T.Mesh(
      new T.TubeGeometry(curve, STREAM_STEPS, 0.0055, STREAM_SIDES, false),
      kit.mat(kit.COLORS.soil, { rough: 0.25, coat: 0.6 }),
    );
    stream.visible = false;
    return {
      object: kit.group([...potParts(kit), stream]),
      // The tube is never rebuilt: head and tail are the shares of its length that the front and
      // the back of the coffee have reached, and only the steps between them are drawn. At u =
      // 0.35 the head is halfway and the tail is 0, so steps 0 to 8 show, which is 384 indices
      // from index 0.
      update(tau) {
        const u = phaseOf("coffeepour", tau);
        const head = smoothstep(0.335, 0.365, u);
        const tail = smoothstep(0.48, 0.505, u);
        stream.visible = u >= 0 && head > 0.02 && tail < 0.98;
        const from = Math.round(STREAM_STEPS * tail);
        // Stays at least one step ahead of `from`, as both can round to the same step when the
        // head has barely left the spout.
        const to = Math.max(from + 1, Math.round(STREAM_STEPS * head));
        // Two triangles for each side of a step.
        const perStep = STREAM_SIDES * 6;
        // The range counts indices, not triangles or vertices. It relies on the tube's index
        // running step by step from the spout to the cup.
        stream.geometry.setDrawRange(from * perStep, (to - from) * perStep);
      },
    };
  },
};

function potParts(kit: Kit) {
  const { ink, steel } = kit.COLORS;
  // The body, band, lid and knob share this upright axis, so they stay concentric when it is
  // moved.
  const body = (y: number) => [-0.07, y, 0.07] as const;
  const metal = { metal: 0.4, rough: 0.35 };
  const spout: readonly Triple[] = [
    [-0.11, -0.012, 0.07],
    [-0.15, 0.015, 0.07],
    [-0.2, 0.065, 0.07],
    [-0.255, 0.095, 0.07],
    [-0.295, 0.1, 0.07],
  ];
  // One radius for each stretch between neighbouring spout points, so this list must be one
  // shorter than `spout`. With a radius too many, the fallback would run a rod to the palm's
  // origin. The last point lies 0.002 short of where pour() starts the stream.
  const radii = [0.009, 0.008, 0.007, 0.0065];
  const profile = [
    [0.001, -0.045],
    [0.04, -0.045],
    [0.05, -0.03],
    [0.051, 0.02],
    [0.043, 0.042],
    [0.03, 0.05],
    [0.001, 0.05],
  ] as const;
  return [
    kit.lathe(profile, ink, { rough: 0.35, coat: 0.5, at: body(0) }),
    kit.cyl(0.0515, 0.0515, 0.012, steel, { at: body(0.008), ...metal }),
    kit.cyl(0.026, 0.03, 0.01, steel, { at: body(0.052), ...metal }),
    kit.sphere(0.01, ink, { at: body(0.063) }),
    ...radii.map((r, i) => kit.rod(spout[i] ?? [0, 0, 0], spout[i + 1] ?? [0, 0, 0], r, ink)),
    kit.sphere(0.0072, ink, { at: [-0.2, 0.065, 0.07] }),
    kit.sphere(0.0066, ink, { at: [-0.255, 0.095, 0.07] }),
    kit.rod([-0.025, 0.035, 0.065], [-0.008, 0.03, 0.03], 0.008, ink),
    kit.rod([-0.025, -0.02, 0.065], [-0.008, -0.012, 0.03], 0.008, ink),
    kit.rod([-0.006, 0.032, 0.028], [-0.006, -0.014, 0.028], 0.009, ink),
  ];
}

const cup: PropKind = {
  mount: "hand",
  points: [[-0.09, 0, 0.08, 0.09]],
  build(kit) {
    const { white, brown } = kit.COLORS;
    // Pairs of radius and height: out along the base, up the outside, over the rim and down the
    // inside. The inner wall stops at height 0, below the coffee disc at 0.028.
    const profile = [
      [0.001, -0.042],
      [0.033, -0.042],
      [0.041, -0.03],
      [0.046, 0.038],
      [0.044, 0.04],
      [0.039, 0],
    ] as const;
    const ear = kit.torus(0.019, 0.006, white, { arc: 220, rot: [0, -42, -110] });
    // The coffee disc's centre, [-0.11, 0.028, 0.1], is the mirror image of the point in the L
    // palm's frame at which pour() ends the stream. Move the cup and that point must move too,
    // with the sign of x flipped.
    return kit.group([
      kit.lathe(profile, white, { rough: 0.4, at: [-0.11, 0, 0.1] }),
      kit.cyl(0.041, 0.041, 0.004, brown, { at: [-0.11, 0.028, 0.1] }),
      kit.group([ear], { at: [-0.064, 0.004, 0.058] }),
      kit.rod([-0.05, 0.004, 0.045], [-0.012, 0.004, 0.012], 0.007, white),
    ]);
  },
};

const parcelBox: PropKind = {
  mount: "hand",
  points: [[-0.22, 0, 0.08, 0.22]],
  build(kit) {
    const { woodDark, coral, ink } = kit.COLORS;
    // The face of the box is at z = 0.085 and a label reaches 0.088, so it stands proud of the
    // cardboard. Each x allows for the label's width to line up the left edges: -0.11 - 0.0324 and
    // -0.121 - 0.0216 both come to about -0.142.
    const label = (w: number, x: number, y: number) =>
      exactBox(kit, w, 0.009, 0.004, ink, { r: 0.002, at: [x, y, 0.086] });
    return kit.group(
      [
        exactBox(kit, 0.36, 0.17, 0.17, woodDark, { r: 0.014 }),
        exactBox(kit, 0.055, 0.174, 0.174, coral, { r: 0.01 }),
        label(0.0648, -0.11, 0.045),
        label(0.0432, -0.121, 0.022),
      ],
      { at: parcel() },
    );
  },
};

/** Large enough to be known as a paper plane from across the office. */
const PLANE_SIZE = 1.8;
const paperPlane: PropKind = {
  mount: "hand",
  points: [
    [0, 0.045, 0.035, 0.1],
    [-0.4, 0.5, 0.4, 0.9],
  ],
  build(kit) {
    const { white, paper } = kit.COLORS;
    const flat = { r: 0.0012, double: true };
    // Passing 1 or -1 mirrors the outline. The quarter turn about x then lays it flat with the
    // nose towards +z, the axis that plane() points along the heading.
    const wing = (side: number) =>
      [
        [0, 0.085],
        [side * 0.052, -0.07],
        [side * 0.012, -0.06],
      ] as const;
    // Needs two turns in a fixed order, hence the nested group: first about y to stand it on edge,
    // then about x like the wings. The -0.022 ends up as depth below them.
    const keel = [
      [0, 0.085],
      [0, -0.065],
      [-0.022, -0.05],
    ] as const;
    const dart = kit.group([
      kit.slab(wing(1), 0.004, white, { ...flat, rot: [90, 0, 0] }),
      kit.slab(wing(-1), 0.004, white, { ...flat, rot: [90, 0, 0] }),
      kit.group([kit.slab(keel, 0.004, paper, { ...flat, rot: [0, 90, 0] })], { rot: [90, 0, 0] }),
    ]);
    const { hand, fly } = plane(kit);
    const row = [0, 0, 0, 0, 0, 0, 1];
    return {
      object: kit.group([dart]),
      update(tau) {
        const u = phaseOf("plane", tau);
        // These bounds repeat FLIGHT in flights.ts, which sets the span of the `fly` table. If
        // they differed, read() would hold the plane at an end of the table for part of the
        // flight.
        const isFlying = u >= 0.44 && u <= 0.8;
        const pose = isFlying ? read(fly, tau, row) : hand;
        dart.position.fromArray(pose);
        // Blending two quaternions number by number leaves one slightly shorter than 1, which
        // would distort the plane if it were not normalised.
        dart.quaternion.fromArray(pose, 3).normalize();
        // It dwindles in the distance, and a new one is folded.
        const flown = 0.25 * smoothstep(0.56, 0.74, u) + 0.75 * smoothstep(0.74, 0.8, u);
        // Full size in the hand until take-off, down to 0 at share 0.8, nothing until 0.88, then
        // growing back in the hand until 0.96. At u = 0.65 `flown` is 0.125, so the size is 0.875
        // and the scale 1.575.
        const size = isFlying ? 1 - flown : u > 0.8 ? smoothstep(0.88, 0.96, u) : 1;
        grow(dart, PLANE_SIZE * size);
        dart.visible = size > 0.01;
      },
    };
  },
};

const jugglingBalls: PropKind = {
  mount: "hand",
  points: [[-0.25, 0.25, 0.2, 0.6]],
  build(kit) {
    const { coral, yellow, turquoise } = kit.COLORS;
    const balls = [coral, yellow, turquoise].map((color) =>
      kit.sphere(0.034, color, { rough: 0.4 }),
    );
    const flights = juggle();
    const [start, end] = cycleOf("juggle");
    const length = end - start;
    const place = [0, 0, 0];
    function update(tau: number): void {
      // The remainder keeps the sign of tau - start, so the length is added and the remainder
      // taken again. In a loop of 3.6 s, a time 0.1 s before the start becomes 3.5. The balls thus
      // keep flying outside the loop, where read() alone would freeze them.
      const into = (((tau - start) % length) + length) % length;
      for (const [i, flight] of flights.entries())
        balls[i]?.position.fromArray(read(flight, start + into, place));
    }
    // Puts the balls in place before the first frame; until then all three would sit at the
    // group's origin.
    update(start);
    return { object: kit.group(balls), update };
  },
};

const broom: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.035, 0.13],
    [0, -0.2, 0.035, 0.13],
  ],
  build(kit) {
    const { woodDark, ink, yellow } = kit.COLORS;
    // Flares from 0.116 wide at the top to 0.156 at the bottom; the outer two of the dark lines
    // below lean 12 degrees outwards to follow it.
    const bristles = [
      [-0.058, 0],
      [0.058, 0],
      [0.078, -0.06],
      [-0.078, -0.06],
    ] as const;
    return kit.group([
      kit.rod([0, 0.11, 0.035], [0, -0.232, 0.035], 0.0125, woodDark),
      kit.sphere(0.014, woodDark, { at: [0, 0.11, 0.035] }),
      exactBox(kit, 0.12, 0.024, 0.048, ink, { r: 0.008, at: [0, -0.24, 0.035] }),
      kit.slab(bristles, 0.046, yellow, { r: 0.006, at: [0, -0.25, 0.035] }),
      ...[-1, 0, 1].map((side) =>
        exactBox(kit, 0.004, 0.042, 0.048, ink, {
          r: 0.0015,
          at: [side * 0.032, -0.282, 0.035],
          rot: [0, 0, side * 12],
        }),
      ),
    ]);
  },
};

/** The shares of the loop at which the trigger is fully squeezed. */
const SQUEEZES = [0.33, 0.65, 0.97];

const sprayBottle: PropKind = {
  mount: "hand",
  points: [[0.01, 0, 0.03, 0.12]],
  build(kit) {
    const { coral, ink, slate } = kit.COLORS;
    // Hung 0.02 below its group's origin, half its own height, so that turning the group swings
    // the lever about its top edge.
    const lever = exactBox(kit, 0.012, 0.04, 0.016, ink, { r: 0.004, at: [0, -0.02, 0] });
    const trigger = kit.group([lever], { at: [0.032, 0.04, 0.03] });
    const parts = [
      exactBox(kit, 0.072, 0.12, 0.062, coral, { r: 0.018, at: [0, -0.04, 0.03] }),
      exactBox(kit, 0.056, 0.04, 0.05, ink, { r: 0.01, at: [0, 0.035, 0.03] }),
      kit.rod([0.02, 0.05, 0.03], [0.072, 0.05, 0.03], 0.008, ink),
      kit.cyl(0.006, 0.006, 0.006, slate, { rot: [0, 0, 90], at: [0.074, 0.05, 0.03] }),
      trigger,
    ];
    return {
      object: kit.group(parts, { scale: 1.4 }),
      update(tau) {
        const u = phaseOf("mist", tau);
        // Each squeeze is a pulse that is 1 at its share and 0 from 0.03 away on either side. At u
        // = 0.315 the first is half up, which turns the trigger by -0.25 radians, its lower end
        // towards the bottle. The last pulse dies out at exactly 1, so the loop closes with the
        // trigger at rest.
        const squeeze = SQUEEZES.map(
          (c) => smoothstep(c - 0.03, c, u) * (1 - smoothstep(c, c + 0.03, u)),
        );
        trigger.rotation.z = -0.5 * Math.max(0, ...squeeze);
      },
    };
  },
};

/**
 * The fixed length of three lets the result be spread into the curve's constructor.
 */
function vectors({ T }: Kit, [a, b, c]: readonly [Triple, Triple, Triple]) {
  return [new T.Vector3(...a), new T.Vector3(...b), new T.Vector3(...c)] as const;
}

export const Moxel3DPropsOffice: PropSet = {
  kinds: {
    "office-bat": bat,
    "office-marker": marker,
    "office-pointer": pointer,
    "office-coffee-pot": coffeePot,
    "office-cup": cup,
    "office-parcel": parcelBox,
    "office-paper-plane": paperPlane,
    "office-juggling-balls": jugglingBalls,
    "office-broom": broom,
    "office-spray-bottle": sprayBottle,
  },
};
