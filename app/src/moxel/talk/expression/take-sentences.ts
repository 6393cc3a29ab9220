/**
 * NAME     take-sentences: splits the complete sentences off a line
 * PURPOSE  Each sentence has body language of its own.
 * SCOPE    takeSentences
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isSentenceBreak } from "#page/lib/common/sentence-break.ts";

/** Text without a sentence end is cut at this length. */
const MAX_LINE = 400;
/** No space follows a full-width mark. One before a closing quote rarely ends its sentence. */
const SENTENCE_END = /[.!?…।؟۔]["')\]]*\s+|[。！？](?![。！？"'”’)\]」』）]|$)|\n+/g;
/** The next characters tell whether "J." or "12." goes on, as in "J. K. Rowling" or "12. Dezember". */
const UNDECIDED = /(?:(?:^|[^\p{L}\p{N}])\p{L}|\d)\. *$/u;
/** A space before this position would make too short a line. */
const MIN_CUT = 40;

/** Splits the complete sentences off the front of `buffer`. */
export function takeSentences(buffer: string): { sentences: string[]; rest: string } {
  const sentences: string[] = [];
  let rest = buffer;
  function take(length: number): void {
    const sentence = rest.slice(0, length).trim();
    if (sentence) sentences.push(sentence);
    rest = rest.slice(length);
  }
  let taken = 0;
  for (const { index, 0: end } of buffer.matchAll(SENTENCE_END)) {
    const next = index + end.length;
    const isPoint = /^\. +$/.test(end);
    if (isPoint && !isSentenceBreak(buffer, index, ".", next)) continue;
    if (isPoint && buffer.length - next < 2 && UNDECIDED.test(buffer.slice(0, next))) break;
    take(next - taken);
    taken = next;
  }
  while (rest.length > MAX_LINE) {
    const space = rest.lastIndexOf(" ", MAX_LINE);
    take(space > MIN_CUT ? space : cutText(rest, MAX_LINE).length);
  }
  return { sentences, rest };
}
