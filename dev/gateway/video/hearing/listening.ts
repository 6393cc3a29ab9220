/**
 * NAME     listening: what an edit's recordings say, how loud they are, and how they line up
 * SCOPE    listenNeeds and takeHearing for the engine; voiceOf and heardIn for its edits
 * NOTES    Words and silences are kept in the time of the voice's own file.
 */
import { basename } from "node:path";
import type { EditParams, Facts, Need, Transcript } from "#main/shared/video-wire.ts";
import { PHRASES } from "../../phrases.ts";
import type { Recording } from "../edit/cuts.ts";
import { type Levels, levelsIn, offsetOf } from "./line-up.ts";
import { loudnessIn, type Span, silencesIn } from "./sound.ts";
import { type Word, wordsOf } from "../edit/words.ts";

export interface Hearing {
  /** Null until the voice was transcribed. */
  words: Word[] | null;
  language: string;
  /** By the recording's key, in base64. Emptied once all are measured. */
  levels: Record<string, string>;
  /** At which second of another recording the main one begins. Null when that can't be told. */
  offsets: Record<string, number | null>;
  isMeasured: boolean;
  silences: Span[];
  /** Of each second, in dB. Null where nobody speaks. */
  loudness: (number | null)[];
  /** In dB. */
  loudest: number;
}
/** Plays in place of the camera's own sound. */
export interface Voice {
  file: string;
  /** Where the picture begins in it. */
  offset_s: number;
  duration_s: number;
  rate?: number;
  channels?: number;
}

const MAIN = "main";
const VOICE = "voice";
export const angleKey = (at: number): string => `angle-${at + 1}`;

export const newHearing = (): Hearing => ({
  words: null,
  language: "",
  levels: {},
  offsets: {},
  isMeasured: false,
  silences: [],
  loudness: [],
  loudest: 0,
});

const othersOf = ({ audio, angles = [] }: EditParams): { key: string; file: string }[] => [
  ...(audio ? [{ key: VOICE, file: audio.file }] : []),
  ...angles.map(({ file }, at) => ({ key: angleKey(at), file })),
];

/**
 * Empty once all was heard and measured. A separate voice is transcribed once it is known to belong to the picture.
 * `isUnheard`: there is no transcript to be had.
 */
export function listenNeeds(
  params: EditParams,
  hearing: Hearing,
  { isUnheard }: { isUnheard: boolean },
): Need[] {
  const { levels, offsets, isMeasured, words } = hearing;
  const files = [{ key: MAIN, file: params.file }, ...othersOf(params)];
  const open = files.filter(({ key }) => levels[key] === undefined && offsets[key] === undefined);
  const isVoiceKnown = isMeasured || !params.audio;
  const file = voiceOf(params, hearing)?.file ?? params.file;
  const language = params.language ? { language: params.language } : {};
  const needsWords = words === null && !isUnheard && isVoiceKnown;
  return [
    ...(needsWords ? [{ kind: "transcript" as const, key: MAIN, file, ...language }] : []),
    ...(isMeasured ? [] : open.map((one) => ({ kind: "features" as const, ...one }))),
  ];
}

export function takeHearing(params: EditParams, hearing: Hearing, facts: Facts): void {
  const { transcript, features = {}, unmet = [] } = facts;
  const heard = transcript?.[MAIN];
  if (heard) {
    hearing.words = isUnderstood(heard) ? wordsOf(heard) : [];
    hearing.language = heard.language ?? "";
  }
  if (hearing.isMeasured) return;
  for (const [key, { windows }] of Object.entries(features))
    hearing.levels[key] = Buffer.from(levelsIn(windows)).toString("base64");
  const others = othersOf(params).map(({ key }) => key);
  for (const { kind, key = MAIN } of unmet) if (kind === "features") hearing.offsets[key] = null;

  const { levels, offsets } = hearing;
  const isKnown = (key: string) => levels[key] !== undefined || offsets[key] === null;
  if (![MAIN, ...others].every(isKnown)) return;
  const levelsOf = (key: string): Levels => Buffer.from(levels[key] ?? "", "base64");
  for (const key of others) offsets[key] ??= offsetOf(levelsOf(MAIN), levelsOf(key));
  const voice = levelsOf(typeof offsets[VOICE] === "number" ? VOICE : MAIN);
  hearing.silences = silencesIn(voice);
  hearing.loudness = loudnessIn(voice);
  hearing.loudest = -voice.reduce((least, quiet) => Math.min(least, quiet), 100);
  hearing.levels = {};
  hearing.isMeasured = true;
}

/** Null when the camera's own sound plays. */
export function voiceOf({ audio, source }: EditParams, { offsets }: Hearing): Voice | null {
  const offset_s = offsets[VOICE];
  if (!audio || typeof offset_s !== "number") return null;
  return { ...audio, offset_s, duration_s: audio.duration_s ?? source.duration_s + offset_s };
}

/** Until it was heard, a separate recording is taken to belong to the picture. */
export const hasVoice = (params: EditParams, hearing: Hearing): boolean =>
  params.audio !== undefined && (!hearing.isMeasured || voiceOf(params, hearing) !== null);

/** Names a recording that has nothing in common with the main one. */
export function strangerTo(
  { isMeasured, offsets }: Hearing,
  others: readonly { file: string }[],
  kind: "voice" | "angle",
): string | undefined {
  const isLost = (at: number) => offsets[kind === "voice" ? VOICE : angleKey(at)] === null;
  const lost = isMeasured ? others.find((_, at) => isLost(at)) : undefined;
  return lost && `${basename(lost.file)} was not recorded with it, as far as it can be heard`;
}

/** The recogniser knows only its own phrases. It takes free speech for some of them, or hears nothing. */
const isUnderstood = ({ chunks }: Transcript): boolean =>
  chunks.some(({ segments }) => segments.some(({ text }) => !PHRASES.includes(text)));

/** In the time of the picture. What was said before or after it is left out. */
export function heardIn(
  params: EditParams,
  hearing: Hearing,
): Pick<Recording, "words" | "silences" | "loudness" | "loudest"> {
  const offset = voiceOf(params, hearing)?.offset_s ?? 0;
  const { duration_s } = params.source;
  const isIn = (start: number, end: number) => end > 0 && start < duration_s;
  const { loudness, loudest } = hearing;
  return {
    loudness,
    loudest,
    words: (hearing.words ?? [])
      .map(({ w, start, end }) => ({ w, start: start - offset, end: end - offset }))
      .filter(({ start, end }) => isIn(start, end)),
    silences: hearing.silences
      .map(([from, to]): Span => [from - offset, Math.min(duration_s, to - offset)])
      .filter(([from, to]) => isIn(from, to)),
  };
}
