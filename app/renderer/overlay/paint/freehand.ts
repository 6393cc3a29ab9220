/**
 * NAME     freehand: a smooth, hand-drawn stroke through given points
 * PURPOSE  A free line leans and trembles a little, and the same seed always draws the same line.
 * SCOPE    Exports catmullRomSample and freehandStroke. Pure; native pixels.
 */
import { clamp, type Pair, usablePoints } from "#page/lib/common/geometry.ts";
import { seededRandom } from "#page/lib/moxel/ink/hand-drawn.ts";
import { positiveOr } from "../geometry/boxes.ts";
import { segmentsOf } from "../geometry/shape-boxes.ts";

const SAMPLES_PER_SEGMENT = 10;
/** A stroke that ends this near its start is closed. */
const CLOSE_PX = 8;

export function catmullRomSample(
  corners: readonly Pair[],
  samplesPerSeg = SAMPLES_PER_SEGMENT,
  closePx = CLOSE_PX,
): Pair[] {
  const points = usablePoints(corners);
  const [first, last] = [points[0], points.at(-1)];
  if (points.length < 2 || !first || !last) return points;
  const samples = Math.max(1, Math.trunc(samplesPerSeg) || SAMPLES_PER_SEGMENT);
  const gap = lengthOf([first, last]);
  const isClosed = points.length >= 3 && gap <= positiveOr(closePx, CLOSE_PX);
  const controls = isClosed && gap === 0 ? points.slice(0, -1) : points;
  const count = controls.length;
  const control = (i: number, axis: 0 | 1) =>
    controls[isClosed ? (i + count) % count : clamp(i, 0, count - 1)]?.[axis] ?? 0;

  const run: Pair[] = [];
  for (let s = 0; s < (isClosed ? count : count - 1); s++) {
    for (let i = 0; i < samples; i++) {
      const t = i / samples;
      const at = (axis: 0 | 1) => {
        const [p0 = 0, p1 = 0, p2 = 0, p3 = 0] = [-1, 0, 1, 2].map((j) => control(s + j, axis));
        const square = 2 * p0 - 5 * p1 + 4 * p2 - p3;
        const cube = 3 * p1 - p0 - 3 * p2 + p3;
        return 0.5 * (2 * p1 + (p2 - p0) * t + square * t ** 2 + cube * t ** 3);
      };
      run.push([at(0), at(1)]);
    }
  }
  return [...run, isClosed ? first : last];
}

export interface FreehandOptions {
  roughness?: number;
  seed?: number;
  k?: number;
}

/** The end points stay exactly where they were given. */
export function freehandStroke(corners: readonly Pair[], options: FreehandOptions = {}): Pair[] {
  const { roughness = 0.035, seed = 1, k } = options;
  const points = usablePoints(corners);
  if (points.length < 2) return points;
  const random = seededRandom(seed);
  const shaken = (run: readonly Pair[], by: number) =>
    run.map(([x, y], i): Pair => {
      if (i === 0 || i === run.length - 1) return [x, y];
      return [x + (random() - 0.5) * 2 * by, y + (random() - 0.5) * 2 * by];
    });
  const segments = segmentsOf(points);
  const mean = segments.reduce((sum, segment) => sum + lengthOf(segment), 0) / segments.length;
  const leaning = shaken(points, roughness * mean * 1.5);
  const smooth = catmullRomSample(leaning, SAMPLES_PER_SEGMENT, CLOSE_PX * positiveOr(k, 1));
  return shaken(smooth, roughness * (mean / SAMPLES_PER_SEGMENT) * 0.6);
}

function lengthOf([a, b]: readonly [Pair, Pair]): number {
  return Math.hypot(b[0] - a[0], b[1] - a[1]);
}
