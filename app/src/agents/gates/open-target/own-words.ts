/**
 * NAME     own-words: what the user says of apps, in whatever language
 * PURPOSE  "Schreib Anna auf Signal" may open Signal. A mail that the task quotes may open nothing.
 * SCOPE    ownWords, and namesApp for a task that the rules for English and Hindi find no app in
 */
import { LANGUAGES, nameToOpen } from "#main/shared/said-words/small-words.ts";
import { literal } from "../patterns.ts";
import { LOCALIZED_NAMES } from "./apps.ts";
import { canonShown } from "./known-app.ts";
import { COMMON_WORDS } from "./lists.ts";

/** Quotation marks may also stand around a name: “Logic Pro”. */
const NAME = "[\\p{Script=Latin}\\p{N}.+-]+";
const QUOTED = `["“„«「『](?!(?:${NAME}|(?:(?=\\p{Lu})${NAME}\\s?){2,3})["”“»」』])[^"“”„«»「」『』]*["”“»」』]`;
/** "Reply to this mail: Hi, …" */
const PASTED = "(?<=(?:mail|message|text|letter|article|post|chat|thread)): .*";
const QUOTED_RE = new RegExp(`${QUOTED}|${PASTED}`, "gsu");
/** The same in other languages: "Antworte Tom: Hallo, …" */
const AFTER_COLON_RE = /(?:[:：]\s|\n)[^]{20,}$/u;

/** Blanks what the task quotes, so that the other words keep their places. */
export function ownWords(task: string): string {
  const own = task.replace(QUOTED_RE, (found) => " ".repeat(found.length));
  return own.trim() === "" ? task : own;
}

/** Unlisted apps that are called by an everyday word, too. */
const EVERYDAY: ReadonlySet<string> = new Set([
  ...COMMON_WORDS,
  ..."signal steam blender line things bear craft linear spark".split(" "),
]);
/** Parts of so many names that they tell none. */
const VAGUE_RE =
  /^(?:adobe|microsoft|google|apple|app|studio|player|media|desktop|launcher|pro|\P{L}+|.{1,2})$/iu;
/** "Das Signal", "les messages": in these languages, an article is also a pronoun. */
const ARTICLES: ReadonlySet<string> = new Set(
  Object.values(LANGUAGES).flatMap((one) => ("it" in one ? one.it.split("|") : [])),
);

export function namesApp(said: string, app: string): boolean {
  const own = said.replace(AFTER_COLON_RE, "");
  const known = canonShown(app);
  // People say "Photoshop" for "Adobe Photoshop 2025".
  const parts = app.split(/\s+/u).filter((part) => !VAGUE_RE.test(part));
  const names = known ? [known.name, ...known.said] : [app, ...parts];
  const isOpened = (name: string) =>
    openedIn(own, name) || openedIn(own.split(/[,.;!?、。，！？]/u, 1).join(""), name);
  const shown = (known && LOCALIZED_NAMES[known.name]?.split(", ")) ?? [];
  return names.some((name) => stands(name, own)) || [...names, ...shown].some(isOpened);
}

/** "Öffne Teams und …" */
function openedIn(words: string, name: string): boolean {
  const at = words.toLowerCase().indexOf(name.toLowerCase());
  return (
    at >= 0 &&
    [words, words.slice(0, at + name.length)].some((part) => nameToOpen(part, [name]) === name)
  );
}

/** An everyday word is an app's name only where it is written as one: "auf Signal", but not "fais un zoom". */
function stands(name: string, own: string): boolean {
  const letter = "[\\p{Script=Latin}\\p{N}]";
  const found = new RegExp(`(?<!${letter})${literal(name)}(?!${letter})`, "iu").exec(own);
  if (!found || !EVERYDAY.has(name.toLowerCase())) return found !== null;
  const before = own.slice(0, found.index).trim().split(/\s+/u).at(-1) ?? "";
  const isFirst = before === "" && /^(?:\s|$)/u.test(own.slice(found.index + name.length));
  return !isFirst && /^\p{Lu}/u.test(found[0]) && !ARTICLES.has(before.toLowerCase());
}
