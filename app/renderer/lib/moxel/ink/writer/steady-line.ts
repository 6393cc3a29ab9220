/**
 * NAME     steady-line: Moxel's path along a line of words
 * PURPOSE  The body keeps one height and moves as little as its reach allows, with the ink on its
 *          left.
 * SCOPE    steadyLine, gauss, and the candidate heights
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { MOXEL_NIB, MOXEL_WRITE_RIG } from "../../character/index.ts";
import { bodySpans } from "./outline.ts";
import { DT, LIFT_REACH, MARGIN, type Sample, type Stage } from "./stage.ts";

/** Glyph units from Moxel's comfortable height, the best first; negative is higher. */
export const STEADY_HEIGHTS = [0, -4, 4, -8, 8, -12, -16, -20, -24, -28, -32, -36];
/** Ms of easing at each corner of Moxel's way. */
export const STEADY_EASE = 140;

interface Corridor {
  /** How far left and right Moxel may stand at each sample. */
  left: number[];
  right: number[];
  misses: number;
  bad: number[];
}
interface Knot {
  i: number;
  x: number;
}

/**
 * Places the body along one line. Returns the samples where it cannot both reach the nib and avoid
 * the ink.
 */
export function steadyLine(samples: readonly Sample[], line: number, stage: Stage): Sample[] {
  if (samples.length === 0) return [];
  const { gs } = stage;
  const base = samples.reduce((sum, { y }) => sum + y, 0) / samples.length;
  let best: { cost: number; y: number; corridor: Corridor; knots: Knot[] } | null = null;
  for (const height of STEADY_HEIGHTS) {
    const y = base + height * gs;
    const corridor = corridorAt(y, samples, line, stage);
    const knots = tautString(corridor);
    const travel = knots.reduce((sum, { x }, i) => sum + Math.abs(x - (knots[i - 1]?.x ?? x)), 0);
    const cost =
      corridor.misses * 1000 +
      (knots.length - 1) * 12 +
      travel * 0.25 +
      Math.abs(height) * gs * 0.25;
    if (!best || cost < best.cost) best = { cost, y, corridor, knots };
  }
  if (!best) return [];
  const { y, corridor, knots } = best;
  const xs = eased(along(knots, samples.length), corridor);
  samples.forEach((sample, i) => {
    sample.x = xs[i] ?? sample.x;
    sample.y = y;
  });
  return corridor.bad.flatMap((i) => samples[i] ?? []);
}

const { shoulder, reachMax, reachFold } = MOXEL_WRITE_RIG;

function corridorAt(
  y: number,
  samples: readonly Sample[],
  line: number,
  { gs, ink }: Stage,
): Corridor {
  const corridor: Corridor = { left: [], right: [], misses: 0, bad: [] };
  const laid = ink.of(line);
  let [next, held] = [0, -Infinity];
  samples.forEach(({ ms, nib }, i) => {
    const dy = (nib.y - y) / gs + MOXEL_NIB.y - shoulder.y;
    const reach = reachMax - 1 + (nib.down ? 0 : LIFT_REACH);
    const pivot = (from: number) => {
      const across = Math.sqrt(Math.max(0, from * from - dy * dy));
      return nib.x + (across - shoulder.x + MOXEL_NIB.x) * gs;
    };
    let [left, right] = [pivot(reachFold + 1), pivot(reach)];
    if (reach * reach < dy * dy) corridor.misses++;

    for (let point = laid[next]; point && point.t <= ms; point = laid[++next]) {
      const row = (point.y - y) / gs + MOXEL_NIB.y;
      const [first] = bodySpans(row, point.w / 2 / gs + MARGIN);
      if (first) held = Math.max(held, point.x - (first[0] - MOXEL_NIB.x) * gs + 0.5);
    }
    if (held > right) {
      corridor.misses += (held - right) / gs;
      corridor.bad.push(i);
      left = right;
    } else left = Math.max(left, held);
    corridor.left.push(left);
    corridor.right.push(right);
  });
  return corridor;
}

/** The shortest way through the corridor, as its corners. */
function tautString(corridor: Corridor): Knot[] {
  const last = corridor.left.length - 1;
  const start: Knot = { i: 0, x: restingPlace(corridor, 0, 1) };
  if (last <= 0) return [start];
  const end: Knot = { i: last, x: restingPlace(corridor, last, -1) };
  const knots = [start];
  for (let apex = start; apex.i < last;) {
    const corner = nextCorner(apex, end, corridor);
    knots.push(corner);
    apex = corner;
  }
  return knots;
}

function nextCorner(apex: Knot, end: Knot, { left, right }: Corridor): Knot {
  let upper = { slope: Infinity, i: end.i };
  let lower = { slope: -Infinity, i: end.i };
  for (let i = apex.i + 1; i <= end.i; i++) {
    const isEnd = i === end.i;
    const [least, most] = isEnd ? [end.x, end.x] : [left[i] ?? 0, right[i] ?? 0];
    const [toLeast, toMost] = [least, most].map((x) => (x - apex.x) / (i - apex.i));
    if (toLeast === undefined || toMost === undefined) break;
    if (toLeast > upper.slope) return { i: upper.i, x: right[upper.i] ?? apex.x };
    if (toMost < lower.slope) return { i: lower.i, x: left[lower.i] ?? apex.x };
    if (toMost <= upper.slope) upper = { slope: toMost, i };
    if (toLeast >= lower.slope) lower = { slope: toLeast, i };
  }
  return end;
}

/** The middle of what the samples from an end onward, as many as can, have in common. */
function restingPlace({ left, right }: Corridor, from: number, way: 1 | -1): number {
  let [least, most] = [left[from] ?? 0, right[from] ?? 0];
  const stop = way === 1 ? left.length - 1 : 0;
  for (let i = from + way; i !== stop && i >= 0 && i < left.length; i += way) {
    const [a, b] = [Math.max(least, left[i] ?? 0), Math.min(most, right[i] ?? 0)];
    if (a > b) break;
    [least, most] = [a, b];
  }
  return (least + most) / 2;
}

function along(knots: readonly Knot[], length: number): number[] {
  let at = 0;
  return Array.from({ length }, (_, i) => {
    while (at < knots.length - 2 && (knots[at + 1]?.i ?? 0) < i) at++;
    const [a, b] = [knots[at], knots[at + 1] ?? knots[at]];
    if (!a || !b || b.i === a.i) return a?.x ?? 0;
    return a.x + ((b.x - a.x) * (i - a.i)) / (b.i - a.i);
  });
}

/** Rounds the corners of Moxel's way, and again where the corridor cut them. */
function eased(xs: number[], { left, right }: Corridor): number[] {
  let way = xs;
  for (let round = 0; round < 4; round++) {
    const deviation = STEADY_EASE / DT / (round === 0 ? 1 : 2);
    way = gauss(way, deviation).map((x, i) => clamp(x, left[i] ?? x, right[i] ?? x));
  }
  return way;
}

/** Each value becomes the weighted mean of its neighbours; the ends stand in for what lies past them. */
export function gauss(values: readonly number[], deviation: number): number[] {
  if (!(deviation > 0) || values.length < 3) return [...values];
  const reach = Math.ceil(3 * deviation);
  const weights = Array.from({ length: 2 * reach + 1 }, (_, j) =>
    Math.exp(-((j - reach) ** 2) / (2 * deviation * deviation)),
  );
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  const last = values.length - 1;
  return values.map((_, i) => {
    const sum = weights.reduce(
      (so, weight, j) => so + weight * (values[clamp(i + j - reach, 0, last)] ?? 0),
      0,
    );
    return sum / total;
  });
}
