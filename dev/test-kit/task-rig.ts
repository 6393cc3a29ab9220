/**
 * NAME     task-rig: spoken and typed tasks, over an agent that only keeps track of its runs
 * PURPOSE  The modules that offer, start, stop and change tasks are tested as they work together.
 * SCOPE    createTaskRig; TASK, and the line that offers a task on a card
 */
import { vi } from "vitest";
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { createNeedsYouWait } from "#main/agents/gates/needs-you-wait.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import type { OwnStepsDeps } from "#main/moxel/routing/steps/index.ts";
import type { FrontRead } from "#main/moxel/routing/tasks/bring-forward.ts";
import { createRunApprovals } from "#main/moxel/routing/tasks/run-approvals.ts";
import { createRunItOffers, type OfferDeps } from "#main/moxel/routing/tasks/run-it-offer.ts";
import { createTaskSteps } from "#main/moxel/routing/tasks/spoken-task-steps.ts";
import { createStops } from "#main/moxel/routing/tasks/stop-and-after.ts";
import { createSwitchOffCards } from "#main/moxel/routing/tasks/switch-off-cards.ts";
import { createTypedTasks } from "#main/moxel/routing/tasks/typed-task-turn.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { createStandInAgent } from "./agent/stand-in-agent.ts";
import { createTestDesk } from "./card-desk.ts";
import { createTestClock } from "./clock.ts";
import { asked } from "./question.ts";
import { createRoutingRig, type RigOptions } from "./routing-rig.ts";

export const TASK = "Rename this file to budget";
/**
 * This is a line as it stands in `did`: the "say" in front is put there by `sayTurnLine`, not
 * spoken.
 */
export const OFFER = "say I can do that for you. Click Run it to start.";
const WINDOW = { x: 1500, y: 40, w: 800, h: 600 };

/** The real steps, offers and stops, over a stand-in agent. A started task runs until it is stopped. */
export function createTaskRig({
  hasAgent = true,
  ...routing
}: Partial<RigOptions> & { hasAgent?: boolean } = {}) {
  const clock = createTestClock();
  const standIn = createStandInAgent();
  const needsYouWait = createNeedsYouWait({ sessions: standIn.sessions, clock });
  Object.assign(standIn.agent, { needsYouWait });
  // Without an agent the spread adds nothing. Neighbours given by the test come last and win.
  const given = {
    ...(hasAgent && { agentCards: standIn.agent.cards }),
    ...routing.neighbours,
  };
  // `stops` is made further down, because it needs the offers and the rig. These two functions
  // look it up when they are called, which must not happen before that.
  const stopRuns = () => void stops.stopRunsByVoice("stop");
  const changeRun: OwnStepsDeps["changeRun"] = (...said) => stops.changeRun(...said);
  // `neighbours` stands after the spread of `routing`; the other way round, the test's own list
  // would replace the merged one and the agent's cards would be lost.
  const rig = createRoutingRig({ clock, stopRuns, changeRun, ...routing, neighbours: given });
  const { did, neighbours } = rig;
  const agent = () => (hasAgent ? standIn.agent : null);
  // A copy, so that a test can switch settings without changing the defaults for other tests.
  const cua = { ...DEFAULTS.cua };
  // Tests change this object to bring another app forward or to take the permission away.
  const front: FrontRead = { granted: true, pid: 70, app: "com.test.files", windowBounds: WINDOW };
  const approvals = createRunApprovals(clock);
  const sent: VoiceTaskMessage[] = [];
  const givenBack: string[] = [];
  const deps: OfferDeps = {
    clock,
    agent,
    approvals,
    mayBeVideo: (task, app) => neighbours.video.mayBeMeant(task, app),
    settings: () => ({ cua }),
    isRunning: () => standIn.running().length > 0,
    // Each read gets its own copy, so a later change of `front` does not alter a reading already
    // taken.
    readFront: async () => ({ ...front }),
    ownIds: () => ["com.ottervale"],
    ownPid: 1,
    lastApp: () => null,
    findLastApp: async () => null,
    fileManager: "com.apple.finder",
    openPermit: (task, app = "") =>
      openPermit(task, { front: app, defaultMail: "Mail", defaultBrowser: "Safari" }),
    // The same display number as in the approval that `sendVoiceTask` asks for; if they differ, no
    // run starts.
    displayOf: () => 2,
    notice: (line) => void did.push(`notice ${line}`),
    actingOff: () => (front.granted ? null : "Turn on Accessibility."),
    withdrawVoiceTask: () => void did.push("withdraw"),
    // Each message is kept in `sent`, but a run begins only if an approval can be taken for this
    // very task, process and display. A message without a run in `running` was therefore not
    // approved.
    sendVoiceTask(message) {
      sent.push(message);
      if (approvals.takeRunItApproval({ task: message.task, pid: front.pid ?? 0, displayId: 2 })) {
        standIn.begin(message.task);
      }
    },
  };
  const offers = createRunItOffers(deps);
  const stops = createStops({
    clock,
    agent,
    sessions: standIn.sessions,
    withdrawTask: offers.withdraw,
    withdrawRewrite: () => false,
    isTakingNotes: () => neighbours.notetaker?.isRecording() === true,
    language: () => rig.rules.language(),
  });
  standIn.agent.onRunEnd(stops.runEnded);
  const shared = {
    ...offers,
    ...stops,
    ...createSwitchOffCards({
      // The card is put on a fresh desk first and read afterwards, since its text exists only once
      // it is shown. The answer stays with the caller as a promise.
      ask(ask) {
        const screen = createTestDesk();
        const shown = screen.desk.ask(ask);
        did.push(`card ${screen.text()}`);
        return shown;
      },
      speak: (line) => void did.push(`speak ${line}`),
    }),
    neighbours,
    clearInk: () => void did.push("clear"),
  };
  const sayTurnLine = (line: string) => void did.push(`say ${line}`);
  // The rig was made before the offers and stops existed, so its steps are filled in afterwards,
  // in the same object.
  Object.assign(
    rig.steps,
    createTaskSteps({ ...shared, lastApp: () => front.app, sayTurnLine, markTurn() {} }),
  );
  // The model's reply is the same for each typed task; the spy shows whether it was asked at all.
  const stream = vi.fn(async () => "ASK");
  const typed = createTypedTasks({
    ...shared,
    clock,
    rules: rig.rules,
    otherWorkUnderWay: () => false,
    peekScene: () => null,
    createProvider: () => ({ ready: true, stream }),
    answer: (line, { card }) => void did.push(`${card ? "shown" : "answer"} ${line}`),
    giveBack: (words) => void givenBack.push(words),
  });

  // Advancing by zero lets work that is due now finish before the lines are read. Lines that start
  // with "end" are left out of the result but stay in `did`.
  async function settled(turn: Promise<unknown>): Promise<string[]> {
    await turn;
    await clock.advance(0);
    return did.filter((line) => !line.startsWith("end"));
  }
  const hear = (words: string, how?: Parameters<typeof rig.hear>[1]) =>
    settled(rig.hear(words, how));
  function type(
    words: string,
    app: string | null = null,
    { signal } = new AbortController(),
  ): Promise<string[]> {
    // Emptied in place, because the rig and the callbacks above hold this same array; a new one
    // would no longer get their lines.
    did.length = 0;
    return settled(typed.typedTaskTurn({ question: { ...asked(words), signal }, app }));
  }
  // Where names are the same, the later spread wins.
  return {
    ...standIn,
    ...typed,
    ...stops,
    needsYouWait,
    clock,
    cua,
    front,
    deps,
    approvals,
    sent,
    givenBack,
    did,
    stream,
    hear,
    type,
  };
}
