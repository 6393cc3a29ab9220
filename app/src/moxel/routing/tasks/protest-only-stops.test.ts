import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { createStops } from "./stop-and-after.ts";

/** Says the words while a task runs. Resolves true if the task is to start anew, with the words as a change. */
async function changesTask(words: string): Promise<boolean> {
  const standIn = createStandInAgent();
  const { agent, sessions } = standIn;
  const clock = createTestClock();
  const stops = createStops({
    clock,
    agent: () => agent,
    sessions,
    withdrawTask: () => null,
    withdrawRewrite: () => false,
    isTakingNotes: () => false,
  });
  agent.onRunEnd(stops.runEnded);
  standIn.begin("Order the flowers for Ann");
  await clock.advance(0);
  expect(stops.stopRunsByVoice(words)).toBe(true);
  return stops.stoppedToChange(words, "");
}

test.each([
  ["No, too expensive!", false],
  ["No, careful, that’s my only copy!", false],
  ["No, hands off!", false],
  ["No, ask me first", false],
  ["No, I need that file", false],
  ["No, leave that one alone", false],
  ["No, undo that", false],
  ["No, damn it", false],
  ["No, espera", false], // "wait" in Spanish
  ["No, tomorrow", false],
  ["No, wait for me to check it", false],
  ["No, the doctor told me not to", false],
  ["No, only I can do that", false],
  ["No, put it down", false],
  ["No, make it go away", false],
  ["No, change it back", false],
  ["No, it’s 3 in the morning", false],
  ["No, it’s Sunday!", false],
  ["No, make it quick", false],
  ["No, at this price", false],
  ["No, to everyone?!", false],
  ["No, instead of helping you make it worse", false],
  ["No, make it roses instead", true],
  ["No, make it two", true],
  ["No, use the blue one", true],
  ["No, to Bob", true],
  ["No, Thursday", true],
])("“%s” changes the task: %s", async (words, isChange) => {
  expect(await changesTask(words)).toBe(isChange);
});
