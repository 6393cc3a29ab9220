import { expect, test } from "vitest";
import { isExportAsk, undoOrRedo } from "./undo-words.ts";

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

test.each([
  ["Export it.", true],
  ["Can you export the movie now, please?", true],
  ["export it without the captions", false],
  ["export the subtitles", false],
])("%j asks for an export: %s", (words, isAsk) => {
  expect(isExportAsk(words)).toBe(isAsk);
});
