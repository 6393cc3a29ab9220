/*
 * Checks which German, French and Japanese sentences count as orders to reword.
 */
import { expect, test } from "vitest";
import { startsToReword } from "./text-words.ts";

// "Bitte" passes only because courtesy words are stripped before the verb must match at index 0.
test.each([
  ["Bitte übersetz das ins Englische", true],
  ["Traduis ça en anglais", true],
  ["これを英語に翻訳して", true],
  ["Die Übersetzung ist das Problem", false],
  ["Ich korrigiere das morgen", false],
])("“%s” orders other words for a text: %s", (words, expected) => {
  expect(startsToReword(words)).toBe(expected);
});
