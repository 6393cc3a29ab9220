/**
 * NAME     photo: the camera, and the flower with its butterfly
 * PURPOSE  The shot that is taken shows on the camera's back.
 * SCOPE    A prop kind and an item.
 */
import type { Triple } from "../../../rig/types.ts";
import { lerp, smoothstep, TURN } from "../../../rig/maths.ts";
import type { PropItem, PropKind } from "../../registry.ts";
import { exactBox, grow } from "../../shapes.ts";
import { vis } from "../shapes.ts";
import { type Curve, curve, loopPercent } from "./loops.ts";

/** The middle of the camera, from the palm: in front of the face, below the eyes. */
const BODY: Triple = [-0.226, 0.085, 0.145];
/**
 * Pairs of loop percent and half turns. At 1 the back faces forward, and it stays so from 62 to
 * 92. The last key is 2, a full turn, which looks the same as 0, so the start of the next loop
 * shows no jump.
 */
const TURNS: Curve = [
  [56, 0],
  [62, 1],
  [92, 1],
  [98, 2],
];
/**
 * Pairs of loop percent and how far the button is down. It goes down in 0.6 percent of the loop
 * and comes up more slowly, in 1.6.
 */
const PRESS: Curve = [
  [37.4, 0],
  [38, 1],
  [39.6, 0],
];
/**
 * Begins at 37.9, a moment before the button is fully down at 38, and peaks just after it. Move
 * these keys together with PRESS and with the 38.2 at which the photo begins to show.
 */
const FLASH: Curve = [
  [37.9, 0],
  [38.15, 1],
  [40.5, 0],
];

/**
 * Everything that moves is read from one loop percent, so the press, the flash, the photo and the
 * turn stay in step without any state between frames.
 */
export const camera: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.06],
    [-0.09, 0.08, 0.1, 0.06],
    [...BODY, 0.14],
  ],
  build(kit) {
    const { yellow, ink, silver, glass, coral, white, clay, sky, leaf, purple } = kit.COLORS;
    const flat = { basic: true };
    // The picture is layered along z in steps of less than a millimetre, so that flat parts do not
    // flicker through one another. The half turn about y points the layers out of the back, whose
    // surface is at -0.04. It also cancels the mirroring: once the camera has turned, the picture
    // reads left to right as laid out here.
    const photo = kit.group(
      [
        kit.panel(0.23, 0.132, sky, flat),
        kit.panel(0.23, 0.04, leaf, { ...flat, at: [0, -0.046, 0.0006] }),
        kit.panel(0.009, 0.06, "#3E8E5A", { ...flat, at: [-0.03, -0.016, 0.0009] }),
        ...[0, 1, 2, 3, 4].map((i) => {
          // The added quarter turn puts the first petal straight above the centre; the others
          // follow at 72 degrees.
          const angle = (TURN * i) / 5 + TURN / 4;
          const at = [-0.03 + 0.02 * Math.cos(angle), 0.022 + 0.02 * Math.sin(angle), 0.0012];
          return kit.disc(0.015, coral, { ...flat, at });
        }),
        kit.disc(0.011, yellow, { ...flat, at: [-0.03, 0.022, 0.0015] }),
        kit.disc(0.013, purple, { ...flat, at: [0.04, 0.034, 0.0012] }),
        kit.disc(0.013, purple, { ...flat, at: [0.061, 0.034, 0.0012] }),
      ],
      { at: [0, 0, -0.0415], rot: [0, 180, 0] },
    );
    const button = kit.cyl(0.02, 0.02, 0.026, coral, { at: [0.105, 0.102, 0] });
    // The flash has its own material, which starts dark, so that update can light it without
    // lighting other white parts.
    const glow = kit.mat(white, { glow: white, glowK: 0, tag: "camera-flash" });
    // What belongs in this group turns with the camera. The palm and the finger are its siblings
    // below, so they keep still while it turns.
    const body = kit.group(
      [
        exactBox(kit, 0.32, 0.19, 0.07, yellow, { r: 0.026 }),
        exactBox(kit, 0.322, 0.07, 0.072, ink, { r: 0.012, at: [0, -0.014, 0] }),
        exactBox(kit, 0.11, 0.045, 0.055, ink, { r: 0.012, at: [-0.01, 0.106, 0] }),
        exactBox(kit, 0.062, 0.036, 0.014, white, {
          r: 0.006,
          material: glow,
          at: [-0.11, 0.055, 0.036],
        }),
        kit.cyl(0.066, 0.07, 0.06, silver, { at: [0, -0.01, 0.055], rot: [90, 0, 0], metal: 0.3 }),
        kit.torus(0.061, 0.009, ink, { at: [0, -0.01, 0.086] }),
        kit.disc(0.056, glass, { at: [0, -0.01, 0.0865], rough: 0.05, coat: 1 }),
        kit.disc(0.013, sky, { ...flat, at: [-0.019, 0.012, 0.0875] }),
        exactBox(kit, 0.25, 0.15, 0.006, "#1E2B2A", { r: 0.002, at: [0, 0, -0.037] }),
        photo,
        button,
      ],
      { at: BODY },
    );
    return {
      object: kit.group([
        kit.capsule(0.02, 0.05, clay, { at: [0, 0, 0] }),
        kit.rod([0, 0.02, 0], [-0.06, 0.06, BODY[2]], 0.016, clay),
        body,
      ]),
      update(t) {
        const u = loopPercent("photo", t);
        body.rotation.y = Math.PI * curve(TURNS, u);
        // 0.102 is the height at which the button was built; change both together. Fully pressed
        // it stands at 0.089.
        button.position.y = 0.102 - 0.013 * curve(PRESS, u);
        // Not every material type has an emissive intensity, so the check narrows the type before
        // the write.
        if ("emissiveIntensity" in glow) glow.emissiveIntensity = 3 * curve(FLASH, u);
        // The photo comes up between 38.2 and 40 percent, while the back still faces away, and is
        // ready before the turn begins at 56. It goes at the loop's start, when the back is hidden
        // again.
        vis(photo, smoothstep(38.2, 40, u));
      },
    };
  },
};

/**
 * The stem's end, the petals, the flight and the landing place are all measured from this height.
 */
const BLOOM_Y = 0.42;

/**
 * One unit of path is two rounds of flight, so 4 is eight rounds. A whole number ends where it
 * began.
 */
export const flower: PropItem = {
  params: { show: [0, 1, 1], path: [0, 4, 0], land: [0, 1, 0] },
  box: [0.45, 0.65, 0.35],
  build(kit) {
    const { leafDeep, leaf, coral, yellow, purple, ink } = kit.COLORS;
    const blade = (x: number, y: number, turn: number) =>
      kit.sphere(0.05, leaf, { at: [x, y, 0], rot: [0, 0, turn], scale: [1, 0.3, 0.5] });
    const petals = [0, 1, 2, 3, 4].map((i) => {
      const angle = (TURN * i) / 5 + TURN / 4;
      return kit.sphere(0.034, coral, {
        at: [0.046 * Math.cos(angle), BLOOM_Y + 0.046 * Math.sin(angle), 0],
        scale: [1, 1, 0.45],
      });
    });
    // Both spheres lie to one side of the group's origin, so a turn about y swings the wing from
    // the body like a hinge.
    const wing = (side: number) =>
      kit.group([
        kit.sphere(0.032, purple, { at: [0.03 * side, 0.018, 0], scale: [1, 0.9, 0.12] }),
        kit.sphere(0.024, purple, { at: [0.024 * side, -0.02, 0], scale: [1, 0.9, 0.12] }),
        kit.sphere(0.009, yellow, { at: [0.034 * side, 0.018, 0.003], scale: [1, 1, 0.3] }),
      ]);
    const wings = [wing(-1), wing(1)] as const;
    const butterfly = kit.group([kit.capsule(0.006, 0.04, ink), ...wings]);
    // With this order the pitch is applied before the heading, so the butterfly leans along its
    // own direction wherever it faces.
    butterfly.rotation.order = "YXZ";
    const object = kit.group([
      kit.rod([0, 0, 0], [0, BLOOM_Y, 0], 0.01, leafDeep),
      blade(-0.045, 0.14, 28),
      blade(0.045, 0.2, -28),
      ...petals,
      kit.sphere(0.026, yellow, { at: [0, BLOOM_Y, 0.012], scale: [1, 1, 0.6] }),
      ...[-0.05, 0.02, 0.06].map((x, i) =>
        kit.cone(0.009, 0.09, leaf, { at: [x, 0.045, 0.03], rot: [0, 0, 12 - 12 * i] }),
      ),
      butterfly,
    ]);
    return {
      object: kit.group([object]),
      update({ show = 1, path = 0, land = 0 }, t) {
        grow(object, show);
        const a = TURN * path;
        const sits = smoothstep(0, 1, land);
        // In flight it goes round an oval of 0.17 by 0.13, bobbing 0.06 about 0.57. Landing draws
        // all three coordinates to a point 0.05 above the bloom's middle and a little in front of
        // it.
        butterfly.position.set(
          lerp(0.17 * Math.cos(2 * a), 0, sits),
          lerp(BLOOM_Y + 0.15 + 0.06 * Math.sin(3 * a), BLOOM_Y + 0.05, sits),
          lerp(0.13 * Math.sin(2 * a), 0.04, sits),
        );
        // The arc tangent folds the heading into half a turn either way, so landing unwinds 180
        // degrees at most and not all the rounds flown. At path 0.625 the heading is -90 degrees,
        // not -450.
        butterfly.rotation.y = Math.atan2(-Math.sin(2 * a), Math.cos(2 * a)) * (1 - land);
        butterfly.rotation.x = -70 * kit.D2R * (1 - land);
        // In flight the wings beat once in 0.4 s, between 15 and 75 degrees. At rest they breathe
        // between 10 and 35 degrees in 1.25 s, and land blends from one to the other.
        const beats = 15 + 60 * Math.abs(Math.sin((Math.PI * t) / 0.4));
        const rests = 10 + 25 * (0.5 + 0.5 * Math.sin((TURN * t) / 1.25));
        const open = lerp(beats, rests, land) * kit.D2R;
        // The wings are mirror images, so opposite signs fold both toward the same side.
        wings[0].rotation.y = open;
        wings[1].rotation.y = -open;
      },
    };
  },
};
