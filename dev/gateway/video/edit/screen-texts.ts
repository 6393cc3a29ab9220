/**
 * NAME     screen-texts: the titles on an edit's picture, and its chapters
 * PURPOSE  Both are given in the recording's time, and follow what the edit keeps of it.
 * SCOPE    textsOf and chaptersOf an edit
 */
import type { TitleStyleWire } from "#main/shared/render-spec-wire.ts";
import type { EditParams, TextChoice } from "#main/shared/video-wire.ts";
import { editFrame, editSpan, type Kept, type Recording } from "./cuts.ts";
import { sentencesOf } from "./words.ts";

export interface PlacedText extends Pick<TextChoice, "kind" | "text" | "sub"> {
  /** Frames of the edit. */
  start: number;
  end: number;
  style: TitleStyleWire;
}
export interface Chapter {
  name: string;
  /** Its first frame in the edit. */
  start: number;
  /** The number of the sentence that it begins with. */
  sentence: number;
}
interface Cut {
  params: EditParams;
  recording: Recording;
  kept: readonly Kept[];
}

const PLATE = "#14181CCC";
const STYLES: Readonly<Record<TextChoice["kind"], TitleStyleWire>> = {
  headline: style({ size_pct: 9, place: { x: 0.5, y: 0.18 } }),
  overlay: style({ size_pct: 6, place: { x: 0.5, y: 0.32 } }),
  "lower-third": style({
    size_pct: 5,
    place: { x: 0.07, y: 0.74 },
    align: "left",
    plate: PLATE,
    sub_size_pct: 3.5,
  }),
};

function style(own: Pick<TitleStyleWire, "size_pct" | "place"> & Partial<TitleStyleWire>) {
  return { font: "Helvetica Neue", face: "Bold", color: "#FFFFFF", shadow: "#00000099", ...own };
}

/** A text whose whole stretch was cut is left out. */
export function textsOf({ params, recording, kept }: Cut): PlacedText[] {
  const { num, den } = recording.rate;
  return (params.texts ?? []).flatMap(({ kind, text, sub, from_s, to_s, overrides = {} }) => {
    const frameAt = (seconds: number) => Math.round((seconds * num) / den);
    const span = editSpan(kept, frameAt(from_s), frameAt(to_s));
    if (!span) return [];
    const { font } = overrides;
    const own = typeof font === "string" && font ? { font } : {};
    const look = { ...STYLES[kind], ...own };
    look.size_pct = Math.min(look.size_pct, widestSize(text, params.source));
    return [{ kind, text, ...(sub && { sub }), ...span, style: look }];
  });
}

/** The size at which a line fits the picture, in per cent of its height. The app breaks and shrinks no title. */
function widestSize(text: string, { width, height }: EditParams["source"]): number {
  const letterWidth = 0.65; // of its size, in a bold face
  return (90 * width) / height / (letterWidth * text.length);
}

const CHAPTER_S = 60;
/** For short recordings. */
const SHORTEST_CHAPTER_S = 3;
const NAME_WORDS = 5;

/** Begins at sentences, and is named by their first words. */
export function chaptersOf({ params, recording, kept }: Cut): Chapter[] {
  if (!params.chapters) return [];
  const { rate, words, duration } = recording;
  const apart = Math.min(CHAPTER_S, Math.max(SHORTEST_CHAPTER_S, duration / 4));
  const chapters: Chapter[] = [];
  for (const [sentence, { first, last }] of sentencesOf(words).entries()) {
    const played = words.slice(first, last + 1).flatMap(({ w, start, end }) => {
      const frame = editFrame(kept, Math.floor((((start + end) / 2) * rate.num) / rate.den));
      return frame === null ? [] : [{ w, frame }];
    });
    const [word] = played;
    const before = chapters.at(-1);
    if (!word || played.length < 2) continue;
    if (before && ((word.frame - before.start) * rate.den) / rate.num < apart) continue;
    const said = played.slice(0, NAME_WORDS).map(({ w }) => w);
    const name = said.join(" ").replace(/[\s.,;:!?]+$/, "");
    chapters.push({ name, start: before ? word.frame : 0, sentence });
  }
  return chapters.length > 1 ? chapters : [];
}
