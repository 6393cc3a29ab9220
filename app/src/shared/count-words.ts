/**
 * NAME     count-words: counts the words of a text in any script
 * PURPOSE  Japanese, Chinese and Thai have no spaces between words, and a whole sentence would count as one.
 * SCOPE    Exports countWords.
 */
export function countWords(text: string): number {
  return [...new Intl.Segmenter(undefined, { granularity: "word" }).segment(text)].filter(
    (part) => part.isWordLike,
  ).length;
}
