/**
 * NAME     motion-need: how the picture moves around a moment, frame by frame
 * PURPOSE  The video engine cuts on action where something in the picture moves.
 * SCOPE    motionNeed reads the frames; motionAround measures them, and is pure
 */
import {
  type FrameDeps,
  frameDurationOf,
  type Refused,
  sampleExactLuma,
} from "#main/editing/frames/index.ts";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { isNumber, type UnknownRecord } from "#main/shared/values.ts";
import { phaseCorrelate, subjectMotion } from "./picture-motion.ts";

/** The most frames on either side. */
export const REACH = 12;

export interface FrameMotion {
  frame: number;
  /** How far the picture moved since the frame before, in pixels of the small picture. */
  dx: number | null;
  dy: number | null;
  /** In widths of the frame a second. */
  global: number | null;
  /** What moves beside the camera, from 0 to 1. */
  subject: number | null;
}
export interface MotionFacts {
  ok: true;
  clip: string | null;
  centre: number;
  reach: number;
  /** The frame duration, "num/den". */
  fd: string;
  frames: FrameMotion[];
  missing: readonly { frame: number; error: string }[];
}

export async function motionNeed(
  need: UnknownRecord & { file: string },
  deps: FrameDeps,
): Promise<MotionFacts | Refused> {
  const fd = frameDurationOf(need);
  if (!fd) return { ok: false, why: "the frame rate is unknown" };
  const { clip, frame, t, reach: given, timeoutMs } = need;
  const reach = Number.isInteger(given) ? Math.min(REACH, Math.max(1, Number(given))) : REACH;
  const nearest = isNumber(t) && t >= 0 ? Math.round((t * fd.den) / fd.num) : null;
  const centre = Number.isInteger(frame) ? Number(frame) : nearest;
  if (centre === null) return { ok: false, why: "a time or frame is needed" };
  const wanted = Array.from({ length: 2 * reach + 2 }, (_, at) => centre - reach - 1 + at);
  const frames = wanted.filter((one) => one >= 0);
  const read = await sampleExactLuma(need.file, frames, deps, {
    frameDuration: `${fd.num}/${fd.den}`,
    ...(isNumber(timeoutMs) && { timeoutMs }),
  });
  if (!read.ok) return read;
  const lumas = new Map(read.frames.map((one) => [one.frame, one.luma]));
  const size = { w: read.w, h: read.h };
  return {
    ok: true,
    clip: typeof clip === "string" ? clip : null,
    centre,
    reach,
    fd: `${fd.num}/${fd.den}`,
    frames: motionAround(lumas, { centre, reach, ...size, fd }),
    missing: read.missing,
  };
}

/** A frame without itself or the one before it has no motion to tell. */
export function motionAround(
  lumas: ReadonlyMap<number, Uint8Array>,
  {
    centre,
    reach,
    w,
    h,
    fd,
  }: { centre: number; reach: number; w: number; h: number; fd: Rational },
): FrameMotion[] {
  return Array.from({ length: 2 * reach + 1 }, (_, at) => {
    const frame = centre - reach + at;
    const [before, now] = [lumas.get(frame - 1), lumas.get(frame)];
    if (!before || !now) return { frame, dx: null, dy: null, global: null, subject: null };
    const { dx, dy } = phaseCorrelate(before, now, w, h);
    const global = (Math.hypot(dx, dy) * (fd.den / fd.num)) / w;
    return { frame, dx, dy, global, subject: subjectMotion(before, now, w, h, dx, dy) };
  });
}
