/*
 * Runs one turn per table row through `lintActStream` and expects `ok` to be true exactly when the
 * row lists no violations. `toMatchObject` compares the length of the arrays but only the listed
 * fields, so a row names just the fields it is about.
 */
import { expect, test } from "vitest";
import { lintActStream } from "./act-lint.ts";

const line = { kind: "narrate", text: "Look." };
/**
 * No intent is given, so `no-drawable-acts` cannot be reported for these rows.
 */
const ink = (text: string) => ({ beats: [{ kind: "text", text }] });

test.each([
  {
    name: "a lesson without ink",
    turn: { intent: "teach", beats: [line], point: { none: true } },
    found: [{ code: "no-drawable-acts" }],
  },
  {
    name: "a lesson that only points",
    turn: { intent: "teach", point: { label: "here" } },
    found: [],
  },
  { name: "an equation", turn: ink("a + b = c + d - e * f / g."), found: [] },
  { name: "four words", turn: ink("the long side here"), found: [] },
  {
    name: "four words and a stop",
    turn: ink("the long side here."),
    found: [{ code: "sentence-as-ink" }],
  },
  {
    name: "long labels",
    turn: {
      beats: [null, line, { kind: "target", label: "a b c d" }],
      point: { label: "a b c d" },
    },
    found: [{ index: 1 }, { detail: 'point label "a b c d" is 4 words (max 3)' }],
  },
])("$name", ({ turn, found }) => {
  expect(lintActStream(turn)).toMatchObject({ ok: found.length === 0, violations: found });
});
