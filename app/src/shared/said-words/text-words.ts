/**
 * NAME     text-words: finds what people say about texts, folders and documents, in each of Moxel's languages
 * PURPOSE  "Was heißt das?" and "Was ist im Steuern-Ordner?" are understood as their English forms are.
 * SCOPE    saysOfText, startsToReword and folderName. The patterns stand in `languages`.
 */
import type { TextWords } from "./languages/language.ts";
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

export function saysOfText(kind: Exclude<keyof TextWords, "other" | "folder">, words: string) {
  const end = WHOLE.has(kind) ? `(?!${LETTER})` : "";
  const pattern = found.get(kind) ?? new RegExp(withoutAccents(anyOf(kind)) + end, "u");
  found.set(kind, pattern);
  const said = kind === "points" ? words.replace(OTHER_RE, "…") : words;
  return pattern.test(folded(said));
}

/** "Bitte übersetz das", but not "Ich übersetze das morgen". */
export const startsToReword = (words: string): boolean =>
  saysOfText("reword", folded(words).replace(COURTESY_RE, "").split(" ", 1).join(""));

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
