/**
 * NAME     whoops: the jack-in-the-box
 * PURPOSE  Moves only by the parameters that the clip "jack-box" keys.
 * SCOPE    Exports Moxel3DPropsWhoops.
 */
import type { Mesh } from "three";
import { clamp, D2R, smoothstep, TURN } from "../rig/maths.ts";
import type { Kit } from "./kit.ts";
import type { PropItem, PropSet } from "./registry.ts";
import { exactBox, grow } from "./shapes.ts";

const BOX = 0.26;
const AXLE_Y = 0.2;
const CRANK_R = 0.035;
/** Where the handle is at crank 0, in turns. */
const CRANK_PHASE = 0.1;
/**
 * The height of the point about which spring and head tilt. Spring lengths count from here.
 */
const SPRING_BASE = 0.04;
const SPRING_SHUT = 0.03;
const SPRING_RISE = 0.42;
const COILS = 8;
/** Degrees: away from the character, and toward it in a bow. */
const LEAN = -9;
/**
 * Added to LEAN, so a full bow ends at 17 degrees.
 */
const BOW_TILT = 26;
/** The share of the rise that a bow takes back. */
const BOW_DROP = 0.44;
const SWAY = 13;
const SWAY_HZ = 2.3;

/**
 * The lid is a little larger than the box and stands out by 0.006 on each side.
 */
const RIM = BOX + 0.012;

const jackBox: PropItem = {
  params: {
    show: [0, 1, 0],
    crank: [0, 6, 0],
    pop: [0, 1, 0],
    bob: [0, 1, 0],
    bow: [0, 1, 0],
    squash: [0, 1, 0],
  },
  box: [0.27, 0.28, 0.27],
  build(kit) {
    const { T } = kit;
    // The group's origin is the hinge at the upper back edge. The parts lie RIM / 2 in front of
    // it, so turning the group about x opens the lid instead of spinning it about its middle.
    const lid = kit.group(
      [
        exactBox(kit, RIM, 0.022, RIM, kit.COLORS.yellow, { r: 0.008, at: [0, 0.011, RIM / 2] }),
        kit.sphere(0.016, kit.COLORS.turquoise, { at: [0, 0.034, RIM / 2] }),
      ],
      { at: [0, BOX, -RIM / 2] },
    );
    const crank = kit.group(crankParts(kit), { at: [-BOX / 2, AXLE_Y, 0] });
    const coils = Array.from({ length: COILS }, (_, i) =>
      kit.torus(0.036, 0.0065, i % 2 ? kit.COLORS.white : kit.COLORS.silver, { rot: [90, 0, 0] }),
    );
    // The inner group keeps the fixed turn of the face. The outer one is left free for the tilt
    // and squash that update writes.
    const head = kit.group([kit.group(headParts(kit), { rot: [0, -25, 0] })]);
    const jack = kit.group([...coils, head], { at: [0, SPRING_BASE, 0] });
    // The test finds the lid and the jack by their place from the end, so these three stay last
    // and in this order.
    const object = kit.group([...boxParts(kit), lid, crank, jack]);

    return {
      object,
      update(params, tau) {
        // A parameter that is not passed counts as 0.
        const value = (name: string) => params[name] ?? 0;
        // An ease that overshoots may stretch the spring a little further.
        const pop = clamp(value("pop"), 0, 1.45);
        const bow = clamp(value("bow"), 0, 1);
        const squash = clamp(value("squash"), 0, 1);
        const bob = value("bob");
        grow(object, value("show"));
        // A whole number of turns brings the handle back to where it started, 36 degrees from
        // upright.
        crank.rotation.x = (CRANK_PHASE - value("crank")) * TURN;
        // The lid is fully open at a pop of 0.14 and stays so for the rest of the rise. At 0.07 it
        // is halfway, at -59 degrees.
        lid.rotation.x = -118 * D2R * smoothstep(0, 0.14, pop);
        jack.visible = pop > 0.01;

        const rise = SPRING_RISE * pop * (1 - BOW_DROP * bow);
        // Squashing a shut spring would give 0.03 - 0.04, less than nothing. The lower limit keeps
        // the coils in order.
        const length = Math.max(0.015, SPRING_SHUT + rise - 0.04 * squash);
        for (const [i, coil] of coils.entries()) {
          // The first coil stays at the base and the last sits at the full length. At a length of
          // 0.45 they are about 0.064 apart.
          coil.position.y = (length * i) / (COILS - 1);
          // Along the ring's axis, which lies along y.
          coil.scale.z = Math.max(0.4, 1 - 0.25 * pop);
        }
        const sway = TURN * SWAY_HZ * tau;
        // Upright play leans -9 degrees, and bob adds up to 13 either way.
        const tilt = LEAN + BOW_TILT * bow + SWAY * bob * Math.sin(sway);
        // Sine and cosine are a quarter cycle apart, so the head circles instead of swinging along
        // a line. With bob at 0 both drop out.
        jack.rotation.set(6 * bob * Math.cos(sway) * D2R, 0, tilt * D2R);
        head.position.y = length + 0.07;
        // Turns the head against the spring's tilt. Without a bow half the tilt is undone: -9
        // leaves -4.5. In a full bow, 17 - 31 leaves the head at -14 degrees.
        head.rotation.z = -(tilt * (0.5 + 0.5 * bow) + 14 * bow) * D2R;
        // The head widens as it flattens, which nearly keeps its volume: 1.1 * 0.82 * 1.1 is about
        // 0.99.
        head.scale.copy(new T.Vector3(1 + 0.1 * squash, 1 - 0.18 * squash, 1 + 0.1 * squash));
      },
    };
  },
};

function boxParts(kit: Kit): Mesh[] {
  const { coral, turquoise, yellow, white } = kit.COLORS;
  // The panels are 0.008 thick, so at this distance they are sunk 0.002 into the wall and show no
  // gap.
  const out = BOX / 2 + 0.002;
  const dot = BOX / 2 + 0.008;
  return [
    exactBox(kit, BOX, BOX, BOX, coral, { r: 0.018, at: [0, BOX / 2, 0] }),
    exactBox(kit, BOX + 0.008, 0.032, BOX + 0.008, turquoise, { r: 0.008, at: [0, BOX - 0.03, 0] }),
    exactBox(kit, 0.15, 0.13, 0.008, yellow, { r: 0.012, at: [0, 0.11, out] }),
    exactBox(kit, 0.15, 0.13, 0.008, yellow, { r: 0.012, at: [out, 0.11, 0], rot: [0, 90, 0] }),
    kit.sphere(0.024, white, { at: [0, 0.11, dot], scale: [1, 1, 0.4] }),
    kit.sphere(0.024, white, { at: [dot, 0.11, 0], scale: [0.4, 1, 1] }),
  ];
}

/**
 * Built around the axle, outward along -x, so that turning the group about x carries the handle
 * round.
 */
function crankParts(kit: Kit): Mesh[] {
  const { yellow, steel, woodDark, coral } = kit.COLORS;
  return [
    kit.cyl(0.026, 0.026, 0.012, yellow, { rot: [0, 0, 90], at: [-0.006, 0, 0] }),
    kit.rod([0, 0, 0], [-0.04, 0, 0], 0.009, steel),
    kit.rod([-0.04, 0, 0], [-0.04, CRANK_R, 0], 0.008, steel),
    kit.rod([-0.04, CRANK_R, 0], [-0.072, CRANK_R, 0], 0.011, woodDark),
    kit.sphere(0.015, coral, { at: [-0.072, CRANK_R, 0] }),
  ];
}

/**
 * Built around the centre of the face. The 0.07 that update adds to the spring's length is about
 * the radius of 0.072, which seats the head on the top coil.
 */
function headParts(kit: Kit): Mesh[] {
  const { white, yellow, ink, rose, purple } = kit.COLORS;
  const eye = { scale: [1, 1.35, 0.5] } as const;
  return [
    kit.torus(0.048, 0.018, white, { rot: [90, 0, 0], at: [0, -0.062, 0] }),
    kit.sphere(0.072, yellow, { seg: 32 }),
    kit.sphere(0.011, ink, { at: [-0.025, 0.014, 0.066], ...eye }),
    kit.sphere(0.011, ink, { at: [0.025, 0.014, 0.066], ...eye }),
    kit.sphere(0.012, rose, { at: [0, -0.012, 0.071], scale: [1, 1, 0.6] }),
    kit.cone(0.046, 0.09, purple, { at: [0, 0.1, 0], rot: [0, 0, -8] }),
    kit.sphere(0.017, white, { at: [-0.006, 0.148, 0] }),
  ];
}

export const Moxel3DPropsWhoops: PropSet = { items: { "whoops-jack-box": jackBox } };
