/**
 * NAME     reply-language: the language that Moxel answers and speaks in
 * PURPOSE  A line is always voiced in a supported language, whatever was requested.
 * SCOPE    speakLanguage
 */
import { normalizeLanguage } from "#main/speech/languages.ts";
import { isSpokenLanguage } from "#main/speech/spoken-languages.ts";

export function speakLanguage(tag: unknown, fallback?: unknown): string {
  return [tag, fallback].map(normalizeLanguage).find(isSpokenLanguage) ?? "en";
}
