/*
 * Checks that typing, comparing and erasing text respect whole letters as a reader sees them,
 * though lengths are counted in UTF-16 units.
 */
import { expect, test } from "vitest";
import { backspacesFor, sharedStart, typeChunks } from "./type-chunks.ts";

const family = "👨‍👩‍👧";

test.each([
  ["a letter longer than a run", `xy${family}`, 5, ["xy", family]],
  ["a conjunct", "अक्षर", 2, ["अ", "क्ष", "र"]],
  ["a letter with its accent", "ae\u0301b", 2, ["a", "e\u0301", "b"]],
  ["a run to the last unit", "abcd", 4, ["abcd"]],
  ["nothing", "", 4, []],
])("%s is typed whole", (_said, text, max, runs) => {
  expect(typeChunks(text, max)).toEqual(runs);
});

// The fourth case asks for 4 units but knows only the emoji's 2: one press for it and two for the
// unknown units make 3.
test.each([
  ["an emoji is one press", "Hi 👋", 2, 1],
  ["however many people are in it", `x${family}`, family.length, 1],
  ["marks come off one by one", "स्ते", 4, 4],
  ["what is not known counts by units", "👋", 4, 3],
  ["nothing", "abc", 0, 0],
])("%s", (_said, before, units, presses) => {
  expect(backspacesFor(before, units)).toBe(presses);
});

test("the common prefix of two transcripts ends on a whole letter", () => {
  expect(sharedStart("plum trees", "plum tree")).toBe(9);
  expect(sharedStart("cafe", "cafe\u0301")).toBe(3);
});
