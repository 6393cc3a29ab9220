/**
 * NAME     onset: follows how loud a sound is, and where something begins in it
 * PURPOSE  Clips of several cameras are put in time by their onsets. The video engine computes the same values, so any
 *          change here breaks the match.
 * SCOPE    Pure
 */
/** 16-bit samples, or samples from -1 to 1. */
export type Pcm = Int16Array | Float32Array | Float64Array;

export const ENV_RATE = 100;
const LEVEL_RATE = 10;

/** The rise of the loudness at each hundredth of a second. */
export function onsetStrength(pcm: Pcm, rate: number): Float64Array {
  let before: number | null = null;
  return meanSquares(pcm, rate, ENV_RATE).map((energy) => {
    const level = Math.log(1e-9 + energy);
    const rise = before === null ? 0 : Math.max(0, level - before);
    before = level;
    return rise;
  });
}

/** The onset strength with a mean of 0 and a deviation of 1. */
export function onsetEnvelope(pcm: Pcm, rate: number): Float64Array {
  const strength = onsetStrength(pcm, rate);
  const count = strength.length || 1;
  let sum = 0;
  for (const value of strength) sum += value;
  const mean = sum / count;
  let squares = 0;
  for (const value of strength) squares += (value - mean) ** 2;
  const deviation = Math.sqrt(squares / count) || 1;
  return strength.map((value) => (value - mean) / deviation);
}

/** In dB below full scale. */
export function levelTrack(pcm: Pcm, rate: number, perSecond = LEVEL_RATE): Float64Array {
  return meanSquares(pcm, rate, perSecond).map((energy) => 10 * Math.log10(1e-10 + energy));
}

/** Frames begin at rounded samples, so that any rate keeps to the clock. */
function meanSquares(pcm: Pcm, rate: number, perSecond: number): Float64Array {
  const scale = scaleOf(pcm);
  const count = Math.floor((pcm.length * perSecond) / rate + 1e-9);
  const energies = new Float64Array(count);
  for (let frame = 0; frame < count; frame++) {
    const from = Math.round((frame * rate) / perSecond);
    const to = Math.round(((frame + 1) * rate) / perSecond);
    let sum = 0;
    for (let i = from; i < to; i++) sum += ((pcm[i] ?? 0) * scale) ** 2;
    energies[frame] = sum / (to - from);
  }
  return energies;
}

/** Brings samples to -1 to 1. The factor is a power of two, so nothing is rounded. */
function scaleOf(pcm: Pcm): number {
  return pcm instanceof Int16Array ? 1 / 32_768 : 1;
}
