import { expect, test, vi } from "vitest";
import { standInEditing } from "#dev/test-kit/routing-rig.ts";
import { createTaskRig, OFFER, TASK } from "#dev/test-kit/task-rig.ts";
import { STOPPED_LINE } from "#main/agents/cua/screen-control/computer-cards.ts";
import { TASK_LINES } from "./lines.ts";

test("a spoken task starts at once on the user's words, tied to its turn", async () => {
  const it = createTaskRig();
  expect(await it.hear(TASK)).toEqual(["say On it."]);
  expect(it.sent).toEqual([{ task: TASK, approved: true, turnId: "turn-1" }]);
  expect([it.running(), it.asked]).toEqual([[TASK], []]);
});

test("without the permission to read other apps, a task is not started, and the user hears why", async () => {
  const it = createTaskRig();
  it.front.granted = false;
  expect(await it.hear(TASK)).toEqual(["say Turn on Accessibility."]);
  expect(await it.type(TASK)).toEqual(["shown Turn on Accessibility."]);
  expect([it.sent, it.givenBack]).toEqual([[], [TASK]]);
});

test.each([
  { answer: true, runs: 1 },
  { answer: false, runs: 0 },
  { answer: true, runs: 0, switchedOff: true },
])("a large build waits for its card: %j", async ({ answer, runs, switchedOff }) => {
  const it = createTaskRig();
  expect(await it.hear("build me a landing page")).toEqual([OFFER]);
  expect(it.sent).toEqual([]);
  it.cua.enabled = !switchedOff;
  it.answer(answer);
  await it.clock.advance(0);
  expect(it.sent).toHaveLength(runs);
});

test("a task of which only a part was heard asks first", async () => {
  const it = createTaskRig();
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
  const it = createTaskRig({ neighbours: { editing: standInEditing(), studio } });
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
  const it = createTaskRig({ neighbours: { editing } });
  expect(await it.hear("scroll down", { overApp })).toEqual([did]);
});

test("a new request takes down the card of the one before", async () => {
  const it = createTaskRig();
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
  const it = createTaskRig();
  await it.hear(TASK);
  void it.agent.cards.askAgentCard("Send it?", 0, TASK_LINES.runItLabels);
  expect(await it.hear("build me a landing page")).toEqual([`say ${TASK_LINES.answerFirst}`]);
  expect(it.asked).toEqual(["Send it?"]);
});

test("a task that is asked for while another runs is declined at once, and its typed words are kept", async () => {
  const it = createTaskRig();
  await it.hear(TASK);
  expect(await it.hear("open Safari")).toEqual([`say ${TASK_LINES.busy}`]);
  expect(await it.type("open Safari")).toEqual([`shown ${TASK_LINES.busy}`]);
  expect([it.running(), it.sent.length, it.givenBack]).toEqual([[TASK], 1, ["open Safari"]]);
});

test("a task that is asked for while another is being planned is declined too, until that is stopped", async () => {
  const it = createTaskRig();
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

test("a new task takes the place of a job that waits for the user", async () => {
  const it = createTaskRig();
  it.begin("Sort my inbox for an hour");
  void it.needsYouWait.watch("needs-you", new Promise(() => {}));
  await it.hear(TASK);
  expect(it.running()).toEqual([TASK]);
});
