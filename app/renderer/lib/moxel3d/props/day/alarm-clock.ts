/**
 * NAME     alarm-clock: the clock that wakes Moxel
 * PURPOSE  It rattles and rings until Moxel slaps it, squashes, and springs back.
 * SCOPE    One prop item. The clip keys "rattle", "ring" and "squash".
 */
import { TURN } from "../../rig/maths.ts";
import type { PropItem } from "../registry.ts";

const DARK = "#182726";
/**
 * The dial's centre lies CY above the item's origin, and R is its radius. Feet end at a fixed y of
 * 0.012, so a larger CY lengthens the legs instead of lifting the clock.
 */
const CY = 0.13;
const R = 0.096;

export const alarmClock: PropItem = {
  params: { rattle: [0, 1, 0], ring: [0, 1, 0], squash: [-0.5, 1, 0] },
  box: [0.21, 0.28, 0.1],
  build(kit) {
    const { slate, rose } = kit.COLORS;
    const sides = [-1, 1];
    // Angles count clockwise from the top. For i = 3, a is 90 degrees, so the tick sits at x =
    // 0.0768 beside the centre, and a turn of -90 lays it along the radius.
    const ticks = Array.from({ length: 12 }, (_, i) => {
      const a = 30 * i * kit.D2R;
      return kit.box(0.006, i % 3 === 0 ? 0.016 : 0.008, 0.003, DARK, {
        r: 0.001,
        at: [Math.sin(a) * 0.8 * R, CY + Math.cos(a) * 0.8 * R, 0.026],
        rot: [0, 0, -30 * i],
      });
    });
    const body = kit.group([
      kit.cyl(R, R, 0.05, "#F7FAF9", { rot: [90, 0, 0], at: [0, CY, 0] }),
      kit.torus(R, 0.01, DARK, { at: [0, CY, 0] }),
      kit.cyl(R + 0.004, R + 0.004, 0.03, slate, { rot: [90, 0, 0], at: [0, CY, -0.035] }),
      ...ticks,
      kit.box(0.008, 0.045, 0.003, DARK, {
        r: 0.002,
        at: [0.012, CY + 0.016, 0.029],
        rot: [0, 0, -40],
      }),
      kit.box(0.006, 0.07, 0.003, DARK, {
        r: 0.002,
        at: [-0.008, CY + 0.03, 0.031],
        rot: [0, 0, 15],
      }),
      kit.sphere(0.008, rose, { at: [0, CY, 0.032] }),
      ...sides.map((side) => kit.sphere(0.04, slate, { at: [side * 0.064, CY + 0.086, -0.005] })),
      kit.rod([0, CY + R, -0.005], [0, CY + R + 0.04, -0.005], 0.006, DARK),
      kit.sphere(0.012, DARK, { at: [0, CY + R + 0.045, -0.005] }),
      kit.rod([-0.03, CY + 0.12, -0.005], [0.03, CY + 0.12, -0.005], 0.005, DARK),
      ...sides.flatMap((side) => [
        kit.rod([side * 0.05, CY - 0.07, 0], [side * 0.075, 0.012, 0], 0.008, DARK),
        kit.sphere(0.013, DARK, { at: [side * 0.075, 0.013, 0] }),
      ]),
    ]);
    // One material serves all four arcs, so a single write of the opacity fades them together.
    const sound = kit.mat(rose, { opacity: 0, glow: rose, glowK: 0.3, tag: "alarm-clock-ring" });
    // Each arc spans 70 degrees from its turn: 145 to 215 is centred on the left, -35 to 35 on the
    // right.
    const rings = kit.group(
      [145, -35].flatMap((turn) =>
        [0.15, 0.195].map((radius) =>
          kit.torus(radius, 0.006, rose, { arc: 70, material: sound, rot: [0, 0, turn] }),
        ),
      ),
      { at: [0, CY + 0.04, 0] },
    );
    return {
      object: kit.group([body, rings]),
      // Each value is set afresh from the arguments, so the clock can be shown at any time in any
      // order.
      update({ rattle = 0, ring = 0, squash = 0 }, t) {
        body.rotation.z = rattle * 6 * kit.D2R * Math.sin(TURN * 16.7 * t);
        // Math.abs folds the half-speed wave into one hop per rocking cycle and keeps the clock
        // from sinking below its base.
        body.position.y = rattle * 0.006 * Math.abs(Math.sin(TURN * 8.35 * t));
        // The group's origin is at the feet, so the clock squashes onto its base. A squash of 1
        // gives 1.12 wide and 0.88 high; -0.5 gives 0.94 and 1.06, the spring back.
        body.scale.set(1 + 0.12 * squash, 1 - 0.12 * squash, 1 + 0.06 * squash);
        sound.opacity = Math.sin(TURN * 8.3 * t) > 0 ? ring : ring * 0.25;
        rings.scale.setScalar(1 + 0.06 * ring * Math.abs(Math.sin(TURN * 4.15 * t)));
        rings.visible = ring > 0.02;
      },
    };
  },
};
