/**
 * NAME     foreign: whether a turn is in a language that the rules can't read
 * PURPOSE  "Resume este correo" opens like an English order and asks for a summary.
 * SCOPE    isForeign; isSurelyEnglish, for the few words of somebody who usually speaks another language; isInOtherScript and
 *          OTHER_SCRIPT_RE, for words of which the rules would read half
 * NOTES    In doubt, the words are English: they may be an app's name, or an English order among people of another language.
 */
import { segmentWords } from "#main/shared/count-words.ts";
import { leadOverEnglish } from "#main/speech/language-detector.ts";
import { laneLanguage } from "./hindi/words.ts";

/** Finds a letter that neither English nor Hindi has. The rules drop it, and "OK、いいえ" reads as "ok". */
export const OTHER_SCRIPT_RE = /(?!\p{Script=Latin}|\p{Script=Devanagari})\p{L}/u;
const ENGLISH_RE = /\b(?:the|my|your|this|that)\b/i;
/** Names, and words in another script, say nothing about the language of the words around them. */
const NAME_RE = /(?<=\S\s)(?:\p{Lu}|(?!\p{Script=Latin}|\p{Script=Devanagari})\p{L})\S*/gu;

/** How many words it takes to tell, and how far another language must score above English. */
const FROM_ANYONE = { words: 3, lead: 0.05 };
const FROM_FOREIGN_SPEAKER = { words: 2, lead: 0 };
/** English words that look like no other language: "Use Chrome instead", but not "On arrive". */
const SURELY_ENGLISH = -0.1;

/**
 * `isOrder`: the words open on an English verb, so those after it must tell. `language`: the one that was heard, or that the
 * user usually speaks.
 */
export function isForeign(transcript: string, isOrder: boolean, language?: string | null): boolean {
  if (language === "en" || language === "hi") return false;
  if (!language && laneLanguage(transcript) !== "en") return false;
  const words = transcript.split(/\s+/).filter((word) => /\p{L}/u.test(word));
  const needed = language ? FROM_FOREIGN_SPEAKER : FROM_ANYONE;
  if (words.length < needed.words || ENGLISH_RE.test(transcript)) return false;
  const said = transcript.replace(NAME_RE, " ");
  const telling = isOrder ? [said, said.replace(/^\S+/, "")] : [said];
  return telling.every((part) => leadOverEnglish(part) > needed.lead);
}

export const isSurelyEnglish = (transcript: string): boolean =>
  leadOverEnglish(transcript) < SURELY_ENGLISH;

/** "OK、Excelを開いて", but not "What does 今日はいい天気ですね mean?" */
export function isInOtherScript(transcript: string): boolean {
  if (!OTHER_SCRIPT_RE.test(transcript)) return false;
  const parts = transcript.split(/\s+/).filter((part) => /\p{L}/u.test(part));
  const words = segmentWords(transcript).map(({ segment }) => segment);
  return othersIn(parts) * 2 >= parts.length && othersIn(words) * 2 > words.length;
}

const othersIn = (words: readonly string[]): number =>
  words.filter((word) => OTHER_SCRIPT_RE.test(word)).length;
