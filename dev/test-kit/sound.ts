/**
 * NAME     sound: synthetic audio for tests
 * PURPOSE  Provides frames of known loudness or pitch without a recording.
 * SCOPE    steady, tone, whiteNoise; 16-bit mono, at 16 kHz unless another rate is given
 */
const RATE = 16_000;

/** Every sample at the same distance from zero, so that the RMS is exactly that. */
export function steady(rms: number, ms: number): Buffer {
  return pcm(Math.round((ms * RATE) / 1000), (i) => (i % 2 === 0 ? rms : -rms));
}

export function tone(hz: number, ms: number, peak = 8000, rate = RATE): Buffer {
  const turn = (2 * Math.PI * hz) / rate;
  return pcm(Math.round((ms * rate) / 1000), (i) => Math.round(peak * Math.sin(turn * i)));
}

export function pcm(samples: number, at: (index: number) => number): Buffer {
  return Buffer.from(Int16Array.from({ length: samples }, (_, i) => at(i)).buffer);
}

/** Returns a source of samples with the given RMS, the same on every run. */
export function whiteNoise(rms: number): () => number {
  let seed = 1;
  return () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return (seed / 2_147_483_647 - 0.5) * Math.sqrt(12) * rms;
  };
}
