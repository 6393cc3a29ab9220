/**
 * NAME     downsample: lowers the sample rate of a short recording
 * PURPOSE  A device may record at any rate; speech is sent at a fixed, lower one.
 * SCOPE    downsampleMono, on the page's thread. pcm-frames.ts filters properly, on the audio thread.
 */
/** Averages the samples that fall into each new one. A lower rate is never raised. */
export function downsampleMono(
  samples: Float32Array,
  fromRate: number,
  toRate: number,
): Float32Array {
  if (toRate >= fromRate) return samples;
  const ratio = fromRate / toRate;
  return Float32Array.from({ length: Math.floor(samples.length / ratio) }, (_, at) => {
    const span = samples.subarray(Math.floor(at * ratio), Math.floor((at + 1) * ratio));
    return span.reduce((sum, sample) => sum + sample, 0) / (span.length || 1);
  });
}
