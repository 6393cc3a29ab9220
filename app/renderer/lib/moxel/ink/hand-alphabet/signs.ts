/**
 * NAME     signs: the skeletons of figures, punctuation, mathematics and the letters of further languages
 * PURPOSE  A formula or a price is written in the same hand as the words around it.
 * SCOPE    signs
 * NOTES    The root ends at its top right, where the layout starts the bar over its body.
 */
import { ar, box, dot, E, ln, N, P, pen, S, type Stroke, W } from "./builders.ts";
import type { Hand } from "./hands.ts";
import { type Glyph, one } from "./letters.ts";

/**
 * Merges the tables without building the signs: the values are functions that `glyphs` calls on
 * first request. Helper strokes declared ahead of each table are still made here, once per hand.
 * On a repeated key the later table would win.
 */
export function signs(hand: Readonly<Hand>): Record<string, () => Glyph> {
  return {
    ...figures(hand),
    ...punctuation(hand),
    ...maths(hand),
    ...greek(hand),
    ...moreLetters(hand),
  };
}

function figures({ C, K }: Readonly<Hand>): Record<string, () => Glyph> {
  // Figures take on half of a hand's narrowing: with K at 0.84 the factor is 0.92, so the width is
  // 41 * 0.92 = 37.72 units instead of 34.44.
  const wide = 41 * ((1 + K) / 2);
  const f = box(wide, C);
  return {
    // Number keys turn into the strings "0" to "9", and JavaScript lists such keys first and in
    // ascending order, so the figures lead `characters` even though the letters are spread in
    // before them.
    0: () => one(f.curve("56 100 -172, 0 50 S, 50 -1 E, 100 50 N, 46 100 -172")),
    1: () => one(f.line("0 78, 34 100, 34 0")),
    2: () => one(f.curve("4 78 -72, 47 101 E, 90 73 S, 50 33 130, 0 1 138"), f.line("0 1, 100 1")),
    // Two curves, because the pen reverses at the waist: it arrives at 36 54 heading left (178)
    // and leaves heading right (2). One curve has a single heading at each place and would round
    // the point off.
    3: () =>
      one(
        f.curve("6 86 -52, 45 101 E, 86 77 S, 36 54 178"),
        f.curve("36 54 2, 94 28 S, 43 -1 W, 0 16 -125"),
      ),
    4: () => ({ s: [f.line("22 100, 0 33, 108 33"), f.line("78 76, 78 0")] }),
    // The flag is a stroke of its own, written last, and starts at 14 99 exactly where the body
    // started, so the two touch.
    5: () => ({
      s: [
        P(f.line("14 99, 8 56"), f.curve("8 56 -38, 46 64 E, 95 32 S, 42 -1 W, 0 13 -135")),
        f.line("14 99, 86 99"),
      ],
    }),
    6: () => one(f.curve("78 100 168, 0 33 S, 50 -1 E, 98 31 N, 52 61 W, 2 34 112")),
    7: () => one(f.line("0 99, 94 99"), f.curve("94 99 118, 30 0 102")),
    // One stroke passes 49 54 twice, first going down at 26 and later coming up at -26, which
    // makes the crossing.
    8: () =>
      one(
        f.curve(
          "86 84 -122, 49 101 W, 10 77 S, 49 54 26, 97 26 S, 49 -1 W, 1 26 N, 49 54 -26, 88 79 N, 78 92 -130",
        ),
      ),
    // The loop ends on its own starting point, 97 74, and the second curve sets off from there, so
    // the tail continues the same stroke.
    9: () =>
      one(f.curve("97 74 N, 50 101 W, 2 70 S, 47 41 E, 97 74 -66"), f.curve("97 74 S, 72 0 108")),
  };
}

function punctuation({ X, C, A, D, K }: Readonly<Hand>): Record<string, () => Glyph> {
  // Headings are degrees with y down, so 90 is straight down: the comma starts almost vertical at
  // 80 and bends to the lower left at 122.
  const comma = (x: number): Stroke => pen([x + 1, -3, 80], [x - 5, 11, 122]);
  const quote = (x: number): Stroke => ln(x + 1, -C - 3, x - 1, -C + 15);
  // Opening and closing marks share both end points and differ in their headings alone. Swapping
  // 132 and 78 bends the stroke the other way, like the two round brackets.
  const opening = (x: number): Stroke => pen([x + 5, -C - 5, 132], [x, -C + 14, 78]);
  const closing = (x: number): Stroke => pen([x + 5, -C - 5, 78], [x, -C + 14, 132]);
  // The pen goes in to the tip and out again. A tip left of `from` gives «, a tip right of it
  // gives ».
  const angle = (from: number, tip: number): Stroke =>
    P(ln(from, -0.78 * X, tip, -0.45 * X), ln(tip, -0.45 * X, from, -0.12 * X));
  // `top` is a height above the baseline and is negated where it is used, while `low` is already a
  // depth below it. In the neat hand brackets run from -77 to 13.2, with their middle at (13.2 -
  // 77) / 2 = -31.9.
  const top = A + 1;
  const low = 0.55 * D;
  const dash = 0.5 * X;
  // Box coordinates are percentages, with y counted up from the baseline, and may pass 100. This
  // box is 0.3 * X wide, 15 units in the neat hand, so the 205 in `ask` lies at 30.75.
  const b = box(0.3 * X, C);
  const at = box(1.14 * C, 1.08 * C);
  // The hook ends at x 100, which is 0.3 * X, straight above the dot. The "¿" turns it half round
  // by x to 0.6 * X - x and y to -X - y: 0.3 * X stays in place, and the neat hook's end at -16.8
  // moves to -33.2, below a dot at -50.
  const ask = b.curve("0 82 -66, 100 101 E, 205 77 S, 115 45 118, 100 24 S");
  return {
    ".": () => one(dot(0, -1.5)),
    ",": () => one(comma(0)),
    ":": () => ({ s: [dot(0, -0.68 * X), dot(0, -1.5)] }),
    ";": () => ({ s: [dot(0, -0.68 * X), comma(0)] }),
    "!": () => ({ s: [ln(0, -C, 0, -0.24 * C), dot(0, -1.5)] }),
    "?": () => ({ s: [ask, dot(0.3 * X, -1.5)] }),
    "¡": () => ({ s: [dot(0, -X), ln(0, -X + 0.24 * C, 0, D)] }),
    "¿": () => ({ s: [dot(0.3 * X, -X), ask.map(([x, y]) => [0.6 * X - x, -X - y])] }),
    "'": () => one(quote(0)),
    '"': () => ({ s: [quote(0), quote(15)] }),
    "‘": () => one(opening(0)),
    "’": () => one(closing(0)),
    "“": () => ({ s: [opening(0), opening(16)] }),
    "”": () => ({ s: [closing(0), closing(16)] }),
    "„": () => ({ s: [comma(0), comma(16)] }),
    "«": () => ({ s: [angle(13, 0), angle(33, 20)] }),
    "»": () => ({ s: [angle(0, 13), angle(20, 33)] }),
    "-": () => one(ln(0, -dash, 28 * K, -dash)),
    "–": () => one(ln(0, -dash, 42 * K, -dash)),
    _: () => one(ln(0, 6, 36 * K, 6)),
    "·": () => one(dot(0, -dash)),
    "(": () => one(pen([13, -top, 130], [0, (low - top) / 2, S], [13, low, 50])),
    ")": () => one(pen([0, -top, 50], [13, (low - top) / 2, S], [0, low, 130])),
    "[": () => one(ln(13, -top, 0, -top), ln(0, -top, 0, low), ln(0, low, 13, low)),
    "]": () => one(ln(0, -top, 13, -top), ln(13, -top, 13, low), ln(13, low, 0, low)),
    "{": () =>
      one(
        pen([16, -top, 176], [7, -0.75 * top, S], [0, -0.42 * top, 150]),
        pen([0, -0.42 * top, 30], [7, -0.1 * top, S], [16, low, 4]),
      ),
    "}": () =>
      one(
        pen([0, -top, 4], [9, -0.75 * top, S], [16, -0.42 * top, 30]),
        pen([16, -0.42 * top, 150], [9, -0.1 * top, S], [0, low, 176]),
      ),
    "/": () => one(ln(30 * K, -A, 0, 0.3 * D)),
    "\\": () => one(ln(0, -A, 30 * K, 0.3 * D)),
    "|": () => one(ln(0, -top, 0, low)),
    "*": () => ({ s: [-90, -30, 30].map((turn) => spoke(16, -C + 18, 17, turn)) }),
    "#": () => ({
      s: [
        ln(16, -C, 9, 0),
        ln(35, -C, 28, 0),
        ln(2, -0.67 * C, 44, -0.67 * C),
        ln(0, -0.32 * C, 42, -0.32 * C),
      ],
    }),
    "%": () => ({
      s: [
        ar(11, -C + 13, 11, 13, -80, -445),
        ln(52 * K + 4, -C, 9, 0),
        ar(52 * K + 2, -13, 11, 13, -80, -445),
      ],
    }),
    "&": () =>
      one(
        box(46 * K + 4, C).curve(
          "100 0 -140, 28 74 N, 50 101 E, 72 78 S, 4 24 S, 38 -1 E, 94 42 -70",
        ),
      ),
    "@": () =>
      one(
        at.curve("62 58 -130, 45 64 W, 26 38 S, 39 19 E, 63 60 -80"),
        at.curve("63 60 97, 73 18 E, 94 48 N, 49 90 W, 0 38 S, 46 -12 E, 76 -4 -28"),
      ),
    "°": () => one(ar(10, -C + 9, 10, 10, -80, -445)),
    // The bar stands at 18 * K + 1, half of the box width 36 * K + 2, so it stays centred in all
    // hands. Change the two together. It sticks out 6 units above C and below the baseline.
    $: () => ({
      s: [
        box(36 * K + 2, C).curve(
          "95 82 -130, 52 95 W, 6 73 S, 50 50 24, 98 26 S, 48 5 W, 0 18 -135",
        ),
        ln(18 * K + 1, -C - 6, 18 * K + 1, 6),
      ],
    }),
    "€": () => ({
      s: [
        box(44 * K + 2, C).curve("100 85 -130, 64 101 W, 14 50 S, 64 -1 E, 100 14 -45"),
        ln(-2, -0.6 * C, 30, -0.6 * C),
        ln(-2, -0.39 * C, 28, -0.39 * C),
      ],
    }),
    "£": () => ({
      s: [
        P(
          box(40 * K + 2, C).curve("95 82 -110, 64 101 W, 32 74 S, 36 30 S, 0 1 150"),
          ln(0, -1, 40 * K + 4, -1),
        ),
        ln(0, -0.46 * C, 30 * K, -0.46 * C),
      ],
    }),
    "✓": () => one(ln(0, -0.34 * C, 13, -2), pen([13, -2, -62], [44, -0.9 * C, -56])),
    "✗": () => ({ s: [ln(0, -0.8 * C, 36, -2), ln(36, -0.8 * C, 0, -2)] }),
  };
}

/** A line through a place, at an angle. */
function spoke(x: number, y: number, reach: number, turn: number): Stroke {
  // `reach` is half the length, since the line runs equally far to both sides of the place. The
  // three turns of "*", 60 degrees apart, therefore give six arms.
  const [dx, dy] = [
    reach * Math.cos((turn * Math.PI) / 180),
    reach * Math.sin((turn * Math.PI) / 180),
  ];
  return ln(x - dx, y - dy, x + dx, y + dy);
}

function maths({ X, C, A, D }: Readonly<Hand>): Record<string, () => Glyph> {
  /** Half the width of a plus; all operators stand on one axis. */
  const h = 0.41 * X;
  // In the neat hand the axis is at -28 and h is 20.5, so a plus is 41 units wide and runs from
  // -48.5 to -7.5.
  const y = -0.56 * X;
  const bar = (at: number): Stroke => ln(0, at, 2 * h, at);
  // "=" hands out this very array, and "≠" reuses the strokes in it, so a change made in place to
  // one glyph's points would show in the other. Copy a stroke before moving it, as "≤" does with
  // `less`.
  const equals = [bar(y - 0.22 * X), bar(y + 0.22 * X)];
  // In "≤" and "≥" the sign moves up by 0.16 * X to make room for the bar. In the neat hand its
  // foot rises from -7.5 to -15.5 and the bar lies at -5.5, 10 units clear.
  const less = P(ln(2 * h, y - h, 0, y), ln(0, y, 2 * h, y + h));
  const more = P(ln(0, y - h, 2 * h, y), ln(2 * h, y, 0, y + h));
  // The swing of 3 and 4 units is fixed, so a smaller x-height narrows the wave but does not
  // flatten it.
  const wave = (at: number): Stroke =>
    pen([0, at + 3, -50], [0.55 * h, at - 4, E], [1.45 * h, at + 4, E], [2 * h, at - 3, -50]);
  // Each arrow is first drawn pointing right along y 0, and then all its strokes are turned
  // together, so the heads stay on the shaft.
  const arrow = (turn: number, both = false): Glyph => {
    const [length, barb] = [(both ? 1.5 : 1.2) * X, 0.32 * X];
    const heads = [P(ln(length - barb, -barb, length, 0), ln(length, 0, length - barb, barb))];
    // The second head has its tip at x 0, where the shaft starts. It must be added before the turn
    // below.
    if (both) heads.push(P(ln(barb, -barb, 0, 0), ln(0, 0, barb, barb)));
    // The turn is about the middle of the shaft, so an upright arrow stays centred on the axis. In
    // the neat hand "↑" is 60 long: it runs from y 2 up to -58 at x 30, and its ink starts at x
    // 14, not 0.
    return {
      s: [ln(0, 0, length, 0), ...heads].map((stroke) => turned(stroke, turn, length / 2, y)),
    };
  };
  return {
    "+": () => ({ s: [ln(h, y - h, h, y + h), bar(y)] }),
    "−": () => one(bar(y)),
    "=": () => ({ s: equals }),
    "≠": () => ({ s: [...equals, ln(1.5 * h, y - 1.35 * h, 0.5 * h, y + 1.35 * h)] }),
    "≈": () => ({ s: [wave(y - 0.22 * X), wave(y + 0.22 * X)] }),
    "~": () => one(wave(y)),
    "±": () => ({ s: [ln(h, y - 1.3 * h, h, y + 0.5 * h), bar(y - 0.4 * h), bar(y + 1.1 * h)] }),
    "×": () => ({
      s: [
        ln(0.25 * h, y - 0.75 * h, 1.75 * h, y + 0.75 * h),
        ln(1.75 * h, y - 0.75 * h, 0.25 * h, y + 0.75 * h),
      ],
    }),
    "÷": () => ({ s: [dot(h, y - 0.72 * h), bar(y), dot(h, y + 0.72 * h)] }),
    "<": () => one(less),
    ">": () => one(more),
    "≤": () => ({ s: [less.map(([px, py]) => [px, py - 0.16 * X]), bar(y + h + 0.04 * X)] }),
    "≥": () => ({ s: [more.map(([px, py]) => [px, py - 0.16 * X]), bar(y + h + 0.04 * X)] }),
    "^": () => one(ln(0, -0.72 * C, 10, -C), ln(10, -C, 20, -0.72 * C)),
    "√": () => one(ln(0, -0.42 * X, 7, -0.5 * X), ln(7, -0.5 * X, 18, -1), ln(18, -1, 34, -A - 10)),
    "→": () => arrow(0),
    "←": () => arrow(180),
    "↑": () => arrow(-90),
    "↓": () => arrow(90),
    "↔": () => arrow(0, true),
    "⇒": () => ({
      s: [
        ln(0, y - 0.19 * X, 0.98 * X, y - 0.19 * X),
        ln(0, y + 0.19 * X, 0.98 * X, y + 0.19 * X),
        P(ln(0.82 * X, y - 0.46 * X, 1.32 * X, y), ln(1.32 * X, y, 0.82 * X, y + 0.46 * X)),
      ],
    }),
    "∞": () =>
      one(
        pen(
          [0.62 * X, y, -45],
          [0.96 * X, y - 0.26 * X, E],
          [1.24 * X, y, S],
          [0.96 * X, y + 0.26 * X, W],
          [0.62 * X, y, -135],
          [0.28 * X, y - 0.26 * X, W],
          [0, y, S],
          [0.28 * X, y + 0.26 * X, E],
          [0.62 * X, y, -45],
        ),
      ),
    "∫": () =>
      one(
        pen(
          [32, -A, -150],
          [25, -A - 5, W],
          [16, -0.6 * A, S],
          [14, -0.1 * A, S],
          [6, 0.8 * D, W],
          [0, 0.55 * D, -140],
        ),
      ),
    "∂": () =>
      one(box(X, X).curve("12 120 -40, 44 138 E, 80 70 S, 38 0 W, 0 40 N, 36 78 E, 76 50 65")),
    "∠": () => one(ln(0.8 * X, -0.86 * X, 0, -1), ln(0, -1, 0.92 * X, -1)),
    "⊥": () => ({ s: [ln(0.42 * X, -C, 0.42 * X, -1), ln(0, -1, 0.84 * X, -1)] }),
    "∥": () => ({ s: [ln(0, -C, 0, 0), ln(20, -C, 20, 0)] }),
    "∈": () => ({
      s: [
        pen([0.8 * X, y - 0.48 * X, 176], [0, y, S], [0.8 * X, y + 0.48 * X, 4]),
        ln(0, y, 0.74 * X, y),
      ],
    }),
    "∴": () => ({ s: [dot(h, y - 0.7 * h), dot(0.1 * h, y + 0.9 * h), dot(1.9 * h, y + 0.9 * h)] }),
    "△": () => one(box(X, X).line("58 108, 0 2, 116 2, 58 108")),
    "□": () => one(box(X, X).line("0 96, 0 2, 94 2, 94 96, 0 96")),
  };
}

/** A stroke along the x axis turned about its middle and set on the height `y`. */
function turned(stroke: Stroke, turn: number, middle: number, y: number): Stroke {
  // With y down, a positive turn is clockwise on the page: 90 points the arrow down, -90 up.
  const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)];
  return stroke.map(([px, py]) => [
    middle + (px - middle) * cos - py * sin,
    y + (px - middle) * sin + py * cos,
  ]);
}

function greek({ X, C, A, D, K }: Readonly<Hand>): Record<string, () => Glyph> {
  const g = box(0.8 * X, X);
  const tall = box(0.72 * X, A);
  // Scaled like the Latin capitals: 54 is the width in a neat print with C at 70. The joined hand
  // gets 54 * 0.84 * 66 / 70, about 42.8.
  const c = box((54 * K * C) / 70, C);
  return {
    α: () => one(g.curve("106 96 100, 42 -2 W, 0 48 N, 42 102 E, 110 2 50")),
    // The stem is drawn upwards from the descender. Both bowls share the waist point, where the
    // first arrives heading W and the second leaves heading E, which keeps the notch sharp.
    β: () =>
      one(
        pen(
          [0, D, N],
          [0, -0.7 * A, N],
          [0.34 * X, -A, E],
          [0.62 * X, -0.78 * A, S],
          [0.24 * X, -0.53 * A, W],
        ),
        pen(
          [0.24 * X, -0.53 * A, E],
          [0.74 * X, -0.26 * A, S],
          [0.34 * X, 1, W],
          [0, -0.1 * A, -120],
        ),
      ),
    // The right arm ends within 0.02 * X of the place where the first stroke passes the baseline,
    // so the two meet there and the tail goes on to D alone.
    γ: () => ({
      s: [
        pen([0, -0.9 * X, -45], [0.2 * X, -0.86 * X, 55], [0.46 * X, 0, 76], [0.46 * X, D, 96]),
        ln(0.9 * X, -X, 0.47 * X, -0.02 * X),
      ],
    }),
    δ: () => one(tall.curve("84 94 -140, 50 100 W, 30 80 70, 98 30 S, 50 -1 W, 0 30 N, 50 64 -8")),
    ε: () =>
      one(
        g.curve("80 88 -140, 44 102 W, 8 76 S, 50 54 4"),
        g.curve("50 54 176, 0 27 S, 44 -2 E, 84 14 -42"),
      ),
    // Lines in units and curves in percent must agree where they meet: in a box of X by X, 12 80
    // is the point 0.12 * X, -0.8 * X. If one is changed without the other, a connecting line
    // appears between the pieces.
    η: () =>
      one(
        box(X, X).curve("0 92 -30, 12 80 S"),
        ln(0.12 * X, -0.8 * X, 0.12 * X, 0),
        ln(0.12 * X, 0, 0.12 * X, -0.6 * X),
        box(X, X).curve("12 60 -75, 50 102 E, 78 60 S"),
        ln(0.78 * X, -0.6 * X, 0.78 * X, D),
      ),
    θ: () => ({
      s: [
        tall.curve("54 100 -174, 4 50 S, 50 -1 E, 96 50 N, 46 100 -174"),
        tall.line("6 50, 94 50"),
      ],
    }),
    λ: () => ({
      s: [box(X, A).curve("0 100 20, 22 82 66, 80 0 58"), ln(0.36 * X, -0.56 * A, 0, 0)],
    }),
    // One stroke that goes over both stems twice: down to the descender and back up into the cup,
    // then up the right side to the x-height and down to the baseline.
    μ: () =>
      one(
        ln(0, -X, 0, D),
        ln(0, D, 0, -0.36 * X),
        box(X, X).curve("0 36 S, 34 -2 E, 74 40 -82"),
        ln(0.74 * X, -0.4 * X, 0.74 * X, -X),
        ln(0.74 * X, -X, 0.74 * X, 0),
      ),
    π: () => ({
      s: [
        g.curve("0 84 -50, 24 95 E, 116 95 E"),
        g.line("34 95, 26 0"),
        g.curve("82 95 S, 84 16 82, 108 2 -30"),
      ],
    }),
    ρ: () =>
      one(
        pen(
          [0, D, N],
          [0, -0.5 * X, N],
          [0.4 * X, -1.02 * X, E],
          [0.8 * X, -0.5 * X, S],
          [0.4 * X, 0.02 * X, W],
          [0.02 * X, -0.24 * X, -120],
        ),
      ),
    σ: () => one(g.curve("120 96 W, 48 100 178, 0 48 S, 46 -2 E, 92 46 N, 56 97 -150")),
    τ: () => ({
      s: [g.curve("0 84 -50, 22 95 E, 96 95 E"), g.curve("50 95 S, 50 18 84, 74 2 -30")],
    }),
    φ: () => ({
      s: [
        box(X, X).curve("50 102 W, 0 50 S, 46 -2 E, 94 50 N, 46 102 W"),
        ln(0.47 * X, -1.36 * X, 0.47 * X, D),
      ],
    }),
    // The pen turns back at 62 50, arriving N and leaving S, so the middle peak needs two curves.
    ω: () =>
      one(
        g.curve("20 100 140, 0 40 S, 30 -2 E, 62 50 N"),
        g.curve("62 50 S, 94 -2 E, 124 40 N, 104 100 -140"),
      ),
    Γ: () => one(c.line("78 99, 0 99, 0 0")),
    // The first corner is repeated at the end, since a line does not close by itself.
    Δ: () => one(c.line("50 100, 0 1, 100 1, 50 100")),
    Θ: () => ({
      s: [c.curve("56 101 -176, 0 50 S, 50 -1 E, 104 50 N, 46 101 -176"), c.line("26 50, 78 50")],
    }),
    Λ: () => one(c.line("0 0, 50 100, 100 0")),
    Π: () => ({
      s: [c.line("12 99, 12 0"), c.line("86 99, 86 0"), c.line("0 99, 100 99")],
    }),
    Σ: () => one(c.line("88 99, 2 99, 50 52, 0 1, 92 1")),
    Φ: () => ({
      s: [c.curve("54 80 W, 0 50 S, 50 20 E, 100 50 N, 46 80 W"), c.line("50 102, 50 -2")],
    }),
    // The curve starts and ends on the inner ends of the two feet, 30 1 and 70 1, so the pen never
    // leaves the paper.
    Ω: () =>
      one(
        c.line("0 1, 30 1"),
        c.curve("30 1 -125, 0 56 N, 50 101 E, 100 56 S, 70 1 125"),
        c.line("70 1, 100 1"),
      ),
  };
}

/** Letters of other supported languages that cannot be composed with an accent. */
function moreLetters({ X, A, C, K, O }: Readonly<Hand>): Record<string, () => Glyph> {
  const o = O * X;
  // The end at 46 lies beyond the start at 56, both at height 102, so the ring overlaps itself and
  // leaves no opening at the top.
  const ring = (wide: number): Stroke =>
    box(wide, X).curve("56 102 W, 0 50 S, 50 -2 E, 100 50 N, 46 102 W");
  // `x` is the left edge of the e, and its width follows `o`. It starts with the crossbar, then
  // goes over the top and round to the open end.
  const e = (x: number): Stroke =>
    pen(
      [x, -0.48 * X, E],
      [x + 0.78 * o, -0.66 * X, N],
      [x + 0.42 * o, -1.02 * X, W],
      [x, -0.5 * X, S],
      [x + 0.48 * o, 0.02 * X, E],
      [x + 0.84 * o, -0.2 * X, -45],
    );
  const c = box((58 * K * C) / 70, C);
  return {
    // The stem is climbed to 0.74 * A, which is the curve's 0 74 in a box of height A. At the
    // waist, 30 56, the heading changes from 150 to 35, so a new piece begins there.
    ß: () =>
      one(
        ln(0, 0, 0, -0.74 * A),
        box(X, A).curve("0 74 N, 30 100 E, 58 78 S, 30 56 150"),
        pen(
          [0.3 * X, -0.56 * A, 35],
          [0.7 * X, -0.25 * A, S],
          [0.36 * X, 1, W],
          [0.2 * X, -0.06 * A, -140],
        ),
      ),
    // The first part has its right side at 0.72 * o, and the e is placed at that same x, so they
    // share an edge. Move both together; the short gap between the pieces is bridged by the
    // stroke.
    æ: () =>
      one(
        pen(
          [0.06 * o, -0.84 * X, -50],
          [0.36 * o, -1.02 * X, E],
          [0.72 * o, -0.6 * X, S],
          [0.72 * o, -0.3 * X, S],
          [0.34 * o, 0.02 * X, W],
          [0, -0.28 * X, N],
          [0.4 * o, -0.55 * X, E],
        ),
        e(0.72 * o),
      ),
    // The ring is 0.86 * o wide and the e starts at that x, on the ring's right side.
    œ: () => ({ s: [ring(0.86 * o), e(0.86 * o)] }),
    ø: () => ({ s: [ring(o), ln(0.98 * o, -1.1 * X, 0.04 * o, 0.1 * X)] }),
    đ: () => ({
      s: [ring(o), ln(o, -A, o, 0), ln(0.5 * o, -0.82 * A, 1.35 * o, -0.82 * A)],
    }),
    // The stem stands at 16 rather than 0, which leaves room for the bar to stick out on its left.
    Đ: () => ({
      s: [c.line("16 1, 16 99"), c.curve("16 99 E, 96 50 S, 16 1 W"), c.line("0 50, 46 50")],
    }),
    ł: () => ({ s: [ln(9, -A, 9, 0), ln(0, -0.42 * A, 19, -0.62 * A)] }),
    Ø: () => ({
      s: [c.curve("56 101 W, 0 50 S, 50 -1 E, 100 50 N, 46 101 W"), c.line("94 106, 6 -6")],
    }),
    // The upright leans from 56 at the top to 62 at the foot. The middle bar starts at 59, halfway
    // between, because it leaves the upright at about half height.
    Æ: () => ({
      s: [
        c.line("56 100, 0 0"),
        c.line("120 99, 56 99, 62 1, 124 1"),
        c.line("20 33, 60 33"),
        c.line("59 54, 110 54"),
      ],
    }),
    Œ: () => ({
      s: [
        c.curve("62 98 -176, 0 50 S, 62 2 4"),
        c.line("120 99, 62 99, 62 1, 124 1"),
        c.line("62 52, 110 52"),
      ],
    }),
    // The slash climbs from 38 to 60 over a width of 40, so it crosses the stem at x 16 at a
    // height of 38 + 22 * 0.4 = 46.8.
    Ł: () => ({ s: [c.line("16 100, 16 1, 78 1"), c.line("0 38, 40 60")] }),
  };
}
