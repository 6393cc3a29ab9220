import { expect, test } from "vitest";
import { createParts } from "./parts.ts";

interface Voice {
  volume: (line: string) => number;
  speaker?: { name: string };
}

test("a function taken before its contribution calls the contribution afterwards", () => {
  const parts = createParts<Voice>("voice", { volume: () => 0 });
  const { volume } = parts;
  expect([volume("ink"), parts.speaker]).toEqual([0, undefined]);
  parts.contribute({ volume: (line) => line.length, speaker: { name: "Ada" } });
  expect([volume("ink"), parts.speaker]).toEqual([3, { name: "Ada" }]);
});

test("refuses a key that is contributed twice, and applies nothing of that call", () => {
  const parts = createParts<Voice>("voice", { volume: () => 0 });
  parts.contribute({ volume: () => 1 });
  expect(() => parts.contribute({ speaker: { name: "Bob" }, volume: () => 2 })).toThrow(
    "voice.volume was contributed twice",
  );
  expect([parts.volume(""), parts.speaker]).toEqual([1, undefined]);
});
