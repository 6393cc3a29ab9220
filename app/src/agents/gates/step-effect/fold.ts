/**
 * NAME     fold: the one form in which names, pages and word lists are compared
 * PURPOSE  case, typographic quotes and full-width letters never hide a word
 * SCOPE    fold, foldAddress
 */
import { textOf } from "#main/shared/text-of.ts";

export function fold(text: unknown): string {
  return textOf(text)
    .normalize("NFKC")
    .replace(/[‘’]/gu, "'")
    .toLowerCase()
    .replace(/\u0307/gu, "") // "İ" lowers to "i" and this dot
    .replace(/[\u00ad\u200b-\u200f\u2060-\u2064\ufeff]/gu, "") // characters nobody sees, that could hide inside "Delete"
    .replace(/\s+/gu, " ")
    .trim()
    .replace(SPACED_WORD_RE, (word, sign: string) => word.replaceAll(sign, ""))
    .replace(FOREIGN_WORD_RE, readForeign);
}

/** "P A Y", "d-e-l-e-t-e": one word, set apart letter by letter. */
const SPACED_WORD_RE =
  /(?<![\p{L}\p{N}\p{M}'])[a-zа-яα-ω]([ .·•*_-])[a-zа-яα-ω](?:\1[a-zа-яα-ω](?![\p{L}\p{N}\p{M}']))+/gu;

/** Letters of other alphabets that pass for Latin ones: a page can write "Dеlete" with a Cyrillic "е". */
const LOOKALIKES: ReadonlyMap<string, string> = new Map(
  "аa еe оo рp сc уy хx іi ѕs јj ԁd һh ԛq ԝw нh кk мm тt вb αa οo νv ρp ιi κk τt υu εe"
    .split(" ")
    .map((pair) => [pair.slice(0, 1), pair.slice(1)]),
);
const FOREIGN_WORD_RE = /(?<!\p{L})(?=\p{L}*?[\p{sc=Cyrillic}\p{sc=Greek}])\p{L}+/gu;
/** What can be written in such letters alone, and is no word of theirs. */
const DISGUISED: ReadonlySet<string> = new Set(
  "pay buy post submit accept checkout book bid tip".split(" "),
);

function readForeign(word: string): string {
  const latin = word.replace(/./gu, (letter) => LOOKALIKES.get(letter) ?? letter);
  return /[a-z]/u.test(word) || DISGUISED.has(latin) ? latin : word;
}

/** An address with its escapes read, so that "%63heckout" is a checkout; broken ones stay as they are. */
export function foldAddress(url: unknown): string {
  let address = textOf(url);
  for (let round = 0; round < 3 && address.includes("%"); round += 1) {
    address = address.replace(/(?:%[0-9a-f]{2})+/giu, (escapes) => {
      try {
        return decodeURIComponent(escapes);
      } catch {
        return escapes.replace(/%([2-7][0-9a-f])/giu, (_, hex: string) =>
          String.fromCharCode(Number.parseInt(hex, 16)),
        );
      }
    });
  }
  return fold(address);
}
