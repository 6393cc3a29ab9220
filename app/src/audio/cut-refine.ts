/**
 * NAME     cut-refine: moves cut points to quiet frame edges
 * PURPOSE  An edit must not cut into a word or cause a click.
 * SCOPE    refineCuts, checkRefineNeed, REFINE, FACT_VERSION. Pure functions over decoded 16-bit audio.
 * NOTES    All times, in and out, are seconds on the camera's clock. Levels are measured per channel and then
 *          averaged, so two channels that cancel in the mix still count as loud.
 */
import { isPositiveCount, isRecord } from "#main/shared/values.ts";
import { FULL_SCALE, SAMPLE_RATE, samplesOf } from "./pcm.ts";

export const FACT_VERSION = 1;
export const REFINE = Object.freeze({
  /** Search distance on each side of a cut point. */
  search_s: 0.12,
  window_s: 0.02,
  /** Frame edges within this distance of the quietest count as a tie. */
  tie_db: 1,
  max_points: 512,
  /** Most candidates reported per point. */
  max_candidates: 16,
  floor_db: -100,
});

const FRAME_EDGE_S = 0.0005;
const MAX_TIME_S = 86_400;
const MAX_DRIFT_PPM = 1100;
const MAX_FRAME_RATE = 240;
const MIN_SAMPLE_RATE = 8000;
const MAX_SAMPLE_RATE = 192_000;

export interface RefinePoint {
  t: number;
  /** The earliest and latest time that the point may move to. */
  lo: number;
  hi: number;
}

export interface RefineNeed {
  id: string;
  /** Frames per second. */
  rate: { num: number; den: number };
  /** Maps the camera's clock to the recording's. */
  clock: { offset_s: number; drift_ppm: number };
  points: RefinePoint[];
}

export interface RefineAudio {
  /** From the recording's first sample; two channels interleaved. Bytes are little-endian. */
  pcm: Int16Array | Uint8Array;
  channels?: number | null;
  sampleRate?: number | null;
}

export interface RefinedPoint {
  /** The frame edge to cut on; edge k lies at k frame lengths. */
  frame: number | null;
  db: number | null;
  quiet: { s: number; db: number } | null;
  /** Zero crossing in the quiet. */
  zc_s: number | null;
  in_quiet: boolean;
  /** The quietest frame edges with their levels, in frame order. */
  cands: [frame: number, db: number][];
  why?: "outside the recording" | "no frame edge in reach";
}

export interface RefineFacts {
  v: typeof FACT_VERSION;
  id: string;
  points: RefinedPoint[];
}

/** Throws on an invalid request or invalid audio. A point that cannot be placed has the reason in its result. */
export function refineCuts(audio: RefineAudio, need: unknown): RefineFacts {
  const checked = checkRefineNeed(need);
  const sound = readSound(audio);
  return {
    v: FACT_VERSION,
    id: checked.id,
    points: checked.points.map((point) => refine(point, checked, sound)),
  };
}

export function checkRefineNeed(need: unknown): RefineNeed {
  if (!isRecord(need)) throw new RangeError("refine: not a need");
  const { id, rate, clock, points } = need;
  if (typeof id !== "string" || !/^[0-9a-f]{16,64}$/.test(id))
    throw new RangeError("refine: the need has no id");
  return { id, rate: readRate(rate), clock: readClock(clock), points: readPoints(points) };
}

function readRate(rate: unknown): RefineNeed["rate"] {
  const { num, den } = isRecord(rate) ? rate : {};
  if (!isPositiveCount(num) || !isPositiveCount(den) || num / den > MAX_FRAME_RATE)
    throw new RangeError("refine: the frame rate is not {num, den}");
  return { num, den };
}

function readClock(clock: unknown): RefineNeed["clock"] {
  if (clock === undefined || clock === null) return { offset_s: 0, drift_ppm: 0 };
  const { offset_s, drift_ppm } = isRecord(clock) ? clock : {};
  const isRight =
    isWithin(offset_s, -MAX_TIME_S, MAX_TIME_S) &&
    isWithin(drift_ppm, -MAX_DRIFT_PPM, MAX_DRIFT_PPM);
  if (!isRight) throw new RangeError("refine: the clock is not {offset_s, drift_ppm}");
  return { offset_s, drift_ppm };
}

function readPoints(points: unknown): RefinePoint[] {
  if (!Array.isArray(points) || points.length < 1 || points.length > REFINE.max_points)
    throw new RangeError(`refine: 1 to ${REFINE.max_points} points`);
  return points.map((point: unknown, i) => {
    const { t, lo, hi } = isRecord(point) ? point : {};
    if (isWithin(lo, 0, MAX_TIME_S) && isWithin(hi, lo, MAX_TIME_S) && isWithin(t, lo, hi))
      return { t, lo, hi };
    throw new RangeError(`refine: point ${i} is not {t, lo, hi} with lo ≤ t ≤ hi`);
  });
}

function isWithin(value: unknown, least: number, most: number): value is number {
  return typeof value === "number" && value >= least && value <= most;
}

interface Sound {
  samples: Int16Array;
  channels: number;
  /** Samples per channel. */
  length: number;
  rate: number;
}

function readSound(audio: RefineAudio): Sound {
  const channels = audio.channels ?? 1;
  const rate = audio.sampleRate ?? SAMPLE_RATE;
  if (channels !== 1 && channels !== 2) throw new RangeError("refine: 1 or 2 channels");
  if (!Number.isInteger(rate) || !isWithin(rate, MIN_SAMPLE_RATE, MAX_SAMPLE_RATE))
    throw new RangeError("refine: a sample rate from 8 kHz");
  const samples = readSamples(audio.pcm);
  return { samples, channels, rate, length: Math.floor(samples.length / channels) };
}

function readSamples(pcm: unknown): Int16Array {
  if (pcm instanceof Int16Array) return pcm;
  if (pcm instanceof Uint8Array) return samplesOf(pcm);
  throw new TypeError("refine: 16-bit samples expected");
}

function refine({ t, lo, hi }: RefinePoint, need: RefineNeed, sound: Sound): RefinedPoint {
  const { offset_s } = need.clock;
  const pace = 1 + need.clock.drift_ppm / 1e6;
  const sampleAt = (cameraS: number) => (offset_s + cameraS * pace) * sound.rate;
  const cameraAt = (sample: number) => (sample / sound.rate - offset_s) / pace;

  const start = Math.max(lo, t - REFINE.search_s);
  const end = Math.min(hi, t + REFINE.search_s);
  const [first, last] = [sampleAt(start), sampleAt(end)];
  const half = Math.max(1, Math.round((REFINE.window_s * sound.rate) / 2));
  const from = Math.max(0, Math.floor(first) - half);
  const to = Math.min(sound.length, Math.ceil(last) + half + 1);
  if (to - from < 2) return nowhere("outside the recording");

  const part = measure(sound, from, to, half);
  const asked = sampleAt(t);
  const centre = quietest(part, first, last, asked);
  if (centre === null) return nowhere("outside the recording");
  const crossing = crossingNear(sound, part, centre);
  const quiet = { s: rounded(cameraAt(centre), 4), db: rounded(part.level(centre), 1) };
  const zc_s = rounded(cameraAt(crossing), 4);

  const frameS = need.rate.den / need.rate.num;
  const slack = FRAME_EDGE_S / frameS;
  const edges: Edge[] = [];
  for (let k = Math.ceil(start / frameS - slack); k <= Math.floor(end / frameS + slack); k++) {
    const sample = Math.round(sampleAt(k * frameS));
    if (sample + half <= from || sample - half >= to) continue;
    const isQuiet =
      sample >= Math.max(from, centre - half) && sample <= Math.min(to, centre + half);
    edges.push({ frame: k, sample, db: part.level(sample), isQuiet });
  }
  const best = choose(edges, crossing, asked);
  if (!best) return { ...nowhere("no frame edge in reach"), quiet, zc_s };
  return {
    frame: best.frame + 0,
    db: rounded(best.db, 1),
    quiet,
    zc_s,
    in_quiet: best.isQuiet,
    cands: edges
      .toSorted((a, b) => a.db - b.db || a.frame - b.frame)
      .slice(0, REFINE.max_candidates)
      .toSorted((a, b) => a.frame - b.frame)
      .map(({ frame, db }) => [frame + 0, rounded(db, 1)]),
  };
}

function nowhere(why: NonNullable<RefinedPoint["why"]>): RefinedPoint {
  return { frame: null, db: null, quiet: null, zc_s: null, in_quiet: false, cands: [], why };
}

interface Part {
  from: number;
  to: number;
  half: number;
  /** dB of the window around a sample. */
  level: (centre: number) => number;
}

/** Running sums, so that each of thousands of windows costs one subtraction. */
function measure({ samples, channels }: Sound, from: number, to: number, half: number): Part {
  // Integer sums, so two windows of identical audio have exactly the same level.
  const sums = new Float64Array(to - from + 1);
  for (let i = from; i < to; i++) {
    let power = 0;
    for (let channel = 0; channel < channels; channel++)
      power += (samples[i * channels + channel] ?? 0) ** 2;
    sums[i - from + 1] = (sums[i - from] ?? 0) + power;
  }
  return {
    from,
    to,
    half,
    level(centre) {
      const start = Math.max(from, centre - half);
      const end = Math.min(to, centre + half);
      const power = (sums[end - from] ?? 0) - (sums[start - from] ?? 0);
      const mean = power / (channels * FULL_SCALE ** 2) / (end - start);
      return Math.max(REFINE.floor_db, 10 * Math.log10(10 ** (REFINE.floor_db / 10) + mean));
    },
  };
}

function quietest(part: Part, first: number, last: number, asked: number): number | null {
  let [start, end] = [Math.ceil(first), Math.floor(last)];
  if (start > end) start = end = Math.round((first + last) / 2);
  let best: { centre: number; db: number } | null = null;
  for (let centre = Math.max(part.from, start); centre <= Math.min(part.to - 1, end); centre++) {
    const db = part.level(centre);
    const isBetter =
      !best ||
      db < best.db ||
      (db === best.db && Math.abs(centre - asked) < Math.abs(best.centre - asked));
    if (isBetter) best = { centre, db };
  }
  return best?.centre ?? null;
}

/** Finds a zero crossing in the mix of the channels. */
function crossingNear({ samples, channels }: Sound, part: Part, centre: number): number {
  const mix = (i: number) =>
    channels === 1 ? (samples[i] ?? 0) : (samples[2 * i] ?? 0) + (samples[2 * i + 1] ?? 0);
  const start = Math.max(part.from, centre - part.half);
  const end = Math.min(part.to, centre + part.half);
  let crossing: number | null = null;
  let faintest = start;
  for (let i = start; i < end; i++) {
    const value = mix(i);
    if (Math.abs(value) < Math.abs(mix(faintest))) faintest = i;
    if (i + 1 >= end) break;
    const next = mix(i + 1);
    if (Math.min(value, next) > 0 || Math.max(value, next) < 0) continue;
    const at = Math.abs(next) < Math.abs(value) ? i + 1 : i;
    if (crossing === null || Math.abs(at - centre) < Math.abs(crossing - centre)) crossing = at;
  }
  return crossing ?? faintest;
}

interface Edge {
  frame: number;
  sample: number;
  db: number;
  /** Inside the quiet window. */
  isQuiet: boolean;
}

function choose(edges: readonly Edge[], crossing: number, asked: number): Edge | undefined {
  const least = Math.min(...edges.map((edge) => edge.db));
  return edges
    .filter((edge) => edge.db <= least + REFINE.tie_db)
    .toSorted(
      (a, b) =>
        Number(b.isQuiet) - Number(a.isQuiet) ||
        Math.abs(a.sample - crossing) - Math.abs(b.sample - crossing) ||
        Math.abs(a.sample - asked) - Math.abs(b.sample - asked) ||
        a.frame - b.frame,
    )[0];
}

/** Rounds halves up and never returns negative zero. */
function rounded(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals + 0;
}
