import { mkdirSync, renameSync, rmdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { PacingProfile } from "./pacing.ts";

const folder = testFolder();

test("adapts the pace to step times, per app from the third step on", () => {
  const profile = new PacingProfile();
  for (const bad of [-1, Infinity, NaN]) profile.recordStepCompletion(bad, "pages");
  expect(profile.stats).toMatchObject({ avgPaceMs: 4000, totalSteps: 0, appsTracked: 0 });
  profile.recordStepCompletion(60_000, "");
  expect(profile.getPaceMs("")).toBe(6400);
  profile.recordStepCompletion(0, "pages");
  profile.recordStepCompletion(0, "pages");
  expect(profile.getPaceMs("pages")).toBe(profile.getPaceMs(""));
  profile.recordStepCompletion(0, "pages");
  expect(profile.getPaceMs("pages")).toBe(2358);
});

test("restores pacing after a restart, and ignores a file in another format", () => {
  const options = { userDataPath: folder(), clock: createTestClock() };
  const before = new PacingProfile(options);
  expect(before.load()).toBe(false);
  before.recordStepCompletion(12_000, "constructor");
  before.recordSession({ goal: "g".repeat(300), app: "pages", stepCount: 3, avgStepMs: 900 });
  expect(before.save()).toBe(folder("pacing-profile.json"));

  const after = new PacingProfile(options);
  expect(after.load()).toBe(true);
  expect(after.stats).toEqual({ avgPaceMs: 6400, totalSteps: 0, totalSessions: 1, appsTracked: 1 });
  expect(after.toJSON().sessionHistory[0]?.goal).toHaveLength(200);
  for (const text of ['{"version":2,"avgPaceMs":1}', "{", "null"]) {
    writeFileSync(folder("pacing-profile.json"), text);
    expect(after.load()).toBe(false);
  }
  expect(after.getPaceMs("")).toBe(6400);
  expect(PacingProfile.fromJSON({ version: 1, avgPaceMs: 0 })?.getPaceMs("")).toBe(4000);
});

test("a stored profile that cannot be read for a moment is not overwritten", () => {
  const options = { userDataPath: folder(), clock: createTestClock() };
  const file = folder("pacing-profile.json");
  const before = new PacingProfile(options);
  before.recordStepCompletion(12_000, "");
  before.recordSession({ goal: "first" });
  before.save();
  renameSync(file, `${file}.kept`);
  mkdirSync(file); // reading a folder fails, as reading a locked file does

  const after = new PacingProfile(options);
  expect(after.load()).toBe(false);
  after.recordSession({ goal: "second" });
  expect(after.save()).toBeNull();
  rmdirSync(file);
  renameSync(`${file}.kept`, file);
  expect(after.save()).toBe(file);
  expect(after.toJSON().sessionHistory.map(({ goal }) => goal)).toEqual(["first", "second"]);
  expect(after.getPaceMs("")).toBe(6400);
});

test.each([
  { goal: "Share chart", app: "", score: 4 },
  { goal: "Share chart", app: "CHARTS", score: 9 },
  { goal: "Something else", app: "charts", score: 5 },
  { goal: "Something else", app: "", score: undefined },
  { goal: "", app: "charts", score: undefined },
  { goal: "चार्ट भेजें", app: "charts", score: 5 },
])("“$goal” in “$app” recalls an earlier walk at $score", ({ goal, app, score }) => {
  const profile = new PacingProfile();
  profile.recordSession({ goal: "Share the chart with Priya", app: "charts", stepCount: 4 });
  profile.recordSession({ goal: "share, the CHART with Priya!", app: "charts", stepCount: 5 });
  const recalled = profile.getContextForGoal(goal, app);
  expect(recalled?.score).toBe(score);
  if (recalled) expect(recalled.priorStepCount).toBe(4);
});

test("the fifty latest walks are remembered", () => {
  const profile = new PacingProfile();
  for (let i = 0; i <= 50; i += 1) profile.recordSession({ goal: `walk ${i}` });
  const goals = profile.toJSON().sessionHistory.map(({ goal }) => goal);
  expect([goals.length, goals[0], goals.at(-1)]).toEqual([50, "walk 1", "walk 50"]);
});
