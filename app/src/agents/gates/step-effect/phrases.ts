/**
 * NAME     phrases: finds any phrase of a long list in a text
 * PURPOSE  "Place my final order" matches "place order", but "check it out" does not match "check out".
 * SCOPE    Exports phrasesRe and matcher for the gate's word lists, setOf for names that must match whole, and withCapitals.
 * NOTES    One pattern for a whole list would take seconds to compile. Phrases are indexed by first letter instead, and
 *          each is compiled when its first word is first seen.
 */
import { literal } from "../patterns.ts";
import { fold } from "./fold.ts";

export interface PhraseMatch {
  text: string;
  index: number;
}

export interface PhraseMatcher {
  /** the leftmost match, and the longest phrase there */
  exec(text: string): PhraseMatch | null;
  test(text: string): boolean;
  all(text: string): Generator<PhraseMatch, void>;
}

interface Phrase {
  text: string;
  words: string[];
  /** compiled on first use */
  re: RegExp | null;
}

/** Scripts written without spaces between words. */
const UNSPACED_RE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}]/u;
const WORD_CHAR_RE = /[\p{L}\p{N}\p{M}]/u;

/** Articles and possessives. Up to two may appear between a phrase's words. */
const BETWEEN =
  "my|your|the|this|that|our|a|an|new|meine|meinen|deine|ihre|ihren|die|den|das|der|ma|mon|mes|votre|vos|la|le|les|cette|ce|" +
  "mi|tu|su|el|los|las|este|esta|il|lo|gli|mio|mia|tuo|tua|questo|questa|o|os|as|meu|minha|seu|sua|mijn|uw|je|jouw|de|het|deze|dit";

/** One other word may appear between a phrase's words, unless it is one of these. */
const NOT_INSIDE =
  "for|to|of|on|in|with|and|or|from|at|by|as|me|us|it|up|out|off|about|into|if|not|no|über|für|mit|von|zu|und|oder|" +
  "pour|de|à|avec|et|ou|par|para|con|y|per|e|di|da|voor|met|en|van|naar|ट्रैक|रद्द|कैंसिल|कैंसल|डाउनलोड|शेयर";

/** Articles, possessives and prepositions. */
export const JOINING_WORDS: ReadonlySet<string> = new Set(`${BETWEEN}|${NOT_INSIDE}`.split("|"));

const GAP = `[ -]+(?:(?:${BETWEEN})[ -]+){0,2}(?:(?!(?:${NOT_INSIDE})[ -])[\\p{L}\\p{N}][\\p{L}\\p{N}\\p{M}']*[ -]+)?(?:[a-z]')?`;

/** The list is indexed on first use: the gate's lists together take too long for the app's start. */
export function phrasesRe(words: readonly string[]): PhraseMatcher {
  let made: PhraseMatcher | null = null;
  const matcher = () => (made ??= createMatcher(words));
  return {
    exec: (text) => matcher().exec(text),
    test: (text) => matcher().test(text),
    all: (text) => matcher().all(text),
  };
}

/** Capitals lose letters: "satın al" (buy) becomes "SATIN AL", and "αγορά" "ΑΓΟΡΑ". */
const LOST_IN_CAPITALS_RE = /[ıß\p{sc=Greek}]/u;

/** Adds the words that read differently when a button or a field shows them in capitals. */
export function withCapitals(words: readonly string[]): string[] {
  const changed = words.filter((word) => LOST_IN_CAPITALS_RE.test(word));
  // The Greek rules leave out the accents, and treat other alphabets as usual.
  return [...words, ...changed.map((word) => word.toLocaleUpperCase("el"))];
}

/** Finds any word of these lists, also in capitals. */
export const matcher = (...lists: readonly (readonly string[])[]): PhraseMatcher =>
  phrasesRe(withCapitals(lists.flat()));

export const setOf = (words: readonly string[]): ReadonlySet<string> => new Set(words.map(fold));

function createMatcher(words: readonly string[]): PhraseMatcher {
  const phrases = [...new Set(words.map(fold))].filter(Boolean);
  const spaced = byFirstLetter(phrases.filter((phrase) => !UNSPACED_RE.test(phrase)));
  const unspaced = byFirstLetter(phrases.filter((phrase) => UNSPACED_RE.test(phrase)));

  const matchAt = (text: string, at: number, letter: string): string | null => {
    const starting = spaced.get(letter);
    if (starting && startsWord(text, at)) {
      for (const phrase of starting) {
        const found = text.startsWith(phrase.words[0] ?? "", at)
          ? spacedMatch(phrase, text, at)
          : null;
        if (found !== null) return found;
      }
    }
    return unspaced.get(letter)?.find((phrase) => text.startsWith(phrase.text, at))?.text ?? null;
  };

  function next(text: string, from: number): PhraseMatch | null {
    for (let at = from; at < text.length;) {
      const letter = letterAt(text, at);
      const found = matchAt(text, at, letter);
      if (found !== null) return { text: found, index: at };
      at += letter.length;
    }
    return null;
  }
  function* all(text: string): Generator<PhraseMatch, void> {
    for (let found = next(text, 0); found; found = next(text, found.index + found.text.length))
      yield found;
  }
  return { all, exec: (text) => next(text, 0), test: (text) => next(text, 0) !== null };
}

function byFirstLetter(phrases: readonly string[]): ReadonlyMap<string, Phrase[]> {
  const index = new Map<string, Phrase[]>();
  for (const text of phrases.toSorted((a, b) => b.length - a.length)) {
    const letter = String.fromCodePoint(text.codePointAt(0) ?? 0);
    const list = index.get(letter) ?? [];
    list.push({ text, words: text.split(" "), re: null });
    index.set(letter, list);
  }
  return index;
}

function spacedMatch(phrase: Phrase, text: string, at: number): string | null {
  phrase.re ??= new RegExp(`${phrase.words.map(literal).join(GAP)}(?![\\p{L}\\p{N}\\p{M}])`, "uy");
  phrase.re.lastIndex = at;
  return phrase.re.exec(text)?.[0] ?? null;
}

const FIRST_SURROGATE = 0xd800;

// A page has thousands of labels, so the two functions below take a short way for plain letters.
function letterAt(text: string, at: number): string {
  return text.charCodeAt(at) < FIRST_SURROGATE
    ? text.charAt(at)
    : String.fromCodePoint(text.codePointAt(at) ?? 0);
}

function startsWord(text: string, at: number): boolean {
  if (at === 0) return true;
  const before = text.charAt(at - 1);
  if (before >= "a" && before <= "z") return false;
  return before === " " || !WORD_CHAR_RE.test(charBefore(text, at));
}

function charBefore(text: string, at: number): string {
  const before = text.slice(Math.max(0, at - 2), at);
  return before.length === 2 && /^[\ud800-\udbff]/u.test(before) ? before : before.slice(-1);
}
