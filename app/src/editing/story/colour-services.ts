/**
 * NAME     colour-services: measures the colour of a story's clips at single moments
 * PURPOSE  A film's clips are matched by these numbers. The pictures behind them are dropped at once.
 */
import { isAbsolute } from "node:path";
import { isNumber } from "#main/shared/values.ts";
import { round3 } from "#page/lib/common/numbers.ts";
import type { ClipSource } from "../analysis/colour/frame-colour.ts";
import type { measure } from "./measuring/index.ts";
import type { StoryServices } from "./services.ts";

export interface ColourDeps {
  measure: typeof measure;
  probe: (file: string) => Promise<{
    width: number | null;
    height: number | null;
    duration_s: number | null;
  }>;
}

/** Seconds before and after the moment, for a picture each. */
const AROUND_S = 0.4;

export function createColourSignature({
  measure: measured,
  probe,
}: ColourDeps): StoryServices["colourSignature"] {
  return async ({ file, at_s, lut = null, source: given = null }) => {
    if (!isAbsolute(file)) throw new TypeError("the clip must be an absolute path");
    if (!isNumber(at_s) || at_s < 0) throw new RangeError("a time of at least 0 seconds");
    const isSized = given !== null && given.width > 0 && given.height > 0;
    const { width, height, duration_s } = isSized ? given : await probe(file);
    if (!width || !height) throw new Error("the clip has no picture size");
    const source: ClipSource = { width, height, duration_s: duration_s ?? 0 };
    const end = source.duration_s > 0 ? source.duration_s : Infinity;
    if (at_s >= end) throw new RangeError("that time is past the clip's end");

    const read = await measured("colour", { file, source, times: timesAround(at_s, end), lut });
    if (!read.ok) throw new Error(read.why);
    const { v, n, space, bands, hues, neutral, skin, mean, clipped } = read.sig;
    return { v, n, space, bands, hues, neutral, skin, mean, clipped };
  };
}

function timesAround(at: number, end: number): number[] {
  const times = [at - AROUND_S, at, at + AROUND_S].filter((time) => time >= 0 && time < end);
  return [...new Set(times.map(round3))];
}
