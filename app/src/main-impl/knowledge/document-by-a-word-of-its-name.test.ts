import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { load } from "#main/knowledge/corpus/index.ts";
import { createMaterial } from "./material.ts";

const folder = testFolder();

/** Six pages, with something to find in the middle and near the end. */
function pages(clause: string, middle: string, end: string): string {
  const half = `${clause}\n`.repeat(Math.ceil(8_000 / clause.length));
  return `${half}${middle}\n${half}${end}\n`;
}

const ENGLISH = {
  name: "Lease Graz 2024 signed.md",
  text: pages(
    "The tenant pays the rent by the third day.",
    "One cat is allowed.",
    "It ends in May.",
  ),
  note: "Renew the passport. Scan the lease. Dentist on Tuesday.",
  found: ["One cat is allowed.", "It ends in May."],
};
const GERMAN = {
  name: "Mietvertrag.md",
  text: pages(
    "Die Miete ist am dritten Tag fällig.",
    "Eine Katze ist erlaubt.",
    "Er endet im Mai.",
  ),
  note: "Pass verlängern. Den Mietvertrag scannen. Zahnarzt am Dienstag.",
  found: ["Eine Katze ist erlaubt.", "Er endet im Mai."],
};

test.each([
  { words: "What does my lease say?", ...ENGLISH },
  { words: "Explain my lease to me", ...ENGLISH },
  { words: "Check my lease for traps", ...ENGLISH },
  { words: "Can I have a pet according to my lease?", ...ENGLISH },
  { words: "Summarise the lease in three sentences", ...ENGLISH },
  { words: "Fass meinen Mietvertrag zusammen", ...GERMAN },
  { words: "Was steht in meinem Mietvertrag?", ...GERMAN },
])("$words is answered from the whole document", ({ words, name, text, note, found }) => {
  writeFileSync(folder(name), text);
  writeFileSync(folder("List.md"), note);
  const corpus = load(folder());
  const material = createMaterial({ corpus: () => corpus, project: () => null });
  const sent = material.excerptsFor(words).text;
  expect(found.filter((one) => !sent.includes(one))).toEqual([]);
});
