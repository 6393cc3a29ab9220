import { expect, test } from "vitest";
import { actsElsewhere, asksForAnswer } from "./selection-words.ts";

test.each([
  ["Put this in German", false],
  ["Put this into simpler words", false],
  ["Put this in the past tense", false],
  ["Put this into one sentence", false],
  ["Put this in my notes", true],
])("“%s” takes the selected text somewhere: %s", (words, expected) => {
  expect(actsElsewhere(words)).toBe(expected);
});

test.each([
  "Lösche den markierten Text",
  "Supprime le texte que j’ai sélectionné",
  "これを削除して",
])("“%s” is an order, and no question about the text", (words) => {
  expect(asksForAnswer(words)).toBe(false);
});
