import { describe, expect, test } from "vitest";
import { type BudgetOptions, type LookFacts, MoxelLook } from "./look.ts";

const { choose, createBudget, fromQuery } = MoxelLook;

test.each<{ facts: LookFacts; look: string; reason: string }>([
  { facts: {}, look: "3d", reason: "ok" },
  { facts: { setting: "3D" }, look: "3d", reason: "ok" },
  { facts: { setting: "2d", failed: "slow", webgl: false }, look: "2d", reason: "setting" },
  { facts: { setting: "3d", failed: "slow", webgl: false }, look: "2d", reason: "failed:slow" },
  { facts: { webgl: false }, look: "2d", reason: "no-webgl" },
  { facts: { gpu: "ANGLE (Mesa, LLVMpipe (LLVM 19))" }, look: "2d", reason: "software" },
  { facts: { gpu: "Microsoft Basic Render Driver" }, look: "2d", reason: "software" },
  { facts: { gpu: "ANGLE (Apple, Apple M3, OpenGL 4.1)" }, look: "3d", reason: "ok" },
])("chooses $look because of $reason", ({ facts, look, reason }) => {
  expect(choose(facts)).toEqual({ look, reason });
});

test("draws in 2D unless the address asks for 3D", () => {
  const looks = ["?id=1&moxelLook=3d", "?moxelLook=2d", "?moxelLook=4d", ""].map(fromQuery);
  expect(looks).toEqual(["3d", "2d", "2d", "2d"]);
});

describe("budget", () => {
  /** Notes one frame for each cost, and returns the last verdict. */
  const noteAll = (costs: number[], gaps: number[] = []) => {
    const budget = createBudget();
    return costs.map((cost, i) => budget.note(cost, gaps[i] ?? 16)).at(-1);
  };
  const frames = (count: number, cost: number) => Array.from({ length: count }, () => cost);

  test.each([
    { name: "a short burst of slow frames", costs: frames(119, 10), verdict: null },
    { name: "a full window of slow frames", costs: frames(120, 10), verdict: "slow" },
    { name: "five outliers", costs: [...frames(115, 3), ...frames(5, 50)], verdict: null },
    { name: "six outliers", costs: [...frames(114, 3), ...frames(6, 50)], verdict: "slow" },
    {
      name: "late frames, half of all",
      costs: frames(120, 1),
      gaps: frames(60, 51),
      verdict: null,
    },
    {
      name: "late frames, over half",
      costs: frames(120, 1),
      gaps: frames(61, 51),
      verdict: "slow",
    },
  ])("judges $name", ({ costs, gaps, verdict }) => {
    expect(noteAll(costs, gaps)).toBe(verdict);
  });

  test.each([
    { at: [0, 30_000, 59_900], verdict: "errors" },
    { at: [0, 30_000, 60_000], verdict: null },
  ])("judges failures at $at ms", ({ at, verdict }) => {
    const times = [...at];
    const options: BudgetOptions = { now: () => times.shift() ?? 0 };
    const budget = createBudget(options);
    const verdicts = at.map(() => budget.error());
    expect(verdicts.at(-1)).toBe(verdict);
    if (verdict) expect(budget.error()).toBeNull();
  });
});
