/**
 * NAME     latin-length: how long a text is to read or to say
 * PURPOSE  A Chinese, Japanese or Korean character takes about as long as three Latin letters.
 * SCOPE    Exports latinLength, for waits that are set per letter, and countWords.
 */
const SYLLABLE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/gu;

export function latinLength(text: string): number {
  return Array.from(text).length + 2 * (text.match(SYLLABLE)?.length ?? 0);
}

/** Chinese and Japanese put no spaces between words, which are about two characters long. */
const WORD =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{1,2}|[^\s\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]+/gu;

export function countWords(text: string): number {
  return text.match(WORD)?.length ?? 0;
}
