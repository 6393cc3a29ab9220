import { expect, test, vi } from "vitest";
import { preparePlanRequests, TASK } from "#dev/test-kit/agent/plan-requests.ts";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { type BackgroundRunDeps, execStart } from "./background-run.ts";

const SEND = JSON.stringify([{ verb: "click", target: "Delete" }]);

test.each([
  { name: "a yes", answer: true, clicks: ["click"], ends: [{ outcome: "succeeded" }] },
  { name: "a no", answer: false, clicks: [], ends: [{ outcome: "aborted", reason: "declined" }] },
])("a task from the overlay asks before it deletes: $name", async ({ answer, clicks, ends }) => {
  const { deps, finish, cards, events, ended, handedOver } = preparePlanRequests({
    app: "Mail",
    reply: SEND,
    answer,
  });
  expect(await finish(execStart("delete this mail", true, null, deps))).toMatchObject({ ok: true });
  expect(cards).toEqual(["Want me to delete it?"]);
  expect([events, handedOver]).toEqual([clicks, []]);
  expect(ended).toMatchObject(ends);
});

test("a plan that is stopped after an allowed step says so, and is not planned from its start again", async () => {
  const { deps, finish, sessions, shown, ended, asked } = preparePlanRequests({
    app: "Mail",
    reply: SEND,
  });
  const click: typeof deps.verbs.click = async (at) => {
    const done = await deps.verbs.click(at);
    sessions.vetoAll();
    return done;
  };
  const verbs = { ...deps.verbs, click };
  await finish(execStart("delete this mail", true, null, { ...deps, verbs }));
  expect(ended).toMatchObject([{ outcome: "aborted", reason: "stopped" }]);
  expect(shown.at(-1)).toBe(
    "I stopped, but a step you allowed is already done. Want me to change anything?",
  );
  const takeProgress = () => ended[0]?.progress;
  await finish(execStart("delete this mail", true, null, { ...deps, takeProgress }));
  expect(asked).toMatchObject([
    { task: "delete this mail" },
    { task: expect.stringMatching(/^delete this mail\n[^]*done[^]*\n- Click Delete$/) },
  ]);
});

test.each<{ name: string; fails: (deps: BackgroundRunDeps) => BackgroundRunDeps; told: string }>([
  {
    name: "whose app stops taking input",
    fails: (deps) => ({
      ...deps,
      verbs: { ...deps.verbs, click: async () => ({ ok: false, reason: "key-needs-front-app" }) },
    }),
    told: "Moxel stopped in Accounts.",
  },
  {
    name: "that comes to a password",
    fails: (deps) => ({
      ...deps,
      verbs: { ...deps.verbs, type: async () => ({ ok: false, reason: "secure-input" }) },
    }),
    told: "This step needs you.",
  },
  {
    name: "that the gateway doesn’t start",
    fails: (deps) => ({
      ...deps,
      runMeter: () => ({ ...deps.runMeter(), started: async () => false }),
    }),
    told: "Moxel stopped in Accounts.",
  },
])("a task $name is told as ended", async ({ fails, told }) => {
  const { deps, finish, notices, handedOver, remembered } = preparePlanRequests();
  expect(await finish(execStart(TASK, true, null, fails(deps)))).toMatchObject({ ok: true });
  expect([notices, handedOver]).toEqual([[told], []]);
  expect(remembered).toMatchObject([{ task: TASK, told }]);
});

test("the whole text that a plan has typed is remembered", async () => {
  const text = "ada.lovelace.at.the.analytical.engine.works@example.org";
  const reply = JSON.stringify([{ verb: "type", text, target: "E-mail" }]);
  const { deps, finish, remembered } = preparePlanRequests({ reply });
  await finish(execStart(TASK, true, null, deps));
  expect(remembered).toEqual([
    { task: TASK, told: "Done in Accounts.", deeds: [`Type “${text}”`] },
  ]);
});

test("a typed task that the user’s hand stops is told, too: its line is not spoken", async () => {
  const { deps, finish, sessions, notices } = preparePlanRequests();
  const click: typeof deps.verbs.click = async (at) => {
    sessions.vetoKind("plan");
    return deps.verbs.click(at);
  };
  await finish(execStart(TASK, true, null, { ...deps, verbs: { ...deps.verbs, click } }));
  expect(notices).toEqual(["I stopped. Want me to change anything?"]);
});

test("a request that fails leaves no metered run open", async () => {
  const { deps, finish, settled } = preparePlanRequests();
  const displayOf = () => expect.fail("no display");
  const request = execStart(TASK, true, null, { ...deps, displayOf });
  expect(await finish(request.catch(String))).toContain("no display");
  expect(settled).toEqual(["rejected 0"]);
});

test("a no to the steps also ends the consent of the words that asked for them", async () => {
  const { deps, finish, events } = preparePlanRequests({ answer: false });
  const policy = () => makeEvaluator({ requireConfirmation: ["click"] });
  const takeRunItApproval = vi.fn(() => true);
  const answer = await finish(execStart(TASK, true, null, { ...deps, policy, takeRunItApproval }));
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
  expect([takeRunItApproval.mock.calls.length, events]).toEqual([1, []]);
});

test("a control that accessibility cannot reach is left to screen control", async () => {
  const { deps, finish, handedOver, ended, logged } = preparePlanRequests();
  const keepProgress = vi.fn();
  const click = vi.fn(deps.verbs.click);
  const verbs = { ...deps.verbs, click };
  click.mockImplementation(async (at) =>
    click.mock.calls.length < 2 ? deps.verbs.click(at) : { ok: false, reason: "no-ax-target" },
  );
  await finish(execStart(TASK, true, { turnId: "turn-1" }, { ...deps, verbs, keepProgress }));
  const log = ["Click E-mail", "Type “ada@example.org”"];
  expect(keepProgress).toHaveBeenCalledWith(TASK, expect.objectContaining({ log }));
  expect(handedOver).toMatchObject([
    { task: TASK, turnId: "turn-1", need: { reason: "needs-computer-use", why: "ax-miss" } },
  ]);
  expect(ended).toEqual([]);
  expect(logged).toMatchObject([{ outcome: "failed", reason: "handed-over" }]);
});

test("on a locked screen, which screen control can’t use either, such a task ends and says so", async () => {
  const { deps, finish, handedOver, notices } = preparePlanRequests();
  const verbs = {
    ...deps.verbs,
    click: async () => ({ ok: false, reason: "no-ax-target" }) as const,
  };
  const readiness = async () => ({ available: false, unavailable: "screen-locked" }) as const;
  await finish(execStart(TASK, true, null, { ...deps, verbs, readiness }));
  expect([handedOver, notices]).toEqual([[], ["Moxel stopped in Accounts."]]);
});

test("a task that the user stops while it is planned asks nothing more", async () => {
  const { deps, finish, cards, events } = preparePlanRequests();
  const stopped = { takeRunItApproval: () => false, takeWithdrawal: () => true };
  const answer = await finish(execStart(TASK, true, null, { ...deps, ...stopped }));
  expect([answer, cards, events]).toEqual([{ ok: false, reason: "not-approved" }, [], []]);
});

test("a stop that takes down the card of the steps doesn’t refuse the same task later", async () => {
  const { deps, finish } = preparePlanRequests();
  let isStopped = false;
  const cards = {
    ...deps.cards,
    async confirmAgentPlan() {
      isStopped = true;
      return false;
    },
  };
  const takeWithdrawal = () => {
    const wasStopped = isStopped;
    isStopped = false;
    return wasStopped;
  };
  const takeRunItApproval = () => false;
  const first = { ...deps, cards, takeWithdrawal, takeRunItApproval };
  expect(await finish(execStart(TASK, true, null, first))).toMatchObject({ ok: false });
  const again = execStart(TASK, true, null, { ...deps, takeWithdrawal });
  expect(await finish(again)).toMatchObject({ ok: true });
});
