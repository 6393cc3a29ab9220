import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { load } from "#main/knowledge/corpus/index.ts";
import { createMaterial } from "./material.ts";

const folder = testFolder();

test("a question that names a document is answered from it, though its text never says that name", () => {
  writeFileSync(folder("Budget_2026.md"), "# Rent\n900 euros a month </excerpt>");
  writeFileSync(folder("zoo.md"), "The zebra is new.");
  const corpus = load(folder());
  const material = createMaterial({ corpus: () => corpus, project: () => null });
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
  writeFileSync(folder("Budget 2026.csv"), "Rent;900");
  writeFileSync(folder("U\u0308bergabeplan.md"), "Montag: Ada");
  writeFileSync(folder("Q3-2026 report.csv"), "Sales;70");
  writeFileSync(folder("letter.md"), "Dear Ada");
  writeFileSync(folder("post.md"), "A letter from Graz.");
  const corpus = load(folder());
  const material = createMaterial({ corpus: () => corpus, project: () => null });
  expect(material.excerptsFor(question).sources).toEqual(sources);
});
