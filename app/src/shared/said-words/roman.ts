/**
 * NAME     roman: romanises Hindi and folds its many spellings to one key
 * PURPOSE  A recogniser returns the same word as नहीं, "nahi", "nahin" or "nai"; a rule names it once.
 * SCOPE    Exports romanOf, saidKey and foldDevanagari.
 * NOTES    Long vowels are written as short ones, since the key folds both anyway.
 */

const CONSONANTS = letters(
  `क k ख kh ग g घ gh ङ n  च ch छ ch ज j झ jh ञ n  ट t ठ th ड d ढ dh ण n  त t थ th द d ध dh न n
  प p फ f ब b भ bh म m  य y र r ल l ळ l व v  श sh ष sh स s ह h`,
);
const VOWELS = letters("अ a आ a इ i ई i उ u ऊ u ऋ ri ए e ऍ e ऐ ai ओ o ऑ o औ au");
const VOWEL_SIGNS = letters(
  "\u093e a \u093f i \u0940 i \u0941 u \u0942 u \u0943 ri \u0947 e \u0945 e \u0948 ai \u094b o \u0949 o \u094c au",
);
const VIRAMA = "\u094d";
/** Anusvara, candrabindu, visarga. */
const TAILS = letters("\u0902 n \u0901 n \u0903 h");

interface Unit {
  consonant: string;
  vowel: string;
  /** The vowel is the "a" that every consonant has unless another is written. */
  inherent: boolean;
  tail: string;
}

export function hasDevanagari(text: string): boolean {
  return /[\u0900-\u097f]/.test(text);
}

/** Removes nukta and invisible joiners, and converts digits to 0 to 9. */
export function foldDevanagari(text: string): string {
  return text
    .normalize("NFD")
    .replace(/[\u200b-\u200d\u2060\ufeff]|\u093c/g, "")
    .normalize("NFC")
    .replace(/[\u0966-\u096f]/g, (digit) => String(digit.charCodeAt(0) - 0x0966));
}

/** Romanises one word as it is spoken: करना is "karna", not "karana". */
export function romanOf(word: string): string {
  const units = unitsOf(word);
  const last = units.at(-1);
  if (last && units.length > 1 && last.inherent && !last.tail) last.vowel = "";
  for (let at = units.length - 2; at > 0; at -= 1) {
    const [before, unit, after] = [units[at - 1], units[at], units[at + 1]];
    if (!unit?.inherent || unit.tail || !before?.vowel || !after?.consonant || !after.vowel) {
      continue;
    }
    unit.vowel = "";
    at -= 1;
  }
  return units.map(({ consonant, vowel, tail }) => consonant + vowel + tail).join("");
}

function unitsOf(word: string): Unit[] {
  const units: Unit[] = [];
  for (const letter of foldDevanagari(word).toLowerCase()) {
    const before = units.at(-1);
    const sign = letter === VIRAMA ? "" : VOWEL_SIGNS.get(letter);
    const consonant = CONSONANTS.get(letter);
    const vowel = VOWELS.get(letter);
    if (consonant) units.push({ consonant, vowel: "a", inherent: true, tail: "" });
    else if (vowel) units.push({ consonant: "", vowel, inherent: false, tail: "" });
    else if (/[a-z0-9]/.test(letter)) {
      units.push({ consonant: letter, vowel: "", inherent: false, tail: "" });
    } else if (before && sign !== undefined) {
      before.vowel = sign;
      before.inherent = false;
    } else if (before) before.tail += TAILS.get(letter) ?? "";
  }
  return units;
}

/**
 * Returns the key that spellings share: "theek" and "thik", "phir" and "fir", "nahiin" and नहीं. The order of
 * the folds matters.
 */
export function saidKey(word: string): string {
  const lower = word.toLowerCase();
  return (hasDevanagari(lower) ? romanOf(lower) : lower)
    .replace(/['’‘]/g, "")
    .replaceAll("ph", "f")
    .replaceAll("chh", "ch")
    .replace(/(?:ch){2}/g, "ch")
    .replace(/iye/g, "ie")
    .replaceAll("z", "j")
    .replaceAll("w", "v")
    .replaceAll("aa", "a")
    .replace(/e{2,}|i{2,}/g, "i")
    .replace(/o{2,}|u{2,}/g, "u")
    .replace(/([a-z])\1+/g, "$1");
}

function letters(pairs: string): ReadonlyMap<string, string> {
  return new Map(
    [...pairs.matchAll(/(\S+)\s+(\S+)/g)].map(([, letter = "", roman = ""]) => [letter, roman]),
  );
}
