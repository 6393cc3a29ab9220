/**
 * NAME     signature-plan: chooses the frames of a recording to sample
 * SCOPE    planSignatureFrames: a steady rate, and every frame near a cut. Pure.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { type FrameRateOptions, frameCountOf, frameDurationOf, steadyFrames } from "./timing.ts";

export interface SignaturePlanOptions extends FrameRateOptions {
  durationFrames?: number;
  duration_s?: number;
  /** Frames a second between cuts. */
  sampleRate?: number;
  /** Frames either side of a cut, at most 12. */
  burst?: number;
  /** The first frame after each cut. */
  cuts?: readonly number[];
  from?: number;
  to?: number;
}

const SIGNATURE_RATE = 2;
const CUT_BURST = 3;
export const MAX_PLAN_FRAMES = 43_200;
const MAX_BURST = 12;

export function planSignatureFrames(options: SignaturePlanOptions): number[] {
  const fd = frameDurationOf(options);
  if (!fd) throw new RangeError("the frame rate is needed (it is never assumed)");
  const total = frameCountOf(options, fd);
  if (total < 1) throw new RangeError("the recording's length is needed");

  const last = total - 1;
  const from = clamp(wholeOr(options.from, 0), 0, last);
  const to = clamp(wholeOr(options.to, last), from, last);
  const { sampleRate = SIGNATURE_RATE, cuts = [] } = options;
  const step = fd.den / ((sampleRate > 0 ? sampleRate : SIGNATURE_RATE) * fd.num);
  const burst = clamp(wholeOr(options.burst, CUT_BURST), 0, MAX_BURST);

  const frames = new Set([to]);
  const add = (frame: number) => {
    frames.add(frame);
    if (frames.size > MAX_PLAN_FRAMES)
      throw new RangeError("too many frames for one plan; plan a shorter range");
  };
  for (const frame of steadyFrames(step, from, to)) add(frame);
  for (const cut of cuts) {
    if (!Number.isSafeInteger(cut)) continue;
    for (let frame = Math.max(from, cut - burst); frame <= Math.min(to, cut + burst); frame++)
      add(frame);
  }
  return [...frames].toSorted((a, b) => a - b);
}

function wholeOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isSafeInteger(value) ? value : fallback;
}
