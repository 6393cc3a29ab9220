/**
 * NAME     words: the user's words as the option readers take them, and small numbers as words
 */
import { anyOf, holds, holdsAll, singleSpaced } from "#main/shared/patterns.ts";
import { type Clause, readClauses } from "#main/shared/video-request/clauses.ts";

/**
 * Lower case without punctuation: "9:16" becomes "9 16". Letters of every script stay. What is refused is always said as
 * "no zooms", "not too fast" or "keep the pauses".
 */
export function plainWords(text: string): string {
  const clauses = clausesOf(text).map(({ wish, lead, object }) =>
    wish === "ask" ? object : `${lead} ${wish} ${object}`,
  );
  return singleSpaced(clauses.join(" "));
}

/** What the words refuse, as if they asked for it. */
export function refusedThings(text: string): string {
  const refused = clausesOf(text).filter(({ wish }) => wish === "no" || wish === "not");
  return refused.map(({ object }) => `some ${object}`).join(", ");
}

const clausesOf = (text: string): Clause[] =>
  readClauses(text.toLowerCase().replace(RATIO_SAID, "$1 $2"));

/** "9x16", "9 by 16" */
const RATIO_SAID = holdsAll`(9|16|4) ?(?:x|by) ?(16|9|5)`;

/** A value with the words that ask for it. The first row that matches gives the value. */
export type HintTable<Value = string> = readonly (readonly [value: Value, said: RegExp])[];

/** A row for "off" or "none" is a refusal itself. */
export function firstHint<Value>(table: HintTable<Value>, words: string): Value | null {
  const isMeant = ([value, said]: HintTable<Value>[number]) =>
    value === "off" || value === "none" ? said.test(words) : asksFor(said, words);
  return table.find(isMeant)?.[0] ?? null;
}

const REFUSING = anyOf`(?:no|not)(?: (?:(?:make|have|let) (?:it|this|that|them)|use|for|in|like|on|to|with))?(?: an?| the| too| so| very)?`;
const refusals = new WeakMap<RegExp, RegExp>();

/** Whether the words say it without refusing it: "no dissolves" and "don't fade out" ask for neither. */
export function asksFor(said: RegExp, words: string): boolean {
  return said.test(words) && said.test(withoutRefused(said, words));
}

export function withoutRefused(said: RegExp, words: string): string {
  const refused = refusals.get(said) ?? holds`${REFUSING} ${said.source}`;
  refusals.set(said, refused);
  return without(words, refused);
}

/** True if the words ask, false if they refuse, null if they say nothing of it. */
export function askedOrRefused(words: string, asked: RegExp, refused: RegExp): boolean | null {
  if (refused.test(words)) return false;
  return asked.test(words) || null;
}

/** Replaced by a comma, so that the words on both sides never make a new phrase. */
export function without(words: string, ...taken: (RegExp | undefined)[]): string {
  return taken.reduce<string>(
    (rest, said) => (said ? rest.replace(new RegExp(said.source, "g"), ",") : rest),
    words,
  );
}

const NUMBERS = (
  "zero one two three four five six seven eight nine ten " +
  "eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen"
).split(" ");
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");

/** A number in a pattern: digits, or a word up to "ninety nine". */
export const NUMBER_ITEM = anyOf`\d+|(?:${TENS.join("|")})(?: (?:${NUMBERS.slice(1, 10).join("|")}))?|${NUMBERS.join("|")}`;

/** "two", "thirty-one"; digits from 100. */
export function numberWord(value: number): string {
  const tens = Math.floor(value / 10);
  const ones = value % 10;
  const word = NUMBERS[value] ?? TENS[tens - 2];
  if (!word || value < 20 || ones === 0) return word ?? String(value);
  return `${word}-${NUMBERS[ones]}`;
}

/** Reads what NUMBER_ITEM matched. */
export function numberSaid(said: string): number {
  if (/^\d+$/.test(said)) return Number(said);
  return said.split(" ").reduce((sum, word) => {
    const tens = TENS.indexOf(word);
    return sum + (tens < 0 ? NUMBERS.indexOf(word) : (tens + 2) * 10);
  }, 0);
}
