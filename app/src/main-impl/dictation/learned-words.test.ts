import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { openLearner } from "./learner-file.ts";

const folder = testFolder();

/** What was heard, and how the model tidies it. */
const SAID = new Map([
  ["Im gonna be late.", "I'm going to be late."],
  ["Gonna call you later.", "Going to call you later."],
  ["Wanna see the menu.", "Want to see the menu?"],
  ["Thats fine by me.", "That's fine by me."],
  ["Dont wait for us.", "Don't wait for us."],
  ["It costs five fifty.", "It costs 5.50."],
  ["Ten to fifteen people are coming.", "10-15 people are coming."],
  ["Ask pria today.", "Ask Priya today."],
]);

test("dictation learns the names that the model corrects, and no everyday words or figures", async () => {
  const it = dictateInto("|", {
    kept: openLearner(folder("learner.json")),
    model: (heard) => ({ text: SAID.get(heard) ?? heard }),
  });
  for (const said of [...SAID.keys(), ...SAID.keys()]) await it.hold(said);
  expect(it.learner.learnedTerms).toEqual(["Priya"]);
});
