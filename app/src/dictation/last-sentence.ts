/**
 * NAME     last-sentence: finds the last sentence of a text
 * PURPOSE  "Delete last sentence" must erase one sentence, never several.
 * SCOPE    lastSentence. Pure.
 */
/**
 * Sentence ends that the segmenter passes over: an ellipsis, and a full stop before a lower-case word, which is what
 * dictation without cleanup types. Abbreviations such as "e.g." and "etc." are excluded.
 */
const MISSED_END = /(?<!\.\p{L}|\b(?:etc|vs|cf|approx))[.…]["'”’)\]]*\s+(?=\S)/gu;

/** Returns the last sentence with the whitespace around it. A line break before it is not included. */
export function lastSentence(text: string): string {
  const body = text.trimEnd();
  const sentences = new Intl.Segmenter("und", { granularity: "sentence" });
  let start = sentences.segment(body).containing(body.length - 1)?.index ?? 0;
  const missed = [...body.slice(start).matchAll(MISSED_END)].at(-1);
  if (missed) start += missed.index + missed[0].length;
  while (start > 0 && /[^\S\r\n]/.test(text.charAt(start - 1))) start--;
  return text.slice(start);
}
