/**
 * NAME     known: hides given values in a text, however it writes them
 * PURPOSE  A password such as "sunflower" looks like any other word, so only its value identifies it.
 * SCOPE    Exports hideKnown, holdsKnown and beforeKnown, for the secret-text gate.
 */
import { SECRET_NAME_RE, SHOWN } from "./words.ts";

export interface KnownSecret {
  value: string;
  kind: (typeof KINDS)[number];
}

const KINDS = ["password", "code", "card", "key"] as const;
const NAMES = { password: "password", code: "code", card: "number", key: "key" } as const;

/** A voice is given digits as words, in the languages that Moxel speaks. */
const DIGIT_WORDS = [
  "zero|oh|null|zéro|cero|शून्य|零|〇",
  "one|eins|un|uno|um|एक|一",
  "two|zwei|zwo|deux|dos|due|dois|दो|二",
  "three|drei|trois|tres|três|tre|तीन|三",
  "four|vier|quatre|cuatro|quattro|quatro|चार|四",
  "five|fünf|cinq|cinco|cinque|पाँच|पांच|五",
  "six|sechs|seis|sei|छह|छः|六",
  "seven|sieben|sept|siete|sette|sete|सात|七",
  "eight|acht|huit|ocho|otto|oito|आठ|八",
  "nine|neun|neuf|nueve|nove|नौ|九",
];
const DIGIT_WORD_RE = new RegExp(
  `(?<!\\p{L})(?:${DIGIT_WORDS.map((words) => `(${words})`).join("|")})(?![\\p{L}\\p{M}])`,
  "giu",
);

const UNSPACED = "\\p{sc=Han}\\p{sc=Hiragana}\\p{sc=Katakana}\\p{sc=Hangul}\\p{sc=Thai}";
const WORD = `(?![${UNSPACED}])[\\p{L}\\p{N}]`;
const GAP = "[ \\u00a0\\p{Pd}*_]?";
/** Between characters that are spelt out. */
const SPELT_GAP = "[\\s,.;\\p{Pd}]{1,3}";
const SEPARATORS_RE = /[\s\p{Pd}*_`,.;]/gu;
const QUOTES = new Map(
  ['""', "''", "``", "“”", "‘’", "«»", "「」", "**", "__"].map(([open = "", end = ""]) => [
    open,
    end,
  ]),
);

const patterns = new WeakMap<readonly KnownSecret[], RegExp>();

/** `said` is the text before, which is read as context and not returned. */
export function hideKnown(text: string, known: readonly KnownSecret[], said = ""): string {
  if (known.length === 0) return text;
  let out = "";
  let from = 0;
  for (const match of text.matchAll(patternOf(known))) {
    let start = match.index;
    let end = start + match[0].length;
    while (start > from && QUOTES.get(text.charAt(start - 1)) === text.charAt(end)) {
      start -= 1;
      end += 1;
    }
    const kind = KINDS.find((_kind, at) => match[at + 1] !== undefined) ?? "password";
    out += text.slice(from, start) + maskFor(kind, said + text.slice(0, start));
    from = end;
  }
  return out + text.slice(from);
}

export const holdsKnown = (text: string, known: readonly KnownSecret[]): boolean =>
  known.length > 0 && text.search(patternOf(known)) !== -1;

/** Returns the last place up to `cut` where no value has begun that may go on behind it. */
export function beforeKnown(text: string, cut: number, known: readonly KnownSecret[]): number {
  if (known.length === 0) return cut;
  const values = known.map(({ value }) => joined(value));
  const reach = Math.max(...values.map((value) => value.length)) * 8; // of digits as words
  const tail = text.slice(Math.max(0, cut - reach), cut);
  for (const { index } of tail.matchAll(/(?<![\p{L}\p{N}])\S/gu)) {
    const begun = joined(tail.slice(index).replace(DIGIT_WORD_RE, inDigits));
    if (begun !== "" && values.some((value) => value !== begun && value.startsWith(begun)))
      return cut - tail.length + index;
  }
  return cut;
}

const joined = (text: string): string => text.toLowerCase().replace(SEPARATORS_RE, "");

function inDigits(_word: string, ...words: (string | undefined)[]): string {
  return String(words.findIndex((word) => word !== undefined));
}

/** One group for each kind. Longer values go first, because one may begin with another. */
function patternOf(known: readonly KnownSecret[]): RegExp {
  const ready = patterns.get(known);
  if (ready) return ready;
  const longestFirst = known.toSorted((a, b) => b.value.length - a.value.length);
  const groups = KINDS.map((kind) => {
    const values = longestFirst.filter((one) => one.kind === kind);
    return `(${values.map(({ value }) => patternFor(value)).join("|") || "(?!)"})`;
  });
  const pattern = new RegExp(groups.join("|"), "giu");
  patterns.set(known, pattern);
  return pattern;
}

function patternFor(value: string): string {
  const isWhole = (char: string | undefined) => new RegExp(`^${WORD}`, "u").test(char ?? "");
  const before = isWhole(value.at(0)) ? `(?<!${WORD})` : "";
  const after = isWhole(value.at(-1)) ? `(?!${WORD})` : "";
  return `${before}(?:${writings(value).join("|")})${after}`;
}

function writings(value: string): string[] {
  const exact = value.split(/\s+/u).map(escaped).join("\\s+");
  const signs = Array.from(value.replace(/[\s\p{Pd}]/gu, ""));
  if (!/^[\p{L}\p{N}]+$/u.test(signs.join(""))) return [exact];
  // "to get her" is not "together", so a word of letters is only joined if all of them stand apart.
  if (!/\p{N}/u.test(value)) return [exact, signs.join(SPELT_GAP)];
  const digits = signs.map((sign) =>
    /\d/u.test(sign) ? `(?:${sign}|${DIGIT_WORDS[Number(sign)]})` : sign,
  );
  return [`${signs.join(GAP)}(?![.,]\\d)`, digits.join(SPELT_GAP)];
}

const escaped = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/gu, "\\$&");

/** Words after which the value completes the sentence, as in "The password is …" and "the code …". */
const COMPLETES_RE = new RegExp(
  `(?:[:：=|]|['’]s|(?<!\\p{L})(?:is|are|was|were|ist|war|lautet|est|es|era|è|é|hai|है)|${SECRET_NAME_RE.source})[\\s*_]*$`,
  "iu",
);
const QUOTES_TEXT_RE = /(?<!\p{L})(?:reads|says|said)\s*$/iu;
const ARTICLE_RE = /(?<!\p{L})(?:the|an?|your|my|this|that)\s+$/iu;
const OPENS_SENTENCE_RE = /(?:^|[.!?…]["”’)]*\s|\n)[\s*_>•-]*$/u;

function maskFor(kind: KnownSecret["kind"], before: string): string {
  const recent = before.slice(-60);
  if (QUOTES_TEXT_RE.test(recent)) return `as ${SHOWN}`;
  if (COMPLETES_RE.test(recent)) return SHOWN;
  const article = OPENS_SENTENCE_RE.test(recent) ? "The " : ARTICLE_RE.test(recent) ? "" : "the ";
  return `${article}${NAMES[kind]} on your screen`;
}
