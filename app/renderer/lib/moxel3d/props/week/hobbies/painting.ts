/**
 * NAME     painting: the brush, the palette and the easel
 * PURPOSE  The picture appears part by part, under the brush.
 * SCOPE    Prop kinds and an item. PAINT holds the places on the canvas, from its middle.
 */
import { clamp } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { PropItem, PropKind } from "../../registry.ts";
import { exactBox, grow } from "../../shapes.ts";
import { vis } from "../shapes.ts";

/** How far the bristles' tip is from the palm. */
export const BRUSH_LENGTH = 0.235;

export const paintbrush: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [0, -0.12, 0, 0.08],
    [0, -0.22, 0, 0.03],
  ],
  // The cone is turned over to point down. It is placed by its middle, so half its height of 0.045
  // is taken off the length, and its tip comes out exactly at BRUSH_LENGTH. A new cone height
  // needs a new 0.0225.
  build(kit) {
    const { brown, silver, coral } = kit.COLORS;
    return kit.group([
      kit.rod([0, 0.035, 0], [0, -0.17, 0], 0.009, brown),
      kit.sphere(0.011, brown, { at: [0, 0.035, 0] }),
      kit.cyl(0.0095, 0.0105, 0.022, silver, { at: [0, -0.18, 0] }),
      kit.cone(0.0125, 0.045, coral, { at: [0, 0.0225 - BRUSH_LENGTH, 0], rot: [180, 0, 0] }),
    ]);
  },
};

/** A flat oval, for a slab. */
function oval(a: number, b: number): [number, number][] {
  // The points are 15 degrees apart. The one at 360 is left out, since it would repeat the first.
  return Array.from({ length: 24 }, (_, i) => {
    const angle = (Math.PI * i) / 12;
    return [a * Math.cos(angle), b * Math.sin(angle)];
  });
}

export const palette: PropKind = {
  mount: "hand",
  points: [[-0.03, 0.03, 0.08, 0.11]],
  build(kit) {
    const { wood, woodDark, yellow, coral, leaf, turquoise } = kit.COLORS;
    // Colour and place on the board. The dabs are balls pressed flat and sunk partly into the
    // wood, whose face is at 0.006.
    const dabs = [
      [yellow, -0.045, 0.026],
      [coral, -0.008, 0.038],
      [leaf, 0.032, 0.03],
      [turquoise, 0.058, 0.002],
    ] as const;
    // Everything is laid out on a flat board, and the group then tilts it as a whole.
    const board = kit.group(
      [
        kit.slab(oval(0.1, 0.07), 0.012, wood),
        kit.disc(0.015, woodDark, { at: [-0.05, -0.025, 0.0065] }),
        ...dabs.map(([color, x, y]) =>
          kit.sphere(0.016, color, { at: [x, y, 0.007], scale: [1, 0.9, 0.45] }),
        ),
      ],
      { at: [-0.03, 0.03, 0.07], rot: [-35, 0, 14] },
    );
    return kit.group([board]);
  },
};

const CANVAS_Y = 0.36;
/**
 * The canvas is 0.016 thick, so its face is at 0.038. The sheet at 0.0384, the stem at 0.0392 and
 * the other paint from 0.0396 lie in front of it in thin steps, because surfaces at one depth
 * would flicker through each other.
 */
const CANVAS_Z = 0.03;
/** Just in front of the canvas. */
const PAINT_Z = CANVAS_Z + 0.0096;
/**
 * The stem's points run from the bloom downward, and the strokes are drawn in that order.
 */
export const PAINT = {
  sun: [-0.03, 0.101],
  bloom: [0.01, 0.047],
  stem: [
    [0.006, 0.03],
    [0.003, -0.008],
    [-0.006, -0.047],
    [-0.022, -0.085],
  ],
  leaf: [-0.03, -0.036],
} as const;

/** A place on the canvas, in the easel's frame. */
export function onCanvas([x, y]: readonly [number, number]): Triple {
  return [x, CANVAS_Y + y, PAINT_Z];
}

/**
 * Each part of the picture has a param from 0 to 1 that defaults to 0, so the canvas is blank
 * until a clip paints it.
 */
export const easel: PropItem = {
  params: { show: [0, 1, 1], sun: [0, 1, 0], bloom: [0, 1, 0], stem: [0, 1, 0], leaf: [0, 1, 0] },
  box: [0.3, 0.62, 0.28],
  build(kit) {
    const { brown, bark, white, yellow, coral, leaf, leafDeep } = kit.COLORS;
    // Evenly spaced turns in degrees: 8 gives steps of 45, and 5 gives steps of 72.
    const around = (count: number) => Array.from({ length: count }, (_, i) => (360 * i) / count);
    // Each ray is set out along y and then turned by its own group about the sun's middle. It
    // starts at 0.021, which leaves a gap of 0.004 around the disc.
    const sun = kit.group(
      [
        kit.disc(0.017, yellow),
        ...around(8).map((turn) =>
          kit.group([kit.panel(0.004, 0.011, yellow, { at: [0, 0.0265, 0] })], {
            rot: [0, 0, turn],
          }),
        ),
      ],
      { at: onCanvas(PAINT.sun) },
    );
    const bloom = kit.group(
      [
        ...around(5).map((turn) =>
          kit.group([kit.disc(0.0135, coral, { at: [0, 0.018, 0] })], { rot: [0, 0, turn] }),
        ),
        kit.disc(0.011, yellow, { at: [0, 0, 0.0006] }),
      ],
      { at: onCanvas(PAINT.bloom) },
    );
    const blade = kit.group([kit.disc(0.018, leaf, { at: [-0.012, 0, 0], scale: [1, 0.45, 1] })], {
      at: onCanvas(PAINT.leaf),
      rot: [0, 0, 25],
    });
    // One stroke for each pair of neighbouring points, so the four points give three strokes.
    const strokes = PAINT.stem.slice(1).map((to, i) => {
      const from = PAINT.stem[i] ?? to;
      const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
      const length = Math.hypot(dx, dy);
      // The panel hangs below its group's origin, which lies on the stroke's first point. Scaling
      // the group in y thus draws the stroke out from there, and not from its middle to both
      // sides.
      const line = kit.panel(0.007, length, leafDeep, { at: [0, -length / 2, -0.0004] });
      // The angle is measured from straight down, where the panel points when unturned. The first
      // stroke goes 0.003 left and 0.038 down, which gives about -4.5 degrees.
      return kit.group([line], {
        at: onCanvas(from),
        rot: [0, 0, Math.atan2(dx, -dy) / kit.D2R],
      });
    });
    const object = kit.group([
      kit.rod([-0.13, 0, 0.03], [-0.015, 0.62, -0.04], 0.011, brown),
      kit.rod([0.13, 0, 0.03], [0.015, 0.62, -0.04], 0.011, brown),
      kit.rod([0, 0, -0.2], [0, 0.6, -0.05], 0.01, bark),
      exactBox(kit, 0.28, 0.018, 0.04, bark, { at: [0, 0.2, CANVAS_Z] }),
      exactBox(kit, 0.05, 0.03, 0.05, bark, { at: [0, 0.52, 0.01] }),
      exactBox(kit, 0.26, 0.3, 0.016, white, { r: 0.003, at: [0, CANVAS_Y, CANVAS_Z] }),
      kit.panel(0.254, 0.294, "#FCFAF4", { basic: true, at: [0, CANVAS_Y, PAINT_Z - 0.0012] }),
      ...strokes,
      blade,
      bloom,
      sun,
    ]);
    return {
      object: kit.group([object]),
      // Three values get new names here, because sun, bloom and leaf already stand for the two
      // groups and a colour.
      update({ show = 1, sun: sunny = 0, bloom: open = 0, stem = 0, leaf: green = 0 }) {
        grow(object, show);
        vis(sun, sunny);
        vis(bloom, open);
        vis(blade, green);
        for (const [i, stroke] of strokes.entries()) {
          // The strokes are drawn one after another: at stem 0.5 the first is whole, the second
          // half drawn and the third still hidden. The 3 is the number of strokes, and must change
          // if PAINT.stem gets more points.
          const drawn = clamp(3 * stem - i, 0, 1);
          stroke.visible = drawn > 0;
          // The floor keeps the scale from reaching zero, which would leave a matrix without an
          // inverse.
          stroke.scale.y = Math.max(0.001, drawn);
        }
      },
    };
  },
};
