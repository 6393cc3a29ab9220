/**
 * NAME     letters: the skeletons of the letters
 * PURPOSE  Letter forms as a good teacher writes them, from which all three hands are drawn.
 * SCOPE    letters; one for the signs
 * NOTES    A joining letter is entered at its first stroke's start and exited at its last stroke's
 *          end. In a joined hand its dot or cross therefore comes between the two, and the pen
 *          never goes back across the word.
 */
import { box, dot, E, ln, P, pen, S, type Stroke, W } from "./builders.ts";
import type { Hand } from "./hands.ts";

export interface Glyph {
  /** The strokes in the order the pen writes them. */
  s: Stroke[];
  /** Which of them are dots or crosses. */
  late?: number[];
}

export function letters(hand: Readonly<Hand>): Record<string, () => Glyph> {
  return { ...smallLetters(hand), ...capitals(hand) };
}

/** One pen-down stroke from pieces. */
export function one(...pieces: Stroke[]): Glyph {
  return { s: [P(...pieces)] };
}

function smallLetters(hand: Readonly<Hand>): Record<string, () => Glyph> {
  const { X, A, D, B, K, join } = hand;
  const o = hand.O * X;
  /** From the first stem of an n to its second, from a bowl's side to its stem, and across a v. */
  const n = 38 * K;
  const r = 0.9 * o;
  const v = 0.86 * o;
  const round = box(r, X);
  /** Where a bowl meets its stem: an a is an upturned arch. */
  const meet = 1 - B;

  /** The upward flick that some letters end in, and that carries a joined hand to the next letter. */
  const flick = (x: number): Stroke =>
    join
      ? pen([x, -0.3 * X, S], [x + 0.22 * X, 0, E], [x + 0.52 * X, -0.24 * X, -52])
      : pen([x, -0.26 * X, S], [x + 0.18 * X, 0, E], [x + 0.38 * X, -0.11 * X, -42]);
  const stem = (ch: string, x: number, top: number): Stroke =>
    hand.tails.includes(ch) ? P(ln(x, top, x, -0.3 * X), flick(x)) : ln(x, top, x, 0);
  /** Where a joined hand comes to a stem, which it climbs first: level with the way out of an o or an r. */
  const entry = -0.78 * X;
  const tall = P(join ? ln(0, entry, 0, -A) : [], ln(0, -A, 0, 0));

  const bowl = shoulder(
    join,
    round.curve(`100 80 -128, 52 102 W, 0 49 S, 45 -2 E, 100 ${100 * meet} -80`),
  );
  const arch = (x: number, wide: number): Stroke =>
    pen([x, -B * X, -80], [x + 0.58 * wide, -1.02 * X, E], [x + wide, -0.62 * X, S]);
  const cup = P(
    ln(0, -X, 0, -0.38 * X),
    pen([0, -0.38 * X, S], [0.42 * n, 0.02 * X, E], [n, -meet * X, -80]),
  );
  const rightBowl = round.curve(`0 ${100 * B} -80, 54 102 E, 100 51 S, 48 -2 W, 0 20 -128`);
  const tail = (x: number, wide: number): Stroke =>
    P(
      ln(x, -X, x, 0.28 * D),
      pen([x, 0.28 * D, S], [x - 0.5 * wide, D, W], [x - wide, 0.7 * D, -138]),
    );
  /** A joined hand climbs to the top of the stem, lifts for the dot or the cross, and goes on down from there. */
  const withAside = (line: Stroke, aside: Stroke): Glyph => {
    const top = line[0]?.[1] ?? -X;
    return { s: join ? [ln(0, entry, 0, top), aside, line] : [line, aside], late: [1] };
  };

  /** The top of an f, from its tip to its stem. */
  const crook = {
    x: 0.06 * n,
    top: pen([0.6 * n, -0.91 * A, -120], [0.38 * n, -A, W], [0.06 * n, -0.74 * A, S]),
  };
  const dotless = stem("i", 0, -X);
  const hook = tail(0, 0.72 * r);
  const tTop = -(X + 0.62 * (A - X));
  /** A joined hand leaves o, v and w with a small sag, so that it can rise into the next letter. */
  const leave = (x: number): Stroke => (join ? pen([x, -X, 75], [x + 0.26 * X, -0.8 * X, E]) : []);
  const yEnd = 0.14;
  const yMeet = 1 - ((1 - yEnd) * 0.96 * X) / (X + D);

  return {
    a: () => one(bowl, ln(r, -meet * X, r, -X), stem("a", r, -X)),
    b: () => one(tall, ln(0, 0, 0, -B * X), rightBowl),
    c: () =>
      one(
        shoulder(
          join,
          round.curve(`90 80 -125, 54 102 W, 0 49 S, 56 -2 E, ${join ? "138 28" : "100 20"} -48`),
        ),
      ),
    d: () => one(bowl, ln(r, -meet * X, r, -A), stem("d", r, -A)),
    e: () =>
      one(
        hand.slant > 0
          ? round.curve(
              `${join ? "-4 52 6" : "3 44 4"}, 97 72 N, 54 102 W, 0 48 S, 56 -2 E, ${join ? "140 28" : "102 20"} -45`,
            )
          : P(
              round.line("2 50, 97 50"),
              round.curve("97 50 -94, 50 102 W, 0 49 S, 54 -2 E, 97 19 -45"),
            ),
      ),
    f: () => ({
      s: [
        P(
          join ? ln(crook.x, entry, crook.x, -0.74 * A) : [],
          join ? crook.top.toReversed() : [],
          crook.top,
          ln(crook.x, -0.74 * A, crook.x, join ? 0.8 * D : 0),
        ),
        ln(-0.26 * n, -0.96 * X, 0.5 * n, -0.96 * X),
      ],
      late: [1],
    }),
    g: () => one(bowl, ln(r, -meet * X, r, -X), tail(r, 0.95 * r)),
    h: () => one(tall, ln(0, 0, 0, -B * X), arch(0, n), stem("h", n, -0.62 * X)),
    i: () => withAside(dotless, dot(0, -X - 17)),
    ı: () => one(dotless),
    j: () => withAside(hook, dot(0, -X - 17)),
    ȷ: () => one(hook),
    k: () => ({
      s: [
        tall,
        P(
          ln(0.8 * n, -0.96 * X, 0.05 * n, -0.4 * X),
          hand.tails.includes("k")
            ? box(n, X).curve("5 40 30, 62 12 55, 95 0 E, 125 20 -50")
            : ln(0.05 * n, -0.4 * X, 0.84 * n, 0),
        ),
      ],
    }),
    l: () => one(join ? ln(0, entry, 0, -A) : [], stem("l", 0, -A)),
    m: () =>
      one(
        ln(0, -X, 0, 0),
        ln(0, 0, 0, -B * X),
        arch(0, 0.86 * n),
        ln(0.86 * n, -0.62 * X, 0.86 * n, 0),
        ln(0.86 * n, 0, 0.86 * n, -B * X),
        arch(0.86 * n, 0.86 * n),
        stem("m", 1.72 * n, -0.62 * X),
      ),
    n: () => one(ln(0, -X, 0, 0), ln(0, 0, 0, -B * X), arch(0, n), stem("n", n, -0.62 * X)),
    o: () =>
      one(
        shoulder(join, box(o, X).curve("60 100 -168, 0 50 S, 50 -2 E, 100 50 N, 48 102 -176")),
        join ? box(o, X).curve("48 102 42, 116 80 E") : [],
      ),
    p: () => one(ln(0, -X, 0, D), ln(0, D, 0, -B * X), rightBowl),
    q: () =>
      one(
        bowl,
        ln(r, -meet * X, r, -X),
        ln(r, -X, r, hand.tails ? 0.7 * D : D),
        hand.tails
          ? pen([r, 0.7 * D, S], [r + 0.15 * X, D, -8], [r + 0.36 * X, 0.76 * D, -40])
          : [],
      ),
    r: () =>
      one(
        ln(0, -X, 0, 0),
        ln(0, 0, 0, -B * X),
        // without its dip a joined r and an n would read as an m
        join
          ? P(
              pen([0, -B * X, -76], [0.62 * n, -1.04 * X, -30]),
              pen([0.62 * n, -1.04 * X, 80], [1.04 * n, -0.76 * X, E]),
            )
          : pen([0, -B * X, -80], [0.66 * n, -0.96 * X, 12]),
      ),
    s: () =>
      one(
        shoulder(
          join,
          round.curve("76 83 -130, 42 102 W, 5 76 S, 41 53 22, 80 26 S, 38 -2 W, 0 16 -135"),
        ),
      ),
    t: () => withAside(stem("t", 0, tTop), ln(-0.3 * n, -0.96 * X, 0.44 * n, -0.96 * X)),
    u: () => one(cup, ln(n, -meet * X, n, -X), stem("u", n, -X)),
    v: () => one(box(v, X).line("0 100, 50 0, 100 100"), leave(v)),
    w: () => one(box(v, X).line("0 100, 38 0, 76 88, 114 0, 152 100"), leave(1.52 * v)),
    x: () => ({ s: [box(v, X).line("0 100, 94 0"), box(v, X).line("94 100, 0 0")] }),
    y: () =>
      hand.y === "u"
        ? one(cup, ln(n, -meet * X, n, -X), tail(n, 0.95 * n))
        : { s: [ln(0, -X, yMeet * v, -0.04 * X), ln(v, -X, yEnd * v, D)] },
    z: () => one(box(v, X).line("0 99, 86 99, 0 1, 92 1")),
  };
}

/**
 * A joined hand comes to a round letter over its shoulder: along the top first, then back. The way back covers the way
 * there, so the letter looks the same without a neighbour.
 */
function shoulder(join: boolean, stroke: Stroke): Stroke {
  const first = stroke[0];
  if (!join || !first) return stroke;
  const top = stroke.findIndex(([x, y]) => x < 0.4 * first[0] && y < 0);
  return P(stroke.slice(0, top).toReversed(), stroke);
}

function capitals({ C, K, slant }: Readonly<Hand>): Record<string, () => Glyph> {
  /** A letter as wide as that many units in a neat print. */
  const sized = (width: number) => box((width * K * C) / 70, C);
  const [a, b, c, d, e] = [sized(56), sized(42), sized(53), sized(52), sized(38)];
  const [h, j, k, l, m] = [sized(47), sized(32), sized(44), sized(36), sized(60)];
  const [n, o, s, t, v] = [sized(49), sized(60), sized(40), sized(50), sized(54)];
  const [u, w, x, y, z] = [sized(48), sized(76), sized(48), sized(50), sized(46)];
  /** The upper bowl of B, P and R, down to that height. */
  const upperBowl = (foot: number): Stroke =>
    b.curve(`0 99 E, 45 99 4, 92 ${(99 + foot) / 2} S, 40 ${foot} 176, 0 ${foot} W`);
  const ring = o.curve("56 101 -176, 0 50 S, 50 -1 E, 100 50 N, 46 101 -176");

  return {
    A: () => ({
      s: [a.line("50 100, 0 0"), a.line("50 100, 100 0"), a.line("17 33, 83 33")],
    }),
    B: () => ({
      s: [
        b.line("0 100, 0 0"),
        P(upperBowl(54), b.curve("0 54 E, 45 54 4, 100 28 S, 42 1 176, 0 1 W")),
      ],
    }),
    C: () => one(c.curve("96 82 -125, 56 101 W, 0 50 S, 57 -1 E, 100 17 -48")),
    D: () => ({
      s: [d.line("0 100, 0 0"), d.curve("0 99 E, 36 98 6, 100 50 S, 36 2 174, 0 1 W")],
    }),
    E: () => ({
      s: [e.line("100 99, 0 99, 0 1, 102 1"), e.line("0 52, 84 52")],
    }),
    F: () => ({ s: [e.line("100 99, 0 99, 0 0"), e.line("0 51, 82 51")] }),
    G: () =>
      one(
        c.curve("94 83 -125, 56 101 W, 0 50 S, 55 -1 E, 100 26 N"),
        c.line("100 26, 100 42, 60 42"),
      ),
    H: () => ({ s: [h.line("0 100, 0 0"), h.line("100 100, 100 0"), h.line("0 51, 100 51")] }),
    I: () =>
      slant > 0
        ? one(j.line("0 100, 0 0"))
        : {
            s: [j.line("40 100, 40 0"), j.line("0 99, 80 99"), j.line("0 1, 80 1")],
          },
    J: () => one(j.line("90 100, 90 26"), j.curve("90 26 S, 42 -1 W, 0 20 -115")),
    K: () => ({
      s: [k.line("0 100, 0 0"), k.line("94 100, 3 42"), k.line("26 57, 100 0")],
    }),
    L: () => one(l.line("0 100, 0 1, 100 1")),
    M: () => one(m.line("4 0, 10 100, 50 18, 90 100, 96 0")),
    N: () => one(n.line("0 0, 0 100, 100 0, 100 100")),
    O: () => one(ring),
    P: () => ({ s: [b.line("0 100, 0 0"), upperBowl(45)] }),
    Q: () => ({ s: [ring, o.curve("60 26 40, 102 -10 48")] }),
    R: () => ({
      s: [b.line("0 100, 0 0"), P(upperBowl(48), b.line("0 48, 36 48, 102 0"))],
    }),
    S: () => one(s.curve("93 86 -130, 52 101 W, 8 76 S, 50 52 24, 98 25 S, 48 -1 W, 0 15 -135")),
    T: () => ({ s: [t.line("50 100, 50 0"), t.line("0 99, 100 99")] }),
    U: () =>
      one(u.line("0 100, 0 36"), u.curve("0 36 S, 50 -1 E, 100 36 N"), u.line("100 36, 100 100")),
    V: () => one(v.line("0 100, 50 0, 100 100")),
    W: () => one(w.line("0 100, 26 0, 50 86, 74 0, 100 100")),
    X: () => ({ s: [x.line("0 100, 100 0"), x.line("100 100, 0 0")] }),
    Y: () => ({ s: [y.line("0 100, 50 47"), y.line("100 100, 50 47, 50 0")] }),
    Z: () => one(z.line("0 99, 96 99, 0 1, 100 1")),
  };
}
