import { expect, test } from "vitest";
import { endLine } from "./words.ts";

test("notes are promised only after enough was said for a summary", () => {
  expect([4, 5].map((turns) => endLine("call-ended", turns))).toEqual([
    "The call ended.",
    "The call ended. Your notes are on the way.",
  ]);
});
