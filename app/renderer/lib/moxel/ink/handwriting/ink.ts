/**
 * NAME     ink: the width and colour of handwritten ink
 * PURPOSE  The line swells where the pen slows and thins where it hurries, in a colour that reads
 *          on what lies beneath.
 * SCOPE    inkWidths and inkPath for a stroke; sizeFor, inkFor and contrast for a note
 * NOTES    Loops over points neither destructure nor use `map`, as in glyph-shape.
 */
import type { Point } from "../../script/beats/beat.ts";
import { clamp, lengthOf, scaleOf } from "#page/lib/common/geometry.ts";
import { MOXEL_SKINS } from "../../character/skins.ts";
import { pathOfPoints, PEN, strokeTiming } from "../motion.ts";

/** The ink's width at each point of a stroke, native pixels; `k` is native pixels per point. */
export function inkWidths(pts: readonly Point[], pen: number, k = 1): number[] {
  if (pts.length < 2) return pts.map(() => 1.15 * pen);
  const lengths = runningLengths(pts);
  const L = lengths.at(-1) ?? 0;
  if (L < 1.5 * pen) return pts.map(() => 1.2 * pen);

  const scale = scaleOf(k);
  const speeds = speedsAlong(pts, lengths, scale);
  const top = (PEN.VMAX * scale) / 1000;
  const head = Math.min(0.3 * L, 3.2 * pen);
  const tail = Math.min(0.3 * L, 2.6 * pen);
  const widths: number[] = [];
  for (const a of lengths) {
    const speed = Math.min(1, (speeds[widths.length] ?? 0) / top);
    const width = pen * (1.16 - 0.36 * Math.sqrt(speed));
    widths.push(width * softEnd(a, head, 0.62) * softEnd(L - a, tail, 0.74));
  }
  return widths;
}

/** The pen touches down and lifts softly. */
function softEnd(from: number, over: number, least: number): number {
  return from >= over ? 1 : least + (1 - least) * Math.sin((Math.PI / 2) * (from / over));
}

/** The pen's speed where it reaches each point, pixels per millisecond. */
function speedsAlong(pts: readonly Point[], lengths: readonly number[], k: number): number[] {
  const timing = strokeTiming(pathOfPoints(pts, k), 1);
  const steps = Math.max(8, Math.ceil(timing.T / 6));
  const speeds: number[] = [];
  let [drawn, speed] = [0, 0];
  for (let i = 1; i <= steps; i++) {
    const reached = timing.at((timing.T * i) / steps).s * k;
    speed = (reached - drawn) / (timing.T / steps);
    drawn = reached;
    while (speeds.length < lengths.length && (lengths[speeds.length] ?? Infinity) <= reached) {
      speeds.push(speed);
    }
  }
  while (speeds.length < lengths.length) speeds.push(speed);
  return speeds;
}

function runningLengths(pts: readonly Point[]): number[] {
  const lengths: number[] = [];
  let length = 0;
  let before = pts[0];
  for (const point of pts) {
    if (before) length += lengthOf(point[0] - before[0], point[1] - before[1]);
    lengths.push(length);
    before = point;
  }
  return lengths;
}

/**
 * The ink of a stroke as one filled path: a disc at each point and a band to the next, all wound the same way, so that
 * the stroke may cross itself without a hole. With `upto`, only the ink laid over that length, ending at the nib.
 */
export function inkPath(pts: readonly Point[], widths: readonly number[], upto = Infinity): string {
  const { whole, tip } = Number.isFinite(upto)
    ? laidUpTo(pts, widths, upto)
    : { whole: pts.length, tip: null };
  writer.start(whole + 1);
  let x0 = 0;
  let y0 = 0;
  let w0 = 0;
  for (let i = 0; i < whole; i++) {
    const point = pts[i];
    if (!point) break;
    const x = point[0];
    const y = point[1];
    const w = widths[i] ?? 0;
    if (i > 0) band(x0, y0, w0, x, y, w);
    disc(x, y, w);
    x0 = x;
    y0 = y;
    w0 = w;
  }
  if (tip) {
    band(x0, y0, w0, tip.x, tip.y, tip.w);
    disc(tip.x, tip.y, tip.w);
  }
  return writer.text();
}

/** How many points are inked whole, and where the nib stands after them. */
function laidUpTo(pts: readonly Point[], widths: readonly number[], upto: number) {
  if (upto <= 0) return { whole: 0, tip: null };
  let from = 0;
  for (let i = 1; i < pts.length; i++) {
    const [a, b] = [pts[i - 1], pts[i]];
    if (!a || !b) break;
    const piece = lengthOf(b[0] - a[0], b[1] - a[1]);
    if (from + piece >= upto) {
      const t = piece > 0 ? (upto - from) / piece : 0;
      const [wa, wb] = [widths[i - 1] ?? 0, widths[i] ?? 0];
      const [x, y] = [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t];
      return { whole: i, tip: { x, y, w: wa + (wb - wa) * t } };
    }
    from += piece;
  }
  return { whole: pts.length, tip: null };
}

function disc(x: number, y: number, w: number): void {
  // rounded first: two half circles whose radius is not half their span would bulge
  const cx = tenths(x);
  const cy = tenths(y);
  const r = tenths(w / 2);
  writer.place(MOVE, cx + r, cy);
  writer.halfCircle(r, cx - r, cy);
  writer.halfCircle(r, cx + r, cy);
  writer.write(CLOSE);
}

/** Points nearer to each other than this, in pixels, are covered by their discs. */
const BAND_MIN = 0.05;

/** Clockwise on the screen, as the discs are. */
function band(xa: number, ya: number, wa: number, xb: number, yb: number, wb: number): void {
  const length = lengthOf(xb - xa, yb - ya);
  if (length < BAND_MIN) return;
  const nx = (ya - yb) / length / 2;
  const ny = (xb - xa) / length / 2;
  writer.place(MOVE, tenths(xa - nx * wa), tenths(ya - ny * wa));
  writer.place(LINE, tenths(xb - nx * wb), tenths(yb - ny * wb));
  writer.place(LINE, tenths(xb + nx * wb), tenths(yb + ny * wb));
  writer.place(LINE, tenths(xa + nx * wa), tenths(ya + ny * wa));
  writer.write(CLOSE);
}

/**
 * Small whole numbers throughout (never -0): the compiled code stays valid for the whole note. `Math.round` takes several
 * times as long.
 */
function tenths(value: number): number {
  return Math.floor(value * 10 + 0.5) | 0;
}

const [MOVE, LINE, ARC, CLOSE] = [77, 76, 65, 90]; // "M", "L", "A" and "Z"
const [SPACE, MINUS, POINT, ZERO, ONE] = [32, 45, 46, 48, 49];

/**
 * The most that one point's disc and band take: 18 numbers, each of a sign, nine digits, a decimal point and a digit at
 * most, and 32 other characters.
 */
const POINT_CHARS = 18 * 12 + 32;

/**
 * Writes the text of a path. A note has a hundred thousand numbers: as bytes, in one buffer for all strokes, they leave
 * nothing for the garbage collector.
 */
class PathWriter {
  #bytes = new Uint8Array(0);
  #end = 0;
  readonly #decoder = new TextDecoder();

  start(points: number): void {
    this.#end = 0;
    const needed = points * POINT_CHARS;
    if (this.#bytes.length < needed) this.#bytes = new Uint8Array(2 * needed);
  }

  text(): string {
    return this.#decoder.decode(this.#bytes.subarray(0, this.#end));
  }

  write(char: number): void {
    this.#bytes[this.#end++] = char;
  }

  /** A command that ends at a place, given in tenths. */
  place(command: number, x: number, y: number): void {
    const bytes = this.#bytes;
    let end = this.#end;
    bytes[end++] = command;
    end = writeDecimal(bytes, end, x);
    bytes[end++] = SPACE;
    this.#end = writeDecimal(bytes, end, y);
  }

  halfCircle(r: number, x: number, y: number): void {
    this.place(ARC, r, r);
    this.write(SPACE);
    this.write(ZERO);
    this.write(SPACE);
    this.write(ONE);
    this.write(SPACE);
    this.write(ONE);
    this.place(SPACE, x, y);
  }
}

/** Writes a number of tenths as a decimal, and returns where it ends. */
function writeDecimal(bytes: Uint8Array, start: number, count: number): number {
  let end = start;
  if (count < 0) bytes[end++] = MINUS;
  const size = Math.abs(count);
  const whole = (size / 10) | 0;
  const digit = size - whole * 10;
  end += 1;
  for (let limit = 10; whole >= limit; limit *= 10) end++;
  let at = end;
  let rest = whole;
  do {
    const next = (rest / 10) | 0;
    bytes[--at] = ZERO + rest - next * 10;
    rest = next;
  } while (rest > 0);
  if (digit > 0) {
    bytes[end++] = POINT;
    bytes[end++] = ZERO + digit;
  }
  return end;
}

const writer = new PathWriter();

export interface SizeOptions {
  /** Native pixels per point. */
  k?: number;
  /** The overlay's width, native pixels. */
  vbW?: number;
  /** The figure the words stand beside. */
  figure?: { h: number } | null;
}

/** The writing size in native pixels per em. */
export function sizeFor({ k = 1, vbW, figure }: SizeOptions = {}): number {
  const scale = scaleOf(k);
  const wide = vbW && vbW > 0 ? vbW / scale : 1440;
  const size = wide <= 1280 ? 20 : wide >= 2200 ? 25 : wide >= 1700 ? 23 : 22;
  const tall = figure ? figure.h / scale : NaN;
  const beside = tall >= 420 ? 3 : tall >= 260 ? 1.5 : tall < 120 ? -2 : 0;
  return clamp(size + beside, 16, 30) * scale;
}

/** The ink colour of each skin. */
const SKIN: ReadonlyMap<string, string> = new Map([
  ...Object.entries(MOXEL_SKINS),
  ["ink", "#262624"],
]);

/** Fallback inks. Only purple and ink are readable on a white page, and neither on a dark one. */
const FALLBACK: ReadonlyMap<string, readonly string[]> = new Map([
  ["coral", ["purple", "yellow", "white", "ink"]],
  ["yellow", ["purple", "coral", "white", "ink"]],
  ["turquoise", ["purple", "coral", "white", "ink"]],
  ["purple", ["coral", "yellow", "white", "ink"]],
  ["white", ["purple", "yellow", "coral", "ink"]],
  ["ink", ["purple", "white", "yellow", "coral"]],
]);

export interface Ink {
  skin: string;
  hex: string;
  ratio: number;
}

/** The ink for a skin over a background of that luminance: the skin's own where it reads, else the first that does. */
export function inkFor(skin: string, bgLum: number, minRatio = 3): Ink {
  const asked = SKIN.has(skin) ? skin : "coral";
  const inks = [asked, ...(FALLBACK.get(asked) ?? [])].map((name): Ink => {
    const hex = SKIN.get(name) ?? "";
    return { skin: name, hex, ratio: contrast(hex, bgLum) };
  });
  const readable = inks.find(({ ratio }) => ratio >= minRatio);
  return readable ?? inks.reduce((best, ink) => (ink.ratio > best.ratio ? ink : best));
}

/** The contrast ratio of a colour against a background luminance, 1 to 21. */
export function contrast(hex: string, bgLum: number): number {
  const own = luminance(hex);
  return (Math.max(own, bgLum) + 0.05) / (Math.min(own, bgLum) + 0.05);
}

function luminance(hex: string): number {
  const digits = /^#?([0-9a-f]{6})$/i.exec(hex)?.[1];
  if (!digits) return 0;
  const [r = 0, g = 0, b = 0] = [0, 2, 4].map((at) => {
    const share = Number.parseInt(digits.slice(at, at + 2), 16) / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}
