/**
 * NAME     spoken-languages: which languages he speaks
 * PURPOSE  a line is never sent to a voice in a language it has no sounds for
 * SCOPE    isSpokenLanguage, normalizeLanguage
 */
import { MOXEL_LANGUAGE_CODES } from "#main/services/settings/schema/index.ts";

export function isSpokenLanguage(code: unknown): code is string {
  return MOXEL_LANGUAGE_CODES.some((spoken) => spoken === code);
}

/** The language alone, without its region or script; null for what is no code. */
export function normalizeLanguage(code: unknown): string | null {
  const name = typeof code === "string" ? /^\s*([a-z]{2,3})(?:[-_]|\s*$)/i.exec(code)?.[1] : null;
  return name?.toLowerCase() ?? null;
}
