import { expect, test } from "vitest";
import { extractEditedSpan } from "./edit-window.ts";

test.each([
  ["a word put right", "Hi Shevaun, bye", "Hi Siobhán, bye", "Shevaun", "Siobhán"],
  ["the later of two copies", "ann and ann", "ann and Anne", "ann", "Anne"],
  ["nothing changed", "Hi Ann", "Hi Ann", "Ann", null],
  ["the words deleted", "Hi Ann", "Hi ", "Ann", null],
  ["the field emptied", "Hi Ann", "", "Ann", null],
  ["another word changed", "Hi Ann", "Ho Ann", "Ann", null],
  ["another field", "Hello", "Hello you", "Ann", null],
  ["less than what stood around it", "aa Ann aa", "aa a", "Ann", null],
  [
    "a passage as long as a correction may be",
    "0123456789",
    "x".repeat(230),
    "0123456789",
    "x".repeat(230),
  ],
  ["a longer one", "0123456789", "x".repeat(231), "0123456789", null],
])("%s", (_said, before, after, injected, span) => {
  expect(extractEditedSpan(before, after, injected)).toBe(span);
});
