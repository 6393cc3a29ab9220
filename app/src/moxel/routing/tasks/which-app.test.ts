import { expect, test } from "vitest";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import type { AgentApps } from "./agent.ts";
import { createRunApprovals } from "./run-approvals.ts";
import { createRunItOffers } from "./run-it-offer.ts";

/** Starts the task over `front`. Returns the apps that were brought forward, and what the user was told. */
async function start(task: string, front: string, apps: Partial<AgentApps> = {}) {
  const clock = createTestClock();
  const { agent, activated } = createStandInAgent();
  // Overwrites methods on the agent's own `apps` object, so the offers, which get the same agent,
  // see the change.
  Object.assign(agent.apps, apps);
  const told: string[] = [];
  const offers = createRunItOffers({
    clock,
    agent: () => agent,
    approvals: createRunApprovals(clock),
    mayBeVideo: () => false,
    settings: () => ({ cua: { ...DEFAULTS.cua } }),
    isRunning: () => false,
    readFront: async () => ({ granted: true, pid: 70, app: front, windowBounds: null }),
    ownIds: () => ["com.ottervale"],
    ownPid: 1,
    lastApp: () => front,
    findLastApp: async () => front,
    fileManager: "com.apple.finder",
    // The default mail app is Mail while the tests put Outlook or Chrome in front. A task that
    // wrongly went to the default would therefore show up as an activation.
    openPermit: (words, front = "") =>
      openPermit(words, { front, defaultMail: "Mail", defaultBrowser: "Safari" }),
    displayOf: () => 2,
    notice: (line) => void told.push(line),
    actingOff: () => null,
    withdrawVoiceTask() {},
    sendVoiceTask() {},
  });
  // A refused task would activate nothing either, so without this check an empty `activated` would
  // prove little.
  expect(offers.offerTask(task).kind).toBe("offered");
  // The offer returns before its asynchronous work is done. This lets that work finish before the
  // lists are read.
  await clock.advance(0);
  return { activated, told };
}

test.each([
  { task: "Delete this email", front: "com.microsoft.Outlook" },
  { task: "Reply to this email that I’m coming", front: "com.google.Chrome" },
  { task: "Start the slideshow", front: "com.microsoft.Powerpoint" },
  { task: "Play the next song", front: "com.spotify.client" },
  { task: "Add a row to the spreadsheet", front: "com.microsoft.Excel" },
])("“$task” is done in $front, where it was said", async ({ task, front }) => {
  expect((await start(task, front)).activated).toEqual([]);
});

test("an app that the words name comes forward", async () => {
  const { activated } = await start("Open Safari", "com.microsoft.Outlook");
  expect(activated).toEqual(["com.test.Safari"]);
});

test("while the installed apps can’t be searched, a named app is told and no other comes forward", async () => {
  const { activated, told } = await start("Open Photoshop", "com.microsoft.Outlook", {
    resolveApp: async () => null,
  });
  // The failed lookup must not fall back to the front app or a default. The user is told the name
  // that was asked for instead.
  expect(activated).toEqual([]);
  expect(told).toEqual([expect.stringContaining("Photoshop")]);
});
