import { expect, test } from "vitest";
import { joinTranscripts, restAfter } from "./words.ts";

test.each([
  ["goes on", "we walked to the", "walked to the old", "we walked to the old"],
  ["begins inside a word", "we walked to the", "ked to the old", "we walked to the old"],
  ["hears the end better", "we walked to a", "walked to the old", "we walked to the old"],
  ["says a word again", "no no no", "no no no yes", "no no no yes"],
  ["has nothing in common", "we walked", "plum trees", "plum trees"],
])("joins a later transcript that %s", (_said, before, later, joined) => {
  expect(joinTranscripts(before.split(" "), later.split(" ")).join(" ")).toBe(joined);
});

test.each([
  ["all", "hello there", "Hello there.", ""],
  ["the start", "um hello there", "Hello there, how are you?", "how are you?"],
  ["misheard words", "the old plumb", "The old plum tree.", "tree."],
  ["a word that comes twice", "went to the", "We want to the shop by the lake", "shop by the lake"],
  ["nothing", "", "Hello", "Hello"],
])("returns the remainder after %s", (_said, known, text, rest) => {
  expect(restAfter(known.split(" ").filter(Boolean), text)).toBe(rest);
});
