import { expect, test } from "vitest";
import { preparePlanRequests, SAVE, TASK } from "#dev/test-kit/agent/plan-requests.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { execStart } from "./background-run.ts";
import { planPreview } from "./plan-preview.ts";

test("a preview shows the steps and runs none", async () => {
  const { deps, finish, events, shown, settled } = preparePlanRequests();
  expect(await finish(planPreview(TASK, deps))).toMatchObject({
    ok: true,
    executed: false,
    plan: SAVE,
  });
  expect([events, shown.length, settled]).toEqual([[], 1, ["rejected 0"]]);
});

test.each([
  { name: "a question", reply: '{"question":"Which one?"}', reason: "needs-clarification" },
  { name: "a payment", task: "pay the invoice", reason: "needs-you" },
  {
    name: "a typed card number",
    reply: JSON.stringify([{ verb: "type", text: "4111 1111 1111 1111" }]),
    reason: "needs-you",
  },
  {
    name: "a step that is not on screen",
    reply: "[]",
    app: "Charts",
    reason: "needs-computer-use",
  },
])("a preview answers $name without showing steps", async ({ reason, task = TASK, ...setup }) => {
  const { deps, finish, shown } = preparePlanRequests(setup);
  expect(await finish(planPreview(task, deps))).toMatchObject({ ok: false, reason });
  expect(shown).toEqual([]);
});

test("a task whose plan asks something is kept for the answer, until the next plan", async () => {
  const { deps, finish, asking } = preparePlanRequests({ reply: '{"question":"Which one?"}' });
  await finish(planPreview(TASK, deps));
  await finish(execStart(TASK, true, null, deps));
  await finish(planPreview("pay the invoice", deps));
  expect(asking).toEqual([TASK, TASK, null]);
});

test("a preview that may not read other apps names the permission, not the task, and asks no model", async () => {
  const { deps, settled } = preparePlanRequests();
  const reply = await planPreview(TASK, { ...deps, accessibilityOff: () => true });
  expect([reply, settled]).toEqual([{ ok: false, reason: "accessibility-off" }, []]);
});

test("a router model that fails leaves the choice of the lane to the gate", async () => {
  const { deps, finish } = preparePlanRequests();
  const ixoLane = () => Promise.reject(new Error("offline"));
  expect(await finish(planPreview(TASK, { ...deps, ixoLane }))).toMatchObject({ ok: true });
});

test.each([
  { pointer: true, reason: "needs-computer-use" },
  { pointer: false, reason: "browser-unsupported" },
])("a task in a browser with the real pointer $pointer: $reason", async ({ pointer, reason }) => {
  const { deps, finish, cua } = preparePlanRequests({ app: "Chrome" });
  cua.pointer = pointer;
  expect(await finish(planPreview(TASK, deps))).toMatchObject({ ok: false, reason });
});

test("a task for another app is not refused because Chrome is in front", async () => {
  const { deps, finish, cua } = preparePlanRequests({ app: "Chrome" });
  Object.assign(cua, { computerUse: true, pointer: false });
  const openPermitFor = (task: string, front: string) => openPermit(task, { front });
  const preview = planPreview("write a letter to Priya in Pages", { ...deps, openPermitFor });
  expect(await finish(preview)).toMatchObject({ reason: "needs-computer-use" });
});
