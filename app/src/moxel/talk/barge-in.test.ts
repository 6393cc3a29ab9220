import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createBargeIn } from "./barge-in.ts";
import { createTurnState } from "./turn-state.ts";

test.each([
  { name: "leaves the pointer of a running task", isRunLive: true, cleared: [{ keepAct: true }] },
  { name: "clears everything without a task", isRunLive: false, cleared: [{ keepAct: false }] },
])("a new turn $name", ({ isRunLive, cleared }) => {
  const clears: { keepAct: boolean }[] = [];
  const noop = () => {};
  const bargeIn = createBargeIn({
    turn: createTurnState(),
    noteHoldOverWork: noop,
    resetScene: noop,
    supersedeNarration: noop,
    stopTts: noop,
    isRunLive: () => isRunLive,
    clearOverlays: (how) => void clears.push(how),
    discardTurnPrefetches: noop,
    movedOnFromPickers: noop,
  });
  bargeIn(createQuestions(createTestClock()).open({ by: "keys" }), {});
  expect(clears).toEqual(cleared);
});
