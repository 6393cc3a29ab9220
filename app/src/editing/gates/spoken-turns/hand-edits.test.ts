/*
 * Feeds whole spoken turns in English, Hindi and romanised Hindi to namesHandEdits, with near
 * misses such as "change my captions to yellow", where "my" stands before something that is no
 * hand edit.
 */
import { expect, test } from "vitest";
import { namesHandEdits } from "./hand-edits.ts";

test.each([
  ["keep my changes and make it tighter", true],
  ["I've trimmed the intro myself, now redo the captions after what I changed", true],
  ["use the cuts I made", true],
  ["I moved a few clips by hand", true],
  ["मेरे बदलाव रखो और इसे छोटा करो", true],
  ["mere changes rakho aur captions bada karo", true],
  ["make it tighter", false],
  ["change my captions to yellow", false],
  ["cut the part where I talk about the weather", false],
  ["कैप्शन बड़े करो", false],
])("%s", (words, isNamed) => {
  expect(namesHandEdits(words)).toBe(isNamed);
});
