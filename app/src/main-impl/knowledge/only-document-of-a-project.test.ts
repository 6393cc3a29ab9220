import { expect, test } from "vitest";
import { buildIndex } from "#main/knowledge/retrieval/index.ts";
import { createMaterial } from "./material.ts";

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
