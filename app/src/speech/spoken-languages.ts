/**
 * NAME     spoken-languages: which languages he speaks
 * PURPOSE  a line is never sent to a voice in a language it has no sounds for
 * SCOPE    isSpokenLanguage
 */
import { MOXEL_LANGUAGE_CODES } from "#main/services/settings/schema/index.ts";

export function isSpokenLanguage(code: unknown): code is string {
  return MOXEL_LANGUAGE_CODES.some((spoken) => spoken === code);
}
