/**
 * NAME     builders: what pen strokes are made of
 * PURPOSE  Every stroke has evenly spaced points, however it was built.
 * SCOPE    ln, ar, cb, P and dense for any module that draws strokes; pen, box and dot for the letters
 * NOTES    Units are hundredths of the writing size, y down, the baseline at 0; angles are degrees,
 *          90 straight down.
 */
import type { Point } from "../../script/beats/beat.ts";

/** One pen-down movement, in the order the pen takes it. */
export type Stroke = Point[];

/** No two neighbouring points of a stroke are farther apart. */
export const STEP = 1.5;

/** A straight line. */
export function ln(x0: number, y0: number, x1: number, y1: number): Stroke {
  const n = Math.max(1, Math.ceil(Math.hypot(x1 - x0, y1 - y0) / STEP));
  return Array.from({ length: n + 1 }, (_, i) => [
    x0 + ((x1 - x0) * i) / n,
    y0 + ((y1 - y0) * i) / n,
  ]);
}

/** A piece of an ellipse, from one angle to another; a falling angle runs anticlockwise. */
export function ar(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  from: number,
  to: number,
): Stroke {
  const turn = (Math.abs(to - from) * Math.PI) / 180;
  const n = Math.max(2, Math.ceil((turn * Math.max(rx, ry)) / STEP));
  return Array.from({ length: n + 1 }, (_, i) => {
    const angle = ((from + ((to - from) * i) / n) * Math.PI) / 180;
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)];
  });
}

/** Fills the gaps of a curve that was sampled at even parameter steps. */
export function dense(points: readonly Point[]): Stroke {
  const [first, ...others] = points;
  if (!first) return [];
  const stroke: Stroke = [first];
  let last = first;
  for (const point of others) {
    const n = Math.ceil(Math.hypot(point[0] - last[0], point[1] - last[1]) / STEP);
    for (let i = 1; i < n; i++) stroke.push(between(last, point, i / n));
    stroke.push(point);
    last = point;
  }
  return stroke;
}

/** A cubic Bézier curve. */
export function cb(
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
): Stroke {
  const hull =
    Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x2 - x1, y2 - y1) + Math.hypot(x3 - x2, y3 - y2);
  const n = Math.max(2, Math.ceil(hull / STEP));
  return dense(
    Array.from({ length: n + 1 }, (_, i) => {
      const t = i / n;
      const a = (1 - t) ** 3;
      const b = 3 * t * (1 - t) ** 2;
      const c = 3 * t * t * (1 - t);
      const d = t ** 3;
      return [a * x0 + b * x1 + c * x2 + d * x3, a * y0 + b * y1 + c * y2 + d * y3];
    }),
  );
}

/** One pen-down stroke from pieces; a straight run leads to a piece that starts elsewhere. */
export function P(...pieces: readonly (readonly Point[])[]): Stroke {
  const stroke: Stroke = [];
  for (const piece of pieces) {
    const [end, start] = [stroke.at(-1), piece[0]];
    if (!start) continue;
    const gap = end ? Math.hypot(start[0] - end[0], start[1] - end[1]) : Infinity;
    if (end && gap > STEP) stroke.push(...ln(...end, ...start).slice(1, -1));
    stroke.push(...(gap <= 0.01 ? piece.slice(1) : piece));
  }
  return dense(stroke);
}

/** A dab of the pen. */
export function dot(x: number, y: number): Stroke {
  return ar(x, y, 1.1, 1.1, 0, 360);
}

/** Headings of the pen. */
export const E = 0;
export const S = 90;
export const W = 180;
export const N = -90;

/** A place the pen passes, and the direction it moves in there where that matters. */
export type Knot = readonly [x: number, y: number, heading?: number | undefined];

/**
 * The smoothest stroke through the knots, as a practised hand would take it: directions that are not given follow from
 * the neighbours, so that the curve bends evenly (John Hobby's splines).
 */
export function pen(...knots: readonly Knot[]): Stroke {
  const pieces: Stroke[] = [];
  let from = 0;
  for (let to = 1; to < knots.length; to++) {
    if (to < knots.length - 1 && knots[to]?.[2] === undefined) continue;
    pieces.push(...run(knots.slice(from, to + 1)));
    from = to;
  }
  return P(...pieces);
}

/**
 * Draws in a box of its own. Knots are written "x y heading", in hundredths of the box and upward from its foot, the
 * heading in degrees or as E, S, W or N: "0 100 S, 50 0 E, 100 100 N" is a U.
 */
export function box(width: number, height: number) {
  const knots = (text: string): Knot[] =>
    text.split(",").map((knot) => {
      const [x = "", y = "", heading] = knot.trim().split(" ");
      const turn = heading === undefined ? undefined : (HEADINGS.get(heading) ?? Number(heading));
      return [(Number(x) * width) / 100, (-Number(y) * height) / 100, turn];
    });
  return {
    curve: (text: string): Stroke => pen(...knots(text)),
    line: (text: string): Stroke => {
      const corners = knots(text);
      return P(
        ...corners
          .slice(1)
          .map(([x, y], i) => ln(corners[i]?.[0] ?? x, corners[i]?.[1] ?? y, x, y)),
      );
    },
  };
}

const HEADINGS: ReadonlyMap<string, number> = new Map([
  ["E", E],
  ["S", S],
  ["W", W],
  ["N", N],
]);

/** The curves of a run of knots of which only the ends may have a direction of their own. */
function run(knots: readonly Knot[]): Stroke[] {
  const chords = knots.slice(1).map(([x, y], i) => {
    const [x0, y0] = knots[i] ?? [x, y];
    return {
      x0,
      y0,
      x,
      y,
      length: Math.hypot(x - x0, y - y0) || 1e-6,
      angle: Math.atan2(y - y0, x - x0),
    };
  });
  const turns = chords.map(({ angle }, i) => wrapped(angle - (chords[i - 1]?.angle ?? angle)));
  const leaving = leavingAngles(knots, chords, turns);
  return chords.map(({ x0, y0, x, y, length, angle }, i) => {
    const theta = leaving[i] ?? 0;
    const phi = -(turns[i + 1] ?? 0) - (leaving[i + 1] ?? 0);
    const [a, b] = [length * reach(theta, phi), length * reach(phi, theta)];
    return cb(
      x0,
      y0,
      x0 + a * Math.cos(angle + theta),
      y0 + a * Math.sin(angle + theta),
      x - b * Math.cos(angle - phi),
      y - b * Math.sin(angle - phi),
      x,
      y,
    );
  });
}

interface Chord {
  length: number;
  angle: number;
}

/** How far each knot's direction turns off the chord that leaves it: a tridiagonal system, solved by elimination. */
function leavingAngles(knots: readonly Knot[], chords: readonly Chord[], turns: readonly number[]) {
  const n = chords.length;
  const [start, end] = [heading(knots[0]), heading(knots[n])];
  const upper: number[] = [];
  const right: number[] = [];
  for (let k = 0; k <= n; k++) {
    const [before, after] = [chords[k - 1], chords[k]];
    let [low, middle, high, sum] = [0, 1, 0, 0];
    if (!before && after) {
      if (start === undefined) [high, sum] = [1, -(turns[1] ?? 0)];
      else sum = wrapped(start - after.angle);
    } else if (before && !after) {
      if (end === undefined) low = 1;
      else sum = wrapped(end - before.angle);
    } else if (before && after) {
      [low, high] = [1 / before.length, 1 / after.length];
      middle = 2 * (low + high);
      sum = -2 * low * (turns[k] ?? 0) - high * (turns[k + 1] ?? 0);
    }
    const pivot = middle - low * (upper[k - 1] ?? 0);
    upper.push(high / pivot);
    right.push((sum - low * (right[k - 1] ?? 0)) / pivot);
  }
  const angles = [...right];
  for (let k = n - 1; k >= 0; k--)
    angles[k] = (right[k] ?? 0) - (upper[k] ?? 0) * (angles[k + 1] ?? 0);
  return angles;
}

/** How far a control point lies from its knot, as a share of the chord. */
function reach(theta: number, phi: number): number {
  const [st, ct, sp, cp] = [Math.sin(theta), Math.cos(theta), Math.sin(phi), Math.cos(phi)];
  const bend = Math.SQRT2 * (st - sp / 16) * (sp - st / 16) * (ct - cp);
  return (2 + bend) / (3 * (1 + 0.5 * (Math.sqrt(5) - 1) * ct + 0.5 * (3 - Math.sqrt(5)) * cp));
}

function heading(knot: Knot | undefined): number | undefined {
  const degrees = knot?.[2];
  return degrees === undefined ? undefined : (degrees * Math.PI) / 180;
}

function wrapped(angle: number): number {
  return Math.atan2(Math.sin(angle), Math.cos(angle));
}

function between(a: Point, b: Point, t: number): Point {
  return [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t];
}
