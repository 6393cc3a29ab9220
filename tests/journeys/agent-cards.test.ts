import { beforeAll, expect, test, vi } from "vitest";
import { planActions, planToTape } from "#main/agents/cua/action-planner/index.ts";
import { ARM_ENV } from "#main/agents/cua/input-helper/index.ts";
import { planKey } from "#main/agents/cua/plan-approval/index.ts";
import { SPOKEN_YES_MS } from "#main/agents/cua/consent/spoken-consent.ts";
import { agentPlanInput } from "#main/agents/cua/plans/plan-ask.ts";
import { ANSWERS } from "#main/overlay/card-desk/contract.ts";
import { startHere } from "./app-here.ts";
import { cardSeen, clearCards, pressAsMeant } from "./at-card.ts";
import { hear } from "#dev/driver/hear.ts";
import { agentPlan, Fields, picture } from "./journey.ts";

// The main window asks for an approval, and the user gives it beside Moxel.
const ACCOUNTS = 5_000_655;
/** Three steps read the screen several times each, which takes minutes on a busy machine. */
const THREE_STEPS = { timeout: 600_000 };
const TASK = "put my name on the card form";
const STEPS = [
  { verb: "click", target: "Name" },
  { verb: "type", text: "Ada Lovelace", target: "Name" },
  { verb: "press", keys: "cmd+s" },
  { verb: "click", target: "Send" },
];
const app = startHere("mac", undefined, "evening");

beforeAll(async () => {
  const { core, person } = app();
  core.overlays.fleet.startResident();
  await person.waitFor("overlay.html", "document.querySelector('.moxel-resident') !== null");
  await person.evaluate("index.html", "window.told = []");
});

const told = () => app().person.evaluate("index.html", "told.splice(0)");
const ask = (kind: string) =>
  app().person.evaluate(
    "index.html",
    `void ov.agentNotchCard(${JSON.stringify({
      name: "plan-1",
      plan: { kind, task: TASK, steps: STEPS },
      actions: [
        { id: "agent-approve", label: "Approve & run" },
        { id: "agent-cancel", label: "Cancel" },
      ],
    })}).then(({ answer }) => told.push(answer))`,
  );

test("a plan is approved by a press, and for one run", async () => {
  const { features, person } = app();
  const { approvals } = features.agent.cards;
  await ask("review");
  await cardSeen(app());
  await person.look(picture("agent-plan"));
  expect(approvals.consume(planKey(TASK, STEPS))).toBe(false);
  await pressAsMeant(app(), '[data-action="agent-approve"]');
  await expect.poll(told).toEqual(["agent-approve"]);
  expect([1, 2].map(() => approvals.consume(planKey(TASK, STEPS)))).toEqual([true, false]);
});

test("a plan is approved by a spoken yes, once the user could read it", async () => {
  const { core, features, person, skipTime } = app();
  const { cards } = features.agent;
  await ask("restaged");
  await expect.poll(() => cards.pending()?.kind).toBe("agent-card");
  await skipTime(SPOKEN_YES_MS);
  // Said to somebody in the room. It goes on to the answer, which needs an account.
  await expect(hear(app(), "Yes, I was on the phone.")).rejects.toThrow("provider not ready");
  expect([await told(), cards.pending()?.kind]).toEqual([[], "agent-card"]);
  await person.look(picture("agent-plan-still-up"));
  await skipTime(SPOKEN_YES_MS);
  await hear(app(), "Yes, go ahead.");
  expect(await told()).toEqual(["agent-approve"]);
  expect(core.cards.state().card).toBeNull();
  expect(cards.approvals.consume(planKey(TASK, STEPS))).toBe(true);
});

test("a run shows its steps, and its Stop also withdraws its question", async () => {
  const { features, person } = app();
  const { sessions, tape, cards } = features.agent;
  const labels = ["Click Name", "Type “Ada Lovelace” in Name", "Press ⌘S", "Click Send"];
  const answers: boolean[] = [];
  const session = sessions.startSession(
    [],
    labels.map((label) => ({ label })),
    async (_plan, { onStep, signal }) => {
      for (const at of [0, 1, 2]) onStep(at, "done");
      onStep(3, "running");
      const question = "Want me to send it?\nIn Accounts";
      answers.push(await cards.askAgentCard(question, 60_000, { approve: "Yes" }));
      return { ok: !signal.aborted };
    },
    {},
  );
  if (!session) expect.fail("The input is busy.");
  tape.followSession(session, () => ({ title: TASK }));
  await cardSeen(app());
  await person.waitFor("overlay.html", "document.querySelector('.moxel-tape-stop') !== null");
  await person.look(picture("agent-tape"));
  await person.evaluate("overlay.html", "document.querySelector('.moxel-tape-stop').click()");
  await expect.poll(() => session.status).toBe("vetoed");
  await session.done();
  expect(answers).toEqual([false]);
  await person.waitFor("overlay.html", "!document.querySelector('.moxel-tape, .say-card')");
  expect(tape.isUp()).toBe(false);
});

test("a spoken stop ends the run that asks, not only the step", async () => {
  const { features, skipTime } = app();
  const { sessions, cards } = features.agent;
  const answers: boolean[] = [];
  const ask = async (_plan: unknown, { signal }: { signal: AbortSignal }) => {
    answers.push(await cards.askAgentCard("Send it?", 60_000, { approve: "Send" }));
    return { ok: !signal.aborted };
  };
  const session = sessions.startSession([], [{ label: "Click Send" }], ask, {});
  if (!session) expect.fail("The input is busy.");
  await expect.poll(() => cards.pending()).not.toBeNull();
  await skipTime(SPOKEN_YES_MS);
  await hear(app(), "Stop.");
  await session.done();
  expect([answers, session.status]).toEqual([[false], "vetoed"]);
});

test("an earlier answer doesn't come back after a typed stop", async () => {
  const { core, features, skipTime } = app();
  const untilStopped = async (_plan: unknown, { signal }: { signal: AbortSignal }) => {
    await vi.waitUntil(() => signal.aborted);
    return { ok: false };
  };
  core.state.notchMode = true;
  const card = { text: "It is in June.", timeoutMs: 30_000 };
  const isGone = vi.fn();
  await new Promise<void>((shown) =>
    core.cards.ask({ owner: ANSWERS, rank: "answer", card }).onShown(shown).onGone(isGone),
  );
  await skipTime(3_000);
  const session = features.agent.sessions.startSession([], [{ label: "Click" }], untilStopped, {});
  if (!session) expect.fail("The input is busy.");
  await features.home.parts.stopRuns("stop", { isForAnswer: false });
  await session.done();
  expect([isGone.mock.calls, core.cards.state().queued]).toEqual([[["unwanted"]], 0]);
  clearCards(app());
  core.state.notchMode = false;
});

const planOf = async (task: string) => {
  const { core, desk } = app();
  desk.desktop.bringToFront(ACCOUNTS);
  let observation = await core.screen.axReader.readFrontmost();
  while (observation.pid !== ACCOUNTS) observation = await core.screen.axReader.readFrontmost();
  const plan = await planActions(task, observation, async (request) =>
    agentPlan(new Fields(agentPlanInput(request))),
  );
  return "question" in plan ? expect.fail(plan.question) : plan;
};

async function run(task: string) {
  const { sessions, tape, acts, runner, checkedVerbs, loadPolicy } = app().features.agent;
  const plan = await planOf(task);
  const session = sessions.startSession(
    plan,
    planToTape(plan),
    (steps, { signal, onStep }) =>
      runner.run(steps, {
        consent: true,
        task,
        signal,
        onStep,
        verbs: checkedVerbs,
        policy: loadPolicy(),
        confirmStep: async () => true,
        onAction: acts.driveAction,
      }),
    {},
  );
  if (!session) expect.fail("The input is busy.");
  tape.followSession(session, () => ({ title: task }));
  return session;
}

test("a task becomes steps on the app in front, which run one by one", async () => {
  const { desk, person } = app();
  process.env[ARM_ENV] = "1";
  const session = await run('in e-mail put "ada@example.org", choose Family, then Save');
  await expect.poll(() => session.tape[2]?.status, THREE_STEPS).toBe("running");
  await person.look(picture("agent-run"));
  expect((await session.done())?.ok).toBe(true);
  expect(desk.desktop.find("Saved. Your card comes by post.")).toBeDefined();
  expect(desk.desktop.find("E-mail")?.value).toBe("ada@example.org");

  const secret = await run('in e-mail put "4111 1111 1111 1111"');
  await secret.done();
  expect(secret.toJSON()).toMatchObject({ status: "failed", needsYou: true });
  expect(desk.desktop.find("E-mail")?.value).toBe("ada@example.org");
});
