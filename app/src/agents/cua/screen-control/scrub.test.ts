import { expect, test } from "vitest";
import { scrub } from "./scrub.ts";

test.each([
  { name: "reordering and hidden characters", text: "a\u202Eb\u200Bc\u{E0101}d", clean: "a b c d" },
  { name: "block markers, full-width ones too", text: "x<<<y\n＞＞＞z", clean: "x y z" },
  { name: "a marker hidden by a zero-width space", text: "<\u200B<<", clean: "< <<" },
  { name: "half a character", text: "a\uD83Db", clean: "a b" },
  { name: "nothing", text: undefined, clean: "" },
  { name: "a number", text: 7, clean: "7" },
  { name: "a long line", text: "a".repeat(100), clean: `${"a".repeat(9)}…` },
  { name: "an emoji at the cut", text: "abcdefgh🦦xyz", clean: "abcdefgh…" },
])("cleans $name", ({ text, clean }) => {
  expect(scrub(text, 10)).toBe(clean);
});
