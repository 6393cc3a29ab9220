/*
 * Checks the parameters sent to the clip finder and the phrase on the plan card, both from plain
 * option objects.
 */
import { expect, test } from "vitest";
import { clipFindParams, clipsSaid } from "./clip-options.ts";

// The unknown shape, the 301-character text and the 41-character keyword are dropped, not cut.
// Both spellings of "big sea" merge into one, which leaves room for nine of the twelve words.
test("sends only what the clip finder takes", () => {
  const twelve = Array.from({ length: 12 }, (_, index) => `word ${index}`);
  expect(
    clipFindParams({
      clipsLength: "60-90",
      clipsGenre: "auto",
      clipsShape: "sonnet",
      clipsHookFirst: true,
      clipsFind: "x".repeat(301),
      clipsKeywords: ["x".repeat(41), " Big  Sea", "big sea", ...twelve],
      clipsRange: { from_s: 12.3456, to_s: 60 },
    }),
  ).toEqual({
    min_s: 60,
    max_s: 90,
    hookFirst: true,
    keywords: ["big sea", ...twelve.slice(0, 9)],
    range: { from_s: 12.346, to_s: 60 },
  });
  // "constructor" would be found on a plain object, but not in a Map. A range that ends where it
  // starts is empty and is left out.
  expect(
    clipFindParams({ clipsLength: "constructor", clipsRange: { from_s: 9, to_s: 9 } }),
  ).toEqual({});
});

// A reel says nothing of the length. 59.6 s is shown as 1:00, and 3725 s as 1:02:05.
test.each([
  { options: { clips: 0, clipsLength: "30-60" }, said: "" },
  { options: { clips: 3 }, said: "" },
  { options: { clips: 3, clipsLength: "30-60", reel: true }, said: "" },
  {
    options: { clips: 3, clipsLength: "30-60", clipsKeywords: ["sail", "storm"] },
    said: " (30 to 60 s, where you say “sail” or another word you listed)",
  },
  {
    options: { clips: 1, clipsRange: { from_s: 59.6, to_s: 3725 } },
    said: " (from 1:00 to 1:02:05)",
  },
])("the card says “$said”", ({ options, said }) => {
  expect(clipsSaid(options)).toBe(said);
});
