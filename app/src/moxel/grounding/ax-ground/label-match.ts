/**
 * NAME     label-match: scores how well an element's label matches a name
 * PURPOSE  Every lookup of a control by name uses the same comparison.
 * SCOPE    scoreLabelMatch, normLabel, wordsOf
 */
import { ARTICLES, ROLE_WORDS } from "./role-words.ts";

export const EXACT = 1000;
const CONTAINED = 500;

export interface MatchOptions {
  /** The name may add only what kind of thing it is, or an article: "Save As" is not the button Save. */
  name?: boolean;
  role?: string | undefined;
}

/**
 * Returns 0 for no match, `EXACT`, or the ratio of the shorter text to the longer, scaled to 500.
 */
export function scoreLabelMatch(
  axLabel: unknown,
  want: unknown,
  { name = false, role }: MatchOptions = {},
): number {
  const [label, wanted] = [normLabel(axLabel), normLabel(want)];
  if (!label || !wanted) return 0;
  if (label === wanted) return EXACT;
  const isLabelShorter = label.length <= wanted.length;
  const [shorter, longer] = isLabelShorter ? [label, wanted] : [wanted, label];
  if (!wordContains(longer, shorter)) return 0;
  if (name && isLabelShorter) {
    const at = placeOfWord(wanted, label);
    const names = [...ARTICLES, ...(ROLE_WORDS.get(role ?? "") ?? [])].map(wordsOf);
    const around = [wanted.slice(0, at), wanted.slice(at + label.length)];
    if (!around.every((side) => isMadeOf(wordsOf(side), names))) return 0;
  }
  return Math.max(1, Math.round((CONTAINED * shorter.length) / longer.length));
}

/** A model often writes "Don't Save..." for "Don’t Save…", and "ü" may be one character or two. */
export function normLabel(label: unknown): string {
  if (typeof label !== "string") return "";
  const plain = label.normalize("NFC").replace(/[‘’]/g, "'").replace(/[“”]/g, '"');
  return plain.replace(/\.{3}/g, "…").toLowerCase().replace(/\s+/g, " ").trim();
}

function wordContains(longer: string, shorter: string): boolean {
  return placeOfWord(longer, shorter) >= 0;
}

/** Hindi writes its vowels as marks, which belong to their word. */
export function wordsOf(text: string): string[] {
  return text.match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu) ?? [];
}

const WORD_CHARACTER = /[A-Za-z0-9_]/;

/** Returns the index of the first whole-word occurrence, or -1. */
function placeOfWord(text: string, part: string): number {
  const isOpen = (character: string): boolean => !WORD_CHARACTER.test(character);
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) {
    if (isOpen(text.charAt(at - 1)) && isOpen(text.charAt(at + part.length))) return at;
  }
  return -1;
}

/** Whether the words consist entirely of complete names. */
function isMadeOf(words: readonly string[], names: readonly (readonly string[])[]): boolean {
  const reached = new Set([0]);
  for (const at of reached) {
    for (const name of names) {
      if (name.every((word, i) => word === words[at + i])) reached.add(at + name.length);
    }
  }
  return reached.has(words.length);
}
