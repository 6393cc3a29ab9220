import { expect, test } from "vitest";
import { createStrikeGate } from "./strike-gate.ts";

test("pauses on the third consecutive failure, and reports that once", () => {
  const gate = createStrikeGate();
  gate.noteFailure("429");
  gate.noteFailure("429");
  gate.noteSuccess();
  const told = ["a", "b", "c", "d"].map((cause) => gate.noteFailure(cause));
  expect(told).toEqual([
    { paused: false, justPaused: false, cause: "a" },
    { paused: false, justPaused: false, cause: "b" },
    { paused: true, justPaused: true, cause: "c" },
    { paused: true, justPaused: false, cause: "d" },
  ]);
  expect([gate.strikes(), gate.cause()]).toEqual([3, "d"]);
  gate.reset();
  expect([gate.paused(), gate.strikes(), gate.cause()]).toEqual([false, 0, ""]);
});

test.each([
  { maxStrikes: 0, failures: 3 },
  { maxStrikes: Number.NaN, failures: 3 },
  { maxStrikes: -5, failures: 1 },
])("a cap of $maxStrikes pauses at failure $failures", ({ maxStrikes, failures }) => {
  const gate = createStrikeGate({ maxStrikes });
  while (!gate.noteFailure().paused);
  expect(gate.strikes()).toBe(failures);
});
