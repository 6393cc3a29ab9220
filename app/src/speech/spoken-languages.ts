/**
 * NAME     spoken-languages: the languages that Moxel can speak
 * PURPOSE  Text is never sent to a voice that does not support its language.
 * SCOPE    isSpokenLanguage.
 */
import { MOXEL_LANGUAGE_CODES } from "#main/services/settings/schema/index.ts";

export function isSpokenLanguage(code: unknown): code is string {
  return MOXEL_LANGUAGE_CODES.some((spoken) => spoken === code);
}
