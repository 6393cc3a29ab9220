import { expect, test } from "vitest";
import { wordsOf } from "./words.ts";

test.each([
  "George W. Bush was president in 2005.",
  "John F. Kennedy, in 1961.",
  "Mt. Everest is 8,849 metres high.",
  "Add 2 tbsp. olive oil and stir.",
  "Smith et al. found no difference.",
  "M. Dupont arrive à 15 h.",
  "La Dra. López lo firmó.",
])("the answer “%s” is one sentence, and so one title", (text) => {
  expect(wordsOf({ text })).toMatchObject({ lead: text, sub: "", rows: [] });
});

test("a list that follows a colon keeps its first number", () => {
  const { lead } = wordsOf({ text: "To do that: 1. Open Settings. 2. Click Wi-Fi." });
  expect(lead).not.toMatch(/\d\.$/);
});

test.each(["Press K. Then let go.", "That is vitamin C. It helps."])(
  "“%s” still is two sentences",
  (text) => {
    expect(wordsOf({ text }).sub).not.toBe("");
  },
);
