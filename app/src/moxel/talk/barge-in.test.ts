import { expect, test } from "vitest";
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
  bargeIn({ id: "newer", signal: new AbortController().signal });
  expect(clears).toEqual(cleared);
});
