/**
 * NAME     hand-drawn: straight geometry as strokes that look drawn by hand
 * PURPOSE  Lines wobble a little, and wobble the same way when a scene is repainted.
 * SCOPE    seededRandom, the sketch functions and the two ways to write points as path data
 */
import type { Point } from "../script/beats/beat.ts";
import { clamp, usablePoints } from "../../common/geometry.ts";

export interface SketchOptions {
  /** How many pieces the stroke is cut into. */
  segments?: number;
  /** The size of the wobble; 0 draws it straight. */
  roughness?: number;
  seed?: number;
}

export interface ArrowOptions extends SketchOptions {
  /** The length of each barb. */
  headSize?: number;
}

/** The mulberry32 generator: numbers in [0, 1), the same ones for the same seed. */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = state;
    t = Math.imul(t ^ (t >>> 15), t | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

/** From end to end in `segments` pieces; only the points between are pushed aside. */
export function sketchLine(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  options: SketchOptions = {},
): Point[] {
  const segments = Math.max(2, Math.floor(options.segments || 8));
  const roughness = clamp(options.roughness ?? 0.06, 0, 0.5);
  const random = seededRandom(options.seed ?? 1);
  const [dx, dy] = [x2 - x1, y2 - y1];
  const length = Math.hypot(dx, dy) || 1;
  const points: Point[] = [[x1, y1]];
  for (let i = 1; i < segments; i++) {
    const t = i / segments;
    const aside = (random() - 0.5) * 2 * roughness * (length / segments) * 3;
    points.push([x1 + dx * t - (dy / length) * aside, y1 + dy * t + (dx / length) * aside]);
  }
  points.push([x2, y2]);
  return points;
}

/** A closed ring of a slightly wandering radius; its last point repeats the first. */
export function sketchCircle(
  cx: number,
  cy: number,
  radius: number,
  options: SketchOptions = {},
): Point[] {
  const segments = Math.max(8, Math.floor(options.segments || 32));
  const roughness = clamp(options.roughness ?? 0.04, 0, 0.3);
  const random = seededRandom(options.seed ?? 1);
  const points: Point[] = [];
  for (let i = 0; i < segments; i++) {
    const angle = (i / segments) * 2 * Math.PI;
    const r = radius + (random() - 0.5) * 2 * roughness * radius;
    points.push([cx + Math.cos(angle) * r, cy + Math.sin(angle) * r]);
  }
  const [first] = points;
  if (first) points.push([...first]);
  return points;
}

/** A shaft, and two calmer barbs that share one wobble. */
export function sketchArrow(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  options: ArrowOptions = {},
): { shaft: Point[]; headLeft: Point[]; headRight: Point[] } {
  const size = options.headSize || 12;
  const heading = Math.atan2(y2 - y1, x2 - x1);
  const soft: SketchOptions = {
    ...options,
    roughness: clamp(0.6 * (options.roughness ?? 0.06), 0, 0.5),
    seed: ((options.seed ?? 1) ^ 0x9e3779b9) >>> 0,
  };
  const barb = (angle: number) =>
    sketchLine(x2, y2, x2 + Math.cos(angle) * size, y2 + Math.sin(angle) * size, soft);
  return {
    shaft: sketchLine(x1, y1, x2, y2, options),
    headLeft: barb(heading + 0.8 * Math.PI),
    headRight: barb(heading - 0.8 * Math.PI),
  };
}

export function pointsToPath(points: readonly Point[], close = false): string {
  const places = points.map(([x, y]) => `${x.toFixed(2)} ${y.toFixed(2)}`);
  return places.length > 0 ? `M ${places.join(" L ")}${close ? " Z" : ""}` : "";
}

/** A smooth curve through the points, so that a ring shows no facets. */
export function smoothPath(points: readonly Point[], close = false): string {
  const usable = usablePoints(points);
  if (usable.length < 3) return pointsToPath(usable, close);
  const [first, last] = [usable[0], usable.at(-1)];
  const repeats = first?.[0] === last?.[0] && first?.[1] === last?.[1];
  if (close && usable.length > 3 && repeats) usable.pop();

  const n = usable.length;
  const at = (i: number): Point => usable[close ? (i + n) % n : clamp(i, 0, n - 1)] ?? [0, 0];
  let path = pointsToPath([at(0)]);
  for (let i = 0; i < (close ? n : n - 1); i++) {
    const [p0, p1, p2, p3] = [at(i - 1), at(i), at(i + 1), at(i + 2)];
    const curve = [
      p1[0] + (p2[0] - p0[0]) / 6,
      p1[1] + (p2[1] - p0[1]) / 6,
      p2[0] - (p3[0] - p1[0]) / 6,
      p2[1] - (p3[1] - p1[1]) / 6,
      p2[0],
      p2[1],
    ];
    path += ` C ${curve.map((value) => value.toFixed(2)).join(" ")}`;
  }
  return close ? `${path} Z` : path;
}
