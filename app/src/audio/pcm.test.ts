/*
 * Checks the basic operations on 16-bit sound: level, WAV header, ring buffer, conversion from
 * floats and resampling. The resampling tests measure tones, steady levels and noise at the output
 * instead of looking at the filter, and one compares the WebAssembly and TypeScript weighers
 * directly.
 */
import { expect, test } from "vitest";
import { pcm, steady, tone, whiteNoise } from "#dev/test-kit/sound.ts";
import { durationMs, RingBuffer, rms, samplesOf, toWav } from "./pcm.ts";
import { float32ToPcm16, resamplePcm16 } from "./resample.ts";
import { plainWeigher, simdWeigher } from "./weigh.ts";

test("rms counts whole samples at any byte alignment", () => {
  // The slice starts at an odd offset and ends in half a sample, so samplesOf must copy it and
  // drop the last byte.
  const odd = Buffer.concat([Buffer.from([9]), steady(300, 30), Buffer.from([9])]).subarray(1);
  expect(odd.byteOffset % 2).toBe(1);
  expect(rms(odd)).toBe(300);
  expect(rms(pcm(8, () => -32_768))).toBe(32_768);
  // One byte holds no whole sample, and the result must be 0, not NaN from dividing by zero.
  expect(rms(Buffer.from([1]))).toBe(0);
});

test("toWav writes a header that describes the data", () => {
  const sound = steady(100, 1000);
  const wav = toWav(sound);
  expect(wav.toString("latin1", 0, 4) + wav.toString("latin1", 8, 16)).toBe("RIFFWAVEfmt ");
  // The RIFF size leaves out its own first 8 bytes: 44 - 8 + 32,000 = 32,036.
  expect([wav.readUInt32LE(4), wav.readUInt32LE(28), wav.readUInt16LE(32)]).toEqual([
    32_036, 32_000, 2,
  ]);
  expect([wav.readUInt32LE(40), wav.length]).toEqual([32_000, 32_044]);
  expect(wav.subarray(44)).toEqual(sound);
  const stereo = toWav(sound, 24_000, 2);
  expect([stereo.readUInt32LE(28), stereo.readUInt16LE(32)]).toEqual([96_000, 4]);
  expect(durationMs(Buffer.alloc(48_000), 24_000)).toBe(1000);
});

test("the ring buffer keeps the latest whole chunks", () => {
  // 300 ms are 4800 samples or 9600 bytes, which is ten chunks of 960, so the eleventh pushes out
  // the first.
  const ring = new RingBuffer(300);
  const frames = Array.from({ length: 11 }, (_, i) => Buffer.alloc(960, i));
  for (const frame of frames) ring.write(frame);
  expect(ring.read()).toEqual(Buffer.concat(frames.slice(1)));
  expect(ring.size).toBe(9600);
  const long = Buffer.alloc(20_000, 7);
  // The newest chunk stays even when it alone exceeds the capacity.
  ring.write(long);
  expect(ring.chunks).toEqual([long]);
  ring.clear();
  expect(ring.read()).toHaveLength(0);
});

test("floats are clamped and rounded into samples", () => {
  const samples = float32ToPcm16([-1, 1, 2, -3, NaN, 0.5, -0.5, Infinity]);
  expect([...samplesOf(samples)]).toEqual([
    -32_768, 32_767, 32_767, -32_768, 0, 16_384, -16_384, 32_767,
  ]);
  expect(float32ToPcm16(null)).toHaveLength(0);
});

const db = (ratio: number) => 20 * Math.log10(ratio);

test.each([
  { hz: 1000, least: -0.01, most: 0.01 },
  { hz: 6000, least: -0.5, most: -0.2 },
  { hz: 7000, least: -4, most: -3 },
  { hz: 10_000, least: -Infinity, most: -75 }, // Would alias to 6 kHz.
])("from 24 to 16 kHz a tone of $hz Hz keeps from $least to $most dB", ({ hz, least, most }) => {
  const out = resamplePcm16(tone(hz, 1000, 20_000, 24_000), 24_000, 16_000);
  expect(out).toHaveLength(32_000);
  // A sine's rms is its peak divided by √2, so 0 dB means unchanged. Cutting 1000 samples from
  // each end leaves out the edges of the tone.
  const level = db(rms(out.subarray(2000, -2000)) / (20_000 / Math.SQRT2));
  expect(level).toBeGreaterThanOrEqual(least);
  expect(level).toBeLessThanOrEqual(most);
});

test.each([
  [1000, 1000],
  [16_384, 16_384],
  [20_000, 19_999],
  [32_767, 32_766],
  [-20_000, -20_000],
  [-32_768, -32_768],
])("a steady %i stays %i up to both ends", (level, kept) => {
  for (const [from, to] of [
    [24_000, 16_000],
    [44_100, 16_000],
    [16_000, 24_000],
    [400_000, 16_000], // too many weights for WebAssembly's fixed memory
  ] as const) {
    const out = resamplePcm16(
      pcm(400, () => level),
      from,
      to,
    );
    // A set with one value proves that the first and last samples do not fade towards zero.
    expect(new Set(samplesOf(out))).toEqual(new Set([kept]));
  }
});

test("a long sound is resampled without seams", () => {
  const noise = pcm(50_000, whiteNoise(5000));
  const whole = resamplePcm16(noise, 24_000, 16_000);
  const later = resamplePcm16(noise.subarray(2 * 9000), 24_000, 16_000);
  // Skipping 9000 samples at 24 kHz skips 6000 at 16 kHz. The first 20 output samples are left
  // out, because there the shorter sound lacks the earlier input.
  expect(later.subarray(40)).toEqual(whole.subarray(2 * 6000 + 40));
});

test("WebAssembly and TypeScript weigh samples to the same sums", () => {
  const values = Array.from({ length: 100 }, whiteNoise(0.2));
  const sums = [simdWeigher(), plainWeigher(100, 100)].map((weigher) => {
    weigher?.samples.set(values);
    weigher?.weights.set(values.toReversed());
    return weigher?.weigh(3, 10, 54);
  });
  // Without this, two missing weighers would pass as equal, both giving undefined.
  expect(sums[0]).toBeTypeOf("number");
  expect(sums[0]).toBe(sums[1]);
});

test("equal rates copy whole samples, and impossible rates are refused", () => {
  const three = Buffer.from([1, 2, 3]);
  const copy = resamplePcm16(three, 16_000, 16_000);
  expect(copy).toEqual(Buffer.from([1, 2]));
  // Writing to the copy must leave the source untouched, even though no resampling was needed.
  copy[0] = 9;
  expect(three[0]).toBe(1);
  for (const rate of [0, -1, NaN])
    expect(() => resamplePcm16(three, rate, 16_000)).toThrow(
      new RangeError("resamplePcm16: rates must be positive"),
    );
});
