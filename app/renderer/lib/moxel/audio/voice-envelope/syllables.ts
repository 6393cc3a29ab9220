/**
 * NAME     syllables: finds the syllables, stresses and pauses in a line's loudness levels
 * PURPOSE  Moxel's face and head move on what is said, whatever the volume of the voice.
 * SCOPE    Exports analyse, its steps, and envAt. Pure, and linear in the line's length.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { LEVEL_OFFSET_DB } from "./levels.ts";
import { EPS, HOP_MS } from "./messages.ts";

type Curve = ArrayLike<number>;

export interface Nucleus {
  /** Index of the hop, its time in ms, and the strength within 0..1. */
  i: number;
  t: number;
  s: number;
}
/** Covers the hops from i0 up to but not including i1. */
export interface Gap {
  i0: number;
  i1: number;
  t0: number;
  t1: number;
}
export interface Analysis {
  hopMs: number;
  n: number;
  durMs: number;
  peakDb: number;
  level: Curve;
  env: Curve;
  /** When the line first sounds, in ms. Null for a silent line. */
  onset: number | null;
  nuclei: (Nucleus & { stress: boolean })[];
  stresses: Nucleus[];
  gaps: Gap[];
  phrases: { i: number; t: number }[];
}
export interface AnalyseOptions {
  hopMs?: number | undefined;
  /** Replaces the measured peak. */
  peakDb?: number | undefined;
}

/** Times are in ms of audio, loudness in dBFS, strengths within 0..1. */
export const TUNING = Object.freeze({
  silentPeakDb: -70,
  peakRefDb: -10,
  envFloorDb: -50,
  envCeilDb: -10,
  attackMs: 15,
  releaseMs: 90,
  smoothMs: 20,
  dipDb: 2,
  dipWindowMs: 180,
  nucleusBelowPeakDb: 25,
  nucleusSpacingMs: 100,
  stressMin: 0.6,
  stressOverMean: 0.06,
  stressWindowMs: 700,
  stressSpacingMs: 450,
  gapEnv: 0.06,
  gapMinMs: 140,
});

export function analyse(levels: Curve, options: AnalyseOptions = {}): Analysis {
  const { hopMs = HOP_MS, peakDb = peakOf(levels) } = options;
  const n = levels.length;
  const level = level01(levels, { peakDb });
  const env = env01(levels, { hopMs, level });
  const found = nuclei(levels, { hopMs, peakDb, env });
  const stressed = stresses(found);
  const stressedHops = new Set(stressed.map(({ i }) => i));
  const pauses = gaps(level, { hopMs });
  const first = level.findIndex((value) => value >= TUNING.gapEnv);
  const resumes = pauses.filter(({ i0, i1 }) => i0 > 0 && i1 < n).map(({ i1 }) => i1);
  return {
    hopMs,
    n,
    durMs: n * hopMs,
    peakDb,
    level,
    env,
    onset: first < 0 ? null : first * hopMs,
    nuclei: found.map(({ i, t, s }) => ({ i, t, s, stress: stressedHops.has(i) })),
    stresses: stressed,
    gaps: pauses,
    phrases: first < 0 ? [] : [first, ...resumes].map((i) => ({ i, t: i * hopMs })),
  };
}

/** Maps the line's peak to 1, and 40 dB under it to 0. */
export function level01(levels: Curve, { peakDb = peakOf(levels) }: AnalyseOptions = {}) {
  const { silentPeakDb, peakRefDb, envFloorDb, envCeilDb } = TUNING;
  const curve = new Float64Array(levels.length);
  if (peakDb < silentPeakDb) return curve;
  const shift = peakRefDb - peakDb - LEVEL_OFFSET_DB - envFloorDb;
  for (let i = 0; i < curve.length; i++) {
    const level = levels[i] ?? 0;
    if (level > 0) curve[i] = clamp((level + shift) / (envCeilDb - envFloorDb), 0, 1);
  }
  return curve;
}

/** Follows `level01` with a fast attack and a slower release. */
export function env01(levels: Curve, options: AnalyseOptions & { level?: Curve } = {}) {
  const { hopMs = HOP_MS, level } = options;
  const input = level?.length === levels.length ? level : level01(levels, options);
  const attack = Math.exp(-hopMs / TUNING.attackMs);
  const release = Math.exp(-hopMs / TUNING.releaseMs);
  const curve = new Float64Array(input.length);
  for (let i = 0, follower = 0; i < curve.length; i++) {
    const value = input[i] ?? 0;
    const kept = value > follower ? attack : release;
    curve[i] = follower = kept * follower + (1 - kept) * value;
  }
  return curve;
}

/** Interpolates between the values of an envelope. Returns 0 outside the line. */
export function envAt(envelope: Curve, ms: number, hopMs = HOP_MS): number {
  const at = ms / hopMs;
  if (!(at >= 0 && at < envelope.length)) return 0;
  const i = Math.floor(at);
  const [from, to] = [envelope[i] ?? 0, envelope[i + 1] ?? 0];
  return from + (to - from) * (at - i);
}

/** A nucleus is a peak of the smoothed loudness with a dip on each side. */
export function nuclei(levels: Curve, options: AnalyseOptions & { env?: Curve } = {}): Nucleus[] {
  const { hopMs = HOP_MS, peakDb = peakOf(levels) } = options;
  if (levels.length < 3 || peakDb < TUNING.silentPeakDb) return [];
  const env = options.env?.length === levels.length ? options.env : env01(levels, options);
  const hops = (ms: number) => Math.max(1, Math.round(ms / hopMs));
  const db = smoothDb(levels, hops(TUNING.smoothMs));
  const [dipWindow, spacing] = [hops(TUNING.dipWindowMs), hops(TUNING.nucleusSpacingMs)];
  const floor = peakDb - TUNING.nucleusBelowPeakDb;

  const found: Nucleus[] = [];
  for (let i = 1; i < db.length - 1; i++) {
    const value = db[i] ?? 0;
    if (value < (db[i - 1] ?? 0) || value <= (db[i + 1] ?? 0) || value < floor) continue;
    if (!dips(db, i, -1, dipWindow) || !dips(db, i, 1, dipWindow)) continue;
    const nucleus = { i, t: i * hopMs, s: env[i] ?? 0 };
    const last = found.at(-1);
    if (!last || i - last.i >= spacing) found.push(nucleus);
    else if (nucleus.s > last.s) found[found.length - 1] = nucleus;
  }
  return found;
}

/** Returns the nuclei that stand out from their neighbours, as new records. */
export function stresses(found: readonly Nucleus[] | null | undefined): Nucleus[] {
  const list: readonly Nucleus[] = Array.isArray(found) ? found : [];
  const { stressMin, stressOverMean, stressWindowMs, stressSpacingMs } = TUNING;
  const stressed: Nucleus[] = [];
  let [from, to, sum] = [0, 0, 0];
  for (const { i, t, s } of list) {
    while ((list[to]?.t ?? Infinity) <= t + stressWindowMs) sum += list[to++]?.s ?? 0;
    while ((list[from]?.t ?? Infinity) < t - stressWindowMs) sum -= list[from++]?.s ?? 0;
    const least = Math.max(stressMin, sum / (to - from) + stressOverMean);
    const sinceLast = t - (stressed.at(-1)?.t ?? -Infinity);
    if (s >= least - EPS && sinceLast >= stressSpacingMs) stressed.push({ i, t, s });
  }
  return stressed;
}

/** Takes a `level01` curve: the envelope's release would hide all but the longest pauses. */
export function gaps(level: Curve, { hopMs = HOP_MS }: AnalyseOptions = {}): Gap[] {
  const leastHops = Math.ceil(TUNING.gapMinMs / hopMs - EPS);
  const found: Gap[] = [];
  for (let i0 = 0, i1 = 0; i1 <= level.length; i1++) {
    if (i1 < level.length && (level[i1] ?? 0) < TUNING.gapEnv) continue;
    if (i1 - i0 >= leastHops) found.push({ i0, i1, t0: i0 * hopMs, t1: i1 * hopMs });
    i0 = i1 + 1;
  }
  return found;
}

function peakOf(levels: Curve): number {
  let peak = 0;
  for (let i = 0; i < levels.length; i++) peak = Math.max(peak, levels[i] ?? 0);
  return peak - LEVEL_OFFSET_DB;
}

/** The mean in dBFS over `half` hops to each side. */
function smoothDb(levels: Curve, half: number): Float64Array {
  const n = levels.length;
  const sums = new Float64Array(n + 1);
  for (let i = 0; i < n; i++) sums[i + 1] = (sums[i] ?? 0) + (levels[i] ?? 0) - LEVEL_OFFSET_DB;
  const db = new Float64Array(n);
  for (let i = 0; i < n; i++) {
    const from = Math.max(0, i - half);
    const to = Math.min(n, i + half + 1);
    db[i] = ((sums[to] ?? 0) - (sums[from] ?? 0)) / (to - from);
  }
  return db;
}

function dips(db: Float64Array, peak: number, direction: 1 | -1, hops: number): boolean {
  const deepEnough = (db[peak] ?? 0) - TUNING.dipDb + EPS;
  for (let k = 1; k <= hops; k++)
    if ((db[peak + direction * k] ?? Infinity) <= deepEnough) return true;
  return false;
}
