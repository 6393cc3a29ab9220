import { readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { openLearner } from "./learner-file.ts";

const folder = testFolder();

test("restores learned words after a restart, and moves a corrupt file aside", () => {
  const file = folder("dictation-learner.json");
  const before = openLearner(file);
  before.learner.addLearnedTerm("Priya");
  before.learner.addSnippet("__proto__", "$&");
  before.learner.recordCorrection("ada", "Dear Ada");
  before.saveLearnerState();
  const after = openLearner(file);
  expect(after.learner.toJSON()).toEqual(before.learner.toJSON());
  expect(after.learner.expandSnippets("__proto__")).toBe("$&");

  writeFileSync(file, '{"learned": ["Pri');
  expect(openLearner(file, () => 7).learner.learnedTerms).toEqual([]);
  expect(readdirSync(folder())).toEqual(["dictation-learner.json.corrupt-7"]);
});
