/**
 * NAME     count-words: counts the words of a text in any script
 * PURPOSE  Japanese, Chinese and Thai have no spaces between words, and a whole sentence would count as one.
 * SCOPE    Exports countWords and segmentWords; isUnspaced and isUnspacedSentence; joinSentences.
 */
const UNSPACED = /^[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}]/u;
const UNSPACED_SENTENCE = /^[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}]/u;

/** True if the text begins in a script that puts no spaces between words. */
export function isUnspaced(text: string): boolean {
  return UNSPACED.test(text);
}

/** True if the text begins in a script that puts no space before a sentence either. In Thai, a space ends a sentence. */
export function isUnspacedSentence(text: string): boolean {
  return UNSPACED_SENTENCE.test(text);
}

export function joinSentences(sentences: readonly string[]): string {
  return sentences
    .reduce((text, next) => text + (isUnspacedSentence(next) ? "" : " ") + next, "")
    .trim();
}

export function countWords(text: string): number {
  return segmentWords(text).length;
}

export function segmentWords(text: string): Intl.SegmentData[] {
  const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
  return [...segmenter.segment(text)].filter((part) => part.isWordLike);
}
