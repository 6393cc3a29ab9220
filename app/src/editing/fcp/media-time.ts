/**
 * NAME     media-time: exact arithmetic for times, frame durations and frame rates
 * PURPOSE  29.97 frames a second have no exact floating-point value. Frames are compared exactly.
 * SCOPE    Readers return null for a malformed value, comparisons false. None throws.
 * NOTES    Products need more than 200 bits, hence BigInt. Only `framesApart` returns a float, for logs.
 */
import { isRecord } from "#main/shared/values.ts";

/** In lowest terms, with a positive `den`. Times are in seconds. */
export interface Rational {
  num: number;
  den: number;
}

/** What an edit was made at. The first field of each pair decides when present. */
export interface Expectation {
  frameDuration?: unknown;
  rate?: unknown;
  duration?: unknown;
  durationFrames?: unknown;
}

const TEXT = /^(-?\d{1,15})(?:\/(\d{1,15}))?s?$/;
const VALID = 1;
const INFINITE_OR_INDEFINITE = 4 | 8 | 16;

/** Reads a whole number, a `{num, den}`, or a text such as "1001/30000s". */
export function rational(value: unknown): Rational | null {
  if (isWhole(value)) return reduced(BigInt(value), 1n);
  if (typeof value === "string") {
    const [, num, den = "1"] = TEXT.exec(value.trim()) ?? [];
    return num ? reduced(BigInt(num), BigInt(den)) : null;
  }
  if (!isRecord(value) || !isWhole(value["num"]) || !isWhole(value["den"])) return null;
  return reduced(BigInt(value["num"]), BigInt(value["den"]));
}

/** Reads a time as Final Cut's scripting dictionary returns it. */
export function mediaTime(time: unknown): Rational | null {
  if (!isRecord(time)) return null;
  const { value, timescale, flags = null } = time;
  if (!isWhole(value) || !isWhole(timescale) || timescale <= 0) return null;
  if (flags !== null) {
    if (!isWhole(flags) || (flags & VALID) === 0 || (flags & INFINITE_OR_INDEFINITE) !== 0)
      return null;
  }
  return reduced(BigInt(value), BigInt(timescale));
}

export function sameRational(a: unknown, b: unknown): boolean {
  const [left, right] = [rational(a), rational(b)];
  return left !== null && right !== null && left.num === right.num && left.den === right.den;
}

/** True when the two times lie at most `frames` apart. */
export function withinFrames(a: unknown, b: unknown, frame: unknown, frames = 1): boolean {
  const apart = distanceInFrames(a, b, frame);
  if (!apart || !isWhole(frames) || frames < 0) return false;
  return apart.num <= BigInt(frames) * apart.den;
}

/** For logs only. */
export function framesApart(a: unknown, b: unknown, frame: unknown): number | null {
  const apart = distanceInFrames(a, b, frame);
  const exact = apart && reduced(apart.num, apart.den);
  return exact && exact.num / exact.den;
}

export function expectedFrameDuration(expect: unknown): Rational | null {
  if (!isRecord(expect)) return null;
  if ((expect["frameDuration"] ?? null) !== null) return positive(expect["frameDuration"]);
  const rate = positive(expect["rate"]);
  return rate && { num: rate.den, den: rate.num };
}

export function expectedDuration(expect: unknown, frame: Rational | null): Rational | null {
  if (!isRecord(expect)) return null;
  if ((expect["duration"] ?? null) !== null) {
    const duration = rational(expect["duration"]);
    return duration && duration.num >= 0 ? duration : null;
  }
  const { durationFrames } = expect;
  if (!isWhole(durationFrames) || durationFrames < 0 || !frame) return null;
  return reduced(BigInt(durationFrames) * BigInt(frame.num), BigInt(frame.den));
}

/** "1001/30000" */
export function rationalText({ num, den }: Rational): string {
  return `${num}/${den}`;
}

const isWhole = (value: unknown): value is number => Number.isSafeInteger(value);

function positive(value: unknown): Rational | null {
  const read = rational(value);
  return read && read.num > 0 ? read : null;
}

function distanceInFrames(
  a: unknown,
  b: unknown,
  frame: unknown,
): { num: bigint; den: bigint } | null {
  const [left, right, step] = [rational(a), rational(b), positive(frame)];
  if (!left || !right || !step) return null;
  const cross = BigInt(left.num) * BigInt(right.den) - BigInt(right.num) * BigInt(left.den);
  return {
    num: absolute(cross) * BigInt(step.den),
    den: BigInt(left.den) * BigInt(right.den) * BigInt(step.num),
  };
}

function reduced(num: bigint, den: bigint): Rational | null {
  if (den === 0n) return null;
  const sign = den < 0n ? -1n : 1n;
  const divisor = commonDivisor(absolute(num), absolute(den));
  const exact = { num: Number((sign * num) / divisor), den: Number((sign * den) / divisor) };
  return isWhole(exact.num) && isWhole(exact.den) ? exact : null;
}

const absolute = (value: bigint): bigint => (value < 0n ? -value : value);

function commonDivisor(a: bigint, b: bigint): bigint {
  while (b > 0n) [a, b] = [b, a % b];
  return a;
}
