/**
 * NAME     stills: reads a few frames of a recording as small JPEGs
 * PURPOSE  The Edit Studio shows them behind its choices before anything is made.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { frameOf, QUALITIES, type TilePlace } from "./contact-sheet.ts";
import {
  decodeRun,
  entryError,
  type FrameDeps,
  NO_RATE,
  type Refused,
  requireAbsolute,
  type StopSignal,
} from "./decode-run.ts";
import { jpegInfo } from "./jpeg-info.ts";
import { STILL_SCRIPT } from "./scripts/stills.ts";
import { type FrameRateOptions, frameAt, frameDurationOf, midTime } from "./timing.ts";

/**
 * One entry for each frame asked, in the order asked. `at` is the frame that the reported time
 * falls in, so it can differ from `frame` when a nearby picture was taken, and it is null when
 * that time can't be read.
 */
export type Still =
  | { frame: number; at: number | null; jpeg: Buffer; bytes: number; width: number; height: number }
  | { frame: number; at: null; error: string };

export interface StillOptions extends FrameRateOptions {
  /** The longer side, at most. */
  long?: number;
  maxBytes?: number;
  timeoutMs?: number;
  signal?: StopSignal;
}

export const STILL_LONG = 640;
export const STILL_MAX_BYTES = 60_000;
export const STILL_MAX = 4;
/** The recording was opened, and none of its pictures could be decoded. */
export const NO_PICTURE = "no picture could be read at those times";
const MIN_LONG = 64;
/** Any picture this near will do. */
const TOLERANCE_S = 0.5;

/**
 * Throws for an empty or too long list, and returns a refusal when the frame rate is unknown. The
 * script's answer is matched by position with the files still-0.jpg, still-1.jpg and so on, and a
 * bad still spoils only its own entry.
 */
export async function buildStills(
  file: string,
  frames: readonly (number | Pick<TilePlace, "frame" | "t">)[],
  deps: FrameDeps,
  options: StillOptions,
): Promise<{ ok: true; stills: Still[] } | Refused> {
  requireAbsolute(file);
  if (frames.length < 1 || frames.length > STILL_MAX)
    throw new RangeError(`1 to ${STILL_MAX} stills`);
  const fd = frameDurationOf(options);
  if (!fd) return NO_RATE;
  const asked = frames.map((place) =>
    frameOf(typeof place === "number" ? { frame: place } : place, fd, "still"),
  );
  // An ask of 10 gives 64 and an ask of 900 gives 640.
  const long = Math.max(MIN_LONG, upTo(STILL_LONG, options.long));
  const maxBytes = upTo(STILL_MAX_BYTES, options.maxBytes);
  // Half a second in whole frames: at 25 fps, 0.5 * 25 / 1 is 12.5, rounded to 13.
  const tolerance = Math.round((TOLERANCE_S * fd.den) / fd.num);
  const request = {
    kind: "stills",
    file,
    script: STILL_SCRIPT,
    req: {
      long,
      maxBytes,
      quality: QUALITIES,
      frames: asked.map((f) => midTime(f, fd, tolerance)),
    },
    prefix: "ot-still-",
    timeout: options.timeoutMs || 20_000 + 5000 * asked.length,
    maxBuffer: 1024 * 1024,
    signal: options.signal,
  } as const;
  return decodeRun<{ ok: true; stills: Still[] } | Refused>(
    request,
    deps,
    async (answer, folder) => {
      // Position is the only link between an entry and its frame, so an answer of another length
      // can't be used.
      if (!Array.isArray(answer) || answer.length !== asked.length)
        return { ok: false, why: "the media framework gave no stills" };
      const stills = await Promise.all(
        asked.map(async (frame, i): Promise<Still> => {
          const entry: unknown = answer[i];
          const error = entryError(entry);
          if (error !== null) return { frame, at: null, error };
          // A file that can't be read becomes an empty buffer, since a rejection here would fail
          // Promise.all and lose the other stills.
          const jpeg = await readFile(join(folder, `still-${i}.jpg`)).catch(() => Buffer.alloc(0));
          // The limits sent to the script are tested again on what it wrote, bytes first, so that
          // an oversized file isn't parsed.
          const info = jpeg.length <= maxBytes ? jpegInfo(jpeg) : null;
          if (!info || Math.max(info.width, info.height) > long)
            return { frame, at: null, error: "the still is not a whole picture" };
          const { width, height } = info;
          // Passing the asked frame matters when its middle comes back unchanged: frame 2 at 25
          // fps has its middle at 5/50 s, which is 2.5 frames and would round to 3.
          const at = frameAt(Object(entry).at, fd, frame);
          return { frame, at, jpeg, bytes: jpeg.length, width, height };
        }),
      );
      // Some failed stills among good ones still count as a success, so callers have to look for
      // `error` in each entry.
      return stills.every((still) => "error" in still)
        ? { ok: false, why: NO_PICTURE }
        : { ok: true, stills };
    },
  );
}

/**
 * An ask that is missing, NaN or below 1 means the full limit, not zero: 0.5 is floored to 0 and
 * gives `most`.
 */
function upTo(most: number, asked: number | undefined): number {
  const whole = Math.floor(asked ?? 0);
  return whole > 0 ? Math.min(most, whole) : most;
}
