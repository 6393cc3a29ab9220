/**
 * NAME     words: the recording's words with estimated times
 * NOTES    Speech recognition times only whole segments. A word's share is its length in letters.
 */
import type { Transcript } from "#main/shared/video-wire.ts";

export interface Word {
  w: string;
  start: number;
  end: number;
}

export const FILLERS: ReadonlySet<string> = new Set(["um", "uh", "uhm", "umm", "er", "erm", "hmm"]);

export function plainWord(word: string): string {
  return word.toLowerCase().replace(/[^\p{L}\p{N}']/gu, "");
}

export function wordsOf({ chunks }: Transcript): Word[] {
  return chunks.flatMap(({ offset_s, duration_s, text, segments }) => {
    const spoken = segments.length > 0 ? segments : [{ start_s: 0, end_s: duration_s, text }];
    return spoken.flatMap((segment) => {
      const words = segment.text.split(/\s+/).filter(Boolean);
      const letters = words.reduce((sum, word) => sum + word.length + 1, 0);
      const length = segment.end_s - segment.start_s;
      let at = offset_s + segment.start_s;
      return words.map((w) => {
        const start = at;
        at += (length * (w.length + 1)) / letters;
        return { w, start, end: at };
      });
    });
  });
}

/** A sentence also ends where the speaker stops: not every transcript has punctuation. */
const STOP_S = 0.5;

/** Word numbers, inclusive. */
export function sentencesOf(words: readonly Word[]): { first: number; last: number }[] {
  const sentences: { first: number; last: number }[] = [];
  let first = 0;
  for (const [at, { w, end }] of words.entries()) {
    const next = words[at + 1];
    if (next && next.start - end < STOP_S && !/[.?!]["”’]?$/.test(w)) continue;
    sentences.push({ first, last: at });
    first = at + 1;
  }
  return sentences;
}

const LEAST_SAID_AGAIN = 3;

/** Sentences that the speaker says again right after. The last word may have been broken off. */
export function retakesIn(words: readonly Word[]): { first: number; last: number }[] {
  const sentences = sentencesOf(words);
  const plain = ({ first, last }: { first: number; last: number }) =>
    words
      .slice(first, last + 1)
      .map(({ w }) => plainWord(w))
      .filter((word) => word && !FILLERS.has(word));
  return sentences.filter((sentence, at) => {
    const next = sentences[at + 1];
    const [said, again] = [plain(sentence), next ? plain(next) : []];
    const isSame = (word: string, index: number) =>
      index < said.length - 1 ? again[index] === word : again[index]?.startsWith(word) === true;
    return said.length >= LEAST_SAID_AGAIN && said.every(isSame);
  });
}
