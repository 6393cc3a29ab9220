/**
 * NAME     latin-length: how long a text is to read or to say
 * PURPOSE  A Chinese, Japanese or Korean character takes about as long as three Latin letters.
 * SCOPE    Exports latinLength, for waits that are set per letter.
 */
const SYLLABLE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/gu;

export function latinLength(text: string): number {
  return Array.from(text).length + 2 * (text.match(SYLLABLE)?.length ?? 0);
}
