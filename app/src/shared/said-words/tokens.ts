/**
 * NAME     tokens: a piece of speech as words with their kinds
 * PURPOSE  rules read the grammar of a turn, whichever script and spelling the recogniser chose
 * SCOPE    saidTokens, saidSentences
 */
import { isHindiSpelling, type Kind, wordOf } from "./lexicon.ts";
import { foldDevanagari, hasDevanagari, romanOf } from "./roman.ts";

export interface SaidToken {
  /** As the rules spell it: the head of its group, or its own Roman letters. */
  readonly w: string;
  readonly c: Kind | null;
  /** Hindi, and no English word as well. */
  readonly hi: boolean;
  /** Heard in Devanagari. */
  readonly deva: boolean;
  /** Its own Roman letters: "likhte", where `w` is "likh". */
  readonly said: string;
}

export function saidTokens(text: string | null | undefined): SaidToken[] {
  return foldDevanagari((text ?? "").toLowerCase())
    .replace(/[‘’]/g, "'")
    .replace(/\bdo\s+not\b/g, "dont")
    .replace(/\bnote\s+tak(er|ing)\b/g, "notetak$1")
    .replace(/[^a-z0-9'\s\u0900-\u0963\u0971-\u097f]/g, " ")
    .split(/\s+/)
    .map(tokenOf)
    .filter((token) => token.said);
}

/** A turn as sentences, each a list of clauses. */
export function saidSentences(transcript: string | null | undefined): SaidToken[][][] {
  return (transcript ?? "")
    .split(/[.!?;…।॥\n]+/)
    .map((sentence) =>
      sentence
        .split(/[,:]+|\s[-–—]+\s|[–—]/)
        .map(saidTokens)
        .filter((clause) => clause.length > 0),
    )
    .filter((clauses) => clauses.length > 0);
}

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
