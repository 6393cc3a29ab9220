/**
 * NAME     timing: exact arithmetic between a recording's frames and times
 * PURPOSE  A frame is always asked at its middle. Files round their frame times, so that a frame's first instant may
 *          still show the frame before it.
 * SCOPE    Pure. A frame rate is never assumed.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import { expectedFrameDuration, type Rational } from "../fcp/media-time.ts";

/** The first field present decides. A rate is a whole number or a text such as "24000/1001". */
export interface FrameRateOptions {
  frameDuration?: unknown;
  rate?: unknown;
  fps?: unknown;
}

/** `value / timescale` seconds, and a tolerance on the same timescale. */
export type AskedTime = [value: number, timescale: number, tolerance: number];

/** The media framework counts its timescale in 32 bits, and a frame's middle needs twice the denominator. */
const MAX_DEN = 0x3fff_ffff;
/** Keeps a length that is a whole number of frames from losing its last one to rounding. */
const ROUNDING = 1e-6;

/** Seconds per frame, or null when the options do not tell. */
export function frameDurationOf(options: unknown): Rational | null {
  if (!isRecord(options)) return null;
  const { frameDuration = null, rate = null, fps = null } = options;
  const duration = expectedFrameDuration({ frameDuration, rate: rate ?? fps });
  return duration && duration.num > 0 && duration.den <= MAX_DEN ? duration : null;
}

export function midTime(frame: number, { num, den }: Rational, toleranceFrames = 0): AskedTime {
  return [(2 * frame + 1) * num, 2 * den, 2 * toleranceFrames * num];
}

/**
 * The frame that a time reported by the media framework belongs to. Give the frame that was asked for: the framework may
 * return its middle unchanged, which rounds to the next frame.
 */
export function frameAt(at: unknown, { num, den }: Rational, asked?: number): number | null {
  const time = reportedTime(at);
  if (!time) return null;
  const { value, timescale } = time;
  const isMiddle =
    asked !== undefined &&
    [value, timescale, asked].every(Number.isSafeInteger) &&
    BigInt(value) * 2n * BigInt(den) === BigInt(2 * asked + 1) * BigInt(num) * BigInt(timescale);
  if (isMiddle) return asked;
  const frame = Math.round((value * den) / (timescale * num));
  return Number.isSafeInteger(frame) && frame >= 0 ? frame : null;
}

export function reportedTime(at: unknown): { value: number; timescale: number } | null {
  const [value, timescale]: unknown[] = Array.isArray(at) ? at : [];
  return isNumber(value) && isNumber(timescale) && timescale > 0 ? { value, timescale } : null;
}

/** The frame nearest to a time in seconds. */
export function frameOfSeconds(seconds: number, { num, den }: Rational): number {
  return Math.round((seconds * den) / num);
}

/** The length in whole frames, or 0 when it is not known. */
export function frameCountOf(
  { durationFrames, duration_s }: { durationFrames?: number; duration_s?: number },
  { num, den }: Rational,
): number {
  if (Number.isSafeInteger(durationFrames)) return durationFrames ?? 0;
  return duration_s && duration_s > 0 ? Math.floor((duration_s * den) / num + ROUNDING) : 0;
}

/** The frames nearest to each `step` from `from` on. A step below one frame takes every frame. */
export function* steadyFrames(step: number, from: number, to: number): Generator<number> {
  const apart = Math.max(1, step);
  for (let k = 0; ; k++) {
    const frame = from + Math.round(k * apart);
    if (!(frame <= to)) return;
    yield frame;
  }
}

/** "0:12.48", or "1:02:03.00" from an hour. */
export function clockLabel(frame: number, { num, den }: Rational): string {
  const hundredths = Math.floor((frame * num * 100) / den + ROUNDING);
  const hours = Math.floor(hundredths / 360_000);
  const minutes = Math.floor((hundredths % 360_000) / 6000);
  const seconds = `${twoDigits(Math.floor((hundredths % 6000) / 100))}.${twoDigits(hundredths % 100)}`;
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

const twoDigits = (value: number): string => String(value).padStart(2, "0");

/** The distinct frames in rising order. Throws for a list that is empty, malformed or too long. */
export function sortedFrames(frames: readonly number[], max: number): number[] {
  if (frames.length === 0) throw new RangeError("ask for at least one frame");
  if (!frames.every((frame) => Number.isSafeInteger(frame) && frame >= 0))
    throw new RangeError("each frame is a whole number from 0");
  const distinct = [...new Set(frames)].toSorted((a, b) => a - b);
  if (distinct.length > max) throw new RangeError(`ask for at most ${max} frames at a time`);
  return distinct;
}
