/**
 * NAME     negation: which word a Hindi "not" governs
 * PURPOSE  "band mat karo" goes on, "nahi, band karo" stops: the same words, told apart by grammar
 * SCOPE    naTag, negatedAt, keepsGoing over tokens of one clause
 */
import { type Kind, verbForm } from "./lexicon.ts";
import type { SaidToken } from "./tokens.ts";

const VERB_KINDS = kinds(
  ...(["do", "give", "be", "take", "make", "write", "listen"] as const),
  ...(["stop", "start", "on", "keep", "go", "want", "can"] as const),
);
/** What may stand between a "not" and its verb. */
const SMALL_KINDS = ["do", "give", "be", "this", "post", "fill", "time"] as const;
/** After an order's "na" these leave it a "please"; "na kabhi" and "na bilkul" hold a "not". */
const PLEASANTRIES = ["yaar", "bhai", "ji", "please", "kripya", "sir", "moxel", "ottervale"];
const ENGLISH_NOTS = ["dont", "not", "never"];
const REACH = 3;

/** The "na" at `at` is an order's own "please": "band karo na", "ruko na yaar". */
export function naTag(tokens: readonly SaidToken[], at: number): boolean {
  const [before, na] = [tokens[at - 1], tokens[at]];
  if (na?.c !== "na" || !before) return false;
  if (!tokens.slice(at + 1).every(({ w }) => PLEASANTRIES.includes(w))) return false;
  return isOf(before, VERB_KINDS) || verbForm(before.said);
}

export interface NegationOptions {
  /** More kinds that may stand between. */
  over?: readonly Kind[];
  /** A "nahi" before an infinitive is its "not": "nahi kholna". Otherwise it is the answer "no". */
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

/** "band mat karo", "chalne do", "likhte raho". */
export function keepsGoing(tokens: readonly SaidToken[]): boolean {
  return tokens.some((token, at) => {
    if (token.c === "stop") return negatedAt(tokens, at, { over: ["rec"] });
    const letsRun =
      token.c === "go" ||
      (token.c === "on" &&
        tokens.slice(at + 1, at + 3).some(({ c }) => c === "keep" || c === "leave"));
    if (letsRun && !negatedAt(tokens, at, { over: ["rec"] })) return true;
    return at > 0 && carriesOn(tokens, at);
  });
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
