/*
 * Runs lineLanguage with its real detector through each source of an answer: tag, common English
 * words, detected language, pin and settled language.
 */
import { expect, test } from "vitest";
import { lineLanguage } from "./line-language.ts";

// "Safari" and "42" have fewer than three words, so the detector is not asked; the pin, or else
// the settled language, decides.
test.each([
  { text: "Hello there, how are you?", tag: "es-419", expected: "es" },
  { text: "Le ciel est bleu parce que l’air diffuse la lumière.", tag: "xx", expected: "fr" },
  { text: "The sky is blue because of the air.", pin: "de", expected: "en" },
  { text: "空が青いのは光の散乱のためです。", expected: "ja" },
  { text: "Select Format menu, Font, Bold", expected: "en" },
  { text: "Saya tidak bisa membaca teks ini sekarang.", pin: "id", expected: "id" },
  { text: "Safari", pin: "it", settled: "pt", expected: "it" },
  { text: "42", settled: "pt", expected: "pt" },
])(
  "$text is voiced in $expected",
  async ({ text, tag, pin = "auto", settled = null, expected }) => {
    expect(await lineLanguage(text, tag, { pin, settled })).toBe(expected);
  },
);
