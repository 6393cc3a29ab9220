/**
 * NAME     signatures: fingerprints of pictures and sound that find shots recorded twice
 * SCOPE    Pure. Fingerprints are only compared; no picture or sound can be made from them.
 * NOTES    A sound's fingerprint pairs its strong frequencies with later ones near them.
 */
import { fft, hann } from "./signal.ts";

interface Peak {
  bin: number;
  level: number;
}

export const MAX_HASHES = 256;

const COLUMNS = 9;
const ROWS = 8;

const RATE = 16_000;
const PN = 1024;
const PHOP = 512;
const PEAKS_PER_FRAME = 3;
const FAN = 3;
const MAX_DT = 32;
const MAX_DF = 64;
/** A peak stands out from this many bins on either side, and by this much from the frame's mean. */
const NEAR_BINS = 3;
const ABOVE_MEAN = 3;

/** Takes 8-bit luma. Returns 16 hexadecimal digits: a bit is set where a cell is brighter than the next. */
export function dHash(img: ArrayLike<number>, w: number, h: number): string {
  if (!(img.length >= w * h)) throw new RangeError("a picture of the stated size is needed");
  let digits = "";
  for (let row = 0; row < ROWS; row++) {
    const cells = Array.from({ length: COLUMNS }, (_, column) =>
      cellMean(img, { w, h, row, column }),
    );
    const byte = cells
      .slice(1)
      .reduce((bits, cell, i) => bits * 2 + (Number(cells[i]) > cell ? 1 : 0), 0);
    digits += byte.toString(16).padStart(2, "0");
  }
  return digits;
}

/** Counts the bits in which two picture fingerprints differ, from 0 to 64. */
export function hamming(a: string, b: string): number {
  let differing = 0;
  for (let i = 0; i < a.length; i += 2) {
    let bits = Number.parseInt(a.slice(i, i + 2), 16) ^ Number.parseInt(b.slice(i, i + 2), 16);
    for (; bits !== 0; bits &= bits - 1) differing++;
  }
  return differing;
}

/** Takes 16-bit mono sound at 16 kHz. Returns at most 256 different numbers, in ascending order. */
export function peakPairHashes(x16: Int16Array, rate = RATE): number[] {
  if (rate !== RATE) throw new RangeError("the sound must be at 16 kHz");
  const frames = peaksOf(x16);
  const pairs = frames.flatMap((anchors, frame) =>
    anchors.flatMap(({ bin, level }) =>
      partnersOf(frames, frame, bin).map((hash) => ({ hash, level })),
    ),
  );
  pairs.sort((a, b) => b.level - a.level || a.hash - b.hash);
  const hashes = new Set<number>();
  for (const { hash } of pairs) {
    if (hashes.size === MAX_HASHES) break;
    hashes.add(hash);
  }
  return [...hashes].sort((a, b) => a - b);
}

/** Returns the share of the shorter list that the other one holds too. */
export function hashOverlap(a: readonly number[], b: readonly number[]): number {
  const [shorter, longer] = a.length <= b.length ? [a, b] : [b, a];
  if (shorter.length === 0) return 0;
  const known = new Set(longer);
  return shorter.filter((hash) => known.has(hash)).length / shorter.length;
}

function cellMean(
  img: ArrayLike<number>,
  { w, h, row, column }: { w: number; h: number; row: number; column: number },
): number {
  const [top, left] = [Math.floor((row * h) / ROWS), Math.floor((column * w) / COLUMNS)];
  const bottom = Math.max(top + 1, Math.floor(((row + 1) * h) / ROWS));
  const right = Math.max(left + 1, Math.floor(((column + 1) * w) / COLUMNS));
  let sum = 0;
  for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) sum += img[y * w + x] ?? 0;
  return sum / ((bottom - top) * (right - left));
}

function peaksOf(x16: Int16Array): Peak[][] {
  const window = hann(PN);
  const frames: Peak[][] = [];
  for (let start = 0; start + PN <= x16.length; start += PHOP) {
    const re = Float64Array.from(window, (weight, i) => (weight * (x16[start + i] ?? 0)) / 32_768);
    const im = new Float64Array(PN);
    fft(re, im);
    frames.push(strongestPeaks(re, im));
  }
  return frames;
}

function strongestPeaks(re: Float64Array, im: Float64Array): Peak[] {
  const levels = Array.from({ length: PN / 2 }, (_, bin) =>
    Math.log(1e-9 + (re[bin] ?? 0) ** 2 + (im[bin] ?? 0) ** 2),
  );
  const audible = levels.slice(1);
  const floor = audible.reduce((sum, level) => sum + level, 0) / audible.length + ABOVE_MEAN;
  const peaks: Peak[] = [];
  for (let bin = NEAR_BINS + 1; bin < levels.length - NEAR_BINS; bin++) {
    const level = levels[bin] ?? 0;
    if (level > floor && standsOut(levels, bin)) peaks.push({ bin, level });
  }
  return peaks.sort((a, b) => b.level - a.level).slice(0, PEAKS_PER_FRAME);
}

function standsOut(levels: readonly number[], bin: number): boolean {
  const around = levels.slice(bin - NEAR_BINS, bin + NEAR_BINS + 1);
  return around.every((level, i) => i === NEAR_BINS || level < Number(levels[bin]));
}

/** Ten bits for each bin, and ten for the frames between them. */
function partnersOf(frames: readonly Peak[][], frame: number, bin: number): number[] {
  const hashes: number[] = [];
  for (let gap = 1; gap <= MAX_DT; gap++)
    for (const partner of frames[frame + gap] ?? []) {
      if (Math.abs(partner.bin - bin) > MAX_DF) continue;
      hashes.push(bin * 2 ** 20 + partner.bin * 2 ** 10 + gap);
      if (hashes.length === FAN) return hashes;
    }
  return hashes;
}
