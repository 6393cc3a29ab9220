/**
 * NAME     text-words: finds what people say about texts, folders and documents, in each of Moxel's languages
 * PURPOSE  "Was heißt das?" and "Was ist im Steuern-Ordner?" are understood as their English forms are.
 * SCOPE    saysOfText, startsToReword, folderName, askedAbout and documentWords. The patterns stand in `languages`.
 */
import { isUnspaced } from "../count-words.ts";
import type { TextWords } from "./languages/language.ts";
import { simplified } from "./simplified.ts";
import { folded, LANGUAGES, withoutAccents } from "./small-words.ts";

/** Japanese and Chinese have no spaces between words. */
const LETTER = "[\\p{Script=Latin}\\p{Script=Devanagari}]";
const NAME = '["“„«‹ ]*(\\p{L}[\\p{L}\\p{N}_-]{2,}(?: (?:\\p{Lu}|\\p{N})[\\p{L}\\p{N}_-]*)*)';

const patternsOf = (kind: keyof TextWords): string[] =>
  Object.values(LANGUAGES).flatMap(({ text }) => text[kind] ?? []);
const anyOf = (kind: keyof TextWords): string => `(?<!${LETTER})(?:${patternsOf(kind).join("|")})`;

/** The others may be the beginning of a longer word: "erklär" of "erklärst". */
const WHOLE: ReadonlySet<keyof TextWords> = new Set(["points", "question"]);
const found = new Map<keyof TextWords, RegExp>();

type Said = Exclude<keyof TextWords, "other" | "folder">;

export function saysOfText(kind: Said, words: string): boolean {
  const said = kind === "points" ? words.replace(OTHER_RE, "…") : words;
  return patternFor(kind).test(simplified(folded(said)));
}

function patternFor(kind: Said): RegExp {
  const end = WHOLE.has(kind) ? `(?!${LETTER})` : "";
  const pattern = found.get(kind) ?? new RegExp(simplified(withoutAccents(anyOf(kind))) + end, "u");
  found.set(kind, pattern);
  return pattern;
}

/** "Bitte übersetz das", but not "Ich übersetze das morgen". In Japanese and Chinese, the verb may stand last. */
export function startsToReword(words: string): boolean {
  const said = simplified(folded(words)).replace(COURTESY_RE, "");
  const at = said.search(patternFor("reword"));
  return at === 0 || (at > 0 && isUnspaced(said));
}

const COURTESY_RE = new RegExp(
  `^(?:(?:${Object.values(LANGUAGES)
    .flatMap(({ around }) => around.split("|").map(folded))
    .join("|")}) )+`,
  "u",
);
const OTHER_RE = new RegExp(`${anyOf("other")}(?!${LETTER})`, "gu");
const FOLDER_RES = patternsOf("folder").map(
  (folder) => new RegExp(`(?<!${LETTER})(?:${folder.replaceAll("NAME", NAME)})`, "u"),
);

/** The name beside the word for a folder: "Steuern" in "im Steuern-Ordner". */
export function folderName(words: string): string | null {
  for (const pattern of FOLDER_RES) {
    const name = pattern.exec(words)?.slice(1).find(Boolean);
    if (name) return name;
  }
  return null;
}

const wordsFor = (kind: keyof TextWords): RegExp => new RegExp(withoutAccents(anyOf(kind)), "gu");
const WHOLE_RE = wordsFor("whole");
const SAYS_RE = wordsFor("says");
const MY_RE = new RegExp(`${withoutAccents(anyOf("my"))}(?!${LETTER}) ?`, "gu");
const ANOTHER_RE = new RegExp(`${withoutAccents(anyOf("another"))}(?!${LETTER}) ?\\S*`, "gu");

/** Longer than three words of any language. */
const NEAR_CHARS = 80;

/** Returns the question without words that ask for all of something, and without what is no document of the user's. */
export const askedAbout = (question: string): string =>
  folded(question).replace(ANOTHER_RE, " ").replace(WHOLE_RE, " ");

/**
 * Returns the words that may be what the user calls a document: "lease" of "my lease" and of "what does the lease say". Any
 * other word can be in a document's name by chance.
 */
export function documentWords(question: string): string {
  const said = folded(question).replace(ANOTHER_RE, " ");
  const after = (end: number): string => said.slice(end, end + NEAR_CHARS);
  const owned = Array.from(said.matchAll(MY_RE), ({ index, 0: my }) =>
    /^\S+(?: \S+)?/.exec(after(index + my.length)),
  );
  // Beside them, “mir bitte den” may stand between.
  const beside = Array.from(said.matchAll(SAYS_RE), ({ index, 0: cue }) => [
    /(?:\S+ ){0,2}\S*$/.exec(said.slice(Math.max(0, index - NEAR_CHARS), index)),
    /^\S*(?: \S{1,5}(?= )){0,3}(?: \S+)?/.exec(after(index + cue.length)),
  ]);
  return [...owned, ...beside.flat()].join(" ");
}
