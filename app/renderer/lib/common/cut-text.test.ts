import { expect, test } from "vitest";
import { cutText } from "./cut-text.ts";

test.each([
  { said: "a short text stays", text: "ink", max: 5, cut: "ink" },
  { said: "a long one ends at the cap", text: "handwriting", max: 4, cut: "hand" },
  { said: "a pair at the cap goes whole", text: "ok👍", max: 3, cut: "ok" },
  { said: "a pair that fits is kept", text: "ok👍!", max: 4, cut: "ok👍" },
])("$said", ({ text, max, cut }) => {
  expect(cutText(text, max)).toBe(cut);
});
