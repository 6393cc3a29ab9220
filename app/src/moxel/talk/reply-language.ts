/**
 * NAME     reply-language: the language he answers and speaks in
 * PURPOSE  a line is voiced in a language that he speaks, whatever was asked for
 * SCOPE    speakLanguage
 */
import { normalizeLanguage } from "#main/speech/languages.ts";
import { isSpokenLanguage } from "#main/speech/spoken-languages.ts";

export function speakLanguage(tag: unknown, fallback?: unknown): string {
  return [tag, fallback].map(normalizeLanguage).find(isSpokenLanguage) ?? "en";
}
