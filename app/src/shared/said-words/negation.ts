/**
 * NAME     negation: finds which word a Hindi negation applies to
 * PURPOSE  "band mat karo" means continue and "nahi, band karo" means stop: only grammar tells them apart.
 * SCOPE    Exports naTag and negatedAt, over the tokens of one clause, and keepsGoing, over a turn.
 */
import { type Kind, verbForm } from "./lexicon.ts";
import { saidSentences, type SaidToken } from "./tokens.ts";

const VERB_KINDS = kinds(
  ...(["do", "give", "be", "take", "make", "write", "listen"] as const),
  ...(["stop", "start", "on", "keep", "go", "want", "can"] as const),
);
/** The kinds of word that may come between a negation and its verb. */
const SMALL_KINDS = ["do", "give", "be", "this", "post", "fill", "time"] as const;
/** After these a command's "na" still means "please"; "na kabhi" and "na bilkul" are negations. */
const PLEASANTRIES = ["yaar", "bhai", "ji", "please", "kripya", "sir", "moxel", "ottervale"];
const ENGLISH_NOTS = ["dont", "not", "never"];
const REACH = 3;

/** True if the "na" at `at` means "please" after a command: "band karo na", "ruko na yaar". */
export function naTag(tokens: readonly SaidToken[], at: number): boolean {
  const [before, na] = [tokens[at - 1], tokens[at]];
  if (na?.c !== "na" || !before) return false;
  if (!tokens.slice(at + 1).every(({ w }) => PLEASANTRIES.includes(w))) return false;
  return isOf(before, VERB_KINDS) || verbForm(before.said);
}

/** "Bhoolna mat", "chinta mat karo" and "tension mat lo" remind or reassure, and forbid no act. */
export const REMINDS_RE = /^(?:bh[ou]+l|chinta|fikar|fikr|tension|ghabra|pareshan)/;

export interface NegationOptions {
  /** More kinds that may come between the negation and the verb. */
  over?: readonly Kind[];
  /** Treats "nahi" before an infinitive as negating it: "nahi kholna". Otherwise it is the answer "no". */
  infinitive?: boolean;
}

export function negatedAt(
  tokens: readonly SaidToken[],
  at: number,
  { over = [], infinitive = false }: NegationOptions = {},
): boolean {
  const between = kinds(...SMALL_KINDS, ...over);
  const plainNot = (token: SaidToken, index: number) =>
    token.c === "mat" || (token.c === "na" && !naTag(tokens, index));
  const takesNahi = infinitive && tokens.slice(at, at + REACH).some(isInfinitive);

  for (let index = at - 1; index >= Math.max(0, at - REACH); index -= 1) {
    const token = tokens[index];
    if (!token) break;
    if (plainNot(token, index) || ENGLISH_NOTS.includes(token.w)) return true;
    if (takesNahi && token.w === "nahi") return true;
    if (!isOf(token, between)) break;
  }
  const after = kinds(...between, "keep", "leave");
  for (let index = at + 1; index <= at + REACH; index += 1) {
    const token = tokens[index];
    if (!token) break;
    if (plainNot(token, index) || token.w === "nahi") return true;
    if (!isOf(token, after)) break;
  }
  return false;
}

/** True if a Hindi clause tells to continue: "band mat karo", "chalne do", "likhte raho". */
export function keepsGoing(words: string | null | undefined): boolean {
  const clauses = saidSentences(words).flat();
  return clauses.some((clause) => clause.some(({ hi }) => hi) && clause.some(goesOn));
}

function goesOn(token: SaidToken, at: number, tokens: readonly SaidToken[]): boolean {
  if (token.c === "stop") return negatedAt(tokens, at, { over: ["rec"] });
  const letsRun =
    token.c === "go" ||
    (token.c === "on" &&
      tokens.slice(at + 1, at + 3).some(({ c }) => c === "keep" || c === "leave"));
  return (letsRun && !negatedAt(tokens, at, { over: ["rec"] })) || carriesOn(tokens, at);
}

function carriesOn(tokens: readonly SaidToken[], at: number): boolean {
  const [before, token] = [tokens[at - 1], tokens[at]];
  if (!before || !token || !(token.c === "keep" || token.w === "jao")) return false;
  const around = tokens.slice(Math.max(0, at - 3), at + 3);
  return /t[eai]$/.test(before.said) && !around.some(({ c }) => c === "mat" || c === "na");
}

function isInfinitive({ said, c }: SaidToken): boolean {
  return /n[aie]$/.test(said) && c !== "no" && c !== "na";
}

function isOf(token: SaidToken, among: ReadonlySet<Kind>): boolean {
  return token.c !== null && among.has(token.c);
}

function kinds(...list: Kind[]): ReadonlySet<Kind> {
  return new Set(list);
}
