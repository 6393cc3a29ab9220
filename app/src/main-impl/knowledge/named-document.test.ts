import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { load } from "#main/knowledge/corpus/index.ts";
import { createMaterial } from "./material.ts";

const folder = testFolder();
const STORY = "The crew mended the mast, painted the hull and sailed on to the next port.\n";

function excerptsOf(files: Record<string, string>, question: string): string {
  for (const [name, text] of Object.entries(files)) writeFileSync(folder(name), text);
  const corpus = load(folder());
  return createMaterial({ corpus: () => corpus, project: () => null }).excerptsFor(question).text;
}

test.each([
  { question: "Summarise the fleet review.", lines: 40 },
  { question: "What is in Fleet review.md?", lines: 40 },
  { question: "Summarise the fleet review.", lines: 500 }, // 38 KB, which fits if it is attached
])(
  "$question is answered from all $lines lines, not from the page that holds its title",
  ({ question, lines }) => {
    const review = `Fleet review\n\n${STORY.repeat(lines)}In short: close the harbour in March.`;
    const text = excerptsOf({ "Fleet review.md": review, "tea.md": "Ada likes tea." }, question);
    expect(text).toContain("close the harbour in March");
  },
);

test.each([
  ["What’s the wifi password?", "kiwi-harbour-42"],
  ["Who is my insurance with?", "AXA, policy 4711"],
  ["What’s on my to-do list?", "Call the bank"],
])("%s is answered from the note of that name", (question, found) => {
  const notes = {
    "Wifi.md": "kiwi-harbour-42",
    "Insurance.md": "AXA, policy 4711",
    "To do.md": "Call the bank",
    "2026-01-03.md": "The wifi was down again. Called the [[Insurance]]. A long list of things.",
  };
  expect(excerptsOf(notes, question)).toContain(found);
});
