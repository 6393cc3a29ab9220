import { expect, test } from "vitest";
import { budgetAnswerOf, confirmAnswerOf, resumeOf, startOf } from "./page-calls.ts";

const JOB = { jobId: "job-1" };
const NO = { approved: false };

test.each([
  { via: "click", isYes: true },
  { via: "voice", isYes: true },
  { via: "typed", isYes: false },
  { via: undefined, isYes: false },
])("a page's yes counts only for a click or a voice: $via", ({ via, isYes }) => {
  const yes = { via, credits: 9 };
  expect(startOf({ ...JOB, approve: yes })).toEqual(isYes ? { ...JOB, approve: yes } : null);
  expect(resumeOf({ ...JOB, via })).toEqual(isYes ? { ...JOB, via } : null);
  const approved = { approved: true, ...yes };
  expect(budgetAnswerOf({ ...JOB, ...approved })).toEqual({ ...JOB, ...(isYes ? approved : NO) });
  const asked = { ...JOB, askId: "q" };
  const answer = isYes ? { approved: true, via } : NO;
  expect(confirmAnswerOf({ ...asked, approved: true, via })).toEqual({ ...asked, ...answer });
});

test("an approval without a sum starts nothing", () => {
  expect(startOf({ ...JOB, approve: { via: "click" } })).toBeNull();
});
