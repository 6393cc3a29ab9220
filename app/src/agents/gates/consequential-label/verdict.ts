/**
 * NAME     verdict: the verdict type of the consequential-label gate
 * PURPOSE  The gate's three checks return the same record: whether the text matched, and the word.
 * SCOPE    Used by the consequential-label gate and its callers.
 */
export type LabelVerdict<Word extends string = string> =
  | { match: true; word: Word }
  | { match: false; word: null };

export const NO_MATCH = { match: false, word: null } as const;

export function verdict<Word extends string>(word: Word | null | undefined): LabelVerdict<Word> {
  return word ? { match: true, word } : NO_MATCH;
}
