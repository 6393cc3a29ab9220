/*
 * Begins a question with and without a running task, and checks that the overlays are cleared
 * once, with `keepAct` equal to what `isRunLive` returns.
 */
import { expect, test } from "vitest";
import { asked, createTestBargeIn } from "#dev/test-kit/question.ts";

test.each([
  { name: "leaves the pointer of a running task", isRunLive: true, cleared: [{ keepAct: true }] },
  { name: "clears everything without a task", isRunLive: false, cleared: [{ keepAct: false }] },
])("a new turn $name", ({ isRunLive, cleared }) => {
  const clears: { keepAct: boolean }[] = [];
  const bargeIn = createTestBargeIn({
    isRunLive: () => isRunLive,
    clearOverlays: (how) => void clears.push(how),
  });
  bargeIn(asked(), {});
  expect(clears).toEqual(cleared);
});
