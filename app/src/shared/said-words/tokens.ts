/**
 * NAME     tokens: splits speech into words tagged with their kinds
 * PURPOSE  Rules can read a turn's grammar regardless of the script and spelling that the recogniser chose.
 * SCOPE    Exports saidTokens, saidSentences, rawSentences, rawClauses and isLaughter.
 */
import { isHindiSpelling, type Kind, wordOf } from "./lexicon.ts";
import { foldDevanagari, hasDevanagari, romanOf } from "./roman.ts";

export interface SaidToken {
  /** The spelling that rules use: the head of its group, or its own romanisation. */
  readonly w: string;
  readonly c: Kind | null;
  /** True if the word is Hindi and not also English. */
  readonly hi: boolean;
  /** True if it was transcribed in Devanagari. */
  readonly deva: boolean;
  /** Its own Roman letters: "likhte", where `w` is "likh". */
  readonly said: string;
}

export function saidTokens(text: string | null | undefined): SaidToken[] {
  return foldDevanagari((text ?? "").toLowerCase())
    .replace(/[‘’]/g, "'")
    .replace(/\bdo\s+not\b/g, "dont")
    .replace(/\bnote\s+tak(er|ing)\b/g, "notetak$1")
    .replace(/\byoga\s+mat\b(?!\s+kar)/g, "yogamat") // here "mat" forbids nothing
    .replace(/[^a-z0-9'\s\u0900-\u0963\u0971-\u097f]/g, " ")
    .split(/\s+/)
    .map(tokenOf)
    .filter((token) => token.said);
}

/** A turn as sentences, each a list of clauses. */
export function saidSentences(transcript: string | null | undefined): SaidToken[][][] {
  return rawSentences(transcript)
    .map((sentence) =>
      rawClauses(sentence)
        .map(saidTokens)
        .filter((clause) => clause.length > 0),
    )
    .filter((clauses) => clauses.length > 0);
}

export function rawSentences(transcript: string | null | undefined): string[] {
  return (transcript ?? "").split(/[.!?;…।॥\n]+/);
}

export function rawClauses(sentence: string): string[] {
  return sentence.split(/[,:]+|\s[-–—]+\s|[–—]/);
}

/** "Ha ha", "Ha!", "Ha" and "Ha, sure" are no Hindi yes, in either script, and "¡Ja, ja!" is no German one. "Haa" is. */
export const isLaughter = (transcript: string): boolean =>
  /^\P{L}*(?:(?:(?:[hj]a|हा)(?:[^\p{L}\p{M}]+|$)){2,}|ha(?:a{2,})?\P{L}*|ha[^\p{L}\p{M}]+(?:sure|of course)\P{L}*)$/iu.test(
    transcript,
  );

function tokenOf(word: string): SaidToken {
  const deva = hasDevanagari(word);
  const said = deva ? romanOf(word) : word.replaceAll("'", "");
  const entry = wordOf(deva ? word : said);
  return {
    w: entry?.head ?? said,
    c: entry?.kind ?? null,
    hi: deva || isHindiSpelling(said, entry),
    deva,
    said,
  };
}
