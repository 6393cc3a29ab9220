import { expect, test } from "vitest";
import { dHash, hamming, hashOverlap, peakPairHashes } from "./signatures.ts";

const picture = (w: number, h: number, luma: (x: number, y: number) => number) =>
  dHash(
    Uint8Array.from({ length: w * h }, (_, i) => luma(i % w, Math.floor(i / w))),
    w,
    h,
  );

test("a picture keeps its fingerprint when it is scaled or darkened", () => {
  const scene = (x: number, y: number) =>
    128 + 60 * Math.sin(x * 9 + y * 4) + 40 * Math.cos(y * 11);
  const original = picture(256, 144, (x, y) => scene(x / 256, y / 144));
  const copy = picture(128, 72, (x, y) => scene(x / 128, y / 72) * 0.8);
  const other = picture(256, 144, (x, y) => scene(y / 144, x / 256));
  expect(hamming(original, copy)).toBeLessThan(6);
  expect(hamming(original, other)).toBeGreaterThan(16);
  expect(picture(256, 144, (x) => 255 - x)).toBe("f".repeat(16));
  expect(picture(4, 4, () => 90)).toBe("0".repeat(16));
});

/** Notes that change ten times a second, with noise. */
function melody(seed: number, noise: number): Int16Array {
  let random = 1;
  return Int16Array.from({ length: 48_000 }, (_, i) => {
    const note = 300 + seed * 13 + ((Math.floor(i / 1600) * 7919 * seed) % 40) * 40;
    random = (random * 48_271) % 2_147_483_647;
    return 9000 * Math.sin((2 * Math.PI * note * i) / 16_000) + noise * (random / 2 ** 30 - 1);
  });
}

test("a sound is recognised under noise, and not taken for another", () => {
  const original = peakPairHashes(melody(3, 0));
  expect(original.length).toBeGreaterThan(20);
  expect(original).toEqual([...new Set(original)].toSorted((a, b) => a - b));
  expect(hashOverlap(original, peakPairHashes(melody(3, 900)))).toBeGreaterThan(0.5);
  expect(hashOverlap(original, peakPairHashes(melody(11, 0)))).toBeLessThan(0.2);
  expect(peakPairHashes(new Int16Array(4000))).toEqual([]);
  expect(() => peakPairHashes(new Int16Array(4000), 44_100)).toThrow("the sound must be at 16 kHz");
});
