import { expect, test, vi } from "vitest";
import type { PlanContext, SeenObservation } from "./index.ts";
import { type Ask, companionInput, planNext, sceneToOverlayBeats } from "./planner.ts";

const observation: SeenObservation = {
  app: "com.apple.Pages",
  url: "",
  targets: [{ role: "AXButton", label: "Share" }],
  cursorPos: { x: 1, y: 2 },
  scale: 2,
  windowBounds: null,
  hash: "a",
};
const context: PlanContext = {
  goal: "share this",
  currentStep: { title: "Open it" },
  completed: [{ title: "Begin", at: 1 }],
  observation,
  stepIndex: 1,
  stepBudget: 40,
  ragDocs: null,
  signal: new AbortController().signal,
  turnId: "t",
};
const saying =
  (answer: string): Ask =>
  async () =>
    answer;
const SHARE = '{"action":"ADVANCE","scene":{"title":"Share","narrate":"Press it."}}';

test.each([
  { answer: SHARE, plan: { action: "advance", scene: { title: "Share" } } },
  { answer: `Here you are: ${SHARE} Good luck.`, plan: { action: "advance" } },
  { answer: `\`\`\`json\n${SHARE}\n\`\`\``, plan: { action: "advance" } },
  {
    answer: 'So: {"action":"end","reason":"a } b"}',
    plan: { action: "hold", reason: "unparseable" },
  },
  { answer: "Press Share.", plan: { action: "hold", reason: "unparseable" } },
  { answer: '{"action":"advance","scene":{}}', plan: { action: "hold", reason: "empty-scene" } },
  { answer: '{"action":"wait"}', plan: { action: "hold", reason: "unknown-action" } },
  { answer: '{"action":"end"}', plan: { action: "end", reason: "model-signalled-done" } },
])("the model says $answer", async ({ answer, plan }) => {
  expect(await planNext(context, saying(answer))).toMatchObject(plan);
});

test("reports a reason for a failure but not for the model's own hold, and makes no call after the session ends", async () => {
  expect(await planNext(context, saying('{"action":"hold"}'))).toEqual({ action: "hold" });
  const fails: Ask = () => Promise.reject(new Error("down"));
  expect(await planNext(context, fails)).toMatchObject({ reason: "ask-failed", detail: "down" });
  const ask = vi.fn(fails);
  const ended = { ...context, signal: AbortSignal.abort() };
  expect(await planNext(ended, ask)).toEqual({ action: "hold", reason: "aborted" });
  expect(ask).not.toHaveBeenCalled();
});

test("aborts a running call when the session ends", async () => {
  const session = new AbortController();
  const ask = vi.fn<Ask>(async () => SHARE);
  const plan = planNext({ ...context, signal: session.signal }, ask);
  session.abort();
  expect(ask.mock.calls[0]?.[0].signal?.aborted).toBe(true);
  await plan;
});

test("sends the model the goal, the steps, the screen and the user's words", () => {
  expect(companionInput({ ...context, voiceHint: "restate" })).toEqual({
    goal: "share this",
    stepIndex: 1,
    stepBudget: 40,
    currentStep: '{"title":"Open it"}',
    completed: ["Begin"],
    observation: {
      app: "com.apple.Pages",
      url: "",
      targets: [{ role: "AXButton", label: "Share" }],
      cursor: { x: 1, y: 2 },
    },
    ragDocs: "",
    voiceHint: "restate",
  });
});

test("includes the control that the goal names even in a very busy window", () => {
  const rows = Array.from({ length: 200 }, (_, i) => ({ role: "AXRow", label: `Mail ${i}` }));
  const targets = [...rows, { role: "AXButton", label: "Share" }];
  const input = companionInput({ ...context, observation: { ...observation, targets } });
  expect(input["observation"]).toMatchObject({
    targets: [...rows.slice(0, 39), { role: "AXButton", label: "Share" }],
  });
});

test.each([
  { msg: "Press Share. [POINT:12,40]", text: "Press Share." },
  { msg: "[point 3]", text: undefined },
  { msg: "See [pointless] things", text: "See [pointless] things" },
  { msg: "x".repeat(300), text: "x".repeat(240) },
])("a message “$msg” shows as “$text”", ({ msg, text }) => {
  const beats = sceneToOverlayBeats({ msg })?.beats;
  expect(beats).toEqual(text === undefined ? [] : [{ kind: "msg", text }]);
});

test("a long name keeps within each beat's length", () => {
  const beats = sceneToOverlayBeats({ targetLabel: "y".repeat(150) })?.beats;
  expect(beats).toMatchObject([
    { kind: "target", label: "y".repeat(120), token: expect.stringMatching(/^_plan_[0-9a-z]+$/) },
    { kind: "point", anchor: "target", label: "y".repeat(40) },
  ]);
});
