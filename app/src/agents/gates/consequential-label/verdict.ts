/**
 * NAME     verdict: does a text name the act, and with which word?
 * PURPOSE  the three readings of the gate answer one kind of record
 * SCOPE    the consequential-label gate and its callers
 */
export type LabelVerdict<Word extends string = string> =
  | { match: true; word: Word }
  | { match: false; word: null };

export const NO_MATCH = { match: false, word: null } as const;

export function verdict<Word extends string>(word: Word | null | undefined): LabelVerdict<Word> {
  return word ? { match: true, word } : NO_MATCH;
}
