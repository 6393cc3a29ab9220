import { expect, test } from "vitest";
import { type QualityInput, qualityTrack } from "./quality.ts";
import type { SoundSummary } from "./sound/index.ts";
import { packClipSummary, SUMMARY_MAX_BYTES, unpackClipSummary } from "./summary.ts";

const series = (length: number, value: (i: number) => number) =>
  Float64Array.from({ length }, (_, i) => value(i));

/** Everything changes all the time, so that nothing packs well. */
function soundOf(seconds: number): SoundSummary {
  const noisy = (i: number) => ((i * 7919) % 101) / 100;
  return {
    win_rate: 2,
    speech: series(seconds * 2, noisy),
    wind: series(seconds * 2, noisy),
    music: series(seconds * 2, noisy),
    level: series(seconds * 10, (i) => -90 * noisy(i)),
    stereo: true,
    dur_s: seconds,
    bursts: Array.from({ length: 70 }, (_, i) => i),
    clipped: 0.000_012_3,
    hum: null,
    music_present: false,
    speech_s: 1,
  };
}

const input: QualityInput = { fd: { num: 1, den: 25 }, w: 8, h: 8, duration_s: 4, cw: 8, ch: 8 };
const steady = qualityTrack(input);

test("a clip without anything measured takes 64 bytes", () => {
  const summary = packClipSummary({ clip: "c1", signatures: { dhash: [], peaks: [] } });
  const sig = { dhash_rate: 1, dhash: "", peaks: "" };
  expect(summary).toEqual({ v: 1, clip: "c1", sig, bytes: 64 });
});

test("series read back at the precision of 8 bits", () => {
  const jitter = series(8, () => 3);
  const quality = { ...steady, jitter, sharp: series(4, () => 99), jitter_from: "gyro" as const };
  const signatures = { dhash: ["0123456789abcdef"], peaks: [1, 4_294_967_295] };
  const packed = packClipSummary({ clip: "c1", quality, sound: soundOf(4), signatures });
  expect(packed).toMatchObject({ q: { fps: "1/25", rate: 2 }, sig: { peaks: "AQAAAP////8=" } });
  const { q, s, sig } = unpackClipSummary(packed);
  expect(q?.jitter).toEqual(Array.from({ length: 8 }, () => expect.closeTo(3, 1)));
  expect(q?.sharp[0]).toBeCloseTo(99, -1);
  expect(s?.speech[1]).toBeCloseTo(0.41, 2);
  expect(s?.bursts).toHaveLength(64);
  expect(sig).toMatchObject(signatures);
});

test.each([
  { seconds: 10, rates: { level_rate: 10, win_rate: 2 } },
  { seconds: 600, rates: { level_rate: 1, win_rate: 0.5 } },
  { seconds: 3600, rates: { level_rate: 0.25, win_rate: 0.125 } },
])("a clip of $seconds s fits, with fewer values a second", ({ seconds, rates }) => {
  const summary = packClipSummary({ clip: "c1", sound: soundOf(seconds) });
  expect(summary.s).toMatchObject(rates);
  expect(Buffer.byteLength(JSON.stringify(summary))).toBeLessThanOrEqual(SUMMARY_MAX_BYTES);
});

test("a thinned series keeps a black moment, and averages the rest", () => {
  const quality = {
    ...steady,
    black: Uint8Array.of(0, 1, 0, 0),
    pan: Float64Array.of(0, 1, 0, 0),
    jitter: series(8000, (i) => ((i * 7919) % 101) / 50),
  };
  const { q } = unpackClipSummary(packClipSummary({ clip: "c1", quality }));
  expect(q).toMatchObject({ rate: 0.5, black: [1] });
  expect(q?.pan).toEqual([expect.closeTo(0.25, 2)]);
});
