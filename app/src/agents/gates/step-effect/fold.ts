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
    .replace(MIXED_WORD_RE, (word) =>
      word.replace(/./gu, (letter) => LOOKALIKES.get(letter) ?? letter),
    );
}

/** Letters of other alphabets that pass for Latin ones: a page can write "Dеlete" with a Cyrillic "е". */
const LOOKALIKES: ReadonlyMap<string, string> = new Map(
  "аa еe оo рp сc уy хx іi ѕs јj ԁd һh ԛq ԝw нh кk мm тt вb αa οo νv ρp ιi κk τt υu εe"
    .split(" ")
    .map((pair) => [pair.slice(0, 1), pair.slice(1)]),
);
const MIXED_WORD_RE = /(?<!\p{L})(?=\p{L}*?[a-z])(?=\p{L}*?[\p{sc=Cyrillic}\p{sc=Greek}])\p{L}+/gu;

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
