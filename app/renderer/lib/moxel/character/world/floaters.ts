/**
 * NAME     floaters: the small marks that float around Moxel
 * PURPOSE  Thought dots, sweat, notes, Zs, rain and stars say what a pose alone cannot.
 * SCOPE    Exports FLOATERS, their tracks, and `floaterLayer` for further sets. Pure.
 * NOTES    Each set is one layer over the drawing, in the same glyph units.
 */
import { drift, swing, type Tracks } from "../art/motion.ts";
import {
  BLUE,
  CORAL,
  dot,
  line,
  note,
  ORANGE,
  part,
  patch,
  place,
  PURPLE,
  sparkle,
} from "../art/shapes.ts";
import { MOXEL_GLYPH_VB } from "../rig.ts";

export function floaterLayer(...marks: string[]): string {
  const { x, y, w, h } = MOXEL_GLYPH_VB;
  return `<svg class="mw-fl" viewBox="${x} ${y} ${w} ${h}" aria-hidden="true">${marks.join("")}</svg>`;
}

const drop = (x: number, y: number, degrees: number) =>
  place(x, y, patch("M0-7Q5 0 4 2.5A4.2 4.2 0 0 1-4 2.5Q-5 0 0-7Z", BLUE), degrees);
const zed = (x: number, y: number, scale: number) =>
  place(x, y, line("M-5-5H5L-5 5H5", PURPLE, 2.8), 10, scale);
const shower = (name: string, y: number) =>
  part(
    name,
    0,
    0,
    place(
      0,
      y,
      line("M-4 0l-2 8M-9 30l-2 8M3 44l-2 8M143 6l-2 8M133 28l-2 8M142 48l-2 8", BLUE, 2.4),
    ),
  );

export const FLOATERS: Readonly<Record<string, string>> = {
  dots: floaterLayer(
    part("dot1", 113, 30, dot(113, 30, 3, PURPLE)),
    part("dot2", 123, 21, dot(123, 21, 4.4, PURPLE)),
    part("dot3", 136, 11, dot(136, 11, 6, PURPLE)),
  ),
  sweat: floaterLayer(
    part("sweat1", 0, 0, drop(116, 36, -130)),
    part("sweat2", 0, 0, drop(8, 36, 130)),
  ),
  notes: floaterLayer(
    part("note1", 0, 0, note(126, 48, PURPLE)),
    part("note2", 0, 0, note(-3, 44, CORAL)),
  ),
  zzz: floaterLayer(part("z1", 0, 0, zed(116, 40, 1.3)), part("z2", 0, 0, zed(118, 38, 1))),
  rain: floaterLayer(shower("rain1", 36), shower("rain2", 36)),
  stars: floaterLayer(
    part("star1", 136, 30, sparkle(136, 30, 9)),
    part("star2", 112, 13, sparkle(112, 13, 6.5)),
    part("star3", 6, 16, sparkle(6, 16, 7)),
    part("comet", 0, 0, line("M34 5l14 3", ORANGE, 2), sparkle(52, 9, 6)),
  ),
};

/** Every motion that shows a set plays these tracks, unless it has its own for a mark. */
export const FLOATER_TRACKS: ReadonlyMap<string, Tracks> = new Map<string, Tracks>([
  [
    "dots",
    {
      dot1: "every 2.5: 0 s0.4 o0; 0.3,2.1; 2.4 o0",
      dot2: "every 2.5: 0,0.3 s0.4 o0; 0.6,2.1; 2.4 o0",
      dot3: "every 2.5: 0,0.6 s0.4 o0; 0.9,2.1; 2.4 o0",
    },
  ],
  ["sweat", { sweat1: drift(0.8, 16, -10), sweat2: drift(0.8, -14, -10, 0.3) }],
  ["notes", { note1: drift(2.4, 8, -30), note2: drift(2.4, -4, -26, 1.1) }],
  ["zzz", { z1: drift(3, 20, -30), z2: drift(3, 20, -30, 1.5) }],
  ["rain", { rain1: drift(1, -3, 50), rain2: drift(1, -3, 50, 0.5) }],
  [
    "stars",
    {
      star1: swing(1.8, "", "s0.6"),
      star2: swing(3, "s0.6", ""),
      star3: swing(2.25, "", "s0.55"),
      comet: "0,5.8 o0; 6 x8 y2; 6.8 x44 y10; 7 x50 y12 o0",
    },
  ],
]);
