/**
 * NAME     journal: the notebook and the pen
 * PURPOSE  Each word appears under the nib, and the written sheet turns away.
 * SCOPE    Prop kinds, and the page's measures that the clip writes by.
 * NOTES    The page leans back against the chest, so that the viewer sees it.
 */
import { clamp, smoothstep, TURN } from "../../../rig/maths.ts";
import type { Triple } from "../../../rig/types.ts";
import type { Kit } from "../../kit.ts";
import type { PropKind } from "../../registry.ts";
import { exactBox } from "../../shapes.ts";
import { vis } from "../shapes.ts";
import { loopSecond } from "./loops.ts";

/** `at` is the page's middle from the L palm, x toward the R hand. `lean` is its turn about x. */
const PAGE = Object.freeze({
  w: 0.36,
  h: 0.2,
  at: [0.2, -0.045, 0.085],
  lean: -48,
} as const);
/** How far the nib is from the palm. */
export const PEN_LENGTH = 0.27;

/** Height of the line, start, end, and the loop seconds in which the word is written. */
export const WORDS = [
  [0.047, 0.05, 0.081, 0.45, 1],
  [0.047, 0.091, 0.115, 1.1, 1.55],
  [0.047, 0.125, 0.158, 1.65, 2.2],
  [0.006, 0.05, 0.096, 2.3, 2.95],
  [0.006, 0.106, 0.155, 3.05, 3.7],
  [-0.035, 0.05, 0.081, 5.6, 6.2],
  [-0.035, 0.091, 0.125, 6.3, 6.6],
] as const;
export const FULL_STOP = { x: 0.135, y: -0.035, from: 6.68, to: 6.76 } as const;

const INK = "#2B3A67";
const TOP = 0.093;

/** A page with its lines. */
function page(kit: Kit) {
  const { w, h } = PAGE;
  return [
    exactBox(kit, w - 0.016, h - 0.014, 0.003, "#FFFDF6", { r: 0.001 }),
    ...[0.077, 0.037, -0.003, -0.043, -0.083].map((y) =>
      kit.panel(w - 0.04, 0.0018, "#B9CCDD", { at: [0, y, 0.0018] }),
    ),
  ];
}

export const notebook: PropKind = {
  mount: "hand",
  points: [[-0.2, -0.045, 0.085, 0.21]],
  build(kit) {
    const { purple, yellow, silver } = kit.COLORS;
    const { w, h, at, lean } = PAGE;
    const words = WORDS.map(([y, x0, x1]) =>
      kit.group([kit.panel(x1 - x0, 0.011, INK, { at: [(x1 - x0) / 2, 0, 0] })], {
        at: [x0, y + 0.004 - TOP, 0.0024],
      }),
    );
    const dot = kit.disc(0.0055, INK, { at: [FULL_STOP.x, FULL_STOP.y - TOP, 0.0024] });
    const sheet = kit.group([kit.group(page(kit), { at: [0, -TOP, 0] }), ...words, dot], {
      at: [0, TOP, 0.011],
    });
    const rays = Array.from({ length: 6 }, (_, i) =>
      kit.group([kit.panel(0.004, 0.012, yellow, { at: [0, 0.028, 0] })], { rot: [0, 0, 60 * i] }),
    );
    const book = kit.group(
      [
        exactBox(kit, w, h, 0.012, purple, { r: 0.005 }),
        kit.group(page(kit), { at: [0, 0, 0.0078] }),
        ...[-0.075, -0.045, -0.015, 0.015, 0.045, 0.075].map((y) =>
          kit.torus(0.009, 0.0022, silver, { at: [0.006 - w / 2, y, 0.008], rot: [90, 0, 0] }),
        ),
        kit.group([kit.disc(0.016, yellow), ...rays], { at: [-0.09, 0.03, 0.0142] }),
        sheet,
      ],
      { at, rot: [lean, 0, 0] },
    );
    return {
      // The L hand mirrors its props, and writing must not be mirrored.
      object: kit.group([kit.group([book], { scale: [-1, 1, 1] })]),
      update(t) {
        const s = loopSecond("journal", t);
        for (const [i, word] of words.entries()) {
          const [, , , from, to] = WORDS[i] ?? [0, 0, 0, 0, 1];
          word.visible = s > from;
          word.scale.x = clamp((s - from) / (to - from), 0.001, 1);
        }
        vis(dot, clamp((s - FULL_STOP.from) / (FULL_STOP.to - FULL_STOP.from), 0, 1));
        const flip = smoothstep(8.6, 9.1, s);
        sheet.visible = flip < 0.999;
        sheet.scale.y = Math.max(0.02, 1 - 0.98 * flip);
        sheet.rotation.x = -28 * kit.D2R * Math.sin((TURN / 2) * flip);
      },
    };
  },
};

/** A place on the page, and `above` it, from the L palm. */
export function onPage(x: number, y: number, above = 0): Triple {
  const { at, lean } = PAGE;
  const [sin, cos] = [Math.sin((lean * Math.PI) / 180), Math.cos((lean * Math.PI) / 180)];
  const z = 0.0135 + above;
  return [at[0] + x, at[1] + y * cos - z * sin, at[2] + y * sin + z * cos];
}

export const pen: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.05],
    [0, -0.12, 0, 0.08],
    [0, -0.22, 0, 0.03],
  ],
  build(kit) {
    const { coral, yellow, silver } = kit.COLORS;
    const nib = { at: [0, 0.015 - PEN_LENGTH, 0], rot: [180, 0, 0], metal: 0.4 };
    return kit.group([
      kit.rod([0, -0.02, 0], [0, 0.03 - PEN_LENGTH, 0], 0.0115, coral),
      kit.rod([0, 0.035, 0], [0, -0.02, 0], 0.013, yellow),
      kit.sphere(0.013, yellow, { at: [0, 0.035, 0] }),
      kit.cone(0.0105, 0.03, silver, nib),
    ]);
  },
};
