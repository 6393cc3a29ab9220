/**
 * NAME     caption-look: how the captions of a video to match look
 * PURPOSE  The video engine gets these numbers only, never the video, its path or its words.
 * SCOPE    Only reads the video. Its pictures are dropped once they are measured.
 */
import { round3 } from "#page/lib/common/numbers.ts";
import {
  isSampled,
  MAX_REQUESTS,
  type SamplerDeps,
  type Size,
  sampleFrames,
} from "../skin/sample-frames.ts";
import { type CaptionLook, captionLook, type TimedPicture } from "./look.ts";

export { type CaptionLook, captionLook, LOOK_VERSION, type TimedPicture } from "./look.ts";

export interface CaptionTimes {
  /** Stretches of the video. */
  windows?: number;
  /** For each stretch. */
  frames?: number;
  /** Frames a second. */
  rate?: number;
}

const CAPTION_MAX_SIDE = 480;
const WINDOWS = 3;
const MAX_WINDOWS = 8;
const WINDOW_FRAMES = 16;
const WINDOW_RATE = 4;

export interface CaptionDeps extends SamplerDeps {
  /** Measuring takes half a second, so a caller may do it on a worker thread. */
  look?: (pictures: readonly TimedPicture[]) => CaptionLook | Promise<CaptionLook>;
}

/** Rejects when the video gives no pictures. A single picture that fails is left out. */
export async function readCaptionLook(
  file: string,
  deps: CaptionDeps,
  { source, ...times }: CaptionTimes & { source: Size & { duration_s: number } },
): Promise<CaptionLook> {
  const requests = captionTimes(source.duration_s, times).map((t) => ({
    t,
    max: CAPTION_MAX_SIDE,
  }));
  const pictures: TimedPicture[] = [];
  for (let from = 0; from < requests.length; from += MAX_REQUESTS) {
    const some = requests.slice(from, from + MAX_REQUESTS);
    for (const frame of await sampleFrames(file, some, deps, { source })) {
      if (!isSampled(frame)) continue;
      const { t, width, height, data } = frame;
      pictures.push({ t, width, height, data, channels: 4 });
    }
  }
  return (deps.look ?? captionLook)(pictures);
}

/** Spreads the stretches evenly. They coincide in a short video. */
export function captionTimes(
  duration_s: number,
  { windows = WINDOWS, frames = WINDOW_FRAMES, rate = WINDOW_RATE }: CaptionTimes = {},
): number[] {
  if (!(duration_s > 0)) throw new RangeError("the length is needed");
  const count = clampRound(windows, 1, MAX_WINDOWS);
  const per = clampRound(frames, 2, MAX_REQUESTS);
  const perSecond = rate > 0 ? rate : WINDOW_RATE;
  const spare = duration_s - (per - 1) / perSecond;
  return Array.from({ length: count }, (_, window) => {
    const start = Math.max(0, (spare * (window + 1)) / (count + 1));
    return Array.from({ length: per }, (_, i) => start + i / perSecond);
  })
    .flat()
    .filter((t) => t < duration_s)
    .map((t) => round3(t));
}

function clampRound(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, Math.round(value)));
}
