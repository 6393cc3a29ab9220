/**
 * NAME     words: letters set side by side, and joined where the hand joins them
 * PURPOSE  Keeps even spacing between letters, whatever their shapes.
 * SCOPE    buildWord, at em scale, for the layout
 */
import type { Point } from "../../script/beats/beat.ts";
import { cb, type GlyphTable, type Hand, JOIN, ln, type Stroke } from "../hand-alphabet/index.ts";
import {
  type Draw,
  extentOf,
  type InkStroke,
  moveShape,
  nestingShift,
  SCRIPT,
  type Shape,
  shapeGlyph,
  signed,
} from "./glyph-shape.ts";
import { type GlyphItem, type Item, splitWords, type WordItem } from "./text.ts";

export interface WordStroke {
  pts: Stroke;
  /**
   * Late strokes wait until the rest of the word is written.
   */
  late: boolean;
  /** The letter it belongs to. */
  g: number;
}

export interface Letter {
  ch: string;
  x0: number;
  x1: number;
}

export interface Word {
  /** In writing order. */
  strokes: WordStroke[];
  letters: Letter[];
  x0: number;
  x1: number;
}

/** What the letters are made with. */
interface Kit {
  glyphs: GlyphTable;
  hand: Hand;
  /**
   * One stream of draws serves the whole note, so a change in the order of calls changes the ink
   * that follows.
   */
  random: Draw;
}

/** A sign of the word: its strokes, each with the letter it belongs to, counted from the sign's first. */
interface Sign extends Shape {
  letters: Letter[];
  /**
   * Runs parallel to strokes; buildWord adds the number of letters already in the word.
   */
  of: number[];
}

/**
 * Sets the signs from left to right and, where the hand joins two, lets the stroke left open by
 * the first grow through the second. Fractions and roots call it again for their parts.
 */
export function buildWord(
  items: readonly WordItem[],
  glyphs: GlyphTable,
  hand: Hand,
  random: Draw,
): Word {
  const kit: Kit = { glyphs, hand, random };
  const strokes: WordStroke[] = [];
  const letters: Letter[] = [];
  let before: Sign | null = null;
  /** Where the pen left the letter before. */
  let open: WordStroke | undefined;

  for (const item of items) {
    const sign = signOf(item, kit);
    // The sign must stand in its final place before the joining curve is drawn to it. The first
    // one starts at 0.
    moveSign(sign, before ? spaceAfter(before, sign, kit) : -sign.x0);

    const first = letters.length;
    const own = sign.strokes.map(({ pts, late }, i) => ({
      pts,
      late,
      g: first + (sign.of[i] ?? 0),
    }));
    const isEntered = before && open && isJoined(before, sign, hand);
    const entry = isEntered ? sign.strokes.findIndex(isJoinable) : -1;
    const entered = own[entry];
    if (before && open && entered) {
      // The entered stroke leaves the sign's own list and its points go to the open one, which is
      // already in strokes and keeps the earlier letter's g. The curve's two ends are dropped
      // because both strokes already have them.
      own.splice(entry, 1);
      const curve = joinCurve(open.pts, entered.pts, JOIN.outTop.includes(before.ch));
      open.pts = [...open.pts, ...curve.slice(1, -1), ...entered.pts];
    }
    const exit = sign.strokes.findLastIndex(isJoinable);
    // If the letter's only joinable stroke was merged, open stays the same growing stroke, so
    // "one" comes out as a single stroke. Otherwise the removal has moved later strokes down by
    // one: with entry 0 and exit 1, the exit is now own[0].
    if (exit !== entry) open = own[entry >= 0 && entry < exit ? exit - 1 : exit];
    strokes.push(...own);
    letters.push(...sign.letters);
    before = sign;
  }
  return {
    strokes: [...strokes.filter(({ late }) => !late), ...strokes.filter(({ late }) => late)],
    letters,
    ...extentOf(strokes.map(({ pts }) => pts)),
  };
}

function isJoinable({ late, accent }: InkStroke): boolean {
  return !late && !accent;
}

function signOf(item: WordItem, kit: Kit): Sign {
  if (item.t === "frac") return fractionOf(item.num, item.den, kit);
  if (item.t === "root") return rootOf(item.body, kit);
  const shape = shapeGlyph(item, kit.glyphs, kit.hand, kit.random);
  const { ch, x0, x1 } = shape;
  return { ...shape, letters: [{ ch, x0, x1 }], of: shape.strokes.map(() => 0) };
}

/** How far a sign moves right to stand beside the one before it. */
function spaceAfter(before: Sign, next: Sign, { hand, random }: Kit): number {
  // Positions are those of the pen's middle, so a full pen's width is added to the white; pen is
  // in ems, and a pen of 0.08 makes 8 units.
  const gap = hand.gap + hand.pen * 100 + signed(random) * hand.wobble * 60;
  const nests = isLetterOrFigure(before) && isLetterOrFigure(next);
  // Only single letters and figures on the line nest by outline. Fractions and roots have empty
  // outlines and are set box to box.
  return nests ? nestingShift(before, next, gap) : before.x1 - next.x0 + 0.9 * gap;
}

function isLetterOrFigure({ ch, lv }: Shape): boolean {
  return lv === 0 && /^[a-z0-9]$/i.test(ch);
}

function moveSign(sign: Sign, dx: number): void {
  moveShape(sign, dx);
  for (const letter of sign.letters) {
    letter.x0 += dx;
    letter.x1 += dx;
  }
}

function isJoined(before: Shape, next: Shape, hand: Hand): boolean {
  // Fractions and roots have an empty ch, which includes would find in any string, so it is ruled
  // out first.
  return (
    hand.join &&
    before.lv === 0 &&
    next.lv === 0 &&
    before.ch !== "" &&
    next.ch !== "" &&
    (JOIN.outBase + JOIN.outTop).includes(before.ch) &&
    JOIN.into.includes(next.ch)
  );
}

/** The pen's way from the end of one letter into the start of the next. */
function joinCurve(from: Stroke, to: Stroke, leavesTop: boolean): Stroke {
  const [end, start] = [from.at(-1), to[0]];
  if (!end || !start) return [];
  // A distance of 0 counts as 1, which keeps the curve's control points off its ends.
  const d = Math.hypot(start[0] - end[0], start[1] - end[1]) || 1;
  const [ux, uy] = leavesTop ? [1, 0] : leavingDirection(from, end);
  // With d = 10 the pen runs on 4.2 units in its leaving direction and arrives from 2.8 to the
  // left of the start, and 1.8 below it unless it left at the top.
  return cb(
    ...end,
    end[0] + 0.42 * d * ux,
    end[1] + 0.42 * d * uy,
    start[0] - 0.28 * d,
    start[1] + (leavesTop ? 0 : 0.18 * d),
    ...start,
  );
}

function leavingDirection(stroke: Stroke, end: Point): Point {
  // Looks two points back for a steadier direction; a stroke with fewer than three points leaves
  // straight to the right.
  const [x, y] = stroke.at(-3) ?? end;
  const length = Math.hypot(end[0] - x, end[1] - y);
  return length > 0 ? [(end[0] - x) / length, (end[1] - y) / length] : [1, 0];
}

function plain(ch: string): GlyphItem {
  return { t: "g", ch, lv: 0, marks: [] };
}

function fractionOf(num: readonly string[], den: readonly string[], kit: Kit): Sign {
  const { X, C, pen } = kit.hand;
  const scale = SCRIPT * 0.95;
  const [over, under] = [num, den].map((part) =>
    buildWord(part.map(plain), kit.glyphs, kit.hand, kit.random),
  );
  // The bar overhangs the wider part by 0.15 X at each end, and set centres both parts on it.
  const wide = Math.max(widthOf(over), widthOf(under)) * scale + 0.3 * X;
  const axis = -0.56 * X;
  /** White between the bar and the figures, whatever the pen's width. */
  const clear = 0.16 * X + 70 * pen;
  const set = (word: Word | undefined, baseline: number): InkStroke[] => {
    const left = (wide - widthOf(word) * scale) / 2 - (word?.x0 ?? 0) * scale;
    return (word?.strokes ?? []).map(({ pts }) =>
      line(pts.map(([x, y]) => [left + x * scale, baseline + y * scale])),
    );
  };
  return signFrom("", [
    ...set(over, axis - clear),
    line(ln(0, axis, wide, axis)),
    ...set(under, axis + C * scale + clear),
  ]);
}

function rootOf(body: readonly Item[], kit: Kit): Sign {
  const { gap, pen } = kit.hand;
  // The body is built first because the tick's height depends on it.
  const under = termOf(body, kit);
  const tick = tallEnough(
    shapeGlyph(plain("√"), kit.glyphs, kit.hand, kit.random),
    under,
    kit.hand,
  );
  // The bar carries on from the last point of the tick's last stroke.
  const [x, y] = tick.at(-1)?.pts.at(-1) ?? [0, 0];
  const left = x + gap + pen * 50 - under.x0;
  const right = left + under.x1;
  const strokes = [
    ...tick,
    ...under.strokes.map(({ pts }) => line(pts.map((point) => [point[0] + left, point[1]]))),
    line(ln(x, y, right + gap * 0.8, y)),
  ];
  const sign = signFrom("", strokes);
  if (under.strokes.length === 0) return sign;
  sign.letters = [
    { ch: "√", x0: sign.x0, x1: sign.x1 },
    { ch: under.letters.map(({ ch }) => ch).join(""), x0: left + under.x0, x1: right },
  ];
  // A tick of one stroke over a body of two gives 0, 1, 1, 0: the bar belongs to the root sign.
  sign.of = strokes.map((_, i) => (i >= tick.length && i < strokes.length - 1 ? 1 : 0));
  return sign;
}

/** What stands under a root: one word, or several, set closer than in a sentence. */
function termOf(items: readonly Item[], { glyphs, hand, random }: Kit): Word {
  const term: Word = { strokes: [], letters: [], x0: 0, x1: 0 };
  for (const own of splitWords(items)) {
    const word = buildWord(own.items, glyphs, hand, random);
    const dx =
      term.letters.length > 0 ? term.x1 + 0.7 * (hand.space + hand.pen * 100) - word.x0 : 0;
    for (const stroke of word.strokes) {
      // The copied g still counts within its own word; rootOf numbers the whole body as one letter
      // instead.
      term.strokes.push({ ...stroke, pts: stroke.pts.map(([x, y]) => [x + dx, y]) });
    }
    term.letters.push(...word.letters);
    term.x1 = word.x1 + dx;
  }
  return term;
}

/** The root's strokes, drawn up until its bar clears what stands under it. */
function tallEnough(tick: Shape, under: Word, hand: Hand): InkStroke[] {
  const top = topOf(tick.strokes);
  const needed = topOf(under.strokes) - hand.pen * 100 - 0.4 * hand.gap;
  // Up is negative, so needed >= top means the tick is already tall enough; a tick with nothing
  // above the baseline can't be scaled.
  if (needed >= top || top >= 0) return tick.strokes;
  const slant = Math.tan((hand.slant * Math.PI) / 180);
  // With top -80 and needed -100, more is 0.25: a point at -40 goes to -50 and moves right by 10
  // times the slant, so the tick keeps its lean. Points on or below the baseline stay.
  const more = needed / top - 1;
  return tick.strokes.map((stroke) => ({
    ...stroke,
    pts: stroke.pts.map(([x, y]) => (y < 0 ? [x - y * more * slant, y + y * more] : [x, y])),
  }));
}

function topOf(strokes: readonly { pts: Stroke }[]): number {
  // Starting from 0 makes the baseline the answer for no strokes, or for ink wholly below it.
  return strokes.reduce((top, { pts }) => pts.reduce((y, point) => Math.min(y, point[1]), top), 0);
}

/** A sign that keeps its whole box clear: it has no outline for a neighbour to nest in. */
function signFrom(ch: string, strokes: InkStroke[]): Sign {
  const extent = extentOf(strokes.map(({ pts }) => pts));
  const none = new Float64Array();
  return {
    ch,
    lv: 0,
    strokes,
    left: none,
    right: none,
    ...extent,
    letters: [{ ch, ...extent }],
    of: strokes.map(() => 0),
  };
}

function line(pts: Stroke): InkStroke {
  return { pts, late: false };
}

export function widthOf(word: Word | undefined): number {
  return word ? word.x1 - word.x0 : 0;
}
