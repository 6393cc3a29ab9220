/**
 * NAME     reference-style: reads a style from the measures of a finished video
 * SCOPE    styleOfReference for learning, and withStyle for an edit in a learned style
 */
import type { CaptionLook } from "#main/editing/analysis/caption-look/look.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { EditParams, LearnedStyle, SoundWindow } from "#main/shared/video-wire.ts";
import {
  CAPTION_STYLES,
  type CaptionStyle,
  isColour,
} from "#page/lib/edit-studio/looks/caption-styles.ts";
import { PAUSE_LEFT } from "./edit/cuts.ts";
import { levelsIn } from "./hearing/line-up.ts";
import { silencesIn } from "./hearing/sound.ts";

type Learned = Pick<LearnedStyle, "captions" | "cut" | "colour">;

/**
 * Takes loose input: a part of the wrong shape counts as absent, and its key is then left out of
 * the result instead of being set to null.
 */
export function styleOfReference({ facts, windows }: UnknownRecord): Learned {
  const { captions, shots, colour } = isRecord(facts) ? facts : {};
  const look = isLook(captions) ? nearestLook(captions) : null;
  const clarity = Array.isArray(windows) ? clarityOf(windows) : null;
  const { seconds, cuts } = isRecord(shots) ? shots : {};
  // A video with n cuts has n + 1 shots, so 60 s with 11 cuts gives 5 s a shot.
  const shot_s = isNumber(seconds) && isNumber(cuts) ? seconds / (cuts + 1) : null;
  return {
    ...(look && { captions: { style: look } }),
    ...((clarity || shot_s) && { cut: { ...(clarity && { clarity }), ...(shot_s && { shot_s }) } }),
    ...(isRecord(colour) && { colour }),
  };
}

type ShownLook = Extract<CaptionLook, { shown: true }>;

const isLook = (value: unknown): value is ShownLook =>
  isRecord(value) && value["shown"] === true && isColour(value["fill"]);

/** Of the app's own looks, the one that is drawn most like it. */
function nearestLook({ fill, spoken, outline, box }: ShownLook): string | null {
  // A box or highlight that only one side has costs 2, more than the largest colour distance of 1.
  // So a look with the right box and black text beats one with white text and no box, when white
  // text in a box was seen.
  const apart = ([, look]: [string, Readonly<CaptionStyle>]): number => {
    // Compares only whether both are there, not their colours.
    const differs = (seen: string | null, drawn: string | null) => Number(!seen !== !drawn);
    return (
      colourDistance(fill, look.color ?? "#FFFFFF") +
      2 * differs(box, look.background) +
      2 * differs(spoken, look.highlight) +
      (spoken && look.highlight ? colourDistance(spoken, look.highlight) : 0) +
      differs(outline, look.stroke)
    );
  };
  // The sort is stable, so the earlier entry of CAPTION_STYLES wins a tie.
  const [nearest] = [...CAPTION_STYLES].toSorted((a, b) => apart(a) - apart(b));
  return nearest?.[0] ?? null;
}

/** From 0 to 1. */
function colourDistance(a: string, b: string): number {
  const channel = (colour: string, at: number) => parseInt(colour.slice(at, at + 2), 16);
  // The offsets skip the # and read pairs of hex digits. #FFFFFF against #FF0000 differs by 0, 255
  // and 255, which gives 1.
  const apart = [1, 3, 5].map((at) => Math.abs(channel(a, at) - channel(b, at)));
  return Math.max(...apart) / 255;
}

/** How tight the pauses are, by the longest one that was left. */
function clarityOf(windows: readonly SoundWindow[]): string | null {
  const pauses = silencesIn(levelsIn(windows)).map(([from, to]) => to - from);
  if (windows.length === 0) return null;
  const longest = Math.max(0, ...pauses);
  // Levels that leave at least the longest pause, with 0.2 s of tolerance, and of these the one
  // that leaves least. A longest pause of 0.5 s admits levels from 0.3 s up; if none fits, the
  // answer is "off".
  const [tightest] = [...PAUSE_LEFT]
    .filter(([, left]) => left + 0.2 >= longest)
    .toSorted(([, a], [, b]) => a - b);
  return tightest?.[0] ?? "off";
}

const LEVELS = ["off", "light", "medium", "heavy"] as const;

/** What the request names itself wins over the style. */
export function withStyle(params: EditParams): EditParams {
  const style = params.reference?.use === "style" ? params.reference.style : params.style;
  if (!style) return params;
  // The lookup drops a learned value that is not one of LEVELS. Captions are merged key by key
  // below, with the request's keys last so that they win.
  const clarity = params.clarity ?? LEVELS.find((level) => level === style.cut?.["clarity"]);
  return {
    ...params,
    ...(clarity && { clarity }),
    captions: { ...style.captions, ...params.captions },
  };
}
