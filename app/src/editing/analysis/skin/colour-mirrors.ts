/**
 * NAME     colour-mirrors: the colour measures that the video engine's skin mask uses
 * PURPOSE  A colour range that the engine measured must select the same pixels here.
 * SCOPE    Pure.
 */
export interface Hsv {
  /** In degrees, from 0 up to 360. */
  h: number;
  /** From 0 to 1, like `v`. */
  s: number;
  v: number;
}

type Span = readonly [low: number, high: number];

/** The colours of one person's skin, as the engine measured them. */
export interface SkinRange {
  ok: true;
  /** In degrees. The first is larger than the second when the range contains 0. */
  h: Span;
  /** Saturation, from 0 to 1. */
  s: Span;
  /** Luma, in 8-bit levels. */
  y: Span;
}

/** How far beyond its range a colour still counts a little. */
const SOFT = { h: 8, s: 0.08, y: 16 };

/** Takes 8-bit values. */
export function rgbToHsv(r: number, g: number, b: number): Hsv {
  const max = Math.max(r, g, b);
  const range = max - Math.min(r, g, b);
  return { h: hueOf(r, g, b, max, range), s: max === 0 ? 0 : range / max, v: max / 255 };
}

/** Rec. 709 luma, in the levels of its arguments. */
export function lumaOf(r: number, g: number, b: number): number {
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

/** From 0, another colour, to 1, within the range. */
export function skinWeight(
  { h, s, y }: SkinRange,
  hue: number,
  saturation: number,
  luma: number,
): number {
  return (
    within(hueBeyond(h, hue), SOFT.h) *
    within(beyond(s, saturation), SOFT.s) *
    within(beyond(y, luma), SOFT.y)
  );
}

/** Eases from 0 to 1. */
export function ramp(x: number): number {
  const held = Math.min(1, Math.max(0, x));
  return held * held * (3 - 2 * held);
}

function hueOf(r: number, g: number, b: number, max: number, range: number): number {
  if (range === 0) return 0;
  if (max === r) {
    const hue = 60 * ((g - b) / range);
    return hue < 0 ? hue + 360 : hue;
  }
  return max === g ? 60 * ((b - r) / range + 2) : 60 * ((r - g) / range + 4);
}

function within(distance: number, soft: number): number {
  return 1 - ramp(distance / soft);
}

function beyond([low, high]: Span, value: number): number {
  return Math.max(0, low - value, value - high);
}

function hueBeyond([from, to]: Span, hue: number): number {
  const turn = (degrees: number) => ((degrees % 360) + 360) % 360;
  if (turn(hue - from) <= turn(to - from)) return 0;
  return Math.min(turn(from - hue), turn(hue - to));
}
