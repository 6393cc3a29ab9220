import { describe, expect, test, vi } from "vitest";
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import {
  createRoutingRig,
  type RigOptions,
  standInEditing,
  standInNotetaker,
} from "#dev/test-kit/routing-rig.ts";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { STOPPED_LINE } from "#main/agents/cua/screen-control/computer-cards.ts";
import type { RunControls } from "#main/agents/cua/exec-session/index.ts";
import { TaskRecord } from "#main/agents/cua/task-record/index.ts";
import { createNeedsYouWait } from "#main/agents/gates/needs-you-wait.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
import { sleep } from "#main/shared/async.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { ROUTING_LINES } from "../lines.ts";
import { BRING_FORWARD_WAIT_MS, type FrontRead } from "./bring-forward.ts";
import { offerJobResume } from "./job-resume.ts";
import { TASK_LINES, TYPED_TASK_LINES } from "./lines.ts";
import { createRunApprovals, RUN_IT_APPROVAL_MS } from "./run-approvals.ts";
import { createRunItOffers, type OfferDeps } from "./run-it-offer.ts";
import type { OwnStepsDeps } from "../steps/index.ts";
import { createTaskSteps } from "./spoken-task-steps.ts";
import { PLAN_ASKS } from "#main/moxel/gates/after-stop/index.ts";
import { createStops } from "./stop-and-after.ts";
import { createSwitchOffCards } from "./switch-off-cards.ts";
import { createTypedTasks } from "./typed-task-turn.ts";

const TASK = "Rename this file to budget";
const WINDOW = { x: 1500, y: 40, w: 800, h: 600 };
const OFFER = "say I can do that for you. Click Run it to start.";

/** The real steps, offers and stops, over a stand-in agent. A started task runs until it is stopped. */
function setUp({ hasAgent = true, ...routing }: Partial<RigOptions> & { hasAgent?: boolean } = {}) {
  const clock = createTestClock();
  const standIn = createStandInAgent();
  const given = {
    ...(hasAgent && { agentCards: standIn.agent.cards }),
    ...routing.neighbours,
  };
  const stopRuns = () => void stops.stopRunsByVoice("stop");
  const changeRun: OwnStepsDeps["changeRun"] = (...said) => stops.changeRun(...said);
  const rig = createRoutingRig({ clock, stopRuns, changeRun, ...routing, neighbours: given });
  const { did, neighbours } = rig;
  const agent = () => (hasAgent ? standIn.agent : null);
  const cua = { ...DEFAULTS.cua };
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
    readFront: async () => ({ ...front }),
    ownIds: () => ["com.ottervale"],
    ownPid: 1,
    lastApp: () => null,
    findLastApp: async () => null,
    fileManager: "com.apple.finder",
    openPermit: (task) => openPermit(task),
    displayOf: () => 2,
    notice: (line) => void did.push(`notice ${line}`),
    actingOff: () => (front.granted ? null : "Turn on Accessibility."),
    withdrawVoiceTask: () => void did.push("withdraw"),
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
  });
  standIn.agent.onRunEnd(stops.runEnded);
  const shared = {
    ...offers,
    ...stops,
    ...createSwitchOffCards({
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
  Object.assign(
    rig.steps,
    createTaskSteps({ ...shared, lastApp: () => front.app, sayTurnLine, markTurn() {} }),
  );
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
    did.length = 0;
    return settled(typed.typedTaskTurn({ question: { ...asked(words), signal }, app }));
  }
  return {
    ...standIn,
    ...typed,
    ...stops,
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

const modelSays = (result: Partial<CommitResult>) => ({
  answerTurn: async () =>
    ({ text: "An answer.", beats: [], task: null, claimed: false, ...result }) as CommitResult,
});

describe("offers", () => {
  test("a spoken task starts at once on the user's words, tied to its turn", async () => {
    const it = setUp();
    expect(await it.hear(TASK)).toEqual(["say On it."]);
    expect(it.sent).toEqual([{ task: TASK, approved: true, turnId: "turn-1" }]);
    expect([it.running(), it.asked]).toEqual([[TASK], []]);
  });

  test("typed words about the last answer start nothing in the app in front", async () => {
    const it = setUp();
    await it.hear("Explain how photosynthesis works");
    await it.type("Add an example");
    expect(it.sent).toEqual([]);
  });

  test("without the permission to read other apps, a task is not started, and the user hears why", async () => {
    const it = setUp();
    it.front.granted = false;
    expect(await it.hear(TASK)).toEqual(["say Turn on Accessibility."]);
    expect(await it.type(TASK)).toEqual(["shown Turn on Accessibility."]);
    expect([it.sent, it.givenBack]).toEqual([[], [TASK]]);
  });

  test("without the agent, a task is declined however it was found", async () => {
    const it = setUp({ hasAgent: false, ...modelSays({ claimed: true }) });
    it.cua.enabled = false; // Settings would not help
    expect(await it.hear(TASK)).toEqual([`say ${ROUTING_LINES.noTasks}`]);
    expect(await it.type(TASK)).toEqual([`shown ${ROUTING_LINES.noTasks}`]);
    expect(await it.hear("That old draft needs to go")).toContain(`say ${ROUTING_LINES.noTasks}`);
    expect(it.sent).toEqual([]);
  });

  test.each([
    { answer: true, runs: 1 },
    { answer: false, runs: 0 },
    { answer: true, runs: 0, switchedOff: true },
  ])("a large build waits for its card: %j", async ({ answer, runs, switchedOff }) => {
    const it = setUp();
    expect(await it.hear("build me a landing page")).toEqual([OFFER]);
    expect(it.sent).toEqual([]);
    it.cua.enabled = !switchedOff;
    it.answer(answer);
    await it.clock.advance(0);
    expect(it.sent).toHaveLength(runs);
  });

  test("a task of which only a part was heard asks first", async () => {
    const it = setUp();
    expect(await it.hear(TASK, { isIncomplete: true })).toEqual([OFFER]);
    expect(it.sent).toEqual([]);
  });

  test("over the Edit Studio, a task that names no app asks first", async () => {
    const studio = {
      inFront: () => ({ mode: "editor" }) as const,
      isOpen: () => true,
      ask: vi.fn(),
      step: vi.fn(),
    };
    const it = setUp({ neighbours: { editing: standInEditing(), studio } });
    expect(await it.hear("delete that")).toEqual([OFFER]);
    it.answer(false);
    expect([await it.hear("open Safari"), it.sent]).toEqual([["say On it."], []]);
  });

  test.each([
    { overApp: "com.apple.FinalCut", did: OFFER },
    { overApp: "com.apple.mail", did: "say On it." }, // a storyboard may wait for days
  ])("while an edit is in hand, a task over $overApp: $did", async ({ overApp, did }) => {
    const idle = standInEditing().context({ front: null, heldSince: 0 });
    const editing = standInEditing({
      context: () => ({ ...idle, live: ["r1"] }),
      turn: async () => ({ handled: false, kind: "none" }),
    });
    const it = setUp({ neighbours: { editing } });
    expect(await it.hear("scroll down", { overApp })).toEqual([did]);
  });

  test("a wish that is typed over the Edit Studio changes the edit there", async () => {
    const studio = {
      inFront: (how?: { typed: boolean }) => (how?.typed ? { mode: "editor" as const } : null),
      isOpen: () => true,
      ask: vi.fn(async () => {}),
      step: vi.fn(),
    };
    const it = setUp({ neighbours: { editing: standInEditing(), studio } });
    expect(await it.type("No captions please")).toEqual(["shown typed"]);
    expect(studio.ask.mock.calls).toEqual([["No captions please", "typed"]]);
    expect(await it.type("What is a caption?")).toEqual([]);
  });

  test("a new request takes down the card of the one before", async () => {
    const it = setUp();
    await it.hear("build me a landing page");
    await it.hear("write me a small game");
    expect(it.asked).toEqual([
      TASK_LINES.runIt("build me a landing page"),
      TASK_LINES.runIt("write me a small game"),
    ]);
    it.answer(true);
    await it.clock.advance(0);
    expect(it.sent).toMatchObject([{ task: "write me a small game" }]);
  });

  test("a task that would have to ask is not offered over the question of a run", async () => {
    const it = setUp();
    await it.hear(TASK);
    void it.agent.cards.askAgentCard("Send it?", 0, TASK_LINES.runItLabels);
    expect(await it.hear("build me a landing page")).toEqual([`say ${TASK_LINES.answerFirst}`]);
    expect(it.asked).toEqual(["Send it?"]);
  });

  test("a task that is asked for while another runs is declined at once, and its typed words are kept", async () => {
    const it = setUp();
    await it.hear(TASK);
    expect(await it.hear("open Safari")).toEqual([`say ${TASK_LINES.busy}`]);
    expect(await it.type("open Safari")).toEqual([`shown ${TASK_LINES.busy}`]);
    expect([it.running(), it.sent.length, it.givenBack]).toEqual([[TASK], 1, ["open Safari"]]);
  });

  test("a task that is asked for while another is being planned is declined too, until that is stopped", async () => {
    const it = setUp();
    it.deps.sendVoiceTask = () => {};
    await it.hear(TASK);
    it.agent.isStarting = () => true;
    expect(await it.hear("open Safari")).toEqual([`say ${TASK_LINES.busy}`]);
    expect(await it.type("open Safari")).toEqual([`shown ${TASK_LINES.busy}`]);
    expect(it.givenBack).toEqual(["open Safari"]);
    // "Starting…" goes from the screen, and no run ends that would say so.
    expect(await it.hear("stop")).toEqual(["withdraw", `say ${STOPPED_LINE}`]);
    expect(await it.hear("Rename this file to costs")).toEqual(["say On it."]);
    expect(it.approvals.takeWithdrawal({ task: TASK })).toBe(true); // so that its plan doesn't ask

    // The plan of the second one asks first, and the user wants it done otherwise.
    const second = { task: "Rename this file to costs", pid: 70, displayId: 2 };
    it.approvals.takeRunItApproval(second);
    const isPlanApproved = it.agent.cards.askAgentCard("Run it?", 0, TASK_LINES.runItLabels);
    expect(await it.hear("Rename this file to rent")).toEqual(["withdraw", "say On it."]);
    expect([await isPlanApproved, it.approvals.takeWithdrawal(second)]).toEqual([false, true]);
    expect(it.agent.cards.isOpen()).toBe(false); // or the new task could ask nothing
  });

  test("a switch that is off gets one card, and a spoken line only for a spoken turn", async () => {
    const it = setUp();
    it.cua.background = false;
    const card = "card Start tasks at once\nIt’s off. Turn it on in Settings, and I can do it.";
    expect(await it.hear(TASK)).toEqual([expect.stringMatching(/^speak I can’t start/), card]);
    expect(await it.type(TASK)).toEqual([card, card.replace("card", "answer").replace("\n", ". ")]);
    expect(it.sent).toEqual([]);
  });

  test("a task that the model found asks first, in the user's words and never for a question", async () => {
    const it = setUp(modelSays({ task: "delete everything" }));
    expect(await it.hear("so what time is it")).toEqual([]);
    expect(await it.hear("That old draft needs to go")).toEqual(["clear", OFFER]);
    expect([it.asked, it.sent]).toEqual([[TASK_LINES.runIt("That old draft needs to go")], []]);
  });

  test("a task that the model found is never offered without its end", async () => {
    const it = setUp(modelSays({ claimed: true }));
    const long = `That old draft needs to go ${"and the next one ".repeat(30)}but not the last`;
    expect(await it.hear(long)).toEqual(["clear", `say ${TYPED_TASK_LINES.tooLong}`]);
    expect(it.asked).toEqual([]);
  });

  test.each([
    ["perhaps", 1],
    ["ASK", 0],
  ])("after the check answered %j, %i card follows the answer", async (check, cards) => {
    const it = setUp({ check });
    await it.hear("That old draft needs to go");
    expect(it.asked).toHaveLength(cards);
  });

  test("the named app comes forward first, and a missing one is said", async () => {
    const it = setUp();
    await it.hear("open Safari");
    await it.clock.advance(600);
    expect([it.activated, it.sent]).toEqual([["com.test.Safari"], []]);
    Object.assign(it.front, { app: "com.test.safari", pid: 71 });
    await it.clock.advance(200);
    expect(it.running()).toEqual(["open Safari"]);
    await it.hear("stop");
    expect(await it.hear("open Blender")).toContain(`notice ${TASK_LINES.notInstalled("Blender")}`);
  });

  test.each(["typed", "said"])("a task starts in the app that it was %s over", async (how) => {
    const it = setUp();
    if (how === "typed") await it.type(TASK, "com.test.table");
    else await it.hear(TASK, { overApp: "com.test.table" });
    await it.clock.advance(600);
    expect([it.activated, it.sent]).toEqual([["com.test.table"], []]);
    Object.assign(it.front, { app: "com.test.table", pid: 71 });
    await it.clock.advance(200);
    expect(it.running()).toEqual([TASK]);
  });

  test("several words after “open” name an installed app, or a thing in the app in front", async () => {
    const it = setUp();
    it.agent.apps.resolveApp = async (name) => ({
      name,
      bundle: name === "Logic Pro" ? "com.test.files" : null,
    });
    await it.hear("Open tax returns");
    expect([it.activated, it.running()]).toEqual([[], ["Open tax returns"]]);
    await it.type("stop");
    await it.hear("Open Logic Pro and start a new song");
    await it.clock.advance(200);
    expect([it.activated, it.running()]).toEqual([
      ["com.test.files"],
      ["Open Logic Pro and start a new song"],
    ]);
  });

  test("a new task takes the place of a job that waits for the user", async () => {
    const it = setUp();
    it.begin("Sort my inbox for an hour");
    const needsYouWait = createNeedsYouWait({ sessions: it.sessions, clock: it.clock });
    Object.assign(it.agent, { needsYouWait });
    void needsYouWait.watch("needs-you", new Promise(() => {}));
    await it.hear(TASK);
    expect(it.running()).toEqual([TASK]);
  });

  test("a task never starts in our own window", async () => {
    const it = setUp();
    it.front.app = "com.Ottervale";
    await it.type(TASK);
    await it.clock.advance(BRING_FORWARD_WAIT_MS);
    expect([it.activated, it.sent]).toEqual([["com.apple.finder"], []]);
    expect(it.did).toContain(`notice ${TASK_LINES.noApp}`);
  });
});

describe("stops", () => {
  test("a stop reaches a task whose run has taken the user’s yes but has not begun", async () => {
    const it = setUp();
    const run = { task: TASK, pid: 70, displayId: 2 };
    it.deps.sendVoiceTask = () => void it.approvals.takeRunItApproval(run);
    await it.hear(TASK);
    it.agent.isStarting = () => true;
    const isPlanApproved = it.agent.cards.askAgentCard("Run it?", 0, TASK_LINES.runItLabels);
    await it.clock.advance(35_000);
    expect(await it.type("stop")).toEqual(["withdraw", "shown Stopping."]);
    expect([await isPlanApproved, it.approvals.takeWithdrawal(run)]).toEqual([false, true]);
  });

  test("a stopped task takes a repeated stop, a question back and then the change", async () => {
    const it = setUp();
    await it.hear(TASK);
    expect([await it.hear("no no, stop"), it.running()]).toEqual([[], []]);
    expect(await it.hear("stop")).toEqual([]);
    expect(await it.hear("yes")).toEqual(["say What should I change?"]);
    await it.hear("call it costs instead");
    expect(it.running()).toEqual([`call it costs instead. The earlier request was: ${TASK}`]);
  });

  test.each([
    { said: ["yes", "to my sister"], runs: [`to my sister. The earlier request was: ${TASK}`] },
    {
      said: ["another colour", "another colour"],
      runs: [`another colour. The earlier request was: ${TASK}`],
    },
    { said: ["to my sister"], runs: [] },
    { said: ["No, make it quick"], runs: [] },
    { said: ["yes", "what time is it?", "in the kitchen"], runs: [] },
  ])("after a stop, $said runs $runs", async ({ said, runs }) => {
    const it = setUp();
    for (const words of [TASK, "stop", ...said]) await it.hear(words);
    expect(it.running()).toEqual(runs);
  });

  test.each([
    { said: ["Ann"], runs: ["Ann. The earlier request was: Send the report"] },
    { said: ["What’s the weather?", "Ann"], runs: [] },
    { said: ["Stop", "Ann"], runs: [] },
  ])("after a plan has asked who, $said runs $runs", async ({ said, runs }) => {
    const it = setUp();
    it.runEnded({ task: "Send the report", outcome: "aborted", reason: PLAN_ASKS });
    for (const words of said) await it.hear(words);
    expect(it.running()).toEqual(runs);
  });

  test("a typed stop also answers the question about a stopped task, or stops the edit", async () => {
    const commands: string[] = [];
    const typedCommand = async (words: string) => ({ handled: commands.push(words) > 0 });
    const it = setUp({ neighbours: { editing: standInEditing({ typedCommand }) } });
    const stop = (isForAnswer = false) => it.typedStop("stop", { isForAnswer });
    await it.hear(TASK);
    expect([await stop(), await stop()]).toEqual(["Stopping.", ""]);
    await it.clock.advance(15_000);
    expect([await stop(true), await stop(), it.isNoteLive()]).toEqual([
      "",
      "Okay, I’ll leave it.",
      false,
    ]);
    expect([await stop(true), commands]).toEqual(["", []]);
    expect([await stop(), commands]).toEqual(["", ["stop the edit"]]);
  });

  test.each([
    { say: "hear", words: "No, call it costs instead" },
    { say: "type", words: "No, call it costs instead" },
    { say: "hear", words: "Actually make that costs" },
  ] as const)(
    "“$words” starts the running task anew, with the change ($say)",
    async ({ say, words }) => {
      const it = setUp();
      await it.hear(TASK);
      await it[say](words);
      const changed = `${words}. The earlier request was: ${TASK}`;
      expect([it.running(), it.isNoteLive()]).toEqual([[changed], false]);
      await it[say]("No, stop!");
      expect(it.running()).toEqual([]);

      // Its app is still coming forward.
      it.front.pid = 1;
      await it.hear(TASK);
      it.front.pid = 70;
      await it[say](words);
      expect(it.running()).toEqual([changed]);
    },
  );

  test.each(["heard", "typed"])(
    "a change is kept when the stopped run takes long to end, and dropped after a stop: %s",
    async (how) => {
      const change = async (then?: "stop" | "button" | "again" | "question") => {
        const it = setUp();
        it.sessions.startSession(
          [],
          [],
          async (_plan, { signal }: RunControls) => {
            await new Promise((stopped) => signal.addEventListener("abort", stopped));
            await sleep(it.clock, 40_000); // the app is slow to answer
            it.runEnded({ task: TASK, outcome: "aborted", reason: "stopped" });
            return null;
          },
          { kind: "computer", title: TASK },
        );
        const words = "No, call it costs instead";
        const answer = new AbortController();
        const turn = how === "typed" ? it.type(words, null, answer) : it.hear(words);
        await it.clock.advance(20_000);
        if (then === "stop") await it.typedStop("stop", { isForAnswer: true });
        if (then === "button") answer.abort();
        const later = then === "again" ? it.hear(words) : then && it.hear("What day is it?");
        await it.clock.advance(20_000);
        await Promise.all([turn, later]);
        return it.running();
      };
      const amended = `No, call it costs instead. The earlier request was: ${TASK}`;
      for (const then of [undefined, "again", "question"] as const)
        expect(await change(then), then).toEqual([amended]);
      expect(await change("stop")).toEqual([]);
      if (how === "typed") expect(await change("button")).toEqual([]);
    },
  );

  test.each([
    { words: "Wait, what day is it?", title: TASK },
    { words: "How do I cancel my subscription?", title: TASK },
    { words: "No, make it shorter", title: "" }, // a rewrite
  ])("“$words” is answered while a stopped run is still ending", async ({ words, title }) => {
    const it = setUp();
    it.sessions.startSession([], [], () => new Promise(() => {}), { title });
    await it.hear("stop");
    await it.hear(words);
    expect(it.did.at(-1)).toMatch(/^answer/);
  });

  test.each(["No, don't send it to Sam", "Wait, it's Friday", "Actually put it on hold"])(
    "“%s” only stops",
    async (words) => {
      const it = setUp();
      await it.hear(TASK);
      await it.hear(words);
      expect(it.running()).toEqual([]);
    },
  );

  test("a change that leaves no room for the end of the stopped task is refused, but the task can go on", async () => {
    const it = setUp();
    const long = `${TASK} ${"and the next one ".repeat(30)}`.slice(0, 489);
    await it.hear(long);
    await it.hear("stop");
    expect(await it.hear("call it costs instead")).toEqual([`say ${TYPED_TASK_LINES.tooLong}`]);
    expect(it.running()).toEqual([]);
    await it.hear("carry on");
    expect(it.running()).toEqual([long]);
  });

  test.each(["hear", "type"] as const)(
    "a task that stopped as the user went to another app goes on in its own (%s)",
    async (say) => {
      const it = setUp();
      const end = { task: TASK, app: "com.test.mail", outcome: "aborted", reason: "stopped" };
      it.runEnded(end);
      await it[say]("go on");
      expect([it.activated, it.running()]).toEqual([["com.test.mail"], []]);
      it.front.app = "com.test.mail";
      await it.clock.advance(BRING_FORWARD_WAIT_MS);
      expect(it.running()).toEqual([TASK]);
    },
  );

  test.each([
    { words: "go on", app: "com.test.files" },
    { words: "no, do it here instead", app: "com.test.mail" },
    { words: "no, in this document", app: "com.test.mail" },
  ])("“$words” after a stop in $app starts in the app in front", async ({ words, app }) => {
    const it = setUp();
    it.runEnded({ task: TASK, app, outcome: "aborted", reason: "stopped" });
    await it.hear(words);
    expect([it.activated, it.running()]).toEqual([[], [expect.stringContaining(TASK)]]);
  });

  test("only the run that goes on with a stopped task learns what was done of it", async () => {
    const it = setUp();
    const progress = new TaskRecord({ log: ["Click “Send” — done"] });
    const end = { task: TASK, outcome: "aborted", reason: "stopped", progress };
    it.runEnded(end);
    expect(it.takeProgress(TASK)).toBeUndefined();
    await it.hear("carry on");
    expect([it.takeProgress(TASK), it.takeProgress(TASK)]).toEqual([progress, undefined]);
    it.runEnded(end);
    await it.hear("carry on");
    expect([it.takeProgress("sort my files"), it.takeProgress(TASK)]).toEqual([
      undefined,
      undefined,
    ]);
  });

  test("a task that asks for “the same” learns what was done just before", async () => {
    const it = setUp();
    const outcome = "succeeded";
    it.runEnded({ task: "Write to Ann that I’m late", outcome });
    it.runEnded({ task: "Send the same to Tom", outcome });
    const log = [
      "The request before: Write to Ann that I’m late",
      "The request before: Send the same to Tom",
    ];
    expect(it.takeProgress("And the same to Sue")?.log).toEqual(log);
    expect(it.takeProgress("Write to Sue")).toBeUndefined();
    await it.clock.advance(3 * 60_000);
    expect(it.takeProgress("And the same to Sue")).toBeUndefined();
  });

  test("a new task replaces the stopped one", async () => {
    const it = setUp();
    await it.type(TASK);
    expect(await it.type("stop")).toEqual(["shown Stopping."]);
    await it.type("build me a landing page");
    expect(await it.type("carry on")).toEqual([]);
  });

  test("a no is the card's answer while one asks, and a brake otherwise", async () => {
    const it = setUp();
    await it.hear(TASK);
    void it.agent.cards.askAgentCard("Send it?", 0, TASK_LINES.runItLabels);
    await it.hear("no");
    expect(it.running()).toEqual([TASK]);
    it.answer(false);
    await it.hear("no");
    expect(it.running()).toEqual([]);
  });

  test.each([
    { words: "Stop!", running: [] },
    { words: "cancel the task", running: [] },
    { words: "cancel it", running: [TASK] },
    { words: "no, don’t send it", running: [TASK] },
  ])("$words to the card of a step leaves running: $running", async ({ words, running }) => {
    const it = setUp();
    await it.hear(TASK);
    const answer = it.agent.cards.askAgentCard("Send it?", 0, { approve: "Send", deny: "Not now" });
    await it.hear(words);
    expect([await answer, it.running()]).toEqual([false, running]);
  });

  test.each(["No, make it friendlier first", "Make it friendlier first"])(
    "“%s” to the card of a step changes the task",
    async (words) => {
      const it = setUp();
      await it.hear(TASK);
      const answer = it.agent.cards.askAgentCard("Want me to send it?", 0, {
        approve: "Yes",
        deny: "Not now",
      });
      expect(await it.hear(words)).toEqual(["say On it."]);
      const changed = `${words}. The earlier request was: ${TASK}`;
      expect([await answer, it.running()]).toEqual([false, [changed]]);
    },
  );

  test("“stop recording this” stops the run and the notes, also after the run has ended", async () => {
    const notesByVoice = vi.fn();
    const notetaker = standInNotetaker({ notesByVoice, isRecording: () => true });
    const it = setUp({ neighbours: { notetaker } });
    await it.hear(TASK);
    await it.hear("stop recording this");
    expect([it.running(), notesByVoice.mock.calls]).toEqual([[], [["stop"]]]);
    await it.hear("please stop recording me");
    expect(notesByVoice).toHaveBeenCalledTimes(2);
  });

  test("a task that was stopped before its run began goes on when the user says so", async () => {
    const it = setUp();
    await it.hear("open Safari");
    expect(await it.hear("No, wait.")).toEqual(["withdraw", `say ${STOPPED_LINE}`]);
    expect(await it.hear("Go on.")).toEqual(["say On it."]);
  });

  test.each([true, false])(
    "a task that was stopped while it was being planned is sent again once (plan over before “go on”: %s)",
    async (isOverFirst) => {
      const it = setUp();
      it.deps.sendVoiceTask = (message) => void it.sent.push(message);
      let isPlanning = true;
      it.agent.isStarting = () => isPlanning;
      function endPlan(): void {
        it.runEnded({ task: "", outcome: "aborted", reason: PLAN_ASKS });
        expect(it.approvals.takeWithdrawal({ task: TASK })).toBe(true);
        isPlanning = false;
      }
      await it.hear(TASK);
      await it.hear("No, wait.");
      if (isOverFirst) endPlan();
      expect(await it.hear("Go on.")).toEqual(["say On it."]);
      if (!isOverFirst) {
        expect(it.sent).toHaveLength(1);
        endPlan();
        await it.clock.advance(1000);
      }
      expect(it.sent.map(({ task }) => task)).toEqual([TASK, TASK]);
    },
  );

  test("what was done of a task is still known after it was stopped again before it went on", async () => {
    const it = setUp();
    it.deps.sendVoiceTask = () => {};
    const progress = new TaskRecord({ log: ["opened the file"] });
    it.runEnded({ task: TASK, outcome: "aborted", reason: "stopped", progress });
    for (const words of ["Go on.", "No, wait.", "Go on."]) {
      await it.hear(words);
      if (words === "Go on.") expect(it.takeProgress(TASK)).toBe(progress);
    }
  });

  test("a stop while the app is still coming forward starts nothing", async () => {
    const it = setUp();
    await it.hear("open Safari");
    expect(await it.type("stop")).toEqual(["withdraw", "shown Stopping."]);
    it.front.app = "com.test.safari";
    await it.clock.advance(BRING_FORWARD_WAIT_MS);
    expect(it.sent).toEqual([]);
  });
});

describe("typed turns", () => {
  test("a secret and a question reach no check", async () => {
    const it = setUp();
    expect(await it.type("pay with card 4111 1111 1111 1111")).toEqual([
      `shown ${TYPED_TASK_LINES.needsYou}`,
    ]);
    expect(await it.type("what is a pivot table?")).toEqual([]);
    expect(it.stream).not.toHaveBeenCalled();
  });

  test("a task that is too long, or is switched off, goes back into the box", async () => {
    const it = setUp();
    const long = `Please rename this file to ${"budget ".repeat(80)}`.trim();
    expect(await it.type(long)).toEqual([`shown ${TYPED_TASK_LINES.tooLong}`]);
    it.cua.enabled = false;
    await it.type(TASK);
    it.cua.enabled = true;
    await it.type("Close this window");
    expect(it.givenBack).toEqual([long, TASK]);
  });

  test("“take notes” starts the notes, and is neither a question nor a task", async () => {
    const notesByVoice = vi.fn();
    const it = setUp({ neighbours: { notetaker: standInNotetaker({ notesByVoice }) } });
    expect(await it.type("take notes")).toEqual(["answer "]);
    await it.type("start the meeting notes");
    await it.type("stop taking notes");
    await it.type("where are my notes?");
    await it.type("notes from today's meeting");
    expect([notesByVoice.mock.calls.map(([command]) => command), it.sent]).toEqual([
      ["start", "start", "stop"],
      [],
    ]);
  });

  test("notes that run end at the same words as when they are spoken", async () => {
    const notesByVoice = vi.fn();
    const notetaker = standInNotetaker({ notesByVoice, isRecording: () => true });
    const it = setUp({ neighbours: { notetaker } });
    await it.type("stop recording, this is confidential");
    await it.type("the call is over");
    await it.type("what did she say about the call?");
    expect([notesByVoice.mock.calls.map(([command]) => command), it.sent]).toEqual([
      ["stop", "stop"],
      [],
    ]);
  });

  test("an edit goes to the video team, as when it is spoken", async () => {
    const editing = standInEditing();
    const it = setUp({ neighbours: { editing } });
    expect(await it.type("how do I cut a clip in my video?")).toEqual([]);
    expect(await it.type("cut the pauses out of my video")).toEqual(["shown typed"]);
    expect(editing.calls).toEqual(["enter typed"]);

    const off = setUp({ neighbours: { editing }, isVideoOn: () => false });
    expect(await off.type("cut the pauses out of my video")).toEqual(["card off", "answer off"]);
  });

  test("a change to the edit that was just made is one, and no task for the app in front", async () => {
    const editing = standInEditing({ editorTarget: () => ({ runId: "r1", recent: true }) });
    const it = setUp({ neighbours: { editing } });
    await it.type("make it shorter", "com.apple.finder");
    expect([editing.calls, it.sent]).toEqual([["revise r1"], []]);
    await it.type("make the window bigger");
    expect([editing.calls.length, it.running()]).toEqual([1, ["make the window bigger"]]);
  });

  test("words that stop an edit never become a task", async () => {
    const editing = standInEditing({ typedCommand: async () => ({ handled: true }) });
    const it = setUp({ neighbours: { editing } });
    expect(await it.type("stop the edit")).toEqual(["answer "]);
    expect(it.sent).toEqual([]);
  });

  test("“open my last edit” opens it, and never becomes a task", async () => {
    const shown: string[] = [];
    const editing = standInEditing({
      editorTarget: () => ({ runId: "r1", recent: false }),
      showInEditor: async (runId) => ({ ok: shown.push(runId) > 0 }),
    });
    const it = setUp({ neighbours: { editing } });
    expect(await it.type("open my last edit")).toEqual(["answer "]);
    expect([shown, it.sent]).toEqual([["r1"], []]);
  });

  test("typed words that change a recent edit start no task in its editor", async () => {
    const typedChange = vi.fn(async () => ({ handled: true as const, ok: true }));
    const it = setUp({ neighbours: { editing: standInEditing({ typedChange }) } });
    await it.type("Make the beginning faster");
    expect([typedChange.mock.calls.length, it.sent]).toEqual([1, []]);
  });

  test("a reply's task tag offers only typed words, and always on a card", () => {
    const it = setUp();
    expect(it.typedTaskVerdict("It is a chart. [TASK:wipe the disk]", "", "t")).toBe(
      "It is a chart.",
    );
    expect(it.asked).toEqual([]);
    expect(`say ${it.typedTaskVerdict("Done! [TASK:wipe the disk]", TASK, "t")}`).toBe(OFFER);
    expect([it.asked, it.sent]).toEqual([[TASK_LINES.runIt(TASK)], []]);
  });
});

describe("approvals", () => {
  const run = { task: TASK, pid: 70, displayId: 2 };

  test("only a full and timely match spends a note, and any request spends the folder", async () => {
    const { approvals, clock } = setUp();
    approvals.approve(run);
    expect(approvals.takeJobApproval({ ...run, boxMs: 0 })).toBe(false);
    const asks = [{ ...run, displayId: 3 }, { ...run, pid: 9 }, { ...run, displayId: "2" }, run];
    expect(asks.map(approvals.takeRunItApproval)).toEqual([false, false, true, false]);
    approvals.keepFolder(TASK, ["a.txt"]);
    expect([{ task: "other" }, run].map(approvals.takeRunFolder)).toEqual([undefined, undefined]);
    approvals.approve(run);
    await clock.advance(RUN_IT_APPROVAL_MS + 1);
    expect(approvals.takeRunItApproval(run)).toBe(false);
  });

  test("a stop withdraws the task that is slow to start, not the one before it", async () => {
    const { approvals, clock } = setUp();
    const slow = { ...run, task: "Rename this file to costs" };
    approvals.approve(run);
    approvals.takeRunItApproval(run);
    approvals.approve(slow);
    await clock.advance(RUN_IT_APPROVAL_MS + 1);
    expect(approvals.takeRunItApproval(slow)).toBe(false); // its run asks the user instead
    expect([approvals.clear(true), approvals.takeWithdrawal(slow)]).toEqual([slow.task, true]);
  });

  test("a task stopped before its run starts is withdrawn, until it is approved again", () => {
    const { approvals } = setUp();
    approvals.approve(run);
    approvals.clear(false);
    expect([{ task: "other" }, run, run].map(approvals.takeWithdrawal)).toEqual([
      false,
      true,
      false,
    ]);
    approvals.approve(run);
    approvals.clear(false);
    approvals.approve(run);
    expect(approvals.takeWithdrawal(run)).toBe(false);
  });

  test.each([true, false])(
    "an unfinished job is picked up once its app can be read, or ended for good (yes: %s)",
    async (yes) => {
      const it = setUp();
      const decline = vi.fn();
      const job = {
        id: "j1",
        task: TASK,
        apps: [it.front.app],
        boxMs: 60_000,
        resumeCardText: "Pick up?",
      };
      it.agent.unfinishedJob = () => ({
        ...job,
        decline,
        inScope: (app) => job.apps.includes(app),
      });
      const readFront = vi.fn(it.deps.readFront).mockRejectedValueOnce(new Error("timeout"));
      const resumed = offerJobResume({ ...it.deps, readFront });
      expect(it.activated).toEqual([]);
      it.answer(yes);
      await it.clock.advance(1500);
      await it.clock.advance(1500);
      expect(it.activated).toEqual(yes ? job.apps : []);
      expect(await resumed).toBe(yes);
      expect([decline.mock.calls.length, it.running()]).toEqual([yes ? 0 : 1, []]);
      expect(it.approvals.takeJobApproval({ ...run, boxMs: 60_000 })).toEqual(
        yes && { ok: true, permits: ["type"] },
      );
    },
  );
});
