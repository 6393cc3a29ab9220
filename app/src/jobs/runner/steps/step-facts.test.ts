import { expect, test } from "vitest";
import { MAX_UNMET, STEP_MAX_BYTES, type WrittenFacts } from "#main/shared/video-wire.ts";
import { createLaunch, queueFact, queueUnmet } from "../context.ts";
import type { Backend, JobRecord } from "../types.ts";
import { nextFacts } from "./step-facts.ts";

function launchWith(state: number, facts: Record<string, number>) {
  const record = { kind: "video-edit", state: "s".repeat(state) } as JobRecord;
  const launch = createLaunch(record, {} as Backend, new AbortController().signal, null, false);
  for (const [key, size] of Object.entries(facts)) {
    queueFact(launch, { group: "transcript", key, value: "f".repeat(size) });
  }
  return launch;
}
const third = STEP_MAX_BYTES / 3;

test("what doesn't fit beside the state waits, in the order asked for", () => {
  const launch = launchWith(third, { main: third, voice: third, small: 1 });
  expect(nextFacts(launch).tags).toEqual(["transcript:main"]);
});

test("a fact that fits only without the list of written files follows it", () => {
  const launch = launchWith(third, { main: STEP_MAX_BYTES / 2 });
  const path = "/".padEnd(third, "p");
  const written: WrittenFacts = {
    id: "page",
    of: 1,
    files: [{ i: 0, path }],
    next: { i: 1, at: 0 },
  };
  launch.written = written;
  expect(nextFacts(launch)).toEqual({ facts: { written }, tags: [] });
  launch.written = null;
  expect(nextFacts(launch).tags).toEqual(["transcript:main"]);
});

test("a job whose state leaves no room can't go on", () => {
  const launch = launchWith(2 * third, { main: third });
  expect(() => nextFacts(launch)).toThrow("plan it with fewer cameras");
});

test("a step tells a limited number of failures, and the facts behind them", () => {
  const launch = launchWith(1, {});
  for (let key = 0; key <= MAX_UNMET; key++)
    queueUnmet(launch, { kind: "grade", id: `${key}` }, "");
  queueFact(launch, { group: "transcript", key: "main", value: {} });
  const { facts, tags } = nextFacts(launch);
  expect(facts?.unmet).toHaveLength(MAX_UNMET);
  expect(tags.at(-1)).toBe("transcript:main");
});
