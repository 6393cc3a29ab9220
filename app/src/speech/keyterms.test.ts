/*
 * Checks how text is split into terms and how several sources merge into one capped list.
 */
import { expect, test } from "vitest";
import { buildKeyterms, MAX_TERMS, splitList } from "./keyterms.ts";

test("splits a list at the comma of any keyboard", () => {
  expect(splitList("Ana, Ben")).toEqual(["Ana", "Ben"]);
  expect(splitList("田中、鈴木，李")).toEqual(["田中", "鈴木", "李"]);
  expect(splitList("منى، علي")).toEqual(["منى", "علي"]);
});

test("lists speaker names first, with each term once and on one line", () => {
  // "kubernetes" and "ANA" repeat earlier terms in another case, so the first spelling stays. The
  // 49 letters exceed the limit of 48 by one.
  const terms = buildKeyterms({
    speakerNames: "Ana, Kubernetes,, ",
    vocabulary: ["kubernetes", " Helm\t chart\n", null, "x".repeat(48), "y".repeat(49)],
    learned: ["ANA", "Priya"],
  });
  expect(terms).toEqual(["Ana", "Kubernetes", "Helm chart", "x".repeat(48), "Priya"]);
  // The names alone fill the list, so "Helm" finds no place.
  const names = Array.from({ length: MAX_TERMS }, (_, at) => `Name ${at}`);
  expect(buildKeyterms({ speakerNames: names, vocabulary: "Helm" })).toEqual(names);
});
