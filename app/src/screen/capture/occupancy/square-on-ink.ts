/**
 * NAME     square-on-ink: aligns the base of a drawn square with the page's own line
 * PURPOSE  A model estimates corners from a small screenshot and misses a triangle's side slightly;
 *          the drawing must not.
 * SCOPE    squareOnInk; pure. Points are pixels of the frame
 */
import { luminance } from "./grid.ts";

type Spot = readonly [x: number, y: number];

export interface InkBase {
  p1: Spot;
  p2: Spot;
  /** Both ends lie on the page's line now. */
  moved: boolean;
  /** The side of the base on which the figure lies, as the sign of a turn from p1 to p2; 0 when the page doesn't show it. */
  inside: -1 | 0 | 1;
}

/** Minimum luminance difference between a line and the page. */
const CONTRAST = 24;
const LEAST_LENGTH = 16;
/** How far a corner may be off: a share of the base, within limits in pixels. */
const REACH = { share: 0.15, least: 6, most: 28 };
const SAMPLES = 24;
const ON_LINE_SHARE = 0.85;
/** The distance from a line at which the background is sampled. */
const BESIDE = 4;

const INK_OFFSETS = Array.from({ length: 2 * BESIDE + 1 }, (_, i) => i - BESIDE);

type Light = (x: number, y: number) => number;

export function squareOnInk(
  bmp: Uint8Array,
  width: number,
  height: number,
  p1: Spot,
  p2: Spot,
): InkBase | null {
  const length = Math.hypot(p2[0] - p1[0], p2[1] - p1[1]);
  if (!(length >= LEAST_LENGTH) || bmp.length < width * height * 4) return null;
  const light: Light = (x, y) => {
    const [column, row] = [Math.round(x), Math.round(y)];
    if (column < 0 || row < 0 || column >= width || row >= height) return NaN;
    return luminance(bmp, (row * width + column) * 4);
  };
  const reach = Math.min(REACH.most, Math.max(REACH.least, length * REACH.share));
  const line = nearestLine(light, p1, p2, reach);
  if (!line) return null;
  const [q1, q2] = [
    endOfLine(light, line[1], line[0], reach),
    endOfLine(light, line[0], line[1], reach),
  ];
  return { p1: q1, p2: q2, moved: true, inside: figureSide(light, q1, q2) };
}

/** Shifts either end across the base, and keeps the least shift that lies on a line. */
function nearestLine(light: Light, p1: Spot, p2: Spot, reach: number): [Spot, Spot] | null {
  const [, across] = axes(p1, p2);
  let best: [Spot, Spot] | null = null;
  let bestScore = ON_LINE_SHARE;
  for (let a = -reach; a <= reach; a++)
    for (let b = -reach; b <= reach; b++) {
      const [from, to] = [shift(p1, across, a), shift(p2, across, b)];
      const score = onLine(light, from, to, across) - (Math.abs(a) + Math.abs(b)) * 0.001;
      if (score <= bestScore) continue;
      bestScore = score;
      best = [from, to];
    }
  return best && centred(light, best, across);
}

/** The search stops anywhere within a line's width: this fits the ends to its middle. */
function centred(light: Light, [from, to]: [Spot, Spot], across: Spot): [Spot, Spot] {
  const offsets: Spot[] = [];
  for (let i = 0; i < SAMPLES; i++) {
    const t = (i + 0.5) / SAMPLES;
    const at = between(from, to, t);
    const ink = INK_OFFSETS.filter((by) => isInk(light, shift(at, across, by), across));
    if (ink.length) offsets.push([t, ink.reduce((sum, by) => sum + by, 0) / ink.length]);
  }
  const mean = (of: (spot: Spot) => number) =>
    offsets.reduce((sum, spot) => sum + of(spot), 0) / offsets.length;
  const [t, by] = [mean((spot) => spot[0]), mean((spot) => spot[1])];
  const slope = mean((spot) => (spot[0] - t) * (spot[1] - by)) / mean((spot) => (spot[0] - t) ** 2);
  return [shift(from, across, by - slope * t), shift(to, across, by + slope * (1 - t))];
}

/** The share of places between two points that lie on a line or on a surface's rim. */
function onLine(light: Light, from: Spot, to: Spot, across: Spot): number {
  let hits = 0;
  for (let i = 0; i < SAMPLES; i++) {
    const at = between(from, to, (i + 0.5) / SAMPLES);
    if (isInk(light, at, across)) hits++;
    else if (i - hits > SAMPLES * (1 - ON_LINE_SHARE)) return 0;
  }
  return hits / SAMPLES;
}

function isInk(light: Light, at: Spot, across: Spot): boolean {
  const here = light(...at);
  const one = here - light(...shift(at, across, BESIDE));
  const other = here - light(...shift(at, across, -BESIDE));
  if (Math.min(Math.abs(one), Math.abs(other)) >= CONTRAST && one > 0 === other > 0) return true;
  return Math.abs(light(...shift(at, across, 1)) - light(...shift(at, across, -1))) >= CONTRAST;
}

/** Where the line from `start` through `end` stops, if that is near; else `end`. */
function endOfLine(light: Light, start: Spot, end: Spot, reach: number): Spot {
  const [along, across] = axes(start, end);
  const isOn = (by: number) => isInk(light, shift(end, along, by), across);
  for (let by = -reach; by <= reach; by++)
    if (!isOn(by) && !isOn(by + 1) && !isOn(by + 2)) return shift(end, along, by - 1);
  return end;
}

/** Finds the figure's side by tracing its other edges from the base's ends, in both directions. */
function figureSide(light: Light, p1: Spot, p2: Spot): -1 | 0 | 1 {
  const [left, right] = [followed(light, p1, p2, 1), followed(light, p1, p2, -1)];
  const [more, less] = [Math.max(left, right), Math.min(left, right)];
  if (more < 1 || less > more / 2) return 0;
  return left > right ? 1 : -1;
}

/** How far both of the other sides can be followed, 0 to 2. */
function followed(light: Light, p1: Spot, p2: Spot, side: 1 | -1): number {
  const [along, across] = axes(p1, p2);
  const length = Math.hypot(p2[0] - p1[0], p2[1] - p1[1]);
  const far = Math.min(40, length * 0.4);
  const ends = [0, length].map((at) => ({ at, reached: BESIDE, lost: false }));
  for (let away = BESIDE + 2; away <= far; away += 2) {
    const row = (x: number) => light(...shift(shift(p1, along, x), across, away * side));
    const page = median(Array.from({ length: 21 }, (_, i) => row((length * i) / 20)));
    for (const end of ends) {
      const steps = away === BESIDE + 2 ? 3 * away : 7; // a 20° slant shifts this much per step
      const found = end.lost ? null : nearestInk(row, end.at, steps, page);
      if (found === null) end.lost = true;
      else Object.assign(end, { at: found, reached: away });
    }
  }
  return ends.reduce((sum, { reached }) => sum + (reached - BESIDE) / (far - BESIDE), 0);
}

function nearestInk(row: (x: number) => number, at: number, reach: number, page: number) {
  for (let off = 0; off <= reach; off++)
    for (const x of [at + off, at - off]) if (Math.abs(row(x) - page) >= CONTRAST) return x;
  return null;
}

/** The upper middle value for an even count. Sorts `values` in place. */
function median(values: number[]): number {
  return values.sort((a, b) => a - b)[values.length >> 1] ?? 0;
}

/** One step along the base, and one across it, to the side that counts as positive. */
function axes([x1, y1]: Spot, [x2, y2]: Spot): [along: Spot, across: Spot] {
  const length = Math.hypot(x2 - x1, y2 - y1);
  const [x, y] = [(x2 - x1) / length, (y2 - y1) / length];
  return [
    [x, y],
    [-y, x],
  ];
}

function shift([x, y]: Spot, [dx, dy]: Spot, by: number): Spot {
  return [x + dx * by, y + dy * by];
}

function between([x1, y1]: Spot, [x2, y2]: Spot, share: number): Spot {
  return [x1 + (x2 - x1) * share, y1 + (y2 - y1) * share];
}
