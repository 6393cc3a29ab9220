/**
 * NAME     items: the things that stand beside the character in the plays
 * PURPOSE  Each moves only by the parameters that its clip keys.
 * SCOPE    Exports the items of the play set.
 */
import type { Mesh } from "three";
import { clamp, D2R, smoothstep, TURN } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { PropItem } from "../registry.ts";
import { exactBox, grow, setRod, unitRod } from "../shapes.ts";
import { trolley } from "./hand-props.ts";
import {
  AXLE_Y,
  CORNER_Y,
  CRATE_HALF,
  HANGER_OUT,
  ICE,
  ICE_EDGE,
  KICK_BALL_R,
  LADDER_COT,
  LADDER_STEPS,
  LADDER_TOP,
  LINE_R,
  LINE_Y,
  PAD_H,
  PAD_PRESS,
  RAIL_Z,
  ROPE,
  ROPE_DARK,
  ROPE_Z,
  STAKE_X,
} from "./sizes.ts";

const METAL = { metal: 0.4 } as const;
const SIDES = [-1, 1] as const;

/**
 * Three nested groups keep the motions apart: the slider carries the crate along x, the sizer
 * scales it, and the pivot tips it over its lower edge at x = 0.23. The contents are shifted back
 * by the same 0.23, so the pivot changes nothing while its angle is zero.
 */
const crate: PropItem = {
  params: { show: [0, 1, 0], slide: [0, 1, 0], shove: [0, 1, 0] },
  box: [0.46, 0.4, 0.46],
  build(kit) {
    const { paper, white, cream } = kit.COLORS;
    // The bars are 0.045 thick, so centres at 0.2075 put their outer faces exactly at 0.23.
    const half = CRATE_HALF - 0.0225;
    const bars: Mesh[] = [];
    for (const a of SIDES) {
      for (const b of SIDES)
        bars.push(
          exactBox(kit, 0.045, 0.4, 0.045, white, { r: 0.012, at: [a * half, 0.2, b * half] }),
        );
      for (const y of [0.0225, 0.3775]) {
        bars.push(exactBox(kit, 0.46, 0.045, 0.045, white, { r: 0.012, at: [0, y, a * half] }));
        bars.push(
          exactBox(kit, 0.46, 0.045, 0.045, white, {
            r: 0.012,
            at: [a * half, y, 0],
            rot: [0, 90, 0],
          }),
        );
      }
    }
    // The opening between the bars is 0.37 wide and 0.31 high. Its diagonal is 0.4827 long and
    // rises at atan(0.31 / 0.37) = 39.96 degrees, which gives the length and the tilt of the
    // braces.
    const tilt = 39.96;
    const braces = [0, 90, 180, 270].map((turn) =>
      kit.group(
        [
          exactBox(kit, 0.4827, 0.04, 0.016, cream, {
            r: 0.006,
            at: [0, 0.2, 0.222],
            rot: [0, 0, tilt],
          }),
        ],
        { rot: [0, turn, 0] },
      ),
    );
    // The body is 0.02 smaller than the frame each way, so the bars stand out by 0.01.
    const body = exactBox(kit, 0.44, 0.38, 0.44, paper, { r: 0.02, at: [0, 0.2, 0] });
    const pivot = kit.group([kit.group([body, ...bars, ...braces], { at: [-CRATE_HALF, 0, 0] })], {
      at: [CRATE_HALF, 0, 0],
    });
    const sizer = kit.group([pivot]);
    const slider = kit.group([sizer]);
    return {
      object: kit.group([slider]),
      update({ show = 0, slide = 0, shove = 0 }, tau) {
        grow(sizer, show);
        // The absolute value turns the rattle into small hops of at most 0.003 above the floor at
        // full shove; a plain sine would push the crate into the floor half of the time.
        slider.position.set(slide, 0.003 * shove * Math.abs(Math.sin(61 * tau)), 0);
        pivot.rotation.z = -3.5 * shove * D2R;
      },
    };
  },
};

const ROPE_RODS = 16;
const NECK_Y = 0.14;

/**
 * A peg with a rope of 16 straight rods. The peg is posed first, then the rope is hung between its
 * neck and the free end, so the rope follows each wiggle and jump. `nx`, `ny` and `nz` count from
 * the origin from which the stake stands at x = -1.2, z = 0.25.
 */
const ropeStake: PropItem = {
  params: {
    show: [0, 1, 0],
    pop: [0, 1, 0],
    budge: [0, 1, 0],
    nx: [-1.5, 1, -0.3],
    ny: [0, 1.2, 0.012],
    nz: [-0.5, 0.6, ROPE_Z],
    taut: [0, 1, 0],
  },
  box: [1.7, 0.6, 0.2],
  build(kit) {
    const { woodDark, bark } = kit.COLORS;
    const rods = Array.from({ length: ROPE_RODS }, () => unitRod(kit, 0.015, ROPE));
    const knot = kit.sphere(0.026, ROPE_DARK, { scale: [1, 0.8, 1] });
    const peg = kit.group([
      kit.cyl(0.034, 0.028, 0.3, woodDark, { at: [0, 0.05, 0] }),
      kit.cone(0.028, 0.08, woodDark, { rot: [180, 0, 0], at: [0, -0.14, 0] }),
      kit.cyl(0.04, 0.036, 0.03, bark, { at: [0, 0.215, 0] }),
      kit.torus(0.036, 0.01, ROPE_DARK, { rot: [90, 0, 0], at: [0, NECK_Y, 0] }),
    ]);
    const object = kit.group([peg, knot, ...rods]);
    return {
      object,
      update(params, tau) {
        // The defaults for the free end repeat the rest values in `params`; change both together.
        const { show = 0, pop = 0, budge = 0, taut = 0 } = params;
        const { nx = -0.3, ny = 0.012, nz = ROPE_Z } = params;
        grow(object, show);
        const out = smoothstep(0, 1, pop);
        // The hop peaks at 0.18 and is over at pop = 1 / 1.15, about 0.87, while `out` still
        // carries the peg to its final place.
        const hop = 0.18 * Math.sin(Math.PI * Math.min(1, 1.15 * pop));
        peg.position.set(0.32 * out, hop + 0.04 * out, 0);
        peg.rotation.z = (-7 * budge * Math.sin(34 * tau) - 6 * budge - 84 * out) * D2R;
        // The next line reads `peg.matrix`, which does not follow position and rotation by itself
        // until it is updated; without this call the rope would hang from the neck of the previous
        // frame.
        peg.updateMatrix();

        const neck = new kit.T.Vector3(0, NECK_Y, 0).applyMatrix4(peg.matrix);
        // Moves the free end into the stake's frame: the rest value nx = -0.3 becomes 0.9.
        const end: Triple = [nx - STAKE_X, Math.max(0.012, ny), nz - ROPE_Z];
        const span = Math.hypot(end[0] - neck.x, end[1] - neck.y);
        // At rest the span is about 0.91, so the sag is 0.18 * 0.91 + 0.05 + 0.006, about 0.22. It
        // stops growing at a span of about 1.67, and a taut rope keeps 0.006.
        const sag = (1 - taut) * Math.min(0.35, 0.18 * span + 0.05) + 0.006;
        // Point i of 17 along the rope: a straight line less a parabola that is deepest at the
        // middle. The floor limit of 0.014 flattens a slack rope: at rest the middle would lie at
        // 0.076 - 0.22, below the floor.
        const at = (i: number): Triple => {
          const s = i / ROPE_RODS;
          const y = neck.y + (end[1] - neck.y) * s - sag * 4 * s * (1 - s);
          return [
            neck.x + (end[0] - neck.x) * s,
            Math.max(0.014, y),
            neck.z + (end[2] - neck.z) * s,
          ];
        };
        // Neighbouring rods share a point, so the rope has no gaps however it bends.
        for (const [i, rod] of rods.entries()) setRod(kit, rod, at(i), at(i + 1));
        knot.position.set(...end);
        // The knot shows while the end lies near the floor and is hidden once the end is lifted to
        // 0.06.
        knot.visible = end[1] < 0.06;
      },
    };
  },
};

/**
 * The x of the back feet: 0.252 for the lean of the front rails, 0.04 behind them, and 0.128 for
 * the back leg's slope of 12 degrees, about 0.42 in all. The front feet stand at x = 0.
 */
const ladderBack = LADDER_TOP * LADDER_COT + 0.04 + LADDER_TOP * Math.tan(12 * D2R);

const stepladder: PropItem = {
  params: { show: [0, 1, 0], wobble: [0, 1.5, 0] },
  box: [ladderBack + 0.04, LADDER_TOP + 0.12, 2 * RAIL_Z + 0.06],
  build(kit) {
    const { yellow, slate, white, steel } = kit.COLORS;
    const topX = LADDER_TOP * LADDER_COT;
    // The x of the front rail's axis at a height: 0.3 gives 0.126. Steps, knobs and spreaders use
    // it, so they stay on the rail if the lean changes.
    const rail = (y: number) => y * LADDER_COT;
    // Each step is centred 0.015 below its listed height, half its thickness, so the listed height
    // is that of the tread.
    const parts: Mesh[] = LADDER_STEPS.map((y) =>
      exactBox(kit, 0.07, 0.03, 2 * RAIL_Z, white, {
        r: 0.008,
        at: [rail(y - 0.015), y - 0.015, 0],
      }),
    );
    parts.push(
      exactBox(kit, 0.14, 0.03, 2 * RAIL_Z + 0.06, white, {
        r: 0.01,
        at: [topX + 0.03, LADDER_TOP + 0.005 - 0.015, 0],
      }),
    );
    for (const side of SIDES) {
      const z = side * RAIL_Z;
      const knob: Triple = [rail(LADDER_TOP + 0.09), LADDER_TOP + 0.09, z];
      // The back leg at the height of the spreader.
      const share = 0.33 / (LADDER_TOP - 0.02);
      // Follows the leg from its foot at 0.42 towards its top at 0.292. At 0.33 of the 0.58 height
      // the share is 0.569, which gives x = 0.347.
      const legX = ladderBack + (topX + 0.04 - ladderBack) * share;
      parts.push(
        kit.rod([0, 0, z], knob, 0.022, yellow),
        kit.sphere(0.024, yellow, { at: knob }),
        kit.rod([topX + 0.04, LADDER_TOP - 0.02, z], [ladderBack, 0, z], 0.02, yellow),
        exactBox(kit, 0.07, 0.025, 0.06, slate, { r: 0.008, at: [0.012, 0.0125, z] }),
        exactBox(kit, 0.07, 0.025, 0.06, slate, { r: 0.008, at: [ladderBack, 0.0125, z] }),
        kit.rod([rail(0.33), 0.33, z], [legX, 0.33, z], 0.01, steel),
      );
    }
    // The two opposite shifts cancel at full size but make the back feet the fixed point of the
    // scaling. The wobble turns the outer object instead, about the front feet.
    const sizer = kit.group([kit.group(parts, { at: [-ladderBack, 0, 0] })], {
      at: [ladderBack, 0, 0],
    });
    const object = kit.group([sizer]);
    return {
      object,
      update({ show = 0, wobble = 0 }, tau) {
        grow(sizer, show);
        object.rotation.z = wobble * 0.9 * Math.sin(38 * tau) * D2R;
      },
    };
  },
};

/**
 * The rolling ball sits inside the group that is squashed, so the flattening stays along x however
 * far the ball has turned. The outer object takes the growth.
 */
const kickBall: PropItem = {
  params: { show: [0, 1, 0], fly: [0, 1.5, 0], squash: [0, 1, 0] },
  box: [2 * KICK_BALL_R, 2 * KICK_BALL_R, 2 * KICK_BALL_R],
  build(kit) {
    const R = KICK_BALL_R;
    const band = (rot: Triple) => kit.torus(R * 1.003, 0.007, kit.COLORS.white, { rot });
    const ball = kit.group([
      kit.sphere(R, kit.COLORS.coral, { rough: 0.4, coat: 0.5 }),
      band([0, 0, 0]),
      band([0, 90, 0]),
    ]);
    const squashed = kit.group([ball]);
    const object = kit.group([squashed]);
    return {
      object,
      update({ show = 0, fly = 0, squash = 0 }) {
        grow(object, show);
        squashed.visible = fly < 1.49;
        // The first flight covers 1.65 in x and peaks 0.95 above the rest height at fly = 0.5.
        // Both branches give (1.65, R, 0.22) at fly = 1, so the ball does not jump when the bounce
        // takes over.
        if (fly <= 1) squashed.position.set(1.65 * fly, R + 0.95 * 4 * fly * (1 - fly), 0.22 * fly);
        else {
          // Maps fly 1 to 1.5 onto 0 to 1 for the lower bounce. At fly = 1.25, u is 0.5 and the
          // height is 0.078 + 0.22 = 0.298.
          const u = (fly - 1) / 0.5;
          squashed.position.set(1.65 + 0.6 * u, R + 0.22 * 4 * u * (1 - u), 0.22 + 0.08 * u);
        }
        ball.rotation.z = -15 * fly;
        // Full squash gives 0.82 * 1.1 * 1.1, about 0.99, so the ball keeps nearly its volume.
        squashed.scale.set(1 - 0.18 * squash, 1 + 0.1 * squash, 1 + 0.1 * squash);
      },
    };
  },
};

const PLATE = 0.016;
const BASE = 0.014;

const springPad: PropItem = {
  params: { show: [0, 1, 0], press: [0, 1, 0], wob: [0, 1, 0] },
  box: [0.52, PAD_H, 0.52],
  build(kit) {
    const { slate, silver, turquoise, white } = kit.COLORS;
    const coils = [0, 1, 2].map(() =>
      kit.torus(0.16, 0.0065, silver, { rot: [90, 0, 0], metal: 0.3 }),
    );
    // The plate hangs below its group's origin, so the group's y is the height of the tread
    // itself.
    const plate = kit.group([
      kit.cyl(0.235, 0.235, PLATE, turquoise, { at: [0, -PLATE / 2, 0] }),
      kit.torus(0.16, 0.004, white, { rot: [90, 0, 0], at: [0, -0.002, 0] }),
      kit.cyl(0.06, 0.06, 0.004, white),
    ]);
    const base = kit.cyl(0.25, 0.26, BASE, slate, { at: [0, BASE / 2, 0] });
    const object = kit.group([base, plate, ...coils]);
    return {
      object,
      update({ show = 0, press = 0, wob = 0 }, tau) {
        grow(object, show);
        const top = PAD_H - PAD_PRESS * press;
        const tilt = wob * 4 * D2R;
        plate.position.y = top;
        // Sine and cosine on the two axes make the lean travel round the pad rather than rock to
        // and fro.
        plate.rotation.set(tilt * Math.sin(23 * tau), 0, tilt * Math.cos(23 * tau));
        // The room for the coils is 0.09 at rest and 0.01 at full press. The lower limit keeps
        // them in order if an overshooting press goes beyond 1.
        const gap = Math.max(0.004, top - PLATE - BASE);
        // Puts each coil in the middle of its third of the gap: 0.029, 0.059 and 0.089 at rest.
        for (const [i, coil] of coils.entries()) coil.position.y = BASE + (gap * (i + 0.5)) / 3;
      },
    };
  },
};

const POSTS_X = [-1.6, 1.85] as const;

const zipline: PropItem = {
  params: { show: [0, 1, 0], park: [0, 1, 1], at: [-1.5, 1.8, 0.06], swing: [0, 1, 0] },
  box: [3.55, LINE_Y + 0.17, 0.1],
  build(kit) {
    const { bark, woodDark, night, steel, coral } = kit.COLORS;
    // The posts' balls add 0.05 to this 2.12, which makes the 2.17 in `box`; the same 0.05 beyond
    // each post makes its width of 3.55.
    const height = LINE_Y + 0.12;
    const posts = POSTS_X.map((x) =>
      kit.group(
        [
          kit.cyl(0.04, 0.045, height, bark, { at: [0, height / 2, 0] }),
          kit.sphere(0.05, woodDark, { at: [0, height, 0] }),
        ],
        { at: [x, 0, 0] },
      ),
    );
    const middle = (POSTS_X[0] + POSTS_X[1]) / 2;
    const reach = (POSTS_X[1] - POSTS_X[0]) / 2;
    // The rod is centred in its own group, so scaling x draws the cable out from the middle
    // towards both posts.
    const cable = kit.group([kit.rod([-reach, 0, 0], [reach, 0, 0], LINE_R, night)], {
      at: [middle, LINE_Y, 0],
    });
    // Negative, about -1.17: the corner hangs below the axle, which is the origin of the parked
    // trolley.
    const drop = CORNER_Y - AXLE_Y;
    const hanger = kit.group([
      kit.rod([0, -0.035, 0], [0, drop, 0], 0.009, steel, METAL),
      kit.sphere(0.016, steel, { at: [0, drop, 0], ...METAL }),
      kit.rod([0, drop, 0], [-(HANGER_OUT - 0.01), drop, 0], 0.011, steel, METAL),
      kit.capsule(0.02, 0.05, coral, { rot: [90, 0, 0], at: [-(HANGER_OUT - 0.02), drop, 0] }),
    ]);
    const parked = kit.group([trolley(kit), hanger]);
    return {
      object: kit.group([...posts, cable, parked]),
      update({ show = 0, park = 1, at = 0.06, swing = 0 }, tau) {
        // Keeps the scale above zero, since a scale of 0 would give the cable a matrix that cannot
        // be inverted.
        const k = Math.max(0.001, show);
        for (const post of posts) grow(post, k);
        cable.scale.set(k, 1, 1);
        grow(parked, k);
        // `park` works as a switch at 0.5; values between do not fade the trolley.
        parked.visible = park > 0.5;
        parked.position.set(at, AXLE_Y, 0);
        // Only the hanger turns, about the axle, while the trolley above it stays level. One swing
        // to and fro takes about 1.2 s.
        hanger.rotation.z = swing * 14 * Math.sin(5.2 * tau) * D2R;
      },
    };
  },
};

const icePatch: PropItem = {
  params: { show: [0, 1, 0], glint: [0, 1, 0] },
  box: [1.2, 0.01, 0.8],
  build(kit) {
    const { white } = kit.COLORS;
    const outline = (wide: number, deep: number) =>
      Array.from({ length: 18 }, (_, i) => {
        const a = (TURN * i) / 18;
        // The waves change the radius by at most a tenth. Their factors 3 and 5 are whole numbers,
        // so the outline closes without a step.
        const f = 1 + 0.06 * Math.sin(3 * a + 0.7) + 0.04 * Math.sin(5 * a + 2.1);
        return [0.55 * wide * f * Math.cos(a), 0.37 * deep * f * Math.sin(a)] as const;
      });
    // The outlines are drawn in x and y; this turn lays them on the floor.
    const flat = { rot: [-90, 0, 0] } as const;
    const streaks = [
      { length: 0.26, x: -0.22, z: 0.05, turn: 18 },
      { length: 0.34, x: 0.08, z: -0.1, turn: -12 },
      { length: 0.2, x: 0.3, z: 0.12, turn: 25 },
      { length: 0.16, x: -0.05, z: 0.18, turn: -30 },
    ].map(({ length, x, z, turn }) =>
      kit.box(length, 0.001, 0.012, white, {
        opacity: 0.7,
        r: 0,
        at: [x, 0.0055, z],
        rot: [0, turn, 0],
      }),
    );
    const glints = [
      [0.2, -0.06],
      [-0.3, 0.12],
    ].map(([x = 0, z = 0]) => kit.sphere(0.012, white, { opacity: 0.9, at: [x, 0.006, z] }));
    // The rim is slightly wider but lower, 0.003 against 0.005, so it shows as a border. The
    // streaks lie at 0.0055, just above the ice, which keeps them from being buried in it.
    const object = kit.group([
      kit.slab(outline(1.02, 1.03), 0.003, ICE_EDGE, {
        rough: 0.2,
        r: 0.001,
        at: [0, 0.0015, 0],
        ...flat,
      }),
      kit.slab(outline(1, 1), 0.005, ICE, {
        rough: 0.08,
        coat: 1,
        r: 0.0015,
        at: [0, 0.0025, 0],
        ...flat,
      }),
      ...streaks,
      ...glints,
    ]);
    return {
      object,
      update({ show = 0, glint = 0 }, tau) {
        grow(object, show);
        for (const [i, spark] of glints.entries()) {
          // The clamp holds back an overshooting key. The shift of 2.4 keeps the two sparks from
          // flashing together.
          const s = clamp(glint, 0, 1) * (0.5 + 0.5 * Math.sin(5 * tau + 2.4 * i));
          spark.visible = s > 0.05;
          spark.scale.set(0.4 + s, 0.3, 0.4 + s);
        }
      },
    };
  },
};

export const items = {
  "play-crate": crate,
  "play-rope-stake": ropeStake,
  "play-stepladder": stepladder,
  "play-kick-ball": kickBall,
  "play-spring-pad": springPad,
  "play-zipline": zipline,
  "play-ice-patch": icePatch,
} satisfies Record<string, PropItem>;
