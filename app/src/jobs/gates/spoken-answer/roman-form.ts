/**
 * NAME     roman-form: a spoken turn in Roman letters
 * PURPOSE  The recogniser writes a Hindi answer in Devanagari or in Roman letters, as it likes.
 */
import { singleSpaced } from "#main/shared/patterns.ts";
import { hasDevanagari, romanOf } from "#main/shared/said-words/roman.ts";
import { DEVANAGARI_WORDS, hindiKey } from "./answer-words.ts";

const WAKE = /^(?:(?:hey|hi|ok|okay) )?(?:otter vale|ottervale|moxel)(?: |$)/;
const POLITE = / (?:please|thanks|thank you)$/;

/** The turn without the wake word, and without "please" and "thanks" at its end. */
export function normalize(transcript: string): string {
  return withoutWakeWord(transcript).replace(POLITE, "").replace(POLITE, "");
}

/** The turn's words in lower case, without punctuation and the wake word. */
export function withoutWakeWord(transcript: string): string {
  const plain = transcript
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^a-z0-9'\s]/g, " ");
  return singleSpaced(plain).replace(WAKE, "").trim();
}

/** Returns "" when a Devanagari word in it answers nothing. */
export function romanAnswer(transcript: string): string {
  const words = singleSpaced(
    transcript
      .normalize("NFC")
      .toLowerCase()
      .replace(/[‘’]/g, "'")
      // The danda and the abbreviation sign are punctuation.
      .replace(/[^a-z0-9'\s\u0900-\u0963\u0971-\u097f]/g, " "),
  ).split(" ");
  const roman = words.map((word) => (hasDevanagari(word) ? romanOf(word) : word));
  const isAnswer = words.every(
    (word, index) => !hasDevanagari(word) || DEVANAGARI_WORDS.has(hindiKey(roman[index] ?? "")),
  );
  return isAnswer ? roman.join(" ") : "";
}
