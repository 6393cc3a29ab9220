import { expect, test } from "vitest";
import { preparePlanRequests, SAVE, TASK } from "#dev/test-kit/agent/plan-requests.ts";
import { planKey } from "#main/agents/cua/plan-approval/index.ts";
import { planPreview } from "./plan-preview.ts";
import { planRun } from "./plan-run.ts";

test("an approved plan runs once, and no other plan runs on its approval", async () => {
  const { deps, finish, approve, desktop, events, settled, logged } = preparePlanRequests();
  const ask = (plan: object[]) => finish(planRun(TASK, true, plan, deps));
  approve(SAVE);
  expect(await ask(SAVE.slice(0, 2))).toMatchObject({ reason: "needs-approval" });
  expect(events).toEqual([]);
  expect(await ask(SAVE)).toMatchObject({ ok: true, session: { steps: 3 } });
  expect(desktop.find("Saved. Your card comes by post.")).toBeDefined();
  expect(settled).toEqual(["succeeded 3"]);
  expect(logged).toMatchObject([{ type: "end", outcome: "succeeded", reason: "done", actions: 3 }]);
  expect(await ask(SAVE)).toMatchObject({ reason: "needs-approval" });
});

test("no step begins while the user talks, as the words may be a stop", async () => {
  const { deps, sessions, finish, approve, events } = preparePlanRequests();
  const talks: number[] = [];
  const holdWait = async () => {
    talks.push(events.length);
    if (talks.length === 2) sessions.vetoAll();
  };
  approve(SAVE);
  await finish(planRun(TASK, true, SAVE, { ...deps, holdWait }));
  expect([talks, events]).toEqual([[0, 1], ["click"]]);
});

test("a plan that the screen no longer bears out needs a new yes", async () => {
  const { deps, finish, approve, events } = preparePlanRequests();
  const old = [...SAVE, { verb: "click", target: "Old button" }];
  approve(old);
  const answer = await finish(planRun(TASK, true, old, deps));
  expect(answer).toMatchObject({ reason: "plan-changed", plan: SAVE });
  expect(events).toEqual([]);
});

test("an approval holds only in the app that the plan was made for", async () => {
  const { deps, finish, approve, desktop, events } = preparePlanRequests({
    reply: JSON.stringify([{ verb: "type", text: "ada@example.org" }]),
  });
  const preview = await finish(planPreview(TASK, deps));
  const plan = "plan" in preview && Array.isArray(preview.plan) ? preview.plan : [];
  const { apps } = desktop.state.scene;
  desktop.bringToFront(apps.find(({ name }) => name !== "Accounts")?.pid ?? 0);
  approve(plan);
  expect(await finish(planRun(TASK, true, plan, deps))).toMatchObject({ reason: "plan-changed" });
  expect([plan.length, events]).toEqual([1, []]);
  approve(plan); // the user has read it again, now for this app
  expect(await finish(planRun(TASK, true, plan, deps))).toMatchObject({ ok: true });
});

test.each([
  { name: "its editor in front", app: "Accounts", ok: true },
  { name: "another app in front", app: "Mail", ok: false },
  { name: "no editor opened for it", app: null, ok: false },
])("the steps of a video edit run only with $name", async ({ app, ok }) => {
  const { deps, finish, approve, desktop, events } = preparePlanRequests();
  const task = 'Export "Pay off your mortgage" as a movie';
  const plan = [{ verb: "type", text: "GMT20260326-172845_Recording_1920x1080 (Ottervale r1)" }];
  const { apps } = desktop.state.scene;
  const id = apps.find(({ name }) => name === app)?.ids.mac ?? null;
  approve(plan, task);
  const answer = await finish(
    planRun(task, true, plan, { ...deps, lanePlan: () => ({ app: id, editor: "Final Cut" }) }),
  );
  expect(answer).toMatchObject(ok ? { ok } : { ok, reason: "plan-changed" });
  expect(events.length > 0).toBe(ok);
});

test("a task waits until the window it was typed in, or the answered card, has left the front", async () => {
  const { deps, finish, approve } = preparePlanRequests();
  let ownReads = 2;
  const isSelfApp = () => ownReads-- > 0;
  expect(await finish(planPreview(TASK, { ...deps, isSelfApp }))).toMatchObject({ ok: true });
  ownReads = 2;
  approve(SAVE);
  expect(await finish(planRun(TASK, true, SAVE, { ...deps, isSelfApp }))).toMatchObject({
    ok: true,
  });
});

test("a plan that opens a page first runs from any app", async () => {
  const { deps, finish, approve } = preparePlanRequests();
  const plan = [{ verb: "open_url", url: "https://example.org/" }];
  deps.approvals.madeFor(planKey(TASK, plan), 1);
  approve(plan);
  expect(await finish(planRun(TASK, true, plan, deps))).toMatchObject({ ok: true });
});
