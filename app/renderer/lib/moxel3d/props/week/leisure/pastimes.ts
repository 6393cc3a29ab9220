/**
 * NAME     pastimes: the film glasses, the yo-yo, the soap wand, the trowel, the knitting and the bowling ball in the hand
 * PURPOSE  What Moxel plays and works with in free time.
 * SCOPE    Prop kinds. Only the yo-yo's spin remembers the frame before.
 */
import { round3 } from "#page/lib/common/numbers.ts";
import { clamp, D2R, smoothstep } from "../../../rig/maths.ts";
import { DIM, headFrontZ } from "../../../rig/measures.ts";
import type { Triple } from "../../../rig/types.ts";
import type { PropKind } from "../../registry.ts";
import { exactBox, setRod, unitRod } from "../../shapes.ts";
import { bowlingBall } from "./shapes.ts";
import { BALL_R, loopTime, T_KNIT, T_SOAP, T_YOYO, YO_LEN, YO_OUT } from "./timing.ts";

/**
 * With a drop of 0 yoyoAt returns this very point, so it is both the string's fixed end and the
 * place where the yo-yo rests between throws. The first entry of the yo-yo's points repeats its
 * numbers and has to move with it.
 */
const KNOT: Triple = [0, -0.02, 0.02];
/**
 * Radians, as the sum goes straight into a rotation: 28 is about four and a half turns a second.
 */
const SPIN_PER_S = 28;

/** Where the yo-yo is when it hangs `drop` from the knot, at an angle of its circle. */
function yoyoAt(angle: number, drop: number): Triple {
  // The lean is 0 at the bottom of the circle and the full YO_OUT at the top, so the circle tips
  // outward on its upper half.
  const lean = (YO_OUT * (1 - Math.cos(angle))) / 2;
  const [x, y, z] = [lean, -Math.cos(angle), Math.sin(angle)];
  // Dividing by the direction's length keeps the yo-yo exactly `drop` from the knot, however far
  // it leans. At 180 degrees the direction is (0.9, 1, 0), 1.345 long, so a drop of 0.27 gives k =
  // 0.2 and a point about 0.18 out and 0.2 above the knot.
  const k = drop / Math.hypot(x, y, z);
  return [KNOT[0] + k * x, KNOT[1] + k * y, KNOT[2] + k * z];
}

/** Thrown down twice; the second time it goes round the world. */
function yoyoDrop(u: number): number {
  // The square makes the fall gather speed: halfway through its 0.32 s the yo-yo is a quarter of
  // the way down. It would grow again for u before `from`, so call it only inside a window that
  // starts there, as the two lines below do.
  const thrown = (from: number) => Math.min(1, ((u - from) / 0.32) ** 2);
  if (u >= 0.4 && u < 1.35) return YO_LEN * thrown(0.4);
  if (u >= 1.35 && u < 1.8) return YO_LEN * (1 - smoothstep(1.35, 1.8, u));
  if (u >= 2.25 && u < 4.1) return YO_LEN * thrown(2.25);
  if (u >= 4.1 && u < 4.55) return YO_LEN * (1 - smoothstep(4.1, 4.55, u));
  return 0;
}

export const yoyo: PropKind = {
  mount: "hand",
  points: [
    [0, -0.02, 0.02, 0.06],
    ...[0, 45, 90, 135, 180, 225, 270, 315].map((angle) => {
      // Samples the circle at full string length with the function that also moves the yo-yo, so
      // these points follow when YO_LEN or YO_OUT change.
      const [x, y, z] = yoyoAt(angle * D2R, YO_LEN);
      return [round3(x), round3(y), round3(z), 0.058] as const;
    }),
  ],
  build(kit) {
    const { coral, white } = kit.COLORS;
    // The quarter turn lays the cylinder's axis along z, the axis the disc spins about. Each half
    // is 0.03 thick around 0.019, which leaves a gap of 0.008 for the white axle to show.
    const half = (z: number) =>
      kit.cyl(0.05, 0.05, 0.03, coral, { at: [0, 0, z], rot: [90, 0, 0] });
    // Without a stripe across each face the spin of a plain round disc could not be seen.
    const stripe = (z: number) =>
      exactBox(kit, 0.014, 0.084, 0.004, white, { r: 0.001, at: [0, 0, z] });
    const disc = kit.group([
      half(0.019),
      half(-0.019),
      kit.cyl(0.012, 0.012, 0.04, white, { rot: [90, 0, 0] }),
      stripe(0.035),
      stripe(-0.035),
    ]);
    const holder = kit.group([disc]);
    const string = unitRod(kit, 0.0028, white);
    let spin = 0;
    // Undefined until the first update, which then counts as no time passed and adds no spin.
    let last: number | undefined;
    return {
      object: kit.group([holder, string]),
      update(t) {
        const u = loopTime(t, T_YOYO);
        const drop = yoyoDrop(u);
        // The circle lies inside the second throw's time at full length, from 2.57 to 4.1, so the
        // string doesn't change length on the way round. It ends at 360 degrees, the same place as
        // the 0 used outside the window, so nothing jumps.
        const isCircling = u >= 2.65 && u < 3.85;
        const at = yoyoAt(isCircling ? 360 * D2R * smoothstep(2.65, 3.85, u) : 0, drop);
        holder.position.set(...at);
        // A string with both ends in one place has no direction to point in, so it is hidden and
        // left alone while the yo-yo is in the hand.
        string.visible = drop > 0.005;
        if (string.visible) {
          setRod(kit, string, KNOT, at);
          // Time that runs backward, as when a clip starts over, adds nothing, and a long pause
          // adds at most 0.1 s, or 2.8 radians. The spin stands still while the string is hidden.
          spin += SPIN_PER_S * clamp(t - (last ?? t), 0, 0.1);
        }
        // Kept up to date in the hand too, or the next throw would begin with a jump in the spin.
        last = t;
        disc.rotation.z = spin;
      },
    };
  },
};

const RING: Triple = [0, 0.235, 0.03];

export const soapWand: PropKind = {
  mount: "hand",
  points: [
    [0, 0.05, 0.03, 0.09],
    [0, 0.2, 0.06, 0.12],
  ],
  build(kit) {
    const { teal, turquoise, white } = kit.COLORS;
    const [x, y, z] = RING;
    const film = kit.disc(0.034, turquoise, { at: RING, opacity: 0.45, double: true });
    const globe = kit.sphere(0.07, turquoise, { opacity: 0.32, rough: 0.1, coat: 1 });
    const glint = kit.sphere(0.012, white, { seg: 8, opacity: 0.8 });
    return {
      object: kit.group([
        kit.rod([0, -0.03, z], [0, y - 0.036, z], 0.01, teal),
        kit.torus(0.038, 0.009, teal, { at: RING }),
        film,
        globe,
        glint,
      ]),
      update(t) {
        const u = loopTime(t, T_SOAP);
        // The bubble is full at 1.95, stays so until 2 and is then gone at once, without
        // shrinking.
        const blown = u >= 1.3 && u < 2 ? smoothstep(1.3, 1.95, u) : 0;
        globe.visible = glint.visible = blown > 0.02;
        globe.scale.setScalar(Math.max(0.01, blown));
        // The centre moves forward by as much as the radius grows, so the back of the bubble stays
        // in the ring. Half blown, the radius and the way forward are both 0.035.
        globe.position.set(x, y, z + 0.07 * blown);
        glint.position.set(x + 0.025 * blown, y + 0.03 * blown, z + 0.12 * blown);
        // The ring is without its film from 2.45 to 6.5 and has it again before the loop ends at
        // 7.2, so the end matches the start.
        film.visible = u < 2.45 || u >= 6.5;
      },
    };
  },
};

export const trowel: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [0, -0.12, 0.02, 0.09],
  ],
  build(kit) {
    const { woodDark, silver, coral } = kit.COLORS;
    // Outline in x and y with the point downward. The silver neck reaches down to -0.09, a little
    // past the blade's top edge at -0.086, so the two join without a gap.
    const blade: [number, number][] = [
      [-0.026, -0.086],
      [-0.032, -0.1],
      [-0.032, -0.135],
      [-0.02, -0.17],
      [0, -0.196],
      [0.02, -0.17],
      [0.032, -0.135],
      [0.032, -0.1],
      [0.026, -0.086],
    ];
    return kit.group(
      [
        kit.capsule(0.015, 0.06, woodDark),
        kit.cyl(0.011, 0.008, 0.05, silver, { at: [0, -0.065, 0], metal: 0.4 }),
        kit.slab(blade, 0.01, coral, { r: 0.003 }),
      ],
      { rot: [8, 0, 0] },
    );
  },
};

const SCARF_W = 0.11;
const STRIPE_H = 0.06;
const STRIPES = 6;
/** How far the scarf hangs below the needle. */
const HANGS = 0.2;
/**
 * Four rows of 0.03 make 0.12, one stripe of each colour, and four times 2.4 s is the 9.6 s of
 * T_KNIT. Change one of these and the loop no longer closes.
 */
const ROW_S = 2.4;

/**
 * Returns loose parts, so that `knitting` can set them beside the scarf and `knittingNeedle` can
 * group them alone.
 */
function needle(knob: string, silver: string, kit: Parameters<PropKind["build"]>[0]) {
  const [from, to]: [Triple, Triple] = [
    [0.04, -0.015, 0.02],
    [-0.3, 0.07, 0.165],
  ];
  return [kit.rod(from, to, 0.009, silver, { metal: 0.3 }), kit.sphere(0.018, knob, { at: from })];
}

export const knitting: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.03, 0.06],
    [-0.14, 0, 0.09, 0.08],
    [-0.12, -0.12, 0.083, 0.08],
    [-0.28, 0.065, 0.155, 0.04],
  ],
  build(kit) {
    const { silver, coral, purple, yellow, cream } = kit.COLORS;
    const stripes = Array.from({ length: STRIPES }, (_, i) =>
      exactBox(kit, SCARF_W, STRIPE_H, 0.012, i % 2 ? yellow : purple, { r: 0.002 }),
    );
    // The edges keep the scarf apart from a body in the colour of a stripe.
    const edges = exactBox(kit, SCARF_W + 0.016, HANGS + 0.004, 0.008, cream, {
      r: 0.002,
      at: [0, -HANGS / 2, 0],
    });
    const scarf = kit.group([edges, ...stripes], { at: [-0.12, 0.022, 0.083] });
    return {
      object: kit.group([...needle(coral, silver, kit), scarf]),
      update(t) {
        const u = loopTime(t, T_KNIT);
        // The scarf rests for 2.2 s of each row and slides down in the last 0.2 s. At u = 2.3 that
        // is half a row; at 2.4 the floor takes over with 1, so the motion has no break.
        const rows = Math.floor(u / ROW_S) + smoothstep(2.2, ROW_S, u % ROW_S);
        // Wrapping after two stripes puts each colour where the same colour hung before, so the
        // jump back can't be seen.
        const drop = (0.03 * rows) % (2 * STRIPE_H);
        for (const [i, stripe] of stripes.entries()) {
          // The first two stripes may still be on the needle.
          const top = STRIPE_H * (2 - i) - drop;
          // Each stripe is cut off at the needle, y = 0, and at the scarf's lower end. With a drop
          // of 0.03 the second stripe runs from 0.03 to -0.03, so its lower half shows: scale 0.5,
          // centre at -0.015. A stripe wholly outside gets a height of 0 or less and is hidden.
          const low = Math.max(top - STRIPE_H, -HANGS);
          const high = Math.min(top, 0);
          const height = high - low;
          stripe.visible = height > 0.002;
          stripe.scale.y = Math.max(0.001, height / STRIPE_H);
          stripe.position.y = (high + low) / 2;
        }
      },
    };
  },
};

/** The needle of the other hand. */
export const knittingNeedle: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0.03, 0.05],
    [-0.14, 0.03, 0.09, 0.05],
    [-0.28, 0.065, 0.155, 0.04],
  ],
  build: (kit) => kit.group(needle(kit.COLORS.coral, kit.COLORS.silver, kit)),
};

/** The ball until it is let go; from there on it is an item. */
export const heldBall: PropKind = {
  mount: "hand",
  points: [[0, -0.06, 0.01, BALL_R]],
  // The offset is the same as in the points above; move both together.
  build: (kit) => bowlingBall(kit, { at: [0, -0.06, 0.01] }),
};

/** With a red and a blue lens, and clear enough to see the eyes. */
export const filmGlasses: PropKind = {
  mount: "head",
  points: [
    [-0.15, -0.06, 0.36, 0.12],
    [0.15, -0.06, 0.36, 0.12],
  ],
  build(kit) {
    const { white, coral, sky } = kit.COLORS;
    const [y, z] = [DIM.eyes.y + 0.012, headFrontZ(0, 0) + 0.035];
    const lens = (side: number, color: string) => {
      const at = [0.112 * side, y, z];
      // The bars overlap the glass by a little, so no gap shows around it. The inner ones end at x
      // = 0, where the two frames meet, and thus no bridge is needed.
      const bar = (w: number, h: number, dx: number, dy: number) =>
        exactBox(kit, w, h, 0.02, white, { r: 0.005, at: [0.112 * side + dx, y + dy, z] });
      const glass = kit.panel(0.2, 0.18, color, { at, opacity: 0.55 });
      // After the eyes, which are drawn last of the figure.
      glass.renderOrder = 2;
      return [
        glass,
        ...[-1, 1].flatMap((to) => [
          bar(0.224, 0.022, 0, 0.095 * to),
          bar(0.022, 0.2, 0.101 * to, 0),
        ]),
        kit.rod([0.215 * side, y + 0.05, z], [0.47 * side, y + 0.03, 0.12], 0.011, white),
      ];
    };
    return kit.group([...lens(-1, coral), ...lens(1, sky)]);
  },
};
