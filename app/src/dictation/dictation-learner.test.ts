import { expect, test } from "vitest";
import { DictationLearner, MAX_LEARNED, MAX_SNIPPETS } from "./dictation-learner.ts";

const numbered = (count: number, name: string) => Array.from({ length: count }, (_, i) => name + i);

test.each([
  { raw: "ask pria", corrected: "Ask Priya", terms: ["Ask", "Priya"] },
  { raw: "use s q l", corrected: "use SQL.", terms: ["SQL."] },
  { raw: "7 up 3 d x 5", corrected: "7up 3-D X 5 node_modules", terms: ["3-D"] },
  { raw: "ask priya", corrected: "ASK Priya", terms: [] },
  { raw: " ", corrected: "Priya", terms: [] },
])("“$raw” put right as “$corrected” twice teaches $terms", ({ raw, corrected, terms }) => {
  const learner = new DictationLearner();
  learner.recordCorrection(raw, corrected);
  expect(learner.getVocabulary()).toEqual([]);
  learner.recordCorrection(raw, corrected);
  expect(learner.getVocabulary()).toEqual(terms);
});

test("a full vocabulary learns nothing, and knows what it knows", () => {
  const learner = new DictationLearner();
  learner.loadJSON({ learned: numbered(250, "T") });
  expect(learner.learnedTerms).toEqual(numbered(MAX_LEARNED, "T"));
  learner.recordCorrection("pria", "Priya");
  expect(learner.toJSON().corrections).toEqual({});
  expect(["New", " T7 "].map((it) => learner.addLearnedTerm(it))).toEqual([false, true]);
  expect(learner.removeLearnedTerm("T7 ")).toBe(true);
  expect(learner.addLearnedTerm("New")).toBe(true);
});

test("blanks around a term, a trigger or an expansion do not count; what is too long is refused", () => {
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

test("snippets expand in the order they came, wherever their trigger stands", () => {
  const learner = new DictationLearner();
  learner.addSnippet("sig", "Best, my name");
  learner.addSnippet("my name", "Ada");
  learner.addSnippet("Best", "never reached by sig");
  learner.addSnippet("sig", "Yours, my name"); // keeps its place
  expect(learner.expandSnippets("sig, design. Sig")).toBe("Yours, Ada, deYours, Adan. Sig");
  expect(learner.removeSnippet("sig")).toBe(true);
  expect(learner.expandSnippets("sig")).toBe("sig");
});

test("the 101st snippet is refused, another text for one of the hundred is not", () => {
  const learner = new DictationLearner();
  for (const trigger of numbered(MAX_SNIPPETS, "s")) learner.addSnippet(trigger, "x");
  expect(learner.addSnippet("one more", "x")).toBe(false);
  expect(learner.addSnippet("s7", "y")).toBe(true);
});

test("triggers and terms that mean something to a program are text like any other", () => {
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

test("of a damaged file, whatever is sound is taken", () => {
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
