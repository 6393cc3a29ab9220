/**
 * NAME     motion: the pace of a human hand
 * PURPOSE  Moxel flies, points and writes as a person moves: fast in the middle, slow into bends,
 *          never quite still.
 * SCOPE    minJerk, fittsMs, flight, penHop, strokeTiming, pathOfPoints; PEN and EYE_LEAD_MS
 * NOTES    Deterministic, with no clock or randomness. Callers pass points, so speeds are on-screen
 *          speeds.
 */
import { lengthOf, type Point as XY } from "#page/lib/common/geometry.ts";

/** The eyes reach a target this long before the flight starts. */
export const EYE_LEAD_MS = 150;

/** Speeds in units per second, lengths in units, times in milliseconds. */
export const PEN = Object.freeze({
  /** Speed at curvature 1 per unit: a bend of radius 10 runs at about 200. */
  K: 92,
  VMAX: 430,
  VMIN: 55,
  /** The pen comes up to speed, and slows to a stop, over this length. */
  RAMP: 16,
  STEP: 1.5,
  /** Curvature is smoothed over this length, so a corner slows the pen before it and after it. */
  SMOOTH: 6,
  LIFT_MS: 70,
  GLYPH_MS: 95,
  WORD_MS: 280,
  SETTLE_MS: 200,
  /** A hop takes this share of the time of a flight toward a target of HOP_W. */
  HOP_SHARE: 0.55,
  HOP_MIN_MS: 70,
  HOP_W: 12,
  HOP_LIFT_PX: 3,
  TREMOR_PX: 0.22,
  TREMOR_HZ: 9.3,
  TREMOR_MOD_HZ: 2.1,
  TREMOR_FADE_MS: 40,
  PACE_MIN: 0.2,
  PACE_MAX: 5,
  MAX_SAMPLES: 8000,
});

/** In the ink libraries `Point` names a script's `[x, y]` pair, so the record form has this name. */
export type Place = XY;

/** A page's vector path, or what `pathOfPoints` makes. */
export interface PathLike {
  getTotalLength(): number;
  getPointAtLength(length: number): Place;
}

export interface StrokeTiming {
  /** The stroke's length. */
  L: number;
  /** Its duration, ms. */
  T: number;
  /** The length drawn and the nib's place, tremor included, `ms` after the pen touched down. */
  at: (ms: number) => Place & { s: number };
}

export interface PenHop {
  T: number;
  D: number;
  /** The place, and the fraction of the time, at `ms`. */
  at: (ms: number) => Place & { u: number };
}

export interface Flight extends PenHop {
  dir: 1 | -1;
  /** The unit direction of travel. */
  ux: number;
  uy: number;
}

/** The position fraction of a smooth move at a time fraction. */
export function minJerk(t: number): number {
  const u = fraction(t);
  return u * u * u * (10 - 15 * u + 6 * u * u);
}

/** How long a person takes to point over a distance `D` at a target of size `W`, ms. */
export function fittsMs(D: number, W: number, a?: number, b?: number): number {
  const distance = Math.max(0, finite(D, 0));
  const size = Math.max(4, finite(W, 0) || 24);
  return finite(a, 110) + finite(b, 125) * Math.log2(distance / size + 1);
}

const FLIGHT_MIN_MS = 260;
/** Up to here the move goes past the target, and from here it comes back to rest on it. */
const PRIMARY_SHARE = 0.88;

export function flight(x0: number, y0: number, x1: number, y1: number, W: number): Flight {
  const { from, to, D, ux, uy } = travel(x0, y0, x1, y1);
  const T = Math.max(FLIGHT_MIN_MS, fittsMs(D, finite(W, 0) || 30));
  const overshoot = D > 0 ? Math.min(6, 0.035 * D) / D : 0;
  const arc = Math.min(46, 0.12 * D) * Math.abs(ux);
  const dir = ux < 0 ? -1 : 1;
  return {
    T,
    D,
    dir,
    ux,
    uy,
    at(ms) {
      const u = fraction(ms / T);
      if (u >= 1) return { ...to, u };
      const isPrimary = u < PRIMARY_SHARE;
      const q = minJerk(u / PRIMARY_SHARE);
      const back = minJerk((u - PRIMARY_SHARE) / (1 - PRIMARY_SHARE));
      const along = (isPrimary ? q * (1 + overshoot) : 1 + overshoot * (1 - back)) * D;
      const up = isPrimary ? arc * 4 * q * (1 - q) * dir : 0;
      return { x: from.x + ux * along + uy * up, y: from.y + uy * along - ux * up, u };
    },
  };
}

/** The nib's lifted move from where one stroke ends to where the next begins. */
export function penHop(x0: number, y0: number, x1: number, y1: number): PenHop {
  const { from, to, D } = travel(x0, y0, x1, y1);
  const flightMs = Math.max(FLIGHT_MIN_MS, fittsMs(D, PEN.HOP_W));
  const T = D < 1.5 ? 0 : Math.max(PEN.HOP_MIN_MS, PEN.HOP_SHARE * flightMs);
  const lift = Math.min(PEN.HOP_LIFT_PX, D / 2);
  return {
    T,
    D,
    at(ms) {
      const u = T > 0 ? fraction(ms / T) : 1;
      if (u >= 1) return { ...to, u };
      const e = minJerk(u);
      return {
        x: from.x + (to.x - from.x) * e,
        y: from.y + (to.y - from.y) * e - 4 * e * (1 - e) * lift,
        u,
      };
    },
  };
}

function travel(x0: number, y0: number, x1: number, y1: number) {
  const from = { x: finite(x0, 0), y: finite(y0, 0) };
  const to = { x: finite(x1, from.x), y: finite(y1, from.y) };
  const D = Math.hypot(to.x - from.x, to.y - from.y);
  return { from, to, D, ux: D ? (to.x - from.x) / D : 0, uy: D ? (to.y - from.y) / D : 0 };
}

/** Times one stroke: it slows into bends and toward its ends. A `pace` above 1 draws faster. */
export function strokeTiming(path: PathLike, pace?: number): StrokeTiming {
  if (typeof path?.getTotalLength !== "function" || typeof path.getPointAtLength !== "function") {
    throw new TypeError("strokeTiming needs getTotalLength() and getPointAtLength()");
  }
  const L = Math.max(0, finite(path.getTotalLength(), 0));
  const start = path.getPointAtLength(0);
  const [x0, y0] = [finite(start.x, 0), finite(start.y, 0)];
  if (L === 0) return { L, T: 0, at: () => ({ s: 0, x: x0, y: y0 }) };

  const n = Math.min(PEN.MAX_SAMPLES, Math.max(2, Math.ceil(L / PEN.STEP)));
  const ds = L / n;
  const { xs, ys } = samplePath(path, n, L, x0, y0);
  const times = cumulativeMs(smoothCurvature(xs, ys, ds), ds, L, paceOf(pace));
  const T = times[n] ?? 0;
  const tremor = tremorOf(x0, y0, L, T);

  return {
    L,
    T,
    at(ms) {
      const time = finite(ms, 0);
      if (time <= 0) return { s: 0, x: x0, y: y0 };
      if (time >= T) return { s: L, x: xs[n] ?? x0, y: ys[n] ?? y0 };
      const i = intervalAt(times, time);
      const t0 = times[i] ?? 0;
      const part = (time - t0) / ((times[i + 1] ?? T) - t0 || 1);
      const ax = xs[i] ?? x0;
      const ay = ys[i] ?? y0;
      const dx = (xs[i + 1] ?? ax) - ax;
      const dy = (ys[i + 1] ?? ay) - ay;
      const step = lengthOf(dx, dy) || 1;
      const aside = tremor(time);
      return {
        s: (i + part) * ds,
        x: ax + dx * part - (dy / step) * aside,
        y: ay + dy * part + (dx / step) * aside,
      };
    },
  };
}

function paceOf(pace: number | undefined): number {
  const wanted = pace !== undefined && pace > 0 ? pace : 1;
  return Math.min(PEN.PACE_MAX, Math.max(PEN.PACE_MIN, wanted));
}

function samplePath(path: PathLike, n: number, L: number, x0: number, y0: number) {
  const xs = new Float64Array(n + 1).fill(x0);
  const ys = new Float64Array(n + 1).fill(y0);
  for (let i = 1; i <= n; i++) {
    const point = path.getPointAtLength(i === n ? L : (i * L) / n);
    xs[i] = finite(point.x, xs[i - 1] ?? x0);
    ys[i] = finite(point.y, ys[i - 1] ?? y0);
  }
  return { xs, ys };
}

/** Radians turned per unit at each sample, averaged over its neighbourhood. */
function smoothCurvature(xs: Float64Array, ys: Float64Array, ds: number): Float64Array {
  const n = xs.length - 1;
  const sums = new Float64Array(n + 2);
  let before = 0;
  for (let i = 0; i <= n; i++) {
    let curvature = 0;
    if (i < n) {
      const heading = Math.atan2((ys[i + 1] ?? 0) - (ys[i] ?? 0), (xs[i + 1] ?? 0) - (xs[i] ?? 0));
      const turn = Math.abs(heading - before);
      if (i > 0) curvature = Math.min(turn, 2 * Math.PI - turn) / ds;
      before = heading;
    }
    sums[i + 1] = (sums[i] ?? 0) + curvature;
  }
  const reach = Math.max(1, Math.round(PEN.SMOOTH / ds));
  const smooth = new Float64Array(n + 1);
  for (let i = 0; i <= n; i++) {
    const from = Math.max(0, i - reach);
    const to = Math.min(n, i + reach);
    smooth[i] = ((sums[to + 1] ?? 0) - (sums[from] ?? 0)) / (to - from + 1);
  }
  return smooth;
}

/** When the pen reaches each sample, ms. */
function cumulativeMs(curvature: Float64Array, ds: number, L: number, pace: number): Float64Array {
  const times = new Float64Array(curvature.length);
  for (let i = 1; i < times.length; i++) {
    const s = i * ds;
    const bend = Math.min(PEN.VMAX, PEN.K / Math.cbrt(Math.max(0.0001, curvature[i] ?? 0)));
    const ramp = Math.min(1, Math.sqrt(Math.max(0, Math.min(s, L - s + ds)) / PEN.RAMP));
    const speed = Math.max(PEN.VMIN, bend * (0.2 + 0.8 * ramp)) * pace;
    times[i] = (times[i - 1] ?? 0) + (ds / speed) * 1000;
  }
  return times;
}

/** The sample interval that holds a time. */
function intervalAt(times: Float64Array, time: number): number {
  let low = 0;
  let high = times.length - 1;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if ((times[middle] ?? 0) <= time) low = middle;
    else high = middle;
  }
  return low;
}

/** How far the hand trembles across the stroke; the phase comes from its place, so no two tremble in unison. */
function tremorOf(x0: number, y0: number, L: number, T: number): (ms: number) => number {
  const turn = 2 * Math.PI;
  const phase = (((0.37 * x0 + 0.61 * y0 + 0.13 * L) % turn) + turn) % turn;
  return (ms) => {
    const t = ms / 1000;
    const fade = Math.min(1, ms / PEN.TREMOR_FADE_MS, (T - ms) / PEN.TREMOR_FADE_MS);
    const swell = 0.6 + 0.4 * Math.sin(turn * PEN.TREMOR_MOD_HZ * t + phase / 2);
    return PEN.TREMOR_PX * fade * swell * Math.sin(turn * PEN.TREMOR_HZ * t + phase);
  };
}

/**
 * A path along straight pieces; a point without two finite coordinates is dropped. With `k` units to a point of the
 * screen, the path is measured in points.
 */
export function pathOfPoints(points: readonly unknown[], k = 1): PathLike {
  const xs = new Float64Array(points.length);
  const ys = new Float64Array(points.length);
  let count = 0;
  for (const point of points) {
    const place = placeOf(point);
    if (!place) continue;
    xs[count] = place.x / k;
    ys[count] = place.y / k;
    count++;
  }
  const lengths = new Float64Array(count);
  for (let i = 1; i < count; i++) {
    const piece = lengthOf((xs[i] ?? 0) - (xs[i - 1] ?? 0), (ys[i] ?? 0) - (ys[i - 1] ?? 0));
    lengths[i] = (lengths[i - 1] ?? 0) + piece;
  }
  const total = lengths.at(-1) ?? 0;
  return {
    getTotalLength: () => total,
    getPointAtLength(length) {
      if (count === 0) return { x: 0, y: 0 };
      const s = Math.min(total, Math.max(0, finite(length, 0)));
      const i = intervalAt(lengths, s);
      const next = Math.min(i + 1, count - 1);
      const x = xs[i] ?? 0;
      const y = ys[i] ?? 0;
      const from = lengths[i] ?? 0;
      const piece = (lengths[next] ?? from) - from;
      const part = piece > 0 ? (s - from) / piece : 0;
      return { x: x + ((xs[next] ?? x) - x) * part, y: y + ((ys[next] ?? y) - y) * part };
    },
  };
}

function placeOf(point: unknown): Place | null {
  if (typeof point !== "object" || point === null) return null;
  const isPair = Array.isArray(point);
  const x = numberOf(isPair ? point[0] : "x" in point ? point.x : NaN);
  const y = numberOf(isPair ? point[1] : "y" in point ? point.y : NaN);
  return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : null;
}

function numberOf(value: unknown): number {
  if (typeof value === "number") return value;
  return typeof value === "string" && value.trim() ? Number(value) : NaN;
}

function finite(value: number | undefined, otherwise: number): number {
  return value !== undefined && Number.isFinite(value) ? value : otherwise;
}

function fraction(t: number): number {
  return Math.min(1, Math.max(0, finite(t, 0)));
}
