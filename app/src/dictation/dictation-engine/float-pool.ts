/**
 * NAME     float-pool: a pool of sample buffers for the recognisers
 * PURPOSE  Avoids allocating a buffer for each decode, which can run every 300 ms.
 * SCOPE    withFloats. One pool per process.
 */
import { FULL_SCALE, samplesOf } from "#main/audio/pcm.ts";

export const POOL_MAX = 4;
const pool: Float32Array[] = [];

/** Lends the samples to `use` until its promise settles. */
export async function withFloats<T>(
  pcm: Uint8Array,
  use: (samples: Float32Array) => Promise<T>,
): Promise<T> {
  const samples = samplesOf(pcm);
  const at = pool.findLastIndex((one) => one.length >= samples.length);
  const [memory = new Float32Array(samples.length)] = at < 0 ? [] : pool.splice(at, 1);
  const view = memory.subarray(0, samples.length);
  for (let i = 0; i < samples.length; i++) view[i] = (samples[i] ?? 0) / FULL_SCALE;
  try {
    return await use(view);
  } finally {
    if (pool.length < POOL_MAX) pool.push(memory);
  }
}
