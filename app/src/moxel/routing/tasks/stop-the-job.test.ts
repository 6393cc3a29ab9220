import { expect, test } from "vitest";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { createNeedsYouWait } from "#main/agents/gates/needs-you-wait.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { createRunApprovals } from "./run-approvals.ts";
import { createRunItOffers } from "./run-it-offer.ts";
import { createTaskSteps } from "./spoken-task-steps.ts";
import { createStops } from "./stop-and-after.ts";

/** Says the words while a long job asks whether it may carry on. Returns the tasks that run afterwards. */
async function sayOverJobCard(words: string): Promise<string[]> {
  const clock = createTestClock();
  const standIn = createStandInAgent();
  const { agent, sessions } = standIn;
  const needsYouWait = createNeedsYouWait({ sessions, clock });
  Object.assign(agent, { needsYouWait });
  const offers = createRunItOffers({
    clock,
    agent: () => agent,
    approvals: createRunApprovals(clock),
    mayBeVideo: () => false,
    settings: () => ({ cua: { ...DEFAULTS.cua } }),
    isRunning: () => standIn.running().length > 0,
    readFront: async () => ({ granted: true, pid: 70, app: "com.apple.mail", windowBounds: null }),
    ownIds: () => ["com.ottervale"],
    ownPid: 1,
    lastApp: () => null,
    findLastApp: async () => null,
    fileManager: "com.apple.finder",
    openPermit: (task) => openPermit(task),
    displayOf: () => 2,
    notice() {},
    actingOff: () => null,
    withdrawVoiceTask() {},
    sendVoiceTask: ({ task }) => standIn.begin(task),
  });
  const stops = createStops({
    clock,
    agent: () => agent,
    sessions,
    withdrawTask: offers.withdraw,
    withdrawRewrite: () => false,
    isTakingNotes: () => false,
  });
  const rig = createRoutingRig({
    clock,
    neighbours: { agentCards: agent.cards },
    stopRuns: () => void stops.stopRunsByVoice("stop"),
    changeRun: stops.changeRun,
  });
  const steps = createTaskSteps({
    ...offers,
    ...stops,
    neighbours: rig.neighbours,
    tellTasksOff() {},
    sayTurnLine() {},
    clearInk() {},
    lastApp: () => null,
    markTurn() {},
  });
  Object.assign(rig.steps, steps);

  standIn.begin("Sort my inbox for an hour");
  const labels = { approve: "Carry on", deny: "Stop" };
  const card = agent.cards.askAgentCard("Paused. Shall I carry on in Mail?", 60_000, labels);
  void needsYouWait.watch("pause", card);
  await rig.hear(words);
  await clock.advance(5000);
  return standIn.running();
}

test.each([
  "Stop",
  "Stop the job",
  "Cancel the job",
  "Please cancel this job",
  "Cancel everything",
])("“%s” ends a job that waits, and starts nothing", async (words) => {
  expect(await sayOverJobCard(words)).toEqual([]);
});

test("another request takes the job's place", async () => {
  expect(await sayOverJobCard("Print this page")).toEqual(["Print this page"]);
});
