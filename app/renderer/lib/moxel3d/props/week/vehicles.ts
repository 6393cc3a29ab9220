/**
 * NAME     vehicles: the scooter, the convertible and the hot-air balloon
 * PURPOSE  What carries Moxel.
 * SCOPE    Prop items that stand around Moxel, facing +z. Their road passes by the distance ridden.
 */
import type { Object3D } from "three";
import { D2R, lerp, smoothstep, TURN } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropItem } from "../registry.ts";
import { exactBox } from "../shapes.ts";
import { handlebar, RIDE } from "./rides.ts";
import { discWheel, roadAndWind, vis } from "./shapes.ts";
import { CAR, SCOOTER } from "./tables.ts";

export const scooter: PropItem = {
  params: { ...RIDE, roll: [0, 9, 0], bob: [-0.01, 0.036, 0] },
  box: [0.67, 0.54, 1.26],
  // The parts are built once, and update only moves the groups made here. The wheels and the road
  // sit beside the shell and not in it, so a bob lifts the body while the tyres stay on the floor.
  build(kit) {
    const { slate, turquoise, tealDeep, cream, sun, soil, silver, rose } = kit.COLORS;
    const { h, wheel: r } = SCOOTER;
    const paint = { coat: 0.6 };
    // Each wheel's group has its origin at the axle, r above the floor, so turning the group about
    // x spins the wheel in place. The mudguard in the shell repeats the front wheel's z of 0.42
    // and has to follow it.
    const wheels = [0.42, -0.5].map((z) =>
      kit.group([discWheel(kit, r, 0.06, slate)], { at: [0, r, z] }),
    );
    // The top of the deck is where the feet stand: it is 0.03 thick and centred at h - 0.015, so
    // it ends at 0.115, which is SCOOTER.h. The shield, the seat and the handlebar have fixed
    // heights of their own and do not follow h.
    const shell = kit.group([
      exactBox(kit, 0.44, 0.03, 0.52, turquoise, { ...paint, r: 0.012, at: [0, h - 0.015, 0.05] }),
      exactBox(kit, 0.4, 0.02, 0.48, tealDeep, { r: 0.008, at: [0, h - 0.036, 0.05] }),
      exactBox(kit, 0.4, 0.36, 0.035, turquoise, {
        ...paint,
        r: 0.016,
        at: [0, 0.26, 0.3],
        rot: [8, 0, 0],
      }),
      // Cream piping sets the shield and the flanks off from a turquoise Moxel.
      exactBox(kit, 0.428, 0.388, 0.018, cream, { r: 0.008, at: [0, 0.26, 0.297], rot: [8, 0, 0] }),
      ...[-0.2, 0.2].map((x) =>
        exactBox(kit, 0.012, 0.03, 0.3, cream, { r: 0.003, at: [x, 0.2, -0.43] }),
      ),
      // The mudguard over the front wheel.
      kit.torus(0.135, 0.04, turquoise, {
        ...paint,
        arc: 170,
        at: [0, r, 0.42],
        rot: [0, 90, 0],
        order: "YXZ",
        scale: [1, 1, 1.2],
      }),
      kit.rod([0, 0.42, 0.33], [0, 0.49, 0.3], 0.03, tealDeep),
      exactBox(kit, 0.2, 0.07, 0.1, turquoise, { ...paint, r: 0.03, at: [0, 0.5, 0.29] }),
      kit.cyl(0.034, 0.028, 0.03, cream, {
        rot: [90, 0, 0],
        at: [0, 0.5, 0.35],
        glow: sun,
        glowK: 0.4,
      }),
      handlebar(kit, 0.466, 0.222),
      // The rounded body over the rear wheel, with the seat on it.
      exactBox(kit, 0.4, 0.24, 0.42, turquoise, { ...paint, r: 0.058, at: [0, 0.2, -0.43] }),
      exactBox(kit, 0.3, 0.05, 0.36, soil, { r: 0.012, at: [0, 0.345, -0.41] }),
      kit.cyl(0.022, 0.022, 0.04, rose, { rot: [90, 0, 0], at: [0, 0.26, -0.645] }),
      kit.rod([0.16, 0.1, -0.54], [0.16, 0.1, -0.7], 0.02, silver, { metal: 0.5 }),
    ]);
    // One gap is one turn of the wheel, about 0.69 units, so a whole turn puts the marks back in
    // the same places. The wind lines need two gaps, so an even number of turns brings back both.
    const road = roadAndWind(kit, { gap: TURN * r, z0: -0.7 });
    const turned = kit.group([...wheels, shell, road.object]);
    return {
      object: kit.group([turned]),
      update({ turn = 0, roll = 0, bob = 0, go = 0 }) {
        turned.rotation.y = turn * D2R;
        // Roll counts turns, not degrees. A positive one carries the top of the tyre towards +z,
        // which is forwards.
        for (const part of wheels) part.rotation.x = TURN * roll;
        shell.position.y = bob;
        // The distance is the length of tyre rolled off, so the marks do not slip under the
        // wheels: half a turn moves them about 0.35 units back.
        road.move(TURN * roll * r, go);
      },
    };
  },
};

/** Half the width of the oval steering wheel. Both hands hold it at its ends. */
const STEERING_R = 0.25;

/** The side of the car, from behind the seat to the windscreen, as [z, y]. Its sill hides the floor. */
const DOOR = [
  [-0.4, 0.018],
  [0.43, 0.018],
  [0.43, 0.37],
  [0.36, 0.42],
  [0.24, 0.41],
  [0.1, 0.375],
  [-0.06, 0.365],
  [-0.2, 0.385],
  [-0.3, 0.42],
  [-0.38, 0.4],
  [-0.4, 0.36],
] as const;

/**
 * The steering wheel comes from the caller, which keeps hold of its rim to turn it. It is placed
 * among the body's parts so that it bobs with the car.
 */
function carBody(kit: Kit, steering: Object3D): Object3D {
  const { yellow, brown, slate, roseDeep, ink, night, sky, silver } = kit.COLORS;
  const { cream, sun, rose } = kit.COLORS;
  const paint = { coat: 0.6 };
  const glass = { opacity: 0.35, coat: 0.8 };
  // The two posts and the top bar of the windscreen. The posts lean back 0.05 over a rise of 0.14,
  // which is about 20 degrees, and the pane below uses the same tilt and the midpoint of the
  // posts, y 0.465 and z 0.43. Move one and the other must follow.
  const frame: [Triple, Triple][] = [
    [
      [-0.37, 0.395, 0.455],
      [-0.37, 0.535, 0.405],
    ],
    [
      [0.37, 0.395, 0.455],
      [0.37, 0.535, 0.405],
    ],
    [
      [-0.37, 0.535, 0.405],
      [0.37, 0.535, 0.405],
    ],
  ];
  // The wheel arches have a ring radius of CAR.wheel + 0.03 and a tube of 0.03, so their inner
  // edge lies at the wheel's own radius. Their z of 0.62 either way is repeated for the wheels in
  // build. The steering column starts at 0, 0.378, 0.24, the point where build puts the steering
  // wheel.
  return kit.group([
    // The bonnet, its rounded nose and the boot.
    exactBox(kit, 0.86, 0.22, 0.56, yellow, { ...paint, r: 0.054, at: [0, 0.22, 0.62] }),
    exactBox(kit, 0.86, 0.17, 0.24, yellow, { ...paint, r: 0.042, at: [0, 0.195, 0.87] }),
    exactBox(kit, 0.86, 0.26, 0.56, yellow, { ...paint, r: 0.064, at: [0, 0.23, -0.6] }),
    ...[-1, 1].flatMap((side) => [
      kit.slab(DOOR, 0.05, yellow, {
        ...paint,
        r: 0.012,
        at: [0.405 * side, 0, 0],
        rot: [0, -90, 0],
      }),
      exactBox(kit, 0.012, 0.014, 0.09, silver, { metal: 0.5, at: [0.435 * side, 0.32, -0.17] }),
      // The seams of the door.
      ...[-0.24, 0.24].map((z) =>
        exactBox(kit, 0.006, 0.22, 0.008, brown, { r: 0.001, at: [0.43 * side, 0.23, z] }),
      ),
      ...[-0.62, 0.62].map((z) =>
        kit.torus(CAR.wheel + 0.03, 0.03, yellow, {
          ...paint,
          arc: 180,
          at: [0.41 * side, CAR.wheel, z],
          rot: [0, 90, 0],
          scale: [1, 1, 1.7],
        }),
      ),
    ]),
    // The walls before and behind the cabin hide the legs.
    exactBox(kit, 0.78, 0.3, 0.03, slate, { at: [0, 0.19, 0.39] }),
    exactBox(kit, 0.78, 0.02, 0.66, slate, { at: [0, CAR.h - 0.01, 0.02] }),
    exactBox(kit, 0.62, 0.3, 0.07, roseDeep, { r: 0.03, at: [0, 0.28, -0.28] }),
    exactBox(kit, 0.74, 0.08, 0.08, ink, { r: 0.018, at: [0, 0.365, 0.4] }),
    kit.rod([0, 0.378, 0.24], [0, 0.36, 0.38], 0.02, night),
    exactBox(kit, 0.74, 0.15, 0.01, sky, { ...glass, at: [0, 0.465, 0.43], rot: [-20, 0, 0] }),
    ...frame.map(([a, b]) => kit.rod(a, b, 0.01, silver, { metal: 0.5 })),
    ...[-0.27, 0.27].flatMap((x) => [
      kit.cyl(0.052, 0.052, 0.03, silver, { rot: [90, 0, 0], at: [x, 0.24, 0.985], metal: 0.5 }),
      kit.cyl(0.042, 0.042, 0.03, cream, {
        rot: [90, 0, 0],
        at: [x, 0.24, 0.995],
        glow: sun,
        glowK: 0.4,
      }),
    ]),
    exactBox(kit, 0.8, 0.04, 0.05, silver, { metal: 0.5, at: [0, 0.13, 0.98] }),
    ...[-0.3, 0.3].map((x) => exactBox(kit, 0.1, 0.05, 0.02, rose, { at: [x, 0.27, -0.885] })),
    kit.rod([0.24, 0.1, -0.82], [0.24, 0.1, -0.92], 0.018, silver, { metal: 0.5 }),
    steering,
  ]);
}

/**
 * The trunk is 0.42 high and centred at 0.21, so the group's origin is at the foot of the tree.
 * Scaling the group therefore makes the tree grow up from the floor.
 */
function roadsideTree(kit: Kit): Object3D {
  const { bark, leaf, leafDeep } = kit.COLORS;
  const rough = { rough: 0.9 };
  return kit.group([
    kit.cyl(0.035, 0.05, 0.42, bark, { at: [0, 0.21, 0], ...rough }),
    kit.sphere(0.24, leaf, { at: [0, 0.62, 0], ...rough }),
    kit.sphere(0.17, leafDeep, { at: [-0.17, 0.52, 0.03], ...rough }),
    kit.sphere(0.18, leaf, { at: [0.16, 0.54, 0.04], ...rough }),
  ]);
}

export const convertible: PropItem = {
  params: {
    ...RIDE,
    roll: [0, 6.55, 0],
    bob: [-0.006, 0.024, 0],
    steer: [-6, 5, 0],
    tree: [0, 1, 0],
  },
  box: [0.9, 0.54, 1.95],
  build(kit) {
    const { white, night, slate } = kit.COLORS;
    const wheels = [-0.4, 0.4].flatMap((x) =>
      [-0.62, 0.62].map((z) =>
        kit.group([discWheel(kit, CAR.wheel, 0.09, white)], { at: [x, CAR.wheel, z] }),
      ),
    );
    // The flattened ring is 0.25 wide and 0.12 high from its middle. The rim is a group of its
    // own, so the finished oval turns as one piece together with its spoke and hub.
    const rim = kit.group([
      kit.torus(STEERING_R, 0.016, night, { scale: [1, 0.48, 1] }),
      kit.rod([-STEERING_R, 0, 0], [STEERING_R, 0, 0], 0.009, slate),
      kit.sphere(0.035, night, { scale: [1, 1, 0.6] }),
    ]);
    // The tilt stays on this outer group, so the rim's turn about z happens in the plane of the
    // tilted wheel.
    const steering = kit.group([rim], { at: [0, 0.378, 0.24], rot: [8, 0, 0] });
    const body = carBody(kit, steering);
    const tree = roadsideTree(kit);
    // Without wind lines the road looks the same again after each whole turn of the wheels. The
    // marks run at 0.7 to either side, clear of the body.
    const road = roadAndWind(kit, { gap: TURN * CAR.wheel, xs: [-0.7, 0.7], lines: [] });
    const turned = kit.group([...wheels, body, tree, road.object]);
    tree.position.set(1.2, 0, 2.6);
    return {
      object: kit.group([turned]),
      // The tree's channel is called pass here because tree already names the object. It is not
      // derived from roll, so a clip has to key the two to match: a full pass covers 5 units, as
      // much road as about 6.1 turns of the wheels.
      update({ turn = 0, roll = 0, bob = 0, steer = 0, tree: pass = 0, go = 0 }) {
        turned.rotation.y = turn * D2R;
        for (const part of wheels) part.rotation.x = TURN * roll;
        body.position.y = bob;
        // A positive steer lowers the end of the wheel at +x, the driver's left. At 5 degrees that
        // end, 0.25 from the middle, drops by about 0.02.
        rim.rotation.z = -steer * D2R;
        // The tree is hidden at both ends of its way, so the jump from -2.4 back to 2.6 is not
        // seen. It grows between z 1.6 and 1.1 and shrinks between -1.4 and -1.8.
        tree.position.z = lerp(2.6, -2.4, pass);
        // It grows in where the canvas holds the whole crown.
        vis(tree, go * smoothstep(0.2, 0.3, pass) * (1 - smoothstep(0.8, 0.88, pass)));
        road.move(TURN * roll * CAR.wheel, go);
      },
    };
  },
};

/**
 * x and z are half sizes, measured to the middle of the walls, and h is the full height.
 */
const BASKET = { x: 0.42, z: 0.38, h: 0.35, color: "#d9c6a5" } as const;
/**
 * Pairs of radius and height, from the open mouth up to the crown.
 */
const ENVELOPE = [
  [0.12, 1.45],
  [0.22, 1.52],
  [0.44, 1.68],
  [0.6, 1.88],
  [0.64, 2.04],
  [0.6, 2.22],
  [0.47, 2.4],
  [0.27, 2.53],
  [0.01, 2.58],
] as const;

/** A full sack, tied at its neck. */
const SANDBAG = [
  [0.001, -0.06],
  [0.04, -0.058],
  [0.054, -0.035],
  [0.052, 0],
  [0.034, 0.03],
  [0.012, 0.042],
  [0.02, 0.056],
  [0.001, 0.058],
] as const;

/** A wall all around: two sides along x, and two along z. */
function around(kit: Kit, h: number, thick: number, y: number, color: string): Object3D[] {
  // y is the middle of the wall's height, and the thickness is centred on the basket's outline. A
  // band 0.05 thick thus stands out 0.005 on both faces of the 0.04 wall.
  const { x, z } = BASKET;
  return [-1, 1].flatMap((side) => [
    exactBox(kit, 2 * x, h, thick, color, { r: 0.008, at: [0, y, side * z], rough: 0.9 }),
    exactBox(kit, thick, h, 2 * z, color, { r: 0.008, at: [side * x, y, 0], rough: 0.9 }),
  ]);
}

/**
 * Turns the profile into six gores, each a sixth of a turn that starts where the last one ended.
 * The number of colours and both sixes belong together, or the envelope gapes or overlaps. Both
 * sides are drawn because the mouth is open and shows the inside.
 */
function envelope(kit: Kit): Object3D[] {
  const { coral, yellow, turquoise } = kit.COLORS;
  const profile = ENVELOPE.map(([r, y]) => new kit.T.Vector2(r, y));
  return [coral, yellow, turquoise, coral, yellow, turquoise].map((color, i) => {
    const gore = new kit.T.LatheGeometry(profile, 10, (i * TURN) / 6, TURN / 6);
    return new kit.T.Mesh(gore, kit.mat(color, { double: true, coat: 0.25 }));
  });
}

function cloud(kit: Kit, ...puffs: (readonly [x: number, y: number, r: number])[]): Object3D {
  return kit.group(
    puffs.map(([x, y, r]) => kit.sphere(r, kit.COLORS.white, { at: [x, y, 0], rough: 0.9 })),
  );
}

/**
 * The box fits the envelope, twice its widest radius of 0.64 and up to its top at 2.58. The clouds
 * and the sun lie beyond it.
 */
export const balloon: PropItem = {
  params: { rise: [0, 0.05, 0], flame: [0.8, 2.2, 0.9], cloud: [0, 1, 0], cloudhi: [0, 1, 0] },
  box: [1.28, 2.58, 1.28],
  build(kit) {
    const { bark, woodDark, peach, slate, steel, sun, white, cream } = kit.COLORS;
    const { z, h } = BASKET;
    const corners = [-1, 1].flatMap((sx) => [-1, 1].map((sz): [number, number] => [sx, sz]));
    // The ropes spread a little, past the head.
    const [fx, fz, top] = [0.45, 0.43, 1.32];
    // Both cones stand on the group's origin, which is level with the burner's top at 1.39. A
    // change of scale therefore stretches the flame upwards and leaves its foot on the burner.
    const flame = kit.group(
      [
        kit.cone(0.05, 0.14, sun, { at: [0, 0.07, 0], glow: sun, glowK: 0.9 }),
        kit.cone(0.025, 0.08, white, { at: [0, 0.04, 0.03], glow: cream }),
      ],
      { at: [0, 1.39, 0] },
    );
    // Everything that rises together. The clouds and the sun stay out of this group, so the climb
    // shows against them.
    const aloft = kit.group([
      ...around(kit, h, 0.04, h / 2, BASKET.color),
      ...around(kit, 0.035, 0.06, h, bark),
      ...[0.09, 0.18, 0.27].flatMap((y) => around(kit, 0.016, 0.05, y, woodDark)),
      ...[-0.3, 0.01, 0.3].flatMap((at) => [
        kit.lathe(SANDBAG, peach, { at: [at, 0.16, z + 0.08], rough: 0.9 }),
        kit.rod([at, 0.2, z + 0.08], [at, h, z + 0.03], 0.006, bark, { seg: 6 }),
      ]),
      ...[-0.34, -0.2, -0.06, 0.08, 0.22, 0.36].map((at) =>
        kit.rod([at, 0.02, z + 0.02], [at, h, z + 0.02], 0.009, woodDark, { rough: 0.9, seg: 6 }),
      ),
      ...corners.flatMap(([sx, sz]) => [
        kit.rod([0.4 * sx, h, 0.36 * sz], [fx * sx, top, fz * sz], 0.008, bark),
        kit.rod([fx * sx, top, fz * sz], [0.3 * fx * sx, 1.47, 0.3 * fz * sz], 0.006, bark),
      ]),
      ...[-1, 1].flatMap((side) => [
        kit.rod([-fx, top, fz * side], [fx, top, fz * side], 0.01, slate),
        kit.rod([fx * side, top, -fz], [fx * side, top, fz], 0.01, slate),
      ]),
      kit.rod([-fx, top, 0], [fx, top, 0], 0.01, slate),
      kit.cyl(0.045, 0.035, 0.07, steel, { at: [0, 1.355, 0], metal: 0.4 }),
      flame,
      ...envelope(kit),
    ]);
    const low = cloud(
      kit,
      [0, 0, 0.16],
      [-0.17, -0.04, 0.11],
      [0.17, -0.03, 0.12],
      [0.05, -0.06, 0.12],
    );
    const high = cloud(kit, [0, 0, 0.11], [-0.12, -0.03, 0.08], [0.12, -0.03, 0.07]);
    // Only x changes later; the height and the depth of both clouds are set here for good.
    low.position.set(1.8, 1.15, -1.3);
    high.position.set(0.8, 1.95, -1.6);
    const disc = kit.disc(0.17, sun, { at: [-1.5, 1.75, -1.9], glow: sun, glowK: 0.8 });
    return {
      object: kit.group([aloft, low, high, disc]),
      update({ rise = 0, flame: size = 1, cloud: pass = 0, cloudhi: drift = 0 }) {
        aloft.position.y = rise;
        // The flame widens by three quarters of what it gains in height: a size of 2.2 gives a
        // width of 1.9.
        const wide = 1 + 0.75 * (size - 1);
        flame.scale.set(wide, size, wide);
        // The low cloud crosses the whole view while the high one drifts only 0.36 units, which
        // makes it seem farther off. Each has shrunk to nothing at 0 and at 1, so its return to
        // the start goes unseen.
        low.position.x = lerp(1.8, -1.8, pass);
        vis(low, smoothstep(0, 0.08, pass) * (1 - smoothstep(0.88, 1, pass)));
        high.position.x = lerp(0.8, 0.44, drift);
        vis(high, smoothstep(0, 0.15, drift) * (1 - smoothstep(0.85, 1, drift)));
      },
    };
  },
};
