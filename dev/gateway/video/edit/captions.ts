/**
 * NAME     captions: the kept words as subtitles, on the edit's clock
 */
import type { EditParams } from "#main/shared/video-wire.ts";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { editFrame, type Kept } from "./cuts.ts";
import { FILLERS, plainWord, type Word } from "./words.ts";

const MAX_CHARACTERS = 42;
/** In an upright picture, a longer caption would run out of it at both sides. */
const mostCharacters = ({ width, height }: EditParams["source"]): number =>
  Math.min(MAX_CHARACTERS, Math.floor((30 * width) / height));
const MAX_GAP_S = 0.8;

export interface Cue {
  text: string;
  /** Seconds of the edit. */
  start: number;
  end: number;
  /** Their numbers. */
  words: number[];
  /** Each word as it is said, also in seconds of the edit. */
  said: { text: string; start: number; end: number }[];
}

export function cuesOf(
  words: readonly Word[],
  kept: readonly Kept[],
  rate: Rational,
  source: EditParams["source"],
  fixes: readonly { from: string; to: string }[] = [],
): Cue[] {
  const most = mostCharacters(source);
  const frameAt = (seconds: number) => Math.floor((seconds * rate.num) / rate.den);
  const secondsAt = (frame: number) => (frame * rate.den) / rate.num;
  const said = words.flatMap((word, at) => {
    const start = editFrame(kept, frameAt(word.start));
    if (start === null || FILLERS.has(plainWord(word.w))) return [];
    const last = editFrame(kept, frameAt(word.end) - 1) ?? start; // the word may run into a cut
    const end = secondsAt(Math.max(last, start) + 1);
    return [{ w: word.w, start: secondsAt(start), end, at }];
  });
  const cues: Cue[] = [];
  for (const { w, start, end, at } of said) {
    const last = cues.at(-1);
    const fits = last && last.text.length + w.length < most && start - last.end < MAX_GAP_S;
    const word = { text: w, start, end };
    if (fits) {
      Object.assign(last, { text: `${last.text} ${w}`, end });
      last.words.push(at);
      last.said.push(word);
    } else cues.push({ text: w, start, end, words: [at], said: [word] });
  }
  for (const { from, to } of fixes) {
    const cue = cues.find(({ text }) => text.includes(from));
    if (cue) cue.text = cue.text.replace(from, () => to);
  }
  return cues;
}

/** Besides the one that is spoken. */
export function languagesOf({ captions, language }: EditParams): string[] {
  const wanted = [...(captions?.languages ?? []), captions?.burn_language ?? ""];
  return [...new Set(wanted)].filter((one) => one && one !== (language ?? "en"));
}

/** Stands in for a translation: each caption names the language that it would be in. */
export const translated = (cues: readonly Cue[], language: string): Cue[] =>
  cues.map((cue) => ({ ...cue, text: `[${language}] ${cue.text}`, said: [] }));

export function subtitles(cues: readonly Pick<Cue, "text" | "start" | "end">[]): string {
  return cues
    .map(({ text, start, end }, at) => `${at + 1}\n${clock(start)} --> ${clock(end)}\n${text}\n`)
    .join("\n");
}

/** "00:01:02,500" */
function clock(seconds: number): string {
  const ms = Math.round(seconds * 1000);
  const two = (value: number) => String(Math.floor(value)).padStart(2, "0");
  const whole = `${two(ms / 3_600_000)}:${two((ms / 60_000) % 60)}:${two((ms / 1000) % 60)}`;
  return `${whole},${String(ms % 1000).padStart(3, "0")}`;
}
