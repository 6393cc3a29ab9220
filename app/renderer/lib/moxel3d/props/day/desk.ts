/**
 * NAME     desk: the book, the clipboard, the pencil, the laptop and the phone
 * PURPOSE  What Moxel holds to read, sketch, type and call.
 * SCOPE    Prop kinds. What moves follows from the clip's time alone.
 */
import { clamp, D2R, smoothstep, TURN } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropKind } from "../registry.ts";
import { aimed } from "./kitchen.ts";
import { DOODLE, loopTime, pageTurn } from "./motions.ts";

const PAPER = "#F7FAF9";
const LINE = "#C9D4D1";
/** Degrees toward the viewer, who otherwise sees the book and the clipboard from the edge. */
const BOOK_SLOPE = 45;
const CLIPBOARD_SLOPE = 40;
/** Brings the pencil's tip to the sheet while the flower is drawn. Depends on the clipboard's slope. */
const PENCIL_DIR: Triple = [-0.8, -0.6, 0.01];
/** The loop seconds between which the strokes appear. */
const INK = { from: 0.55, to: 3.4 };
/** The moment at which the flipped sheet is replaced by a blank one. */
const FRESH_SHEET_S = 0.7245 * 7.4;

type Ball = readonly [x: number, y: number, z: number, r: number];

/** A place `along` a plane that slopes away from Moxel and `above` it. */
function sloped(degrees: number, x: number, along: number, above: number, r: number): Ball {
  // The same turn about x that the prop's group gets, so the balls stay on the tilted model. With
  // 45 degrees, 0.13 along and 0 above, y is -0.092 and z is 0.092. A slope changed here must
  // change in the group too.
  const [sin, cos] = [Math.sin(degrees * D2R), Math.cos(degrees * D2R)];
  return [x, above * cos - along * sin, along * cos + above * sin, r];
}

/** Every pair of the two lists. */
function grid<T>(as: readonly number[], bs: readonly number[], make: (a: number, b: number) => T) {
  // Only one level is flattened, so a ball stays whole. A `make` that returns several balls needs
  // a further flat(), as in the book.
  return as.flatMap((a) => bs.map((b) => make(a, b)));
}

const HALF = Math.SQRT1_2;
/**
 * The first balls cover the open book. The others stand above the spine at x = -0.24, upright and
 * leaning 45 degrees to either side, to fill the space that the turning page sweeps.
 */
export const book: PropKind = {
  mount: "hand",
  points: [
    ...grid([-0.06, -0.15, -0.24, -0.33, -0.42], [0.05, 0.13, 0.21], (x, s) =>
      sloped(BOOK_SLOPE, x, s, 0, 0.045),
    ),
    ...grid([0.03, 0.11, 0.19], [0.06, 0.12, 0.17], (s, n) =>
      sloped(BOOK_SLOPE, -0.24, s, n, 0.035),
    ),
    ...grid([0.03, 0.11, 0.19], [0.07, 0.13, 0.18], (s, n) => [
      sloped(BOOK_SLOPE, -0.24 - n * HALF, s, n * HALF, 0.035),
      sloped(BOOK_SLOPE, -0.24 + n * HALF, s, n * HALF, 0.035),
    ]).flat(),
  ],
  build(kit) {
    // Lifts the lines clear of the paper. The page's top is at 0.008 and a line's centre at
    // 0.0115, so the two surfaces never share a depth.
    const raised = 0.003;
    const lines = (x: number, y: number, first: number) =>
      Array.from({ length: 6 }, (_, i) =>
        kit.box(0.148, 0.002, 0.007, LINE, { r: 0.001, at: [x, y, first - 0.032 * i] }),
      );
    const pages = [-0.136, -0.344].flatMap((x) => [
      kit.box(0.2, 0.016, 0.24, PAPER, { r: 0.003, at: [x, 0, 0.12] }),
      ...lines(x, 0.0085 + raised, 0.2),
    ]);
    // The group's origin is on the spine, so the leaf turns about it. It starts over the page at
    // -0.24 - 0.104 = -0.344, and after 180 degrees it covers the one at -0.136. Lines on both
    // faces keep it printed either way up.
    const hinge = kit.group(
      [
        kit.box(0.2, 0.003, 0.23, "#F1F4F3", { r: 0.001, at: [-0.104, 0, 0.115] }),
        ...lines(-0.104, 0.0025, 0.195),
        ...lines(-0.104, -0.0025, 0.195),
      ],
      { at: [-0.24, 0.0095 + raised, 0.005] },
    );
    const cover = kit.box(0.46, 0.012, 0.26, kit.COLORS.coral, {
      r: 0.004,
      at: [-0.24, -0.012, 0.12],
    });
    const open = kit.group([cover, ...pages, hinge], {
      rot: [BOOK_SLOPE, 0, 0],
      at: [0, 0.004, 0.012],
    });
    return {
      object: kit.group([open]),
      // The leaf points toward -x, so the angle must be negative to lift it up and over instead of
      // through the cover.
      update: (t) => void (hinge.rotation.z = -pageTurn(loopTime("reading", t)) * kit.D2R),
    };
  },
};

/**
 * After the board itself, the pairs follow the sheet as it flips about its hinge at 0.222. They
 * lie about 0.105 and 0.21 from it, at 45, 90 and 135 degrees: [0.148, 0.074] is 0.074 before the
 * hinge and 0.074 above.
 */
export const clipboard: PropKind = {
  mount: "hand",
  points: [
    ...grid([-0.05, -0.14, -0.23, -0.32, -0.41], [0.05, 0.13, 0.2], (x, s) =>
      sloped(CLIPBOARD_SLOPE, x, s, 0, 0.04),
    ),
    ...[-0.07, -0.22, -0.37].flatMap((x) =>
      (
        [
          [0.148, 0.074],
          [0.074, 0.148],
          [0.222, 0.105],
          [0.222, 0.21],
          [0.296, 0.074],
          [0.37, 0.148],
        ] as const
      ).map(([s, n]) => sloped(CLIPBOARD_SLOPE, x, s, n, 0.04)),
    ),
  ],
  build(kit) {
    const { brown, slate } = kit.COLORS;
    const [x, raised, edge] = [-0.225, 0.004, 0.222];
    // Sheet and ink have materials of their own because the update fades them. The pad's lower
    // sheet keeps the plain paper colour and stays visible beneath.
    const sheet = own(kit, "clipboard-sheet", PAPER, { opacity: 1 });
    const ink = own(kit, "clipboard-ink", "#3D4548", { opacity: 1 });
    const top = kit.box(0.4, 0.002, 0.21, PAPER, {
      r: 0.001,
      material: sheet,
      at: [x, 0.0015 + raised, -0.105],
    });
    // The doodle's points are measured on the pad. Taking off `edge` turns them into the hinge's
    // frame, so the strokes swing with the sheet.
    const strokes = DOODLE.map(([[ax, az], [bx, bz]]) => {
      const y = 0.0035 + raised;
      return kit.rod([ax, y, az - edge], [bx, y, bz - edge], 0.0028, null, { material: ink });
    });
    const hinge = kit.group([top, ...strokes], { at: [0, 0, edge] });
    const pad = kit.group(
      [
        kit.box(0.44, 0.012, 0.26, brown, { r: 0.004, at: [x, -0.008, 0.13] }),
        kit.box(0.4, 0.002, 0.21, PAPER, { r: 0.001, at: [x, -0.001 + raised, 0.117] }),
        kit.box(0.1, 0.016, 0.028, slate, { r: 0.005, at: [x, 0.004, 0.248] }),
        kit.torus(0.012, 0.003, slate, { at: [x, 0.012, 0.252] }),
        hinge,
      ],
      { rot: [CLIPBOARD_SLOPE, 0, 0], at: [0, 0.006, 0.014] },
    );
    return {
      object: kit.group([pad]),
      update(t) {
        const u = loopTime("sketching", t);
        const share = clamp((u - INK.from) / (INK.to - INK.from), 0, 1);
        // The first stroke shows as soon as the ink starts. Halfway, at u = 1.975, the share is
        // 0.5 and floor(12.5 + 1) shows 13 of the 25 strokes. At the end the result is 26, which
        // simply shows them all.
        const drawn = u < INK.from ? 0 : Math.floor(share * strokes.length + 1);
        const isBlank = u < 0 || u >= FRESH_SHEET_S;
        strokes.forEach((stroke, i) => (stroke.visible = !isBlank && i < drawn));
        const isFlipping = u >= 0 && u < 5.36;
        // The sheet lies toward -z from the hinge, so a positive angle lifts it. It begins to fade
        // at 5.03, while still turning, and has vanished by 5.36, when the angle returns to 0 and
        // the opacity to 1.
        hinge.rotation.x = isFlipping ? 160 * smoothstep(4.88, 5.3, u) * kit.D2R : 0;
        sheet.opacity = ink.opacity = isFlipping ? 1 - smoothstep(5.03, 5.36, u) : 1;
      },
    };
  },
};

export const pencil: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [-0.06, -0.075, 0.075, 0.07],
    [-0.11, -0.135, 0.135, 0.07],
  ],
  build(kit) {
    const { sun, silver, rose, peach } = kit.COLORS;
    // The parts form one upright pencil before it is aimed. The body ends at y = -0.2, the wood at
    // -0.23 and the lead at -0.242. Cones point up by default, hence the turns of 180. A new
    // length moves the tip off the sheet unless the direction or the grip follows.
    return aimed(
      kit,
      PENCIL_DIR,
      [0, 0, 1],
      [
        kit.cyl(0.011, 0.011, 0.22, sun, { seg: 6, at: [0, -0.09, 0] }),
        kit.cyl(0.0115, 0.0115, 0.018, silver, { seg: 12, at: [0, 0.029, 0] }),
        kit.cyl(0.011, 0.011, 0.02, rose, { seg: 12, at: [0, 0.047, 0] }),
        kit.cone(0.011, 0.03, peach, { seg: 6, at: [0, -0.215, 0], rot: [180, 0, 0] }),
        kit.cone(0.004, 0.012, "#2A2A2A", { seg: 8, at: [0, -0.236, 0], rot: [180, 0, 0] }),
      ],
    );
  },
};

/**
 * The second grid follows the lid, which leans back 10 degrees: z grows by about 0.18 for each
 * unit of y, so a ball at y = 0.15 sits at z = 0.267.
 */
export const laptop: PropKind = {
  mount: "hand",
  points: [
    ...grid([-0.06, -0.15, -0.25, -0.35, -0.45, -0.54], [0.05, 0.13, 0.2], (x, z): Ball => [
      x,
      0,
      z,
      0.04,
    ]),
    ...grid([-0.08, -0.22, -0.37, -0.52], [0.06, 0.15], (x, y): Ball => [
      x,
      y,
      0.24 + 0.18 * y,
      0.04,
    ]),
  ],
  build(kit) {
    const { silver, slate, night, teal } = kit.COLORS;
    const x = -0.3;
    const logo = own(kit, "laptop-logo", teal, { opacity: 1, glow: teal, glowK: 0.25 });
    // The origin is the lid's lower edge, so the tilt pivots where the lid meets the base. The
    // screen faces -z, toward Moxel, and the logo +z, toward the viewer.
    const lid = kit.group(
      [
        kit.box(0.54, 0.18, 0.012, silver, { r: 0.006, at: [0, 0.09, 0] }),
        kit.box(0.544, 0.184, 0.006, slate, { r: 0.003, at: [0, 0.09, -0.004] }),
        kit.panel(0.5, 0.14, night, { at: [0, 0.09, -0.0075], rot: [0, 180, 0] }),
        kit.disc(0.024, teal, { material: logo, at: [0, 0.09, 0.0065] }),
      ],
      { at: [x, 0.008, 0.234], rot: [10, 0, 0] },
    );
    const object = kit.group(
      [
        kit.box(0.54, 0.016, 0.24, silver, { r: 0.006, at: [x, 0, 0.12] }),
        kit.box(0.4644, 0.003, 0.1, "#AAB1B6", { r: 0.001, at: [x, 0.015, 0.1392] }),
        kit.box(0.1, 0.002, 0.05, "#B9C0C4", { r: 0.001, at: [x, 0.015, 0.048] }),
        lid,
      ],
      { at: [0, -0.012, 0.012] },
    );
    // Runs on the clip's raw time, not on a loop's. The opacity swings between 0.7 and 1.
    const update = (t: number) => void (logo.opacity = 0.85 + 0.15 * Math.sin((TURN * t) / 2.1));
    return { object: kit.group([object]), update };
  },
};

export const phone: PropKind = {
  mount: "hand",
  points: [
    [-0.005, 0.02, 0.07, 0.07],
    [-0.005, 0.1, 0.07, 0.07],
  ],
  build(kit) {
    const { night, slate, teal } = kit.COLORS;
    const screen = own(kit, "phone-screen", teal, { glow: teal, glowK: 0.35 });
    const object = kit.group([
      kit.box(0.085, 0.15, 0.016, night, { r: 0.012, at: [-0.005, 0.06, 0.07] }),
      kit.box(0.089, 0.154, 0.01, slate, { r: 0.013, at: [-0.005, 0.06, 0.07] }),
      kit.box(0.07, 0.122, 0.002, teal, {
        r: 0.006,
        material: screen,
        at: [-0.005, 0.062, 0.0615],
      }),
    ]);
    return {
      object,
      update(t) {
        const u = loopTime("call", t);
        // The product of a rise and a fall: the screen brightens from 11.1 to 11.4, holds, and
        // dims from 12.2 to 12.55.
        const lit = smoothstep(11.1, 11.4, u) * (1 - smoothstep(12.2, 12.55, u));
        // Not every material type has this field, so the check also satisfies the compiler. The
        // resting 0.35 repeats the glowK given above; change both together.
        if ("emissiveIntensity" in screen) screen.emissiveIntensity = 0.35 + 0.65 * lit;
      },
    };
  },
};

/** A material that the prop may change. */
function own(kit: Kit, tag: string, color: string, options: Parameters<Kit["mat"]>[1]) {
  // The tag comes after the spread, so it wins over a tag in the options.
  return kit.mat(color, { ...options, tag });
}
