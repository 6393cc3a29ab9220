/**
 * NAME     keyterms: builds the list of terms passed to a recogniser as hints
 * PURPOSE  Names and terms are spelt the same way on every lane.
 * SCOPE    buildKeyterms; splitList for settings that store a list as text.
 */
import { toText } from "#main/shared/values.ts";

export const MAX_TERMS = 100;
export const MAX_LEN = 48;

/** Each source is a list or a comma-separated text. Earlier terms win when there are too many. */
export interface TermSources {
  speakerNames?: unknown;
  vocabulary?: unknown;
  learned?: unknown;
  corpusTerms?: unknown;
}

/** The comma keys of Chinese, Japanese and Arabic keyboards type commas of their own. */
const COMMA = /[,，、،]/;

export function splitList(value: unknown): string[] {
  const parts: unknown[] = Array.isArray(value) ? value : toText(value).split(COMMA);
  return parts.map((part) => toText(part).trim()).filter(Boolean);
}

export function buildKeyterms(
  { speakerNames, vocabulary, learned, corpusTerms }: TermSources,
  { max = MAX_TERMS, maxLen = MAX_LEN } = {},
): string[] {
  const terms = new Map<string, string>();
  for (const entry of [speakerNames, vocabulary, learned, corpusTerms].flatMap(splitList)) {
    if (terms.size >= max) break;
    const term = entry.replace(/[\s\p{Cc}]+/gu, " ").trim();
    const key = term.toLowerCase();
    if (term && term.length <= maxLen && !terms.has(key)) terms.set(key, term);
  }
  return [...terms.values()];
}
