/*
 * Drives the path from a task in words to steps on a simulated desktop: a preview, a run of an
 * approved plan, a run started from the overlay, and the saving and replaying of a macro. Each
 * test builds its own rig with `setUp`, swaps single dependencies by spreading over `deps`, and
 * normally awaits the request through `finish`, which moves the simulated clock. The fakes push
 * what they are told into arrays, and the assertions read those. `planRun` needs a yes recorded
 * with `approve` beforehand, while `execStart` asks through the cards. Requests of one test share
 * the arrays, so their order shows in the contents.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { HELPER_CAPS } from "#main/agents/cua/input-helper/caps.ts";
import { createPlanApprovals, planKey } from "#main/agents/cua/plan-approval/index.ts";
import { type MacroStore, sanitizeSteps } from "#main/agents/cua/plans/macros.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import type { HandOver } from "#main/agents/cua/screen-control/hand-over.ts";
import type { EndedTask } from "#main/agents/cua/screen-control/run-telling.ts";
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import type { ProviderHandle, StreamParams } from "#main/providers/types.ts";
import type { RunEnding } from "#main/services/gateway/agent-runs.ts";
import type { ActuatePointDeps } from "../direct-actions/actuate-point.ts";
import { macroRun, macroSave } from "../direct-actions/macro-channels.ts";
import { plansForAccount } from "../for-account.ts";
import { type BackgroundRunDeps, execStart } from "./background-run.ts";
import { planPreview, type PlanPreviewDeps } from "./plan-preview.ts";
import { planRun } from "./plan-run.ts";

/**
 * Doubles as the model's default reply and as the plan handed to `planRun`. Its length shows up in
 * expectations such as "succeeded 3", so a step added here changes those too.
 */
const SAVE = [
  { verb: "click", target: "E-mail" },
  { verb: "type", text: "ada@example.org" },
  { verb: "click", target: "Save" },
];
/**
 * The words are part of the approval's key: `approve` and `planRun` must get the same text, or the
 * yes isn't found.
 */
const TASK = "put ada@example.org into the e-mail field and save";

/** Requests plans in an app of the simulated desktop. `reply`: the model's. */
function setUp({ app = "Accounts", reply = JSON.stringify(SAVE), answer = true } = {}) {
  // The scene follows from the app: "Mail" and "Chrome" get "morning", and other names, such as
  // the default "Accounts", get "evening".
  const rig = preparePlanRun({
    app,
    scene: ["Mail", "Chrome"].includes(app) ? "morning" : "evening",
  });
  const { clock, desktop, ax, runner, verbs, events } = rig;
  // Sessions, approvals and meters run on the rig's one clock, so a single advance in `finish`
  // moves them together.
  const sessions = createExecSessions({ clock, stopTyping: () => 0 });
  // `settings` hands out this same object on each call and `setUp` returns it, so a test can flip
  // a switch afterwards and the next request sees it.
  const cua = {
    enabled: true,
    actuate: true,
    macros: true,
    formFill: true,
    background: true,
    computerUse: false,
    pointer: true,
    strictIdentity: false,
    alwaysApprove: false,
  };
  const settled: string[] = [];
  const shown: string[] = [];
  const notices: string[] = [];
  const cards: string[] = [];
  const ended: TaskEnd[] = [];
  const remembered: EndedTask[] = [];
  const asked: unknown[] = [];
  const asking: (string | null)[] = [];
  const handedOver: HandOver[] = [];
  const logged: object[] = [];
  const approvals = createPlanApprovals(() => clock.monotonic());
  // Takes a plan through the three calls that a card makes: offered, shown, answered. The key
  // joins task and steps, so the yes fits only that pair, and a run uses it up.
  const approve = (plan: readonly object[], task = TASK) => {
    const offer = approvals.offer(planKey(task, plan));
    approvals.shown(offer);
    approvals.answer(offer, "agent-approve");
  };
  // Stands in for the gateway. An ending is noted as outcome and step count, with 0 if no count is
  // given: a request turned down before it acts reads "rejected 0".
  const runs = {
    open: async () => "run-3",
    start: async () => null,
    settle: async (_id: string, { outcome, steps = 0 }: RunEnding) =>
      void settled.push(`${outcome} ${steps}`),
  };
  const provider = {
    ready: true,
    // Notes what the model was asked, then gives the whole reply twice, as one token and as the
    // result, so that a caller may read either.
    stream: async ({ onToken, prompt }: StreamParams) => {
      asked.push(prompt?.input);
      onToken?.(reply);
      return reply;
    },
  } as unknown as ProviderHandle;
  const ask = async (card: string) => {
    // Keeps the first line of a card only. `split` returns at least one string, so the fallback is
    // never reached.
    cards.push(card.split("\n")[0] ?? "");
    return answer;
  };
  // One object serves previews, background runs and macros. `helper` and `verbs` are the same fake
  // here; a test that replaces `verbs` leaves `helper` as it was.
  const deps: BackgroundRunDeps & PlanPreviewDeps & Pick<ActuatePointDeps, "sessions"> = {
    clock,
    settings: () => ({ cua }),
    sessions,
    runner,
    verbs,
    onAction: null,
    helper: verbs,
    axReader: ax,
    ownPids: () => [99],
    isSelfApp: () => false,
    holdsSecureInput: async () => false,
    displayOf: () => ({ id: 1 }),
    readiness: async () => ({ available: true }),
    readFront: () => ax.readFrontmost(),
    provider: () => provider,
    openPermitFor: () => null,
    readCaps: async () => HELPER_CAPS,
    pointerReady: () => true,
    ixoLane: async () => null,
    approvals,
    accessibilityOff: () => false,
    cuaSyncEnv() {},
    // Each call makes a new meter, but both kinds report to the same `runs`, so `settled` lists
    // previews and runs in the order in which they end.
    planMeter: () => createRunMeter(runs, { kind: "plan_only", clock }),
    runMeter: () => createRunMeter(runs, { kind: "run", clock }),
    // Clicks are allowed here, yet the overlay tests still get a question about Delete: that
    // question doesn't depend on this list.
    policy: () => makeEvaluator({ allowTools: ["click", "type_text"] }),
    cards: {
      askAgentCard: (card) => ask(typeof card === "string" ? card : card.text),
      confirmAgentPlan: ({ title }) => ask(`steps of ${title}`),
      confirmAgentReplanStep: () => ask("another step"),
    },
    tape: {
      // Tapes and spoken lines land in the same array. A tape adds one entry however many steps it
      // has, so three steps still give a length of 1.
      driveTape: (steps) => void shown.push(steps.map(({ label }) => label).join(", ")),
      followSession: () => () => {},
    },
    // The user's words count as a yes to the steps, so under the policy above no card of steps
    // comes up. Tests that need that card return false.
    takeRunItApproval: () => true,
    takeWithdrawal: () => false,
    holdWait: () => null,
    audit: { write: (record) => logged.push(record) > 0 },
    handOver: (given) => void handedOver.push(given),
    speak: (line) => void shown.push(line),
    notice: (line) => void notices.push(line),
    ended: (end) => void ended.push(end),
    remember: (one) => void remembered.push(one),
    // The parameter hides the `asked` array above: here it is the question that a plan leaves
    // open, or null when none is to be kept.
    planAsks: (asked) => void asking.push(asked && asked.task),
    takeProgress: () => undefined,
    keepProgress() {},
  };
  /** Time passes until the request is answered and its run has ended. */
  async function finish<T>(request: Promise<T>): Promise<T> {
    // Set in `finally`, so a rejected request ends the loop as well; with `then` alone it would
    // turn forever.
    let isAnswered = false;
    const answered = request.finally(() => (isAnswered = true));
    // Both conditions are needed: `execStart` can answer while its steps are still running, and
    // the session holds the input until they end.
    while (!isAnswered || sessions.inputBusy()) {
      // A real turn of the event loop comes before each advance, so that promises already settled
      // can set their next timers. Time then moves by 50: a wait of 120 is over in the third
      // round.
      await nextTurn();
      await clock.advance(50);
    }
    // One more turn lets work queued at the very end of a run reach the arrays before the test
    // reads them.
    await nextTurn();
    return answered;
  }
  const told = { cards, shown, notices, ended, remembered, handedOver, logged };
  const seen = { ...told, events, settled, asked, asking };
  // These are the arrays that the fakes push to, not copies, so a name taken from here keeps
  // filling up during later requests.
  return { deps, desktop, sessions, ...seen, approve, finish, cua };
}

test("a preview shows the steps and runs none", async () => {
  const { deps, finish, events, shown, settled } = setUp();
  expect(await finish(planPreview(TASK, deps))).toMatchObject({
    ok: true,
    executed: false,
    plan: SAVE,
  });
  // No event on the desktop, one tape shown, and the preview's own metered run closed with no
  // steps.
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
  // What a row leaves out takes the default. The payment row thus gets the ordinary reply, so its
  // refusal comes from the words of the task and not from the steps.
  const { deps, finish, shown } = setUp(setup);
  expect(await finish(planPreview(task, deps))).toMatchObject({ ok: false, reason });
  expect(shown).toEqual([]);
});

test("a task whose plan asks something is kept for the answer, until the next plan", async () => {
  const { deps, finish, asking } = setUp({ reply: '{"question":"Which one?"}' });
  await finish(planPreview(TASK, deps));
  await finish(execStart(TASK, true, null, deps));
  await finish(planPreview("pay the invoice", deps));
  // The model's reply is the same question all three times, yet the payment records null, which
  // drops the question kept for the first task.
  expect(asking).toEqual([TASK, TASK, null]);
});

test("a preview that may not read other apps names the permission, not the task, and asks no model", async () => {
  const { deps, settled } = setUp();
  // Awaited without `finish`: the refusal has to come without simulated time passing. The empty
  // `settled` shows that no metered run was closed for it.
  const reply = await planPreview(TASK, { ...deps, accessibilityOff: () => true });
  expect([reply, settled]).toEqual([{ ok: false, reason: "accessibility-off" }, []]);
});

test("a router model that fails leaves the choice of the lane to the gate", async () => {
  const { deps, finish } = setUp();
  const ixoLane = () => Promise.reject(new Error("offline"));
  expect(await finish(planPreview(TASK, { ...deps, ixoLane }))).toMatchObject({ ok: true });
});

test.each([
  { pointer: true, reason: "needs-computer-use" },
  { pointer: false, reason: "browser-unsupported" },
])("a task in a browser with the real pointer $pointer: $reason", async ({ pointer, reason }) => {
  const { deps, finish, cua } = setUp({ app: "Chrome" });
  // Changed after `setUp`, which works because `settings` returns this very object.
  cua.pointer = pointer;
  expect(await finish(planPreview(TASK, deps))).toMatchObject({ ok: false, reason });
});

test("a macro's words with a password in them reach no model, and are not saved", async () => {
  const { deps } = setUp();
  const macros = { add: () => expect.fail("It was saved.") } as unknown as MacroStore;
  const provider = () => expect.fail("A model was asked.");
  const words = "type my password hunter2 into the login field";
  expect(await macroSave("Sign in", words, { ...deps, provider, macros })).toMatchObject({
    ok: false,
    reason: "needs-you",
  });
});

test("an approved plan runs once, and no other plan runs on its approval", async () => {
  const { deps, finish, approve, desktop, events, settled, logged } = setUp();
  const ask = (plan: object[]) => finish(planRun(TASK, true, plan, deps));
  approve(SAVE);
  // Two of the three steps make another key. The refusal leaves the yes for the full plan in
  // place, as the next request proves; that run then uses it up, and the last request is refused.
  expect(await ask(SAVE.slice(0, 2))).toMatchObject({ reason: "needs-approval" });
  expect(events).toEqual([]);
  expect(await ask(SAVE)).toMatchObject({ ok: true, session: { steps: 3 } });
  expect(desktop.find("Saved. Your card comes by post.")).toBeDefined();
  expect(settled).toEqual(["succeeded 3"]);
  expect(logged).toMatchObject([{ type: "end", outcome: "succeeded", reason: "done", actions: 3 }]);
  expect(await ask(SAVE)).toMatchObject({ reason: "needs-approval" });
});

test("no step begins while the user talks, as the words may be a stop", async () => {
  const { deps, sessions, finish, approve, events } = setUp();
  const talks: number[] = [];
  // Called before each step, noting how many events there were by then. The first call sees 0 and
  // lets the click go; the second sees 1 and vetoes, so the typing never starts.
  const holdWait = async () => {
    talks.push(events.length);
    if (talks.length === 2) sessions.vetoAll();
  };
  approve(SAVE);
  await finish(planRun(TASK, true, SAVE, { ...deps, holdWait }));
  expect([talks, events]).toEqual([[0, 1], ["click"]]);
});

test("a plan that the screen no longer bears out needs a new yes", async () => {
  const { deps, finish, approve, events } = setUp();
  const old = [...SAVE, { verb: "click", target: "Old button" }];
  approve(old);
  const answer = await finish(planRun(TASK, true, old, deps));
  // All four steps were approved, so it is not the missing yes that stops the run. The three that
  // the screen bears out come back as `plan`, for the user to read and approve under a new key.
  expect(answer).toMatchObject({ reason: "plan-changed", plan: SAVE });
  expect(events).toEqual([]);
});

test("an approval holds only in the app that the plan was made for", async () => {
  // The step names no target, so nothing in it could be missing from another app's window. A
  // refusal can therefore only come from the app that the plan is tied to.
  const { deps, finish, approve, desktop, events } = setUp({
    reply: JSON.stringify([{ verb: "type", text: "ada@example.org" }]),
  });
  // The preview makes that tie; `approve` alone doesn't.
  const preview = await finish(planPreview(TASK, deps));
  const plan = "plan" in preview && Array.isArray(preview.plan) ? preview.plan : [];
  const { apps } = desktop.state.scene;
  desktop.bringToFront(apps.find(({ name }) => name !== "Accounts")?.pid ?? 0);
  // The other app is already in front when this yes is given, and the run is still refused. A yes
  // holds there only once that refusal has come back.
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
  const { deps, finish, approve, desktop, events } = setUp();
  const task = 'Export "Pay off your mortgage" as a movie';
  const plan = [{ verb: "type", text: "GMT20260326-172845_Recording_1920x1080 (Ottervale r1)" }];
  const { apps } = desktop.state.scene;
  // Accounts stays in front in all three rows; what varies is the app that `lanePlan` names.
  // Accounts matches, Mail doesn't, and a null name finds nothing and gives null.
  const id = apps.find(({ name }) => name === app)?.ids.mac ?? null;
  approve(plan, task);
  const answer = await finish(
    planRun(task, true, plan, { ...deps, lanePlan: () => ({ app: id, editor: "Final Cut" }) }),
  );
  expect(answer).toMatchObject(ok ? { ok } : { ok, reason: "plan-changed" });
  expect(events.length > 0).toBe(ok);
});

test("a task waits until the window it was typed in, or the answered card, has left the front", async () => {
  const { deps, finish, approve } = setUp();
  let ownReads = 2;
  // Counts down per read: 2 and 1 answer true, 0 answers false, so the own window seems to be in
  // front for two reads and gone from the third on.
  const isSelfApp = () => ownReads-- > 0;
  expect(await finish(planPreview(TASK, { ...deps, isSelfApp }))).toMatchObject({ ok: true });
  // The preview has used up the count, so the run needs a fresh one to have something to wait for.
  ownReads = 2;
  approve(SAVE);
  expect(await finish(planRun(TASK, true, SAVE, { ...deps, isSelfApp }))).toMatchObject({
    ok: true,
  });
});

test("a plan that opens a page first runs from any app", async () => {
  const { deps, finish, approve } = setUp();
  const plan = [{ verb: "open_url", url: "https://example.org/" }];
  // Ties the plan to an app by hand, as no preview is made here. A first step that opens a page
  // doesn't rest on what is in front, so the tie must not hold it back.
  deps.approvals.madeFor(planKey(TASK, plan), 1);
  approve(plan);
  expect(await finish(planRun(TASK, true, plan, deps))).toMatchObject({ ok: true });
});

test("a macro is replayed only in the app that it was taught in", async () => {
  const { deps, finish, desktop, events } = setUp();
  // Replays the same steps with a different app of origin. `add` and `delete` fail the test if
  // reached, since a replay may only read the store. No approval is recorded beforehand.
  const replay = (app: string) => {
    const macro = { id: "m", v: 1, name: "", task: TASK, app, createdAt: "" } as const;
    const macros: MacroStore = {
      get: () => ({ ...macro, steps: sanitizeSteps(SAVE) }),
      add: () => expect.fail(),
      list: () => [],
      delete: () => expect.fail(),
    };
    return finish(macroRun("m", true, { ...deps, macros }));
  };
  expect(await replay("com.apple.mail")).toEqual({ ok: false, reason: "target-changed" });
  expect(events).toEqual([]);
  // Reads the identifier of the app in front, so that the macro's app matches it exactly.
  expect(await replay((await deps.readFront()).app)).toMatchObject({ ok: true });
  expect(desktop.find("Saved. Your card comes by post.")).toBeDefined();
});

/**
 * Its one step clicks Delete, which is asked about even though the policy allows clicks.
 */
const SEND = JSON.stringify([{ verb: "click", target: "Delete" }]);

test.each([
  { name: "a yes", answer: true, clicks: ["click"], ends: [{ outcome: "succeeded" }] },
  { name: "a no", answer: false, clicks: [], ends: [{ outcome: "aborted", reason: "declined" }] },
])("a task from the overlay asks before it deletes: $name", async ({ answer, clicks, ends }) => {
  const { deps, finish, cards, events, ended, handedOver } = setUp({
    app: "Mail",
    reply: SEND,
    answer,
  });
  // The answer is ok in both rows, because it tells that the run was started. A no to the question
  // comes later and shows only in `ended`.
  expect(await finish(execStart("delete this mail", true, null, deps))).toMatchObject({ ok: true });
  expect(cards).toEqual(["Want me to delete it?"]);
  // After a no the task is not handed to screen control either, which would be a way round the
  // answer.
  expect([events, handedOver]).toEqual([clicks, []]);
  expect(ended).toMatchObject(ends);
});

test("a plan that is stopped after an allowed step says so, and is not planned from its start again", async () => {
  const { deps, finish, sessions, shown, ended, asked } = setUp({ app: "Mail", reply: SEND });
  // The real click comes first and the veto after it, so the stop lands when the allowed step is
  // already done. In the other order there would be no deed to report.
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
  // Gives the second request what the first one left behind. The model then gets the task followed
  // by the list of steps done, here "- Click Delete", instead of the bare task.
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
      // Keeps the rest of a real meter and changes only the answer to whether the gateway started
      // the run.
      runMeter: () => ({ ...deps.runMeter(), started: async () => false }),
    }),
    told: "Moxel stopped in Accounts.",
  },
])("a task $name is told as ended", async ({ fails, told }) => {
  const { deps, finish, notices, handedOver, remembered } = setUp();
  // A failure during the run doesn't change this answer; the user hears of it through the notice,
  // and the same line is remembered with the task.
  expect(await finish(execStart(TASK, true, null, fails(deps)))).toMatchObject({ ok: true });
  expect([notices, handedOver]).toEqual([[told], []]);
  expect(remembered).toMatchObject([{ task: TASK, told }]);
});

test("the whole text that a plan has typed is remembered", async () => {
  const text = "ada.lovelace.at.the.analytical.engine.works@example.org";
  const reply = JSON.stringify([{ verb: "type", text, target: "E-mail" }]);
  const { deps, finish, remembered } = setUp({ reply });
  await finish(execStart(TASK, true, null, deps));
  // Compared with `toEqual`, so a shortened text would fail, and so would an extra deed.
  expect(remembered).toEqual([
    { task: TASK, told: "Done in Accounts.", deeds: [`Type “${text}”`] },
  ]);
});

test("a typed task that the user’s hand stops is told, too: its line is not spoken", async () => {
  const { deps, finish, sessions, notices } = setUp();
  const click: typeof deps.verbs.click = async (at) => {
    // Vetoes only runs of the kind "plan", and does so before the click. The line must arrive
    // through `notice`.
    sessions.vetoKind("plan");
    return deps.verbs.click(at);
  };
  await finish(execStart(TASK, true, null, { ...deps, verbs: { ...deps.verbs, click } }));
  expect(notices).toEqual(["I stopped. Want me to change anything?"]);
});

test("a request that fails leaves no metered run open", async () => {
  const { deps, finish, settled } = setUp();
  const displayOf = () => expect.fail("no display");
  // `displayOf` throws in the middle of the request. The metered run must still be closed, as
  // "rejected 0".
  const request = execStart(TASK, true, null, { ...deps, displayOf });
  expect(await finish(request.catch(String))).toContain("no display");
  expect(settled).toEqual(["rejected 0"]);
});

test("a no to the steps also ends the consent of the words that asked for them", async () => {
  const { deps, finish, events } = setUp({ answer: false });
  // With clicks held for confirmation, the consent in the words is not enough, and the card comes
  // up and gets a no. The consent must have been taken exactly once by then, so that it can't
  // serve another request.
  const policy = () => makeEvaluator({ requireConfirmation: ["click"] });
  const takeRunItApproval = vi.fn(() => true);
  const answer = await finish(execStart(TASK, true, null, { ...deps, policy, takeRunItApproval }));
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
  expect([takeRunItApproval.mock.calls.length, events]).toEqual([1, []]);
});

test("a control that accessibility cannot reach is left to screen control", async () => {
  const { deps, finish, handedOver, ended, logged } = setUp();
  const keepProgress = vi.fn();
  const click = vi.fn(deps.verbs.click);
  const verbs = { ...deps.verbs, click };
  // The current call is already counted when this runs: the click on E-mail is number 1 and works,
  // the click on Save is number 2 and finds no target. The two steps before it make up the log.
  click.mockImplementation(async (at) =>
    click.mock.calls.length < 2 ? deps.verbs.click(at) : { ok: false, reason: "no-ax-target" },
  );
  await finish(execStart(TASK, true, { turnId: "turn-1" }, { ...deps, verbs, keepProgress }));
  const log = ["Click E-mail", "Type “ada@example.org”"];
  expect(keepProgress).toHaveBeenCalledWith(TASK, expect.objectContaining({ log }));
  expect(handedOver).toMatchObject([
    { task: TASK, turnId: "turn-1", need: { reason: "needs-computer-use", why: "ax-miss" } },
  ]);
  // The task goes on under screen control, so it is not reported as ended, although the audit
  // closes this part as failed.
  expect(ended).toEqual([]);
  expect(logged).toMatchObject([{ outcome: "failed", reason: "handed-over" }]);
});

test("on a locked screen, which screen control can’t use either, such a task ends and says so", async () => {
  const { deps, finish, handedOver, notices } = setUp();
  const verbs = {
    ...deps.verbs,
    click: async () => ({ ok: false, reason: "no-ax-target" }) as const,
  };
  // The click fails for the same reason as in the test before; only this answer turns the handover
  // into an ending with a notice.
  const readiness = async () => ({ available: false, unavailable: "screen-locked" }) as const;
  await finish(execStart(TASK, true, null, { ...deps, verbs, readiness }));
  expect([handedOver, notices]).toEqual([[], ["Moxel stopped in Accounts."]]);
});

test("a task that the user stops while it is planned asks nothing more", async () => {
  const { deps, finish, cards, events } = setUp();
  // Without consent in the words a card would be due, but the withdrawal has to be looked at
  // first, so `cards` stays empty.
  const stopped = { takeRunItApproval: () => false, takeWithdrawal: () => true };
  const answer = await finish(execStart(TASK, true, null, { ...deps, ...stopped }));
  expect([answer, cards, events]).toEqual([{ ok: false, reason: "not-approved" }, [], []]);
});

test("a stop that takes down the card of the steps doesn’t refuse the same task later", async () => {
  const { deps, finish } = setUp();
  let isStopped = false;
  const cards = {
    ...deps.cards,
    async confirmAgentPlan() {
      isStopped = true;
      return false;
    },
  };
  // Reading clears the mark, so a stop counts once. The first request has to take it itself; if it
  // were left, the second would be refused for a stop that wasn't meant for it.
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

test("a task whose account changes while it is planned is neither shown nor run", async () => {
  const { deps, finish, cards, events, settled } = setUp();
  let isCurrent = true;
  // The account changes at the moment the model is looked up, so the first request begins under
  // the right account and finds it gone before anything is shown.
  const provider = () => {
    isCurrent = false;
    return deps.provider();
  };
  const tied = plansForAccount({ ...deps, provider }, () => isCurrent);
  const takeRunItApproval = () => false;
  const answer = await finish(execStart(TASK, true, null, { ...tied, takeRunItApproval }));
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
  // This one starts when the account is already gone, and with consent in the words. It is refused
  // too, and both requests close their metered runs.
  expect(await finish(execStart(TASK, true, null, tied))).toMatchObject({ ok: false });
  expect([cards, events, settled]).toEqual([[], [], ["rejected 0", "rejected 0"]]);
});
