/**
 * NAME     terms: the names and acronyms of the user's documents
 * PURPOSE  Speech recognition expects these words, and so writes them correctly.
 * SCOPE    Exports accumulateTerms, extractTerms, extractTermsAsync and biasPrompt.
 */
import { createBreather } from "../breather.ts";
import type { SourceDoc } from "../retrieval/index.ts";
import { COMMON_ACRONYMS, COMMON_CAPITALISED } from "./common-words.ts";

const MAX_TERMS = 200;
const MAX_BIAS_CHARS = 400;

/** An accented letter belongs to the word, too. */
const [START, END] = ["(?<![\\w\\u00c0-\\u024f])", "(?![\\w\\u00c0-\\u024f])"];
const WORD = "[A-Z][a-z]{2,}";
const PHRASE = new RegExp(`${START}${WORD}(?:\\s+${WORD}){1,2}${END}`, "g");
const ACRONYM = new RegExp(`${START}[A-Z]{2,6}\\d?${END}`, "g");
const SINGLE = new RegExp(`${START}${WORD}${END}`, "g");

/** Names of several words weigh most: a recogniser gets them wrong most often. */
export function accumulateTerms(body: string, counts: Map<string, number>): void {
  const add = (term: string, weight: number): void => {
    counts.set(term, (counts.get(term) ?? 0) + weight);
  };
  for (const phrase of body.match(PHRASE) ?? []) {
    const words = phrase.split(/\s+/);
    if (!words.every((word) => COMMON_CAPITALISED.has(word))) add(words.join(" "), 3);
  }
  for (const term of body.match(ACRONYM) ?? []) if (!COMMON_ACRONYMS.has(term)) add(term, 2);
  for (const word of body.match(SINGLE) ?? []) if (!COMMON_CAPITALISED.has(word)) add(word, 1);
}

export function extractTerms(text: string): string[] {
  const counts = new Map<string, number>();
  accumulateTerms(text, counts);
  return mostFrequent(counts);
}

export async function extractTermsAsync(docs: readonly SourceDoc[]): Promise<string[]> {
  const counts = new Map<string, number>();
  const breathe = createBreather();
  for (const { text } of docs) {
    accumulateTerms(text, counts);
    await breathe();
  }
  return mostFrequent(counts);
}

/** Equal counts keep the order in which the terms appear. */
function mostFrequent(counts: ReadonlyMap<string, number>): string[] {
  const sorted = [...counts].sort(([, a], [, b]) => b - a);
  return sorted.slice(0, MAX_TERMS).map(([term]) => term);
}

/** One short line. A long one would change what is recognised, not only how it is written. */
export function biasPrompt(terms: readonly string[], maxChars = MAX_BIAS_CHARS): string {
  let line = "";
  for (const term of terms) {
    const longer = line ? `${line}, ${term}` : term;
    if (longer.length <= maxChars) line = longer;
  }
  return line && `${line}.`;
}
