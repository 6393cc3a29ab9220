import { expect, test } from "vitest";
import { colourChange } from "../index.ts";

test.each([
  ["no colour grade", false, null],
  ["Remove the grade and make it shorter", false, null],
  ["take the colour grading off", false, null],
  ["remove the film look", null, false],
  ["put the grade back", true, null],
  ["make the colours warmer", true, null],
  ["don't make it so warm", null, null],
  ["don't want the grade so strong", null, null],
  ["no grade changes, just make it shorter", null, null],
  ["make it shorter", null, null],
])("a change in the words “%s” has the grade %s and the film look %s", (words, grade, look) => {
  expect(colourChange(words)).toEqual({ grade, look });
});
