/**
 * NAME     hand-marks: the lines of a mark, as a hand would draw them
 * PURPOSE  a ring runs on past its start, a line wanders a little, and the same seed always draws the same one
 * SCOPE    handMarkRuns, roundRect; native pixels
 */
import type { Point } from "#page/lib/moxel/beats/beat.ts";
import { sketchLine } from "#page/lib/moxel/hand-drawn.ts";
import { boxOf } from "../coordinates.ts";
import type { InkBeat } from "../scene/layer.ts";

type Random = () => number;

/** Strokes as lists of points; none for a beat that cannot be drawn. `k`: native pixels per point. */
export function handMarkRuns(beat: InkBeat, seed: number, k = 1): Point[][] {
  const points = beat.coords.filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y));
  const [a, b] = points;
  if (!a || !b) return [];
  let state = seed >>> 0 || 1;
  const random: Random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 4294967296;
  };
  const wobble = (by: number) => (random() - 0.5) * 2 * by;
  switch (beat.shape) {
    case "circle": {
      const r = Math.hypot(b[0] - a[0], b[1] - a[1]);
      return loop(a, r, r, random, wobble);
    }
    case "ellipse":
      return loop(a, b[0], b[1], random, wobble);
    case "rect":
      return softBox(a, b, beat.rx ?? 0, (by) => wobble((by * k) / 2), 12 * k);
    case "path":
    case "arrow": {
      if (points.length > 3) return [[...points]];
      const run: Point[] = [];
      points.slice(1).forEach((to, i) => {
        const from = points[i] ?? a;
        state = (Math.imul(state, 7) + 3) >>> 0;
        const line = sketchLine(...from, ...to, { segments: 8, roughness: 0.004, seed: state });
        run.push(...(i === 0 ? line : line.slice(1)));
      });
      return [run];
    }
    case "line":
    case "curve":
    case "polygon":
    case "sketch":
    case "dot":
    case "spot":
    case "group":
      return [];
  }
}

/** A little over one turn, its radius growing a touch, so that the ends never meet. */
function loop(
  [cx, cy]: Point,
  rx: number,
  ry: number,
  random: Random,
  wobble: (by: number) => number,
): Point[][] {
  if (!(rx > 0 && ry > 0)) return [];
  const start = random() * 2 * Math.PI;
  const run: Point[] = [];
  for (let i = 0; i <= 56 * 1.06; i++) {
    const t = i / 56;
    const angle = start + 2 * Math.PI * t;
    const factor = 1 + 0.035 * (t - 0.5) + wobble(0.006);
    run.push([cx + Math.cos(angle) * rx * factor, cy + Math.sin(angle) * ry * factor]);
  }
  return [run];
}

function softBox(
  a: Point,
  b: Point,
  rx: number,
  wobble: (by: number) => number,
  stride: number,
): Point[][] {
  const box = boxOf([a, b]);
  if (!box || !(box.w > 0 && box.h > 0)) return [];
  const radius = Math.min(rx > 0 ? rx : Math.min(box.w, box.h) / 2, box.w / 2, box.h / 2);
  const outline = roundRect(box.x, box.y, box.x + box.w, box.y + box.h, radius);
  const run: Point[] = [];
  outline.slice(1).forEach(([x, y], i) => {
    const [fromX, fromY] = outline[i] ?? [x, y];
    const steps = Math.max(1, Math.round(Math.hypot(x - fromX, y - fromY) / stride));
    for (let step = 0; step < steps; step++) {
      const t = step / steps;
      const along = fromX + (x - fromX) * t + wobble(0.6);
      run.push([along, fromY + (y - fromY) * t + wobble(0.6)]);
    }
  });
  // the hand lifts off as it passes its start
  const past = Math.max(2, Math.round(run.length * 0.05));
  const lift = Math.min(box.w, box.h) * 0.09;
  const runOn = run
    .slice(0, past + 1)
    .map(([x, y], i): Point => [x + (lift / 3) * (i / past), y - lift * (i / past)]);
  return [[...run, ...runOn]];
}

/** A closed outline, clockwise from the top right corner, its first point repeated at the end. */
export function roundRect(x0: number, y0: number, x1: number, y1: number, r: number): Point[] {
  const radius = Math.max(0, Math.min(r, (x1 - x0) / 2, (y1 - y0) / 2));
  const corners = [
    [x1 - radius, y0 + radius, -90],
    [x1 - radius, y1 - radius, 0],
    [x0 + radius, y1 - radius, 90],
    [x0 + radius, y0 + radius, 180],
  ] as const;
  const tenth = (value: number) => Math.round(value * 10) / 10;
  const points = corners.flatMap(([cx, cy, from]) =>
    Array.from({ length: 7 }, (_, i): Point => {
      const angle = ((from + i * 15) * Math.PI) / 180;
      return [tenth(cx + radius * Math.cos(angle)), tenth(cy + radius * Math.sin(angle))];
    }),
  );
  const [first] = points;
  return first ? [...points, first] : points;
}
