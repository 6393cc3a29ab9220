/**
 * NAME     track-rate: names the frame rate of a recording from its own frame durations
 * PURPOSE  The media framework rounds to the nearest standard rate. A screen recording at 31 frames a second is none.
 * SCOPE    sttsRate and nameRate. Pure.
 */
import { rational, sameRational } from "../../fcp/media-time.ts";
import { type FrameLength, frameRateOf } from "#main/jobs/listener/frame-rate.ts";
import { rateSegments, type RateStretch, type Track } from "../boxes/index.ts";
import type { FrameRate } from "../camera-xml.ts";

export interface NamedRate {
  rate: FrameRate;
  /** One of the rates that cameras and editors offer. False for a measured fraction. */
  standard: boolean;
}

export type NamedStretch = RateStretch & NamedRate;

export interface TrackRate extends NamedRate {
  /** Only for a variable rate. */
  segments: NamedStretch[];
  /** The recording goes on past the frame durations that were read. */
  partial: boolean;
}

const STANDARD_SHARE = 0.02;

export function sttsRate(track: Pick<Track, "stts" | "timescale"> | null): TrackRate | null {
  const { stts, timescale } = track ?? {};
  if (!stts || !timescale) return null;
  const stretches = rateSegments(stts.entries, timescale);
  const [only] = stretches;
  if (only && stretches.length === 1) {
    const frame = { value: commonestDelta(stts.entries), timescale };
    const named = nameRate(only.fps, only.frames, only.to_s - only.from_s, timescale, frame);
    return named && { ...named, segments: [], partial: stts.truncated };
  }

  const kept: NamedStretch[] = [];
  for (const stretch of stretches) {
    const { fps, frames, from_s, to_s } = stretch;
    const named = nameRate(fps, frames, to_s - from_s, timescale);
    if (!named) return null;
    const last = kept.at(-1);
    if (last && sameRational(last.rate, named.rate)) {
      last.to_s = to_s;
      last.frames += frames;
    } else kept.push({ ...stretch, ...named });
  }
  const [longest] = kept.toSorted((a, b) => b.to_s - b.from_s - (a.to_s - a.from_s));
  if (!longest) return null;
  const { rate, standard } = longest;
  return { rate, standard, segments: kept.length > 1 ? kept : [], partial: stts.truncated };
}

function commonestDelta(entries: readonly (readonly [count: number, delta: number])[]): number {
  let commonest: readonly [number, number] = [0, 0];
  for (const entry of entries) if (entry[0] > commonest[0]) commonest = entry;
  return commonest[1];
}

/** `frame` is the length of most frames. It tells a whole rate from its 1000/1001 twin. */
export function nameRate(
  fps: number,
  frames: number,
  seconds: number,
  timescale: number,
  frame: FrameLength | null = null,
): NamedRate | null {
  const standard = rational(frameRateOf(fps, frame));
  if (standard) {
    const value = standard.num / standard.den;
    if (Math.abs(value - fps) / value < STANDARD_SHARE) return { rate: standard, standard: true };
  }
  const ticks = Math.round(seconds * timescale);
  if (!(frames > 0) || !(ticks > 0)) return null;
  const measured = rational({ num: frames * timescale, den: ticks });
  return measured && { rate: measured, standard: false };
}
