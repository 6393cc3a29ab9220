import { expect, test } from "vitest";
import { DictationLearner, MAX_LEARNED, MAX_SNIPPETS } from "./dictation-learner.ts";

const numbered = (count: number, name: string) => Array.from({ length: count }, (_, i) => name + i);

test.each([
  { raw: "ask pria", corrected: "Ask Priya", terms: ["Ask", "Priya"] },
  { raw: "use s q l", corrected: "use SQL.", terms: ["SQL."] },
  { raw: "7 up 3 d x 5", corrected: "7up 3-D X 5 node_modules", terms: ["3-D"] },
  { raw: "ask priya", corrected: "ASK Priya", terms: [] },
  { raw: " ", corrected: "Priya", terms: [] },
])("correcting “$raw” to “$corrected” twice learns $terms", ({ raw, corrected, terms }) => {
  const learner = new DictationLearner();
  learner.recordCorrection(raw, corrected);
  expect(learner.getVocabulary()).toEqual([]);
  learner.recordCorrection(raw, corrected);
  expect(learner.getVocabulary()).toEqual(terms);
});

test("a full vocabulary accepts no new terms and keeps the existing ones", () => {
  const learner = new DictationLearner();
  learner.loadJSON({ learned: numbered(250, "T") });
  expect(learner.learnedTerms).toEqual(numbered(MAX_LEARNED, "T"));
  learner.recordCorrection("pria", "Priya");
  expect(learner.toJSON().corrections).toEqual({});
  expect(["New", " T7 "].map((it) => learner.addLearnedTerm(it))).toEqual([false, true]);
  expect(learner.removeLearnedTerm("T7 ")).toBe(true);
  expect(learner.addLearnedTerm("New")).toBe(true);
});

test("trims terms, triggers and expansions, and refuses those that are too long", () => {
  const learner = new DictationLearner();
  const [term, long] = ["t".repeat(50), "x".repeat(2000)];
  expect([` ${term} `, `${term}t`, " "].map((it) => learner.addLearnedTerm(it))).toEqual([
    true,
    false,
    false,
  ]);
  expect(learner.addSnippet(` ${term} `, ` ${long}\n`)).toBe(true);
  expect(learner.addSnippet(`${term}t`, "x")).toBe(false);
  expect(learner.addSnippet("sig", `${long}x`)).toBe(false);
  expect(learner.addSnippet("sig", " ")).toBe(false);
});

test("expands snippets in insertion order, anywhere in the text", () => {
  const learner = new DictationLearner();
  learner.addSnippet("sig", "Best, my name");
  learner.addSnippet("my name", "Ada");
  learner.addSnippet("Best", "never reached by sig");
  learner.addSnippet("sig", "Yours, my name"); // keeps its place
  expect(learner.expandSnippets("sig, design. Sig")).toBe("Yours, Ada, design. Yours, Ada");
  expect(learner.removeSnippet("sig")).toBe(true);
  expect(learner.expandSnippets("sig")).toBe("sig");
});

test("refuses a 101st snippet but allows replacing an existing one", () => {
  const learner = new DictationLearner();
  for (const trigger of numbered(MAX_SNIPPETS, "s")) learner.addSnippet(trigger, "x");
  expect(learner.addSnippet("one more", "x")).toBe(false);
  expect(learner.addSnippet("s7", "y")).toBe(true);
});

test("treats pattern characters and property names as plain text", () => {
  const learner = new DictationLearner();
  const triggers = ["__proto__", "$&", "constructor", ".*"];
  for (const trigger of triggers) learner.addSnippet(trigger, `<$& ${trigger.length}>`);
  learner.recordCorrection("x", "Has_Own __proto__ __proto__");
  const again = new DictationLearner();
  again.loadJSON(JSON.parse(JSON.stringify(learner)));
  expect(again.toJSON()).toEqual(learner.toJSON());
  expect([...again.snippets.keys()]).toEqual(triggers);
  expect(again.learnedTerms).toEqual(["__proto__"]);
  expect(again.expandSnippets("__proto__ and .*")).toBe("<<$& 2> 9> and <$& 2>");
  expect(Object.keys({})).toEqual([]);
});

test("loads the valid parts of a damaged file", () => {
  const learner = new DictationLearner();
  learner.addLearnedTerm("Priya");
  for (const damaged of [null, [], "x", { learned: "Ada", corrections: [], snippets: 3 }])
    learner.loadJSON(damaged);
  learner.loadJSON({ corrections: { Ada: 1, Bo: "1" }, snippets: { sig: "Best", n: 4, "": "!" } });
  expect(learner.toJSON()).toEqual({
    learned: ["Priya"],
    corrections: { Ada: 1 },
    snippets: { sig: "Best" },
  });
});
