/**
 * NAME     marks: the accents Moxel can write
 * PURPOSE  An accent sits over the middle of its own letter, whatever the letter's height.
 * SCOPE    MARKS and mark
 */
import { ar, cb, dot, ln, P, type Stroke } from "./builders.ts";

const ACUTE = 0x301;
const GRAVE = 0x300;
const CIRCUMFLEX = 0x302;
const CARON = 0x30c;
const DIAERESIS = 0x308;
const TILDE = 0x303;
const RING = 0x30a;
const CEDILLA = 0x327;
const BREVE = 0x306;
const DOT_ABOVE = 0x307;
const DOUBLE_ACUTE = 0x30b;
const COMMA_BELOW = 0x326;
const OGONEK = 0x328;

export const MARKS: readonly number[] = Object.freeze([
  ACUTE,
  GRAVE,
  CIRCUMFLEX,
  CARON,
  DIAERESIS,
  TILDE,
  RING,
  CEDILLA,
  BREVE,
  DOT_ABOVE,
  DOUBLE_ACUTE,
  COMMA_BELOW,
  OGONEK,
]);

/** One accent over a letter centred on `cx` that reaches up to `top`, in a hand of x-height `X`; null for no accent. */
export function mark(code: number, cx: number, top: number, X: number): Stroke[] | null {
  const t = top - 0.2 * X;
  const s = 0.16 * X;
  switch (code) {
    case ACUTE:
      return [ln(cx - 0.4 * s, t, cx + 0.7 * s, t - 1.1 * s)];
    case GRAVE:
      return [ln(cx - 0.7 * s, t - 1.1 * s, cx + 0.4 * s, t)];
    case CIRCUMFLEX:
      return [P(ln(cx - s, t, cx, t - s), ln(cx, t - s, cx + s, t))];
    case CARON:
      return [P(ln(cx - s, t - s, cx, t), ln(cx, t, cx + s, t - s))];
    case DIAERESIS:
      return [dot(cx - 0.8 * s, t - 0.4 * s), dot(cx + 0.8 * s, t - 0.4 * s)];
    case TILDE:
      return [
        cb(
          cx - 1.2 * s,
          t,
          cx - 0.4 * s,
          t - 1.2 * s,
          cx + 0.4 * s,
          t + 0.2 * s,
          cx + 1.2 * s,
          t - s,
        ),
      ];
    case RING:
      return [ar(cx, t - 0.6 * s, 0.6 * s, 0.6 * s, -80, -440)];
    case CEDILLA:
      return [
        P(
          ln(cx, 0, cx, 0.18 * X),
          cb(cx, 0.18 * X, cx + 1.2 * s, 0.2 * X, cx + 0.8 * s, 0.5 * X, cx - 0.6 * s, 0.42 * X),
        ),
      ];
    case BREVE:
      return [
        cb(cx - s, t - s, cx - 0.7 * s, t + 0.3 * s, cx + 0.7 * s, t + 0.3 * s, cx + s, t - s),
      ];
    case DOT_ABOVE:
      return [dot(cx, t - 0.4 * s)];
    case DOUBLE_ACUTE:
      return [-0.9 * s, 0.5 * s].map((x) => ln(cx + x, t, cx + x + 0.8 * s, t - 1.1 * s));
    case COMMA_BELOW:
      return [ln(cx + 0.2 * s, 0.2 * X, cx - 0.4 * s, 0.42 * X)];
    case OGONEK: {
      const x = cx + 1.2 * s; // at the letter's last stroke
      return [cb(x, 0, x - 1.4 * s, 0.2 * X, x - 0.8 * s, 0.44 * X, x + 0.7 * s, 0.32 * X)];
    }
    default:
      return null;
  }
}
