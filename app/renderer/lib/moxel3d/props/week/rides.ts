/**
 * NAME     rides: the bicycle and the skateboard
 * PURPOSE  Vehicles that move Moxel's feet.
 * SCOPE    Prop items that stand around Moxel, facing +z. Their road passes by the distance ridden.
 */
import { D2R, TURN } from "../../rig/maths.ts";
import { DIM } from "../../rig/measures.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropItem } from "../registry.ts";
import { exactBox } from "../shapes.ts";
import { liveRod, roadAndWind, wheel } from "./shapes.ts";
import { BIKE, SKATE } from "./tables.ts";

/** The turn toward the road in degrees, and how strongly the road shows. */
export const RIDE = { turn: [0, 40, 0], go: [0, 1, 0] } as const;

const GRIP_X = 0.29;

/** A handlebar across the ride with a grip for each hand. */
export function handlebar(kit: Kit, y: number, z: number) {
  const { silver, ink } = kit.COLORS;
  const across = { rot: [0, 0, 90] };
  return kit.group(
    [
      kit.rod([-0.33, 0, 0], [0.33, 0, 0], 0.012, silver, { metal: 0.4 }),
      ...[-GRIP_X, GRIP_X].map((x) =>
        kit.cyl(0.02, 0.02, 0.085, ink, { ...across, at: [x, 0, 0] }),
      ),
    ],
    { at: [0, y, z] },
  );
}

/** Where the L and the R foot stand on their pedals, for a turn of the crank in radians. */
function pedals(a: number): readonly [l: Triple, r: Triple] {
  const { h, R, RZ, zl, zr } = BIKE;
  // At the lowest point a pedal's centre is at h - 0.011. The pedal is 0.022 thick, so its upper
  // face, where the foot stands, is then at h.
  const middle = h + R - 0.011;
  // The feet are half a turn apart. At 0 the left one is at the top and the right one at the
  // bottom; after a quarter turn they are level, with the left one at the front of its path and
  // the right one at the back. Height and depth have radii of their own, R and RZ, so the path may
  // be an oval.
  return [
    [-DIM.legX, middle + R * Math.cos(a), zl + RZ * Math.sin(a)],
    [DIM.legX, middle - R * Math.cos(a), zr - RZ * Math.sin(a)],
  ];
}

export const bike: PropItem = {
  params: { ...RIDE, crank: [0, 5.25, 0.75], bell: [-16, 13, 0] },
  box: [0.67, 0.5, 1.37],
  build(kit) {
    const { white, coral, steel, slate, ink, silver, yellow, soil } = kit.COLORS;
    const [cy, cz] = [BIKE.h + BIKE.R - 0.012, 0.0135];
    const bottom: Triple = [0, cy, cz];
    const rear: Triple = [0, BIKE.wheel, -0.46];
    const front: Triple = [0, BIKE.wheel, 0.46];
    const seat: Triple = [0, 0.29, -0.09];
    const [headLow, headTop]: [Triple, Triple] = [
      [0, 0.36, 0.37],
      [0, 0.47, 0.335],
    ];
    const bar: Triple = [0, 0.457, 0.224];
    const coat = { coat: 0.5 };

    const wheels = [rear, front].map((at) =>
      kit.group([wheel(kit, BIKE.wheel, 0.022, white, coral)], { at }),
    );
    // The rod across the ring makes its turning visible. It sticks out a little on the right,
    // clear of the frame.
    const ring = kit.group(
      [
        kit.cyl(0.05, 0.05, 0.01, steel, { rot: [0, 0, 90], metal: 0.4 }),
        kit.rod([0, -0.045, 0], [0, 0.045, 0], 0.006, slate),
      ],
      { at: [0.028, cy, cz] },
    );
    const steps = [0, 1].map(() => exactBox(kit, 0.13, 0.022, 0.075, ink, { r: 0.006 }));
    // Their ends are set anew in each update, as the pedals follow their own paths and a crank of
    // fixed length turned about the axle need not meet them.
    const cranks = [0, 1].map(() => liveRod(kit, 0.008, silver));
    // The group's origin is at the bell's foot, so a strike rocks it on the handlebar and not
    // about its middle.
    const bell = kit.group(
      [
        kit.cyl(0.008, 0.008, 0.02, silver, { at: [0, 0.01, 0] }),
        kit.sphere(0.028, yellow, { at: [0, 0.018, 0], scale: [1, 0.75, 1], metal: 0.3 }),
      ],
      { at: [0.215, 0.462, 0.224] },
    );
    const frame = [
      kit.rod(bottom, seat, 0.016, coral, coat),
      kit.rod(bottom, headLow, 0.016, coral, coat),
      kit.rod(bottom, rear, 0.0128, coral, coat),
      kit.rod(seat, rear, 0.0128, coral, coat),
      kit.rod(headLow, headTop, 0.0224, coral, coat),
      kit.rod(headLow, front, 0.0144, silver, { metal: 0.4 }),
      kit.rod(headTop, bar, 0.012, silver, { metal: 0.4 }),
      exactBox(kit, 0.03, 0.022, 0.16, soil, { at: [0, 0.3, -0.085] }),
    ];
    // Half the wheel's circumference, so one turn of the wheel passes two gaps.
    const road = roadAndWind(kit, { gap: Math.PI * BIKE.wheel });
    // The road is in the same group as the bicycle, so the two turn together and the ride keeps
    // running along it. The outer group is left untouched by update.
    const turned = kit.group([
      ...wheels,
      ring,
      ...steps,
      ...cranks.map(({ mesh }) => mesh),
      bell,
      ...frame,
      handlebar(kit, bar[1], bar[2]),
      road.object,
    ]);
    return {
      object: kit.group([turned]),
      update({ turn = 0, crank = 0, bell: strike = 0, go = 0 }) {
        // `crank` counts whole turns. At 0.75 the pedals are level, with the right one in front.
        const a = TURN * crank;
        turned.rotation.y = turn * D2R;
        // Wheels and ring share one angle, so one turn of the crank is one turn of the wheels. The
        // road below takes its distance from this angle too, and the tyres don't slide on it.
        for (const part of [...wheels, ring]) part.rotation.x = a;
        for (const [i, [x, y, z]] of pedals(a).entries()) {
          steps[i]?.position.set(x, y, z);
          // The sign of x tells the foot, -1 for the left, and mirrors the crank: from 0.04 beside
          // the middle at the axle to 0.07 at the pedal.
          const side = Math.sign(x);
          cranks[i]?.aim([0.04 * side, cy, cz], [0.07 * side, y, z]);
        }
        bell.rotation.z = strike * D2R;
        road.move(a * BIKE.wheel, go);
      },
    };
  },
};

/** The board runs along x, so that Moxel rides it side-on. */
export const skateboard: PropItem = {
  params: { ...RIDE, turn: [-40, 0, 0], rise: [0, 0.3, 0], pitch: [-7, 24, 0], roll: [0, 17.7, 0] },
  box: [0.72, 0.12, 0.2],
  build(kit) {
    const { coral, yellow, ink, silver } = kit.COLORS;
    const { h, wheel: w } = SKATE;
    // The coral bar is slightly longer than the wheel is wide, so it shows on both faces and lets
    // one see the wheel roll.
    const wheels = [-0.21, 0.21].flatMap((x) =>
      [-0.075, 0.075].map((z) =>
        kit.group(
          [
            kit.cyl(w, w, 0.026, yellow, { rot: [90, 0, 0] }),
            exactBox(kit, 0.012, 0.9 * w, 0.028, coral, { r: 0.002 }),
          ],
          { at: [x, w, z] },
        ),
      ),
    );
    // The deck is moved by this much and the pivot back by the same, so at rest nothing shifts,
    // while pitch turns about x = -0.33. At 24 degrees the middle of the board rises by about 0.13
    // and its nose end by twice that.
    const tail = 0.33;
    const deck = kit.group(
      [
        exactBox(kit, 0.52, 0.022, 0.2, coral, { r: 0.01, at: [0, h - 0.011, 0] }),
        ...[-1, 1].map((side) =>
          exactBox(kit, 0.11, 0.022, 0.2, coral, {
            r: 0.01,
            at: [0.3 * side, h + 0.004, 0],
            rot: [0, 0, 16 * side],
          }),
        ),
        exactBox(kit, 0.5, 0.004, 0.17, ink, { r: 0.001, at: [0, h + 0.001, 0], rough: 0.9 }),
        ...[-0.21, 0.21].map((x) =>
          exactBox(kit, 0.05, 0.022, 0.16, silver, { at: [x, w + 0.02, 0], metal: 0.4 }),
        ),
        ...wheels,
      ],
      { at: [tail, 0, 0] },
    );
    // The board pops about its tail.
    const pivot = kit.group([deck], { at: [-tail, 0, 0] });
    // Rise belongs to a group outside the pivot, so that a jump goes straight up however far the
    // board is pitched.
    const lift = kit.group([pivot]);
    const road = roadAndWind(kit, {
      xs: [-0.55, 0.55],
      z0: -0.6,
      lines: [
        [-0.36, 0.66],
        [0.34, 0.88],
        [-0.22, 1.04],
      ],
    });
    // The quarter turn lays the road along x, the way the board runs.
    const turned = kit.group([lift, kit.group([road.object], { rot: [0, 90, 0] })]);
    return {
      object: kit.group([turned]),
      update({ turn = 0, rise = 0, pitch = 0, roll = 0, go = 0 }) {
        turned.rotation.y = turn * D2R;
        lift.position.y = rise;
        pivot.rotation.z = pitch * D2R;
        // `roll` counts turns of the wheels. A negative angle about z rolls them toward +x.
        for (const part of wheels) part.rotation.z = -TURN * roll;
        // Each turn passes 0.3 units of road, so the full 17.7 turns make 5.31.
        road.move(0.3 * roll, go);
      },
    };
  },
};
