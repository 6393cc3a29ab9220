/**
 * NAME     tokens: turns text into the terms that a search compares
 * PURPOSE  "Running" finds "run", "Müller" finds "Muller", and an identifier such as "INV-2041" is one rare term.
 * SCOPE    Exports tokenize, for documents and queries alike.
 * NOTES    After any change here, raise CACHE_VERSION in index-cache.ts: cached indexes hold the old terms.
 */

const NOT_ASCII = /[\u0080-\uffff]/;
const ACCENTS = /[\u0300-\u036f]/g;
/** Scripts written without spaces between words. */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}ー]+/gu;
const WORD_SPLIT = /[^\p{L}\p{M}\p{N}]+/u;
const ASCII_WORD_SPLIT = /[^a-z0-9]+/;
const HYPHENATED = /(?<![a-z0-9-])[a-z0-9]+(?:-[a-z0-9]+)+/g;
const MAX_WORD_CHARS = 31;

const STOP = new Set(
  (
    "a about all also am an and any are as at be been but by can could did do does for from get got had has have " +
    "he her him his how i if in into is it its just like me my no not now of on or our out over she should so some " +
    "such tell than that the their them then there these they this those to too up was we were what when where " +
    "which who why will with would you your"
  ).split(" "),
);

/** Identifiers come first, whole; then every word that is not a stop word, stemmed. */
export function tokenize(text: string): string[] {
  const folded = fold(text);
  const terms = folded.match(HYPHENATED)?.filter(isIdentifier) ?? [];
  for (const word of folded.split(NOT_ASCII.test(folded) ? WORD_SPLIT : ASCII_WORD_SPLIT)) {
    if (word.length < 2 || word.length > MAX_WORD_CHARS || STOP.has(word)) continue;
    terms.push(stem(word));
  }
  return terms;
}

function isIdentifier(word: string): boolean {
  return /[a-z]/.test(word) && /\d/.test(word);
}

function fold(text: string): string {
  if (!NOT_ASCII.test(text)) return text.toLowerCase();
  const plain = text.normalize("NFKD").replace(ACCENTS, "").normalize("NFC").toLowerCase();
  return plain.replace(UNSPACED, toPairs);
}

/** Overlapping pairs of characters match a word of such a script wherever it stands. */
function toPairs(run: string): string {
  const characters = Array.from(run);
  const pairs = characters.slice(1).map((character, i) => `${characters[i]}${character}`);
  return ` ${pairs.join(" ")} `;
}

/** Joins the common forms of an English word. The result need not be a word. */
function stem(word: string): string {
  if (word.length < 4) return word;
  const last = word.charCodeAt(word.length - 1);
  if (last < 97 || last > 122) return word;
  return withoutEnd(withoutSuffix(withoutPlural(word)));
}

function withoutPlural(word: string): string {
  if (!word.endsWith("s") || /[sui]s$/.test(word)) return word;
  if (word.endsWith("ies")) return `${word.slice(0, -3)}y`;
  return /(?:[sxz]|[cs]h)es$/.test(word) ? word.slice(0, -2) : word.slice(0, -1);
}

function withoutSuffix(word: string): string {
  if (word.endsWith("ied") && word.length > 4) return `${word.slice(0, -3)}y`;
  const cut = word.endsWith("ing") ? 3 : word.endsWith("ed") ? 2 : 0;
  const rest = word.slice(0, word.length - cut);
  return cut > 0 && rest.length > 2 && /[aeiouy]/.test(rest) ? rest : word;
}

/** "make" and "making", "plan" and "planned" end alike once a final "e" and a doubled letter are gone. */
function withoutEnd(word: string): string {
  const rest = word.length > 3 && word.endsWith("e") ? word.slice(0, -1) : word;
  return rest.length > 3 && rest.at(-1) === rest.at(-2) ? rest.slice(0, -1) : rest;
}
