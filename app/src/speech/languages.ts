/**
 * NAME     languages: the languages that speech recognition supports, and those that Moxel can speak
 * PURPOSE  Maps any language tag to one canonical code.
 * SCOPE    normalizeLanguage, isSpokenLanguage, SPOKEN_LANGUAGE_CODES.
 */
import { MOXEL_LANGUAGES } from "#page/lib/words/languages.ts";

export const SPOKEN_LANGUAGE_CODES: readonly string[] = MOXEL_LANGUAGES.map(({ code }) => code);

const RECOGNISED: ReadonlySet<string> = new Set(
  (
    "af am ar as az ba be bg bn bo br bs ca cs cy da de el en es et eu fa fi fo fr gl gu ha haw he hi hr ht hu hy id is it " +
    "ja jv ka kk km kn ko la lb ln lo lt lv mg mi mk ml mn mr ms mt my ne nl no oc pa pl ps pt ro ru sa sd si sk sl sn so " +
    "sq sr su sv sw ta te tg th tk tl tr tt uk ur uz vi yi yo yue zh"
  ).split(" "),
);
/** Where the standard's code is not the recogniser's. */
const ALIASES: ReadonlyMap<string, string> = new Map([
  ["fil", "tl"],
  ["nb", "no"],
  ["nn", "no"],
]);

/** Maps "pt-BR" to "pt" and "eng" to "en". Returns null for an unsupported language. */
export function normalizeLanguage(tag: unknown): string | null {
  if (typeof tag !== "string") return null;
  const named = languageOf(tag);
  const code = ALIASES.get(named) ?? named;
  return RECOGNISED.has(code) ? code : null;
}

function languageOf(tag: string): string {
  try {
    return new Intl.Locale(tag.trim().replaceAll("_", "-")).language;
  } catch {
    return ""; // "auto" and "" are ordinary input here, not failures to log
  }
}

export function isSpokenLanguage(code: unknown): code is string {
  return SPOKEN_LANGUAGE_CODES.some((spoken) => spoken === code);
}
