import { expect, test } from "vitest";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createStops } from "./stop-and-after.ts";

const TASK = "Renew my library books";

/** Returns the task that the words start, after one that ended in this way. */
function startedBy(words: string, end: { outcome: string; reason: string }): string | null {
  const { agent, sessions } = createStandInAgent();
  const stops = createStops({
    clock: createTestClock(),
    agent: () => agent,
    sessions,
    withdrawTask: () => null,
    withdrawRewrite: () => false,
    isTakingNotes: () => false,
  });
  stops.runEnded({ task: TASK, app: "com.apple.Safari", ...end });
  let started: string | null = null;
  const offer = (task: string) => void (started = task);
  stops.afterStopAnswer(words, { app: "com.apple.Safari", say() {}, offer });
  return started;
}

test.each(["Go on", "Okay, continue", "Keep going"])(
  "“%s” goes on with a task that needed a step of the user",
  (words) => {
    expect(startedBy(words, { outcome: "aborted", reason: "needs-user" })).toBe(TASK);
    expect(startedBy(words, { outcome: "aborted", reason: "needs-you" })).toBe(TASK);
  },
);

test.each(["Try again", "Carry on", "Can you try again, please?", "One more time"])(
  "“%s” goes on with a task that broke off",
  (words) => {
    expect(startedBy(words, { outcome: "failed", reason: "network-error" })).toBe(TASK);
    expect(startedBy(words, { outcome: "failed", reason: "cannot" })).toBe(TASK);
  },
);
