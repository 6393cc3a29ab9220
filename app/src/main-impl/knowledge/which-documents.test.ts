import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { load } from "#main/knowledge/corpus/index.ts";
import { createMaterial } from "./material.ts";

const folder = testFolder();

test.each([
  "Which documents do you have?",
  "What files of mine can you read?",
  "Welche Dokumente hast du?",
  "你有哪些文件？",
])("%s is answered with their names", (question) => {
  writeFileSync(folder("Lease.md"), "The rent is due on the first.");
  writeFileSync(folder("Boiler.md"), "Press the red button for three seconds.");
  const corpus = load(folder());
  const material = createMaterial({ corpus: () => corpus, project: () => null });
  const prompt = material.forQuestion(question);
  for (const name of ["Lease", "Boiler"]) expect(prompt).toContain(name);
});
