/*
 * Checks the layer between routing and the editing lane: how it reads answers to questions, and
 * who a stop is meant for. A scripted lane is wrapped by `laneForRouting`, with a list of run ids
 * in place of the runs that drive the input. While that list is not empty, a bare stop belongs to
 * the run, and the edit has to be named.
 */
import { expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { EditingLane } from "#main/editing/lane/index.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();
const TURN = {
  heldSince: 0,
  promptWaiting: false,
  promptAnswer: null,
  cardWords: false,
  front: null,
  finalCutFront: false,
  elsewhere: false,
  planInStudio: false,
  scene: null,
  turnId: "t1",
};

/** `runs`: the ids of the runs that drive the input. */
const routingOf = (lane: EditingLane, runs: readonly string[] = []) =>
  laneForRouting(
    lane,
    () => {},
    () => runs,
  );

// “okay” to a confirm question gives null, neither yes nor no, so it must not be taken for
// consent.
test.each([
  { kind: "proof-look", words: "No, they don't", answer: "no" },
  { kind: "confirm", words: "add it", answer: "yes" },
  { kind: "confirm", words: "okay", answer: null },
])("routing reads $words to the question $kind as the lane does", ({ kind, words, answer }) => {
  const { lane } = scriptLane(folder);
  const routing = routingOf(lane);
  expect(routing.answerIn(words, kind, { named: false })).toBe(answer);
});

test("an answer to the newer of two questions is not lost", async () => {
  const { lane, clock, asked } = scriptLane(folder);
  await asked(); // its price is asked for
  const routing = routingOf(lane);
  await clock.advance(1000);
  // Routing asks about "import", but the words fit the lane's own question about the start, which
  // has been heard as well. The yes comes from there, while “hello” fits neither question.
  expect(routing.answerIn("start it", "import", { named: false })).toBe("yes");
  expect(routing.answerIn("hello", "import", { named: false })).toBeNull();
});

test("a stop answers no question while something drives the input", () => {
  const runs = ["session-1"];
  const routing = routingOf(scriptLane(folder).lane, runs);
  expect(routing.answerIn("Stop!", "start", { named: false })).toBeNull();
  expect(routing.answerIn("no", "start", { named: false })).toBe("no");
  // Empties the same array that the gate reads at each call, so the next “Stop!” is an answer
  // again.
  runs.pop();
  expect(routing.answerIn("Stop!", "start", { named: false })).toBe("no");
});

test("a bare stop is for the run that drives the input, not for an edit in the background", async () => {
  const { lane, asked, stateOf } = scriptLane(folder);
  const runId = await asked();
  await lane.cardAction("video-start");
  const runs = ["session-1"];
  const routing = routingOf(lane, runs);
  // Even “stop editing” is too loose while a run is live. Both ways in must leave it unhandled, so
  // that the stop can reach the run.
  for (const words of ["stop", "stop editing"]) {
    expect(await routing.turn(words, TURN)).toMatchObject({ handled: false });
    expect(await routing.typedCommand(words)).toMatchObject({ handled: false });
  }
  expect(stateOf(runId)).toBe("running");
  // Naming the edit is enough, though the run still drives the input.
  expect(await routing.turn("Stop the edit.", TURN)).toMatchObject({ handled: true });
  expect(stateOf(runId)).toBe("stopping");
});
