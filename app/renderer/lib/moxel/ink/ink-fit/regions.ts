/**
 * NAME     regions: what a drawn shape encloses, and where its line runs
 * PURPOSE  The words a shape means and the words its ink would touch are found in one way.
 * SCOPE    regionOf and fractionInside; markLinePoints, wordHits and the tests between two lines
 */
import type { Point } from "../../script/beats/beat.ts";
import {
  boxesIntersect,
  boxOf,
  clamp,
  growBox,
  okBox,
  usablePoints,
  type Box,
} from "#page/lib/common/geometry.ts";
import { type MarkBeat, roundRect } from "../mark-kit/index.ts";

export interface Region {
  box: Box;
  inside: (x: number, y: number) => boolean;
}

/** A path that ends within this share of its size from its start is a loop. */
const LOOP_GAP = 0.2;

/** Null for what encloses nothing. */
export function regionOf(beat: MarkBeat): Region | null {
  const points = usablePoints(beat.coords);
  const round = roundOf(beat, points);
  if (round) {
    const { cx, cy, rx, ry } = round;
    return {
      box: { x: cx - rx, y: cy - ry, w: 2 * rx, h: 2 * ry },
      inside: (x, y) => ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 <= 1,
    };
  }
  if (beat.shape === "rect") {
    const box = points.length >= 2 ? boxOf(points.slice(0, 2)) : null;
    if (!box) return null;
    const { x: left, y: top, w, h } = box;
    return {
      box,
      inside: (x, y) => x >= left && x <= left + w && y >= top && y <= top + h,
    };
  }
  if ((beat.shape !== "polygon" && beat.shape !== "path") || points.length < 3) return null;
  const box = boxOf(points);
  const [first, last] = [points[0], points.at(-1)];
  if (!box || !first || !last) return null;
  const gap = Math.hypot(last[0] - first[0], last[1] - first[1]);
  if (beat.shape === "path" && gap > LOOP_GAP * Math.hypot(box.w, box.h)) return null;
  return { box, inside: (x, y) => isWithin(points, x, y) };
}

/** Even-odd, the closing edge included. */
function isWithin(points: readonly Point[], x: number, y: number): boolean {
  let isIn = false;
  let from = points.at(-1);
  for (const to of points) {
    if (from && from[1] > y !== to[1] > y) {
      const crossing = from[0] + ((to[0] - from[0]) * (y - from[1])) / (to[1] - from[1]);
      if (x < crossing) isIn = !isIn;
    }
    from = to;
  }
  return isIn;
}

/** A circle or an ellipse of real size. */
function roundOf({ shape }: MarkBeat, [centre, second]: readonly Point[]) {
  if ((shape !== "circle" && shape !== "ellipse") || !centre || !second) return null;
  const [cx, cy] = centre;
  const r = Math.hypot(second[0] - cx, second[1] - cy);
  const [rx, ry] = shape === "circle" ? [r, r] : second;
  return rx > 0 && ry > 0 ? { cx, cy, rx, ry } : null;
}

const GRID = { across: 12, down: 4 };

/** The share of a word that lies in a region. */
export function fractionInside({ x, y, w, h }: Box, { inside }: Region): number {
  let count = 0;
  for (let i = 0; i < GRID.across; i++)
    for (let j = 0; j < GRID.down; j++)
      if (inside(x + (w * (i + 0.5)) / GRID.across, y + (h * (j + 0.5)) / GRID.down)) count++;
  return count / (GRID.across * GRID.down);
}

/** A mark's painted line; a ring as 96 points, anything else with a point every 4 pixels or so. */
export function markLinePoints(beat: MarkBeat | null | undefined): Point[] {
  if (!beat) return [];
  if (beat.shape === "group") return (beat.parts ?? []).flatMap((part) => markLinePoints(part));
  const points = usablePoints(beat.coords);
  const round = roundOf(beat, points);
  if (round) {
    return Array.from({ length: 96 }, (_, i): Point => {
      const angle = (2 * Math.PI * i) / 96;
      return [round.cx + round.rx * Math.cos(angle), round.cy + round.ry * Math.sin(angle)];
    });
  }
  if (beat.shape === "circle" || beat.shape === "ellipse") return points.slice(0, 1);
  if (beat.shape !== "rect" || points.length < 2) return dense(points);
  const box = boxOf(points.slice(0, 2));
  if (!box) return [];
  const { x, y, w, h } = box;
  const { rx = 0 } = beat;
  const radius = rx > 0 ? rx : Math.min(w, h) / 2;
  return dense(roundRect(x, y, x + w, y + h, radius));
}

export function lineBox(mark: MarkBeat | null): Box | null {
  return boxOf(markLinePoints(mark));
}

function dense(points: readonly Point[]): Point[] {
  const run = points.slice(1).flatMap((to, i): Point[] => {
    const from = points[i] ?? to;
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
    const n = Math.max(1, Math.ceil(Math.hypot(dx, dy) / 4));
    return Array.from({ length: n }, (_, j) => [from[0] + (dx * j) / n, from[1] + (dy * j) / n]);
  });
  return [...run, ...points.slice(-1)];
}

export interface DriftOptions {
  /** A loop drifts as it is drawn: its line may lie off by this share of its distance from its centre. */
  centre?: { x: number; y: number } | null;
  drift?: number;
}

/** The places, in the list, of the words that a line of that half width touches. */
export function wordHits(
  points: readonly Point[],
  words: readonly Box[],
  half: number,
  { centre, drift = 0 }: DriftOptions = {},
): number[] {
  const reachAt = ([x, y]: Point) =>
    centre && drift > 0 ? half + drift * Math.hypot(x - centre.x, y - centre.y) : half;
  const widest = Math.max(0, ...points.map(reachAt));
  const box = boxOf(points);
  if (!box) return [];
  const near = growBox(box, widest + 1);
  const strips = stripsOf(points);
  return words.flatMap((word, at) => {
    if (!okBox(word) || !boxesIntersect(near, growBox(word, 0.5))) return [];
    const { x, y, w, h } = word;
    const isOn = (point: Point) => {
      const [px, py] = point;
      const reach = reachAt(point);
      return px >= x - reach && px <= x + w + reach && py >= y - reach && py <= y + h + reach;
    };
    const last = Math.floor((y + h + widest) / STRIP);
    for (let strip = Math.floor((y - widest) / STRIP); strip <= last; strip++) {
      if (strips.get(strip)?.some(isOn)) return [at];
    }
    return [];
  });
}

const STRIP = 16;

/** The points by the strip of the page they lie in: each word looks only at those level with it. */
function stripsOf(points: readonly Point[]): Map<number, Point[]> {
  const strips = new Map<number, Point[]>();
  for (const point of points) {
    const strip = Math.floor(point[1] / STRIP);
    const there = strips.get(strip);
    if (there) there.push(point);
    else strips.set(strip, [point]);
  }
  return strips;
}

/** Whether some point of the one line lies within `by` of some point of the other. */
export function IFnear(a: readonly Point[], b: readonly Point[], by: number): boolean {
  const [boxA, boxB] = [boxOf(a), boxOf(b)];
  if (!boxA || !boxB || !boxesIntersect(growBox(boxA, by + 1), growBox(boxB, 1))) return false;
  return a.some(([x, y]) => b.some(([u, v]) => Math.hypot(x - u, y - v) <= by));
}

/** Where a loop's drift starts from; null for what does not drift. */
export function centreOf(beat: MarkBeat): { x: number; y: number } | null {
  if (beat.__loop) return beat.__loop;
  const [a, b] = usablePoints(beat.coords);
  if (!a) return null;
  if (beat.shape === "circle" || beat.shape === "ellipse") return { x: a[0], y: a[1] };
  return beat.shape === "rect" && b ? { x: (a[0] + b[0]) / 2, y: (a[1] + b[1]) / 2 } : null;
}

/** The shortest way between two boxes that do not meet. */
export function apartOf(a: Box, b: Box): number {
  const across = Math.max(0, a.x - (b.x + b.w), b.x - (a.x + a.w));
  const down = Math.max(0, a.y - (b.y + b.h), b.y - (a.y + a.h));
  return Math.hypot(across, down);
}

export function roundRectPts({ x, y, w, h }: Box, r: number): Point[] {
  const rr = clamp(r, 0, Math.min(w, h) / 2);
  const edge = (from: Point, to: Point): Point[] => {
    const n = Math.max(1, Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / 4));
    return Array.from({ length: n }, (_, i) => [
      from[0] + ((to[0] - from[0]) * i) / n,
      from[1] + ((to[1] - from[1]) * i) / n,
    ]);
  };
  const arc = (cx: number, cy: number, start: number): Point[] => {
    const n = Math.max(2, Math.ceil(((Math.PI / 2) * rr) / 4));
    return Array.from({ length: n }, (_, i) => {
      const angle = (start * Math.PI) / 180 + ((Math.PI / 2) * i) / n;
      return [cx + rr * Math.cos(angle), cy + rr * Math.sin(angle)];
    });
  };
  const [right, bottom] = [x + w, y + h];
  return [
    ...edge([x + rr, y], [right - rr, y]),
    ...arc(right - rr, y + rr, -90),
    ...edge([right, y + rr], [right, bottom - rr]),
    ...arc(right - rr, bottom - rr, 0),
    ...edge([right - rr, bottom], [x + rr, bottom]),
    ...arc(x + rr, bottom - rr, 90),
    ...edge([x, bottom - rr], [x, y + rr]),
    ...arc(x + rr, y + rr, 180),
    [x + rr, y],
  ];
}
