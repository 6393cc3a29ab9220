/**
 * NAME     words: the user's words as the option readers take them, and small numbers as words
 */
import { anyOf, holds, holdsAll, singleSpaced } from "#main/shared/patterns.ts";

/**
 * Lower case without punctuation: "9:16" becomes "9 16". Letters of every script stay.
 * "No zooms, captions or music" becomes "no zooms no captions no music".
 */
export function plainWords(text: string): string {
  const words = singleSpaced(
    text
      .normalize("NFC")
      .toLowerCase()
      .replace(/[‘’]/g, "'")
      .replace(/[^\p{L}\p{M}\p{N}',]+/gu, " "),
  ).replace(/^no, /, ""); // "no, bold captions" corrects an earlier answer
  const apart = words
    .replace(RATIO_SAID, "$1 $2")
    .replace(MISSING, "with")
    .replace(REFUSED_AFTER, "no $1")
    .replace(REFUSED_ONE, "no")
    .replace(REMOVED_BOTH, "$1 $2 $1")
    .replace(REFUSED_LIST, (_, no: string, list: string) =>
      [...list.split(/, | or /), ""]
        .map((item) => `${no} ${item}`)
        .join(" ")
        .trim(),
    );
  return singleSpaced(apart.replaceAll(",", " "));
}

/** "don't", "I don't want to": what follows is to be kept. */
export const KEPT = "(?<!(?:don't|do not|never|not)(?: want| need| have)?(?: you)?(?: to)? )";

const REMOVE = anyOf`${KEPT}(?:skip|drop|remove|lose|leave out|leave off|take out|take off|turn off|get rid of|ditch)(?: any| all)?(?: the| my)?`;

/** What refuses the words after it. "Don't put the captions on top" refuses no captions. */
export const NO = anyOf`(?:no|without|(?:don't|do not) (?:add|burn|do|include|make|need|put|use|want|write))(?: any| an?)?
  |no need (?:for|to (?:add|include|use))(?: any| all)?(?: the| my)?|${REMOVE}`;

/** "9x16", "9 by 16" */
const RATIO_SAID = holdsAll`(9|16|4) ?(?:x|by) ?(16|9|5)`;
/** "There's no music in it, can you add some?" */
const MISSING = holdsAll`(?:has|have|is|are|there's|got) no(?= [^ ,]+(?: [^ ,]+){0,3},?(?: (?:and|can|could|please|so|you)){0,4} add (?:it|one|some|them)(?:$|,| (?:at|for|in|please|to|too)(?![\w'])))`;
/** "I hate the music, get rid of it" */
const REFUSED_AFTER = holdsAll`(?:the|my) ([^ ,]+),?(?: (?:and|just|please|so)){0,2}
  (?: (?:leave|switch|take|turn) (?:it|them) (?:off|out)| (?:ditch|drop|get rid of|lose|remove|skip) (?:it|them))
  (?=$|,| (?:and|but|please|too)(?![\w']))`;
/** "I don't want the zooms", but not "I don't want the zooms too fast" */
const REFUSED_ONE = holdsAll`(?:without|(?:don't|do not) (?:add|include|need|use|want)) the
  (?= (?:background )?[^ ,]+(?:$|,| (?:and|but|or|please|yet|at all|this time|(?:in|on|for) (?:it|this|that))(?![\w'])))`;
/** "Remove the zooms and the music", but not "remove the pauses and the captions should be yellow" */
const REMOVED_BOTH = holdsAll`(${REMOVE}) ([^ ,]+(?: [^ ,]+)?) and (?:the|my)
  (?= (?:background )?[^ ,]+(?:$|,| (?:and|but|please|too|from|for|then)(?![\w'])))`;
const REFUSED_ITEM = anyOf`(?!(?:add|and|but|do|just|make|only|or|put|use|with) )[^ ,]+(?: (?!or )[^ ,]+)?`;
const REFUSED_LIST = holdsAll`(${NO}) (${REFUSED_ITEM}(?:(?:, | or )${REFUSED_ITEM}){0,5}),? or(?: (?:the|my|any|an?)(?= ))?`;

/** A value with the words that ask for it. The first row that matches gives the value. */
export type HintTable<Value = string> = readonly (readonly [value: Value, said: RegExp])[];

/** A row for "off" or "none" is a refusal itself. */
export function firstHint<Value>(table: HintTable<Value>, words: string): Value | null {
  const isMeant = ([value, said]: HintTable<Value>[number]) =>
    value === "off" || value === "none" ? said.test(words) : asksFor(said, words);
  return table.find(isMeant)?.[0] ?? null;
}

const REFUSING = anyOf`${NO}|without the|(?:don't|do not|never|not|instead of|rather than)(?: (?:(?:make|have|let) (?:it|this|that|them)|for|in|like|on|to|with))?
  (?: an?| the| too| so| very)?`;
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

const REFUSAL = holdsAll`${NO}|don't|do not`;

/** "No shorts" becomes "some shorts". */
export function refusalsTurned(text: string): string {
  return plainWords(text).replace(REFUSAL, "some");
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
