import { expect, test } from "vitest";
import { takeSentences } from "./take-sentences.ts";

test.each([
  {
    name: "keeps an unfinished sentence",
    text: "It is 3.5 m. Then",
    lines: ["It is 3.5 m."],
    rest: "Then",
  },
  {
    name: "ends after closers and at line breaks",
    text: "(Yes!) One\n\nTwo",
    lines: ["(Yes!)", "One"],
    rest: "Two",
  },
  {
    name: "ends at a full-width mark that neither a quote nor a further mark follows",
    text: "「はい。」と言う。本当！？次。",
    lines: ["「はい。」と言う。", "本当！？"],
    rest: "次。",
  },
  {
    name: "does not end at an abbreviation or an ordinal",
    text: "Ask Dr. Smith at 3 p.m. today. Es ist der 12. Mai. It is by J. ",
    lines: ["Ask Dr. Smith at 3 p.m. today.", "Es ist der 12. Mai."],
    rest: "It is by J. ",
  },
  { name: "ends at a danda", text: "यह जून है। फिर", lines: ["यह जून है।"], rest: "फिर" },
  {
    name: "cuts a run-on at its last space",
    text: `${"a".repeat(390)} ${"b".repeat(20)}`,
    lines: ["a".repeat(390)],
    rest: ` ${"b".repeat(20)}`,
  },
  {
    name: "ignores an early space",
    text: `a ${"b".repeat(400)}`,
    lines: [`a ${"b".repeat(398)}`],
    rest: "bb",
  },
  {
    name: "keeps a surrogate pair whole",
    text: `${"a".repeat(399)}👍`,
    lines: ["a".repeat(399)],
    rest: "👍",
  },
])("takeSentences $name", ({ text, lines, rest }) => {
  expect(takeSentences(text)).toEqual({ sentences: lines, rest });
});
