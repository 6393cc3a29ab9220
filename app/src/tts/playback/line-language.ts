/**
 * NAME     line-language: decides the language of a line that may carry no language tag
 * PURPOSE  A typed answer read aloud sounds like the language it is written in.
 * SCOPE    lineLanguage
 * NOTES    The detector takes 30 MB and a noticeable time to load, so plain English and very short
 *          lines are decided without it.
 */
import { speakLanguage } from "#main/moxel/talk/reply-language.ts";
import { createLog } from "#main/shared/log.ts";
import { loadDetector } from "#main/speech/language-detector.ts";
import { isSpokenLanguage, normalizeLanguage } from "#main/speech/languages.ts";

const log = createLog("speech");

const MIN_LATIN_WORDS = 3;
/** How far a detected language must score above the user's own to replace it. */
const MIN_LEAD = 0.1;
const NON_LATIN_LETTER = /(?!\p{Script=Latin})\p{L}/gu;
/** Frequent in English, and not words of the other spoken languages. */
const ENGLISH_WORD = /^(?:the|and|you|your|this|that|with|it|then|from|what|here|there|they)$/;
const MIN_ENGLISH_SHARE = 0.1;

export interface UserLanguage {
  /** The language chosen in Settings, or "auto". */
  pin: unknown;
  /** The language that the user has been speaking. */
  settled: string | null;
}

/** The tag wins, then the line's own words, then the user's language, then English. */
export async function lineLanguage(
  text: string,
  tag: unknown,
  { pin, settled }: UserLanguage,
): Promise<string> {
  const tagged = normalizeLanguage(tag);
  if (isSpokenLanguage(tagged)) return tagged;
  const usual = speakLanguage(isSpokenLanguage(pin) ? pin : settled);
  try {
    return speakLanguage(await _textLanguage(text, usual), usual);
  } catch (error) {
    log.warn("language detection failed:", error);
    return usual;
  }
}

/** Resolves null unless the words clearly differ from the `usual` language. */
async function _textLanguage(text: string, usual: string): Promise<string | null> {
  const words = text.toLowerCase().match(/[\p{L}\p{M}]+/gu) ?? [];
  const isLatin = (text.match(NON_LATIN_LETTER)?.length ?? 0) * 4 <= words.join("").length;
  if (isLatin) {
    const english = words.filter((word) => ENGLISH_WORD.test(word)).length;
    if (english > MIN_ENGLISH_SHARE * words.length) return "en";
    if (words.length < MIN_LATIN_WORDS) return null;
  }
  const result = (await loadDetector()).detect(text);
  const scores = result.getScores();
  // The detector has one model for Malay and Indonesian.
  const usualScore = scores[usual === "id" ? "ms" : usual] ?? 0;
  const isAhead = (scores[result.language] ?? 0) - usualScore >= MIN_LEAD;
  return isAhead && (!isLatin || result.isReliable()) ? result.language : null;
}
