import { expect, test } from "vitest";
import { actsElsewhere } from "./selection-words.ts";

test.each([
  "Put this in German",
  "Put this into simpler words",
  "Put this in the past tense",
  "Put this into one sentence",
])("“%s” rewords the selected text, and takes it nowhere", (words) => {
  expect(actsElsewhere(words)).toBe(false);
});

test("“Put this in my notes” takes it somewhere", () => {
  expect(actsElsewhere("Put this in my notes")).toBe(true);
});
