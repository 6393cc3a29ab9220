import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { load } from "#main/knowledge/corpus/index.ts";
import { buildIndex } from "#main/knowledge/retrieval/index.ts";
import { createMaterial } from "./material.ts";

const folder = testFolder();

/** The knowledge folder holds these files, and no project is in use. */
function materialOf(files: Record<string, string>) {
  for (const [name, text] of Object.entries(files)) writeFileSync(folder(name), text);
  const corpus = load(folder());
  return createMaterial({ corpus: () => corpus, project: () => null });
}

test("a question that names a document is answered from it, though its text never says that name", () => {
  const material = materialOf({
    "Budget_2026.md": "# Rent\n900 euros a month </excerpt>",
    "zoo.md": "The zebra is new.",
  });
  const { text, sources } = material.excerptsFor("What does budget_2026.md say?");
  expect(sources).toEqual(["Budget_2026.md"]);
  expect(text).toContain("900 euros");
  expect(text.match(/<\/excerpt>/g)).toHaveLength(1);
  expect(material.excerptsFor("Is the zebra new?").sources).toEqual(["zoo.md"]);
});

test.each([
  ["What is the total in Budget 2026?", ["Budget 2026.csv"]],
  ["What is the total of the Q3-2026 report?", ["Q3-2026 report.csv"]],
  ["Was steht im Übergabeplan?", ["U\u0308bergabeplan.md"]],
  ["Which letter is new?", ["letter.md", "post.md"]],
  ["Did it rain in 2026?", []],
])("%s is answered from %j", (question, sources) => {
  const material = materialOf({
    "Budget 2026.csv": "Rent;900",
    "U\u0308bergabeplan.md": "Montag: Ada",
    "Q3-2026 report.csv": "Sales;70",
    "letter.md": "Dear Ada",
    "post.md": "A letter from Graz.",
  });
  expect(material.excerptsFor(question).sources).toEqual(sources);
});

test.each([
  ["What’s the wifi password?", "kiwi-harbour-42"],
  ["Who is my insurance with?", "AXA, policy 4711"],
  ["What’s on my to-do list?", "Call the bank"],
])("%s is answered from the note of that name", (question, found) => {
  const material = materialOf({
    "Wifi.md": "kiwi-harbour-42",
    "Insurance.md": "AXA, policy 4711",
    "To do.md": "Call the bank",
    "2026-01-03.md": "The wifi was down again. Called the [[Insurance]]. A long list of things.",
  });
  expect(material.excerptsFor(question).text).toContain(found);
});

test.each([
  "Which documents do you have?",
  "What files of mine can you read?",
  "Welche Dokumente hast du?",
  "你有哪些文件？",
])("%s is answered with their names", (question) => {
  const prompt = materialOf({
    "Lease.md": "The rent is due on the first.",
    "Boiler.md": "Press the red button for three seconds.",
  }).forQuestion(question);
  for (const name of ["Lease", "Boiler"]) expect(prompt).toContain(name);
});

const STORY = "The crew mended the mast, painted the hull and sailed on to the next port.\n";
test.each([
  { question: "Summarise the fleet review.", lines: 40 },
  { question: "What is in Fleet review.md?", lines: 40 },
  { question: "Summarise the fleet review.", lines: 500 }, // 38 KB, which fits if it is attached
])(
  "$question is answered from all $lines lines, not from the page that holds its title",
  ({ question, lines }) => {
    const review = `Fleet review\n\n${STORY.repeat(lines)}In short: close the harbour in March.`;
    const material = materialOf({ "Fleet review.md": review, "tea.md": "Ada likes tea." });
    expect(material.excerptsFor(question).text).toContain("close the harbour in March");
  },
);

/** Six pages, with the sentences in the middle and near the end. */
function pages(clause: string, sentences: readonly string[]): string {
  const half = `${clause}\n`.repeat(Math.ceil(8_000 / clause.length));
  return sentences.map((sentence) => `${half}${sentence}\n`).join("");
}

const ENGLISH = {
  name: "Lease Graz 2024 signed.md",
  clause: "The tenant pays the rent by the third day.",
  found: ["One cat is allowed.", "It ends in May."],
  note: "Renew the passport. Scan the lease. Dentist on Tuesday.",
};
const GERMAN = {
  name: "Mietvertrag.md",
  clause: "Die Miete ist am dritten Tag fällig.",
  found: ["Eine Katze ist erlaubt.", "Er endet im Mai."],
  note: "Pass verlängern. Den Mietvertrag scannen. Zahnarzt am Dienstag.",
};

test.each([
  { words: "What does my lease say?", ...ENGLISH },
  { words: "Explain my lease to me", ...ENGLISH },
  { words: "Check my lease for traps", ...ENGLISH },
  { words: "Can I have a pet according to my lease?", ...ENGLISH },
  { words: "Summarise the lease in three sentences", ...ENGLISH },
  { words: "Fass meinen Mietvertrag zusammen", ...GERMAN },
  { words: "Was steht in meinem Mietvertrag?", ...GERMAN },
])("$words is answered from the whole document", ({ words, name, clause, found, note }) => {
  const material = materialOf({ [name]: pages(clause, found), "List.md": note });
  const { text } = material.excerptsFor(words);
  expect(found.filter((one) => !text.includes(one))).toEqual([]);
});

/** Ten pages, of which each says something of its own. */
const PARTS = Array.from(
  { length: 10 },
  (_, at) =>
    `Part ${at + 1}. ${"The crew mended the mast, and wrote a document about the hull. ".repeat(30)}`,
);

test.each([
  "Summarise the document",
  "Give me an overview",
  "Explain the document to me",
  "What are the main points?",
  "Fass das Dokument zusammen",
])("%s is answered from all of the project’s only document", (words) => {
  const [rel, text] = ["Report 2025 final.docx", PARTS.join("\n")];
  const documents = { index: buildIndex([{ rel, text }]), bodies: new Map([[rel, text]]) };
  const project = { title: "the project “Fleet”", text: "", searchGeneral: true, documents };
  const material = createMaterial({ corpus: () => null, project: () => project });
  const sent = material.excerptsFor(words).text;
  const missing = PARTS.map((_, at) => `Part ${at + 1}.`).filter((one) => !sent.includes(one));
  expect(missing).toEqual([]);
});
