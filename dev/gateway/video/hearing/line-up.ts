/**
 * NAME     line-up: finds when two recordings of the same moment began
 * PURPOSE  A sound recorder and a second camera start apart. How loud it was tells them together.
 * SCOPE    levelsIn the app's measures, packed for the job's memory, and offsetOf two of them
 */
import { LEVEL_STEP_MS, type SoundWindow, WINDOW_S } from "#main/shared/video-wire.ts";

/** How quiet each LEVEL_STEP_MS is, in dB below full scale. */
export type Levels = Uint8Array;

const STEPS_PER_S = 1000 / LEVEL_STEP_MS;
const SILENT = 100;
/** What is quieter is taken for the room. */
const FLOOR = 60;
const TEMPLATE_S = 40;
const LEAST_COMMON_S = 4;
const COARSE = 10;
const SYLLABLE_STEPS = 30;
const ALIKE = 0.6;

export function levelsIn(windows: readonly SoundWindow[]): Levels {
  const ends = windows.map(({ index, levels }, at) => startOf(index ?? at) + levels.length);
  const all = new Uint8Array(Math.max(0, ...ends)).fill(SILENT);
  for (const [at, { index, levels }] of windows.entries()) {
    all.set(
      levels.map((level) => Math.min(SILENT, Math.max(0, Math.round(-level)))),
      startOf(index ?? at),
    );
  }
  return all;
}

const startOf = (window: number): number => window * WINDOW_S * STEPS_PER_S;

/**
 * Returns at which second of `other` the recording begins. Null when they have no sound in common.
 */
export function offsetOf(recording: Levels, other: Levels): number | null {
  const length = TEMPLATE_S * STEPS_PER_S;
  const last = Math.max(0, recording.length - length);
  const starts = [...new Set([0, Math.floor(last / 2), last])];
  const found = starts.map((start) => {
    const part = recording.subarray(start, start + length);
    const rough = bestLag(coarse(part), coarse(other), { from: -Infinity, to: Infinity }, COARSE);
    const near = { from: (rough.lag - 1) * COARSE, to: (rough.lag + 1) * COARSE };
    const { lag, likeness } = bestLag(syllables(part), syllables(other), near, 1);
    return { likeness, steps: lag - start };
  });
  const [best] = found.toSorted((a, b) => b.likeness - a.likeness);
  return best && best.likeness >= ALIKE ? best.steps / STEPS_PER_S : null;
}

const loudness = (levels: Levels): Float32Array =>
  Float32Array.from(levels, (quiet) => Math.max(0, FLOOR - quiet));

/** Without the pauses: any two talks have some. */
function syllables(levels: Levels): Float32Array {
  const all = loudness(levels);
  let sum = 0;
  const sums = Float64Array.from(all, (one) => (sum += one));
  return all.map((one, at) => {
    const [from, to] = [
      Math.max(0, at - SYLLABLE_STEPS),
      Math.min(all.length, at + SYLLABLE_STEPS),
    ];
    return one - ((sums[to - 1] ?? 0) - (sums[from - 1] ?? 0)) / (to - from);
  });
}

function coarse(levels: Levels): Float32Array {
  const all = loudness(levels);
  return Float32Array.from({ length: Math.floor(all.length / COARSE) }, (_, at) =>
    all.subarray(at * COARSE, (at + 1) * COARSE).reduce((sum, one) => sum + one / COARSE, 0),
  );
}

/** `step` is how many LEVEL_STEP_MS an entry stands for. */
function bestLag(
  part: Float32Array,
  whole: Float32Array,
  { from, to }: { from: number; to: number },
  step: number,
): { lag: number; likeness: number } {
  const least = (LEAST_COMMON_S * STEPS_PER_S) / step;
  let best = { lag: 0, likeness: 0 };
  const end = Math.min(to, whole.length - least);
  for (let lag = Math.max(from, least - part.length); lag <= end; lag += 1) {
    const likeness = likenessAt(part, whole, lag);
    if (likeness > best.likeness) best = { lag, likeness };
  }
  return best;
}

/** The correlation where both have sound, from -1 to 1. */
function likenessAt(part: Float32Array, whole: Float32Array, lag: number): number {
  const [first, last] = [Math.max(0, -lag), Math.min(part.length, whole.length - lag)];
  const count = last - first;
  let [a, b, aa, bb, ab] = [0, 0, 0, 0, 0];
  for (let at = first; at < last; at += 1) {
    const [x, y] = [part[at] ?? 0, whole[at + lag] ?? 0];
    a += x;
    b += y;
    aa += x * x;
    bb += y * y;
    ab += x * y;
  }
  const spread = Math.sqrt((aa - (a * a) / count) * (bb - (b * b) / count));
  return spread > 0 ? (ab - (a * b) / count) / spread : 0;
}
