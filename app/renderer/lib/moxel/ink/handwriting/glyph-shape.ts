/**
 * NAME     glyph-shape: one letter, with its random variation
 * PURPOSE  No two letters are quite alike, and each knows its outline so that its neighbour can
 *          stand close.
 * SCOPE    shapeGlyph, Shape and its profiles, for building words
 * NOTES    The order of the random draws is part of the result: change it and every note changes
 *          its ink. Loops over a note's ten thousand points read them by index, since destructuring
 *          takes longer. They collect with `push`: once compiled, `map` returns another internal
 *          kind of array, and whatever reads it is compiled again.
 */
import type { Point } from "../../script/beats/beat.ts";
import { lengthOf } from "#page/lib/common/geometry.ts";
import { type GlyphTable, type Hand, mark, type Stroke } from "../hand-alphabet/index.ts";
import type { GlyphItem, Level } from "./text.ts";

/** The em box is cut into bands this high, from above the accents to below the descenders. */
const BAND = 6;
const BAND_TOP = -126;
const BANDS = 28;

/** The scale of a raised or lowered sign. */
export const SCRIPT = 0.66;

export interface InkStroke {
  pts: Stroke;
  /** Written after the rest of its word. */
  late: boolean;
  /** No letter is joined through an accent. */
  accent?: true;
}

/** A letter or sign with its ink's extent and, band by band, its outermost ink on either side (NaN for none). */
export interface Shape {
  ch: string;
  lv: Level;
  strokes: InkStroke[];
  x0: number;
  x1: number;
  left: Float64Array;
  right: Float64Array;
}

export type Draw = () => number;

/** The next number of a generator, spread over -1 to 1. */
export function signed(random: Draw): number {
  return random() * 2 - 1;
}

export function shapeGlyph(item: GlyphItem, glyphs: GlyphTable, hand: Hand, random: Draw): Shape {
  const dotless = item.marks.length > 0 ? glyphs.get({ i: "ı", j: "ȷ" }[item.ch] ?? "") : undefined;
  const skeleton = dotless ?? glyphs.get(item.ch) ?? { s: [] };
  const script = item.lv === 0 ? 1 : SCRIPT;
  const scale = script * (1 + signed(random) * hand.wobble * 1.6);
  const lift = item.lv > 0 ? -0.92 * hand.X : item.lv < 0 ? 0.62 * hand.D : 0;
  const shift = lift + signed(random) * hand.wobble * 70;
  const slant = Math.tan(((hand.slant + signed(random) * 1.4) * Math.PI) / 180);

  const place = (x: number, y: number): Point => {
    const down = y * scale + shift;
    return [x * scale - down * slant, down];
  };
  const late = skeleton.late ?? [];
  const strokes: InkStroke[] = [];
  for (const pts of skeleton.s) {
    const isLate = hand.late && late.includes(strokes.length);
    strokes.push({ pts: waved(pts, hand, random, place), late: isLate });
  }
  for (const pts of accents(item.marks, skeleton.s, hand)) {
    strokes.push({ pts: waved(pts, hand, random, place), late: false, accent: true });
  }
  return profiled(item.ch, item.lv, strokes);
}

function accents(marks: readonly number[], letter: readonly Stroke[], hand: Hand): Stroke[] {
  if (marks.length === 0) return [];
  const points = letter.flat();
  const top = points.reduce((y, point) => Math.min(y, point[1]), 0);
  const { x0, x1 } = extentOf(letter);
  return marks.flatMap(
    (code) => mark(code, (x0 + x1) / 2, top, hand.X * (MARK_SIZES.get(code) ?? 1)) ?? [],
  );
}

/** Accents with an opening are drawn larger, or the broad pen would fill them in. */
const MARK_SIZES: ReadonlyMap<number, number> = new Map([
  [0x302, 1.5], // circumflex
  [0x30c, 1.5], // caron
  [0x303, 1.5], // tilde
  [0x308, 1.5], // diaeresis
  [0x30a, 1.8], // ring
]);

/** A stroke bent by a slow wave across its direction, with each point then put in its place. */
function waved(
  pts: Stroke,
  hand: Hand,
  random: Draw,
  place: (x: number, y: number) => Point,
): Stroke {
  const turn = 2 * Math.PI;
  const amplitude = hand.wobble * 55;
  const [p1, p2] = [random() * turn, random() * turn];
  const wavelength = 26 + random() * 18;
  let along = 0;
  const bent: Stroke = [];
  for (let i = 0; i < pts.length; i++) {
    const point = pts[i];
    if (!point) break;
    const before = pts[i - 1] ?? point;
    const after = pts[i + 1] ?? point;
    along += lengthOf(point[0] - before[0], point[1] - before[1]);
    const dx = after[0] - before[0];
    const dy = after[1] - before[1];
    const chord = lengthOf(dx, dy);
    const wave =
      0.7 * Math.sin((turn * along) / wavelength + p1) +
      0.3 * Math.sin((turn * along) / (0.47 * wavelength) + p2);
    const aside = chord === 0 ? 0 : (amplitude * wave) / chord;
    bent.push(place(point[0] - dy * aside, point[1] + dx * aside));
  }
  return bent;
}

export function extentOf(strokes: readonly Stroke[]): { x0: number; x1: number } {
  let [x0, x1] = [Infinity, -Infinity];
  for (const stroke of strokes) {
    for (const point of stroke) {
      if (point[0] < x0) x0 = point[0];
      if (point[0] > x1) x1 = point[0];
    }
  }
  return x0 <= x1 ? { x0, x1 } : { x0: 0, x1: 0 };
}

function profiled(ch: string, lv: Level, strokes: InkStroke[]): Shape {
  const left = new Float64Array(BANDS).fill(NaN);
  const right = new Float64Array(BANDS).fill(NaN);
  let [x0, x1] = [Infinity, -Infinity];
  for (const { pts } of strokes) {
    for (const point of pts) {
      const x = point[0];
      const band = Math.min(BANDS - 1, Math.max(0, Math.floor((point[1] - BAND_TOP) / BAND)));
      if (!((left[band] ?? NaN) <= x)) left[band] = x;
      if (!((right[band] ?? NaN) >= x)) right[band] = x;
      if (x < x0) x0 = x;
      if (x > x1) x1 = x;
    }
  }
  if (x0 > x1) [x0, x1] = [0, 0];
  return { ch, lv, strokes, left, right, x0, x1 };
}

/** How far the next letter must move right for their inks to be `gap` apart wherever they face each other. */
export function nestingShift(before: Shape, next: Shape, gap: number): number {
  let shift = -Infinity;
  for (let b = 0; b < BANDS; b++) {
    const right = before.right[b] ?? NaN;
    for (let d = -1; d <= 1; d++) {
      const room = right - (next.left[b + d] ?? NaN) + gap;
      if (room > shift) shift = room;
    }
  }
  return Number.isFinite(shift) ? shift : before.x1 - next.x0 + gap;
}

export function moveShape(shape: Shape, dx: number): void {
  for (const stroke of shape.strokes) {
    const moved: Stroke = [];
    for (const point of stroke.pts) moved.push([point[0] + dx, point[1]]);
    stroke.pts = moved;
  }
  shape.x0 += dx;
  shape.x1 += dx;
  shape.left = shape.left.map((x) => x + dx);
  shape.right = shape.right.map((x) => x + dx);
}
