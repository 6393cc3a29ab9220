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
  "No, too expensive!",
  "No, careful, that’s my only copy!",
  "No, hands off!",
  "No, ask me first",
  "No, I need that file",
  "No, leave that one alone",
  "No, undo that",
  "No, damn it",
  "No, espera", // "wait" in Spanish
  "No, tomorrow",
  "No, wait for me to check it",
  "No, the doctor told me not to",
  "No, only I can do that",
  "No, put it down",
  "No, make it go away",
  "No, change it back",
  "No, it’s 3 in the morning",
  "No, it’s Sunday!",
  "No, make it quick",
  "No, at this price",
  "No, to everyone?!",
  "No, instead of helping you make it worse",
])("“%s” only stops the task", async (words) => {
  expect(await changesTask(words)).toBe(false);
});

test.each([
  "No, make it roses instead",
  "No, make it two",
  "No, use the blue one",
  "No, to Bob",
  "No, Thursday",
])("“%s” changes the task", async (words) => {
  expect(await changesTask(words)).toBe(true);
});
