/**
 * NAME     hand-runs: the lines of a mark, as a hand would draw them
 * PURPOSE  A ring runs on past its start, a line wanders a little, and the same seed always draws
 *          the same one.
 * SCOPE    handMarkRuns, runPath; native pixels
 */
import type { Point } from "../../script/beats/beat.ts";
import { boxOf, clamp, usablePoints } from "#page/lib/common/geometry.ts";
import { pointsToPath, sketchLine, smoothPath } from "../hand-drawn.ts";
import { roundRect } from "./build.ts";
import type { MarkBeat } from "./mark.ts";

type Random = () => number;

/** Strokes as lists of points; none for a beat that cannot be drawn. `k`: native pixels per point. */
export function handMarkRuns(beat: MarkBeat, seed: number, k = 1): Point[][] {
  const points = usablePoints(beat.coords);
  const [a, b] = points;
  if (!a || !b) return [];
  let state = seed >>> 0 || 1;
  const random: Random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 4294967296;
  };
  switch (beat.shape) {
    case "circle": {
      const r = Math.hypot(b[0] - a[0], b[1] - a[1]);
      return loop(a, r, r, random);
    }
    case "ellipse":
      return loop(a, b[0], b[1], random);
    case "rect":
      return softBox(a, b, { rx: beat.rx ?? 0, k, random });
    case "path":
    case "arrow": {
      if (beat.__loop) return [liftedOff(points, beat.__loop, k)];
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
      return [sides(points, seed)];
    case "polygon":
      return points.length >= 3 ? [sides([...points, a], seed)] : [];
    case "curve":
    case "sketch":
    case "dot":
    case "spot":
    case "group":
      return [];
  }
}

/** A run as path data: straight pieces keep their corners, anything else flows. */
export function runPath({ shape }: MarkBeat, run: readonly Point[]): string {
  return shape === "line" || shape === "polygon" ? pointsToPath(run) : smoothPath(run);
}

function sides(corners: readonly Point[], seed: number): Point[] {
  return corners.slice(1).flatMap((to, i) => {
    const from = corners[i] ?? to;
    return sketchLine(...from, ...to, { segments: 6, roughness: 0.006, seed: seed * 31 + i });
  });
}

/** A little over one turn, its radius growing a touch, so that the ends never meet. */
function loop([cx, cy]: Point, rx: number, ry: number, random: Random): Point[][] {
  if (!(rx > 0 && ry > 0)) return [];
  const [start, phase] = [random() * 2 * Math.PI, random() * 2 * Math.PI];
  const run: Point[] = [];
  for (let i = 0; i <= 56 * 1.06; i++) {
    const t = i / 56;
    const angle = start + 2 * Math.PI * t;
    const factor = 1 + 0.035 * (t - 0.5) + 0.006 * Math.sin(2 * angle + phase);
    run.push([cx + Math.cos(angle) * rx * factor, cy + Math.sin(angle) * ry * factor]);
  }
  return [run];
}

/** The share of a loose loop that runs on past its start. */
const RUN_ON = 0.06;

/** The hand lifts off as it passes its start, by no more than the drift that a fitted loop was given room for. */
function liftedOff(points: readonly Point[], centre: { x: number; y: number }, k: number): Point[] {
  const last = points.length - 1;
  const start = last / (1 + RUN_ON);
  return points.map(([x, y], i) => {
    const most = Math.min(2.5 * k, 0.024 * Math.hypot(x - centre.x, y - centre.y));
    return [x, y - most * Math.max(0, (i - start) / (last - start))];
  });
}

interface SoftBox {
  rx: number;
  k: number;
  random: Random;
}

function softBox(a: Point, b: Point, { rx, k, random }: SoftBox): Point[][] {
  const box = boxOf([a, b]);
  if (!box || !(box.w > 0 && box.h > 0)) return [];
  const { x, y, w, h } = box;
  const outline = roundRect(x, y, x + w, y + h, rx > 0 ? rx : Math.min(w, h) / 2);
  const run = wandering(divided(outline, 12 * k), k, random);

  // the hand lifts off as it passes its start
  const past = clamp(Math.round(run.length * 0.05), 2, 8);
  const lift = Math.min(4 * k, Math.min(w, h) * 0.09);
  const runOn = run
    .slice(0, past + 1)
    .map(([px, py], i): Point => [px + (lift / 3) * (i / past), py - lift * (i / past)]);
  return [[...run, ...runOn]];
}

/** Without its last point, which a closed outline repeats. */
function divided(outline: readonly Point[], stride: number): Point[] {
  return outline.slice(1).flatMap(([x, y], i): Point[] => {
    const [fromX, fromY] = outline[i] ?? [x, y];
    const steps = Math.max(1, Math.round(Math.hypot(x - fromX, y - fromY) / stride));
    return Array.from({ length: steps }, (_, step) => {
      const t = step / steps;
      return [fromX + (x - fromX) * t, fromY + (y - fromY) * t];
    });
  });
}

/** How far a sure hand strays from its way, and over which lengths, in points. */
const STRAY = { most: 0.7, long: 170, short: 64 };

function wandering(run: readonly Point[], k: number, random: Random): Point[] {
  const turn = 2 * Math.PI;
  const [long, short] = [random() * turn, random() * turn];
  let length = 0;
  return run.map(([x, y], i): Point => {
    const [beforeX, beforeY] = run[i - 1] ?? [x, y];
    const [afterX, afterY] = run[i + 1] ?? [x, y];
    length += Math.hypot(x - beforeX, y - beforeY) / k;
    const [dx, dy] = [afterX - beforeX, afterY - beforeY];
    const step = Math.hypot(dx, dy) || 1;
    const aside =
      STRAY.most *
      k *
      (0.65 * Math.sin(long + (turn * length) / STRAY.long) +
        0.35 * Math.sin(short + (turn * length) / STRAY.short));
    return [x - (dy / step) * aside, y + (dx / step) * aside];
  });
}
