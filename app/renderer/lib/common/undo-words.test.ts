import { expect, test } from "vitest";
import { undoOrRedo } from "./undo-words.ts";

test.each([
  ["Undo that, please.", "undo"],
  ["can you redo the last change?", "redo"],
  ["Go back to the version before.", "undo"],
  ["Could we bring back the old version?", "undo"],
  ["go back to the beginning", null],
  ["go back to version 1", null],
  ["bring back the last pause", null],
  ["undo the zoom at the end", null],
])("%j is %s", (words, step) => {
  expect(undoOrRedo(words)).toBe(step);
});
