/**
 * NAME     hands: the metrics of the three handwriting styles ("hands")
 * PURPOSE  One set of letters serves a neat print, a casual print and a light joined hand.
 * SCOPE    HANDS, and JOIN for the layout of a joined hand
 */

export type HandId = "neat" | "casual" | "joined";

/** Lengths are units (hundredths of the writing size) unless said. */
export interface Hand {
  id: HandId;
  name: string;
  /** x-height, cap height, ascender, and descender below the baseline. */
  X: number;
  C: number;
  A: number;
  D: number;
  /** The width of an o, as a share of X. */
  O: number;
  /** How high an arch springs from its stem, as a share of X. */
  B: number;
  /** How wide the letters without a round run, beside a neat print's. */
  K: number;
  /** Degrees to the right. */
  slant: number;
  /** The ink's width, as a share of the writing size. */
  pen: number;
  /** Letters that end in a little upward flick at the baseline. */
  tails: string;
  join: boolean;
  /** Dots and crosses wait for the end of the word. */
  late: boolean;
  /** A y with a straight tail, or with a round bottom and a hook. */
  y: "v" | "u";
  /** Variation, as a share of the writing size. */
  wobble: number;
  /** Between letters, and between words. */
  gap: number;
  space: number;
}

export const HANDS: Readonly<Record<HandId, Readonly<Hand>>> = Object.freeze({
  neat: Object.freeze({
    id: "neat",
    name: "Neat print",
    X: 50,
    C: 70,
    A: 76,
    D: 24,
    O: 0.96,
    B: 0.66,
    K: 1,
    slant: 0,
    pen: 0.095,
    tails: "",
    join: false,
    late: false,
    y: "v",
    wobble: 0.006,
    gap: 10,
    space: 36,
  }),
  casual: Object.freeze({
    id: "casual",
    name: "Casual print",
    X: 48,
    C: 68,
    A: 75,
    D: 25,
    O: 0.84,
    B: 0.6,
    K: 0.9,
    slant: 8,
    pen: 0.105,
    tails: "tl",
    join: false,
    late: false,
    y: "v",
    wobble: 0.011,
    gap: 9,
    space: 34,
  }),
  joined: Object.freeze({
    id: "joined",
    name: "Light joined",
    X: 44,
    C: 66,
    A: 74,
    D: 26,
    O: 0.74,
    B: 0.45,
    K: 0.84,
    slant: 12,
    pen: 0.088,
    tails: "adhiklmntu",
    join: true,
    late: false,
    y: "u",
    wobble: 0.009,
    gap: 4,
    space: 30,
  }),
});

export const JOIN = Object.freeze({
  /** Letters that are exited at the baseline. */
  outBase: "acdehiklmntu",
  /** Letters that are exited at the x-height. */
  outTop: "orvw",
  into: "abcdefghijklmnopqrstuvwxyz",
});
