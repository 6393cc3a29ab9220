import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asHeard, dictate, dictateInto } from "#dev/test-kit/dictating.ts";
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
  expect(openLearner(file, createTestClock(7)).learner.learnedTerms).toEqual([]);
  expect(readdirSync(folder())).toEqual(["dictation-learner.json.corrupt-7"]);
});

test("learns a corrected name, but not the words of a snippet", () => {
  const file = folder("dictation-learner.json");
  const { learner, learnFrom } = openLearner(file);
  learner.addSnippet("my address", "Plum Lane, Old Harbour");
  for (let times = 0; times < 2; times++)
    learnFrom("ask pria for my address", "Ask Priya for Plum Lane, Old Harbour.");
  expect(openLearner(file).learner.learnedTerms).toEqual(["Priya"]);
});

test("never saves over a file that could be neither read nor moved aside", () => {
  const file = folder("dictation-learner.json");
  const aside = `${file}.corrupt-7`;
  writeFileSync(file, "unread");
  mkdirSync(aside); // makes the rename fail
  const kept = openLearner(file, createTestClock(7));
  kept.learnFrom("pria", "Priya");
  expect(readFileSync(file, "utf8")).toBe("unread");

  rmdirSync(aside);
  kept.saveLearnerState();
  expect(readFileSync(aside, "utf8")).toBe("unread");
  expect(openLearner(file).learner.toJSON()).toEqual(kept.learner.toJSON());
});

test("a file that another program holds at the start is read later, and what was added meanwhile stays", async () => {
  const file = folder("dictation-learner.json");
  mkdirSync(file); // can't be read
  const clock = createTestClock();
  const { learner, saveLearnerState } = openLearner(file, clock);
  learner.addSnippet("brb", "Be right back");
  expect(saveLearnerState()).toBe(false);

  rmdirSync(file);
  writeFileSync(
    file,
    '{"learned":["Priya"],"corrections":{"Ada":1},"snippets":{"sig":"Best, Jo"}}',
  );
  await clock.advance(60_000);
  expect(learner.learnedTerms).toEqual(["Priya"]);
  expect(saveLearnerState()).toBe(true);
  expect(openLearner(file).learner.toJSON()).toEqual({
    learned: ["Priya"],
    corrections: { Ada: 1 },
    snippets: { sig: "Best, Jo", brb: "Be right back" },
  });
});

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
  const it = dictateInto("|", { model: (heard) => ({ text: SAID.get(heard) ?? heard }) });
  for (const said of [...SAID.keys(), ...SAID.keys()]) await it.hold(said);
  expect(it.learner.learnedTerms).toEqual(["Priya"]);
});

test.each([
  { name: "a name that the user corrects", start: "Dear Ada,", learned: { Priya: 1 } },
  { name: "nothing from the next chat message", next: "Did Kwabena call?", learned: {} },
])("learns $name shortly after dictating", async ({ start = "", next, learned }) => {
  const it = dictate(["ask prya today", 600], asHeard);
  Object.assign(it.field, { value: start, cursor: start.length });
  await it.play();
  it.field.value = next ?? it.field.value.replace("prya", "Priya");
  await it.clock.advance(20_000);
  expect(it.learner.toJSON().corrections).toEqual(learned);
});
