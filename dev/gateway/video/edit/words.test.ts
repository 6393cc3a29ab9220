/*
 * Feeds short transcripts to wordsOf and retakesIn and compares the sentences that were said
 * twice.
 */
import { expect, test } from "vitest";
import { retakesIn, wordsOf } from "./words.ts";

// “pu” begins “pull”, so it counts as broken off. “tie” doesn't begin “lift”, and “Thank you” has
// two words where three are needed.
test.each([
  { said: "Today I show you. Today I show you how we sail.", again: ["Today I show you."] },
  { said: "Um, now we pu... Now we pull the line.", again: ["Um, now we pu..."] },
  { said: "You need it to tie. You need it to lift.", again: [] },
  { said: "Thank you. Thank you all.", again: [] },
])("“$said” has $again.length retakes", ({ said, again }) => {
  const chunk = { offset_s: 0, duration_s: 8, language: null, text: said, segments: [] };
  const words = wordsOf({ language: null, chunks: [chunk] });
  const found = retakesIn(words).map(({ first, last }) =>
    words.slice(first, last + 1).map(({ w }) => w),
  );
  expect(found.map((sentence) => sentence.join(" "))).toEqual(again);
});
