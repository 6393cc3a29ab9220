import { beforeAll, beforeEach, expect, test } from "vitest";
import { planKey } from "#main/agents/cua/plan-approval/index.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { startHere } from "./app-here.ts";
import { cardSeen, pressAsMeant } from "./at-card.ts";
import { picture } from "./journey.ts";

// A task typed in the main window. The planner and the runner are stand-ins: this is about what the user sees, and
// about what may run.
const PATIENT = { timeout: 20_000 };
const PAGE = "index.html";
const TASK = "put my name on the card form";
const NAME: PlanStep[] = [
  { verb: "click", target: "Name" },
  { verb: "type", text: "Ada Lovelace", target: "Name" },
];
const SEND: PlanStep[] = [...NAME, { verb: "click", target: "Send" }];
const app = startHere("mac");

/** What the planner and the next runs answer. */
let planned: object = {};
let refusals: object[] = [];
let ran: unknown[] = [];

beforeAll(async () => {
  const { core, dev, features, person } = app();
  core.overlays.fleet.startResident();
  await person.waitFor("overlay.html", "document.querySelector('.moxel-resident') !== null");
  const { approvals } = features.agent.cards;
  const { sessions, tape } = features.agent;
  const standIn = (channel: string, answer: (...args: unknown[]) => unknown) => {
    dev.shell.ipcMain.removeHandler(channel);
    dev.shell.ipcMain.handle(channel, (_event, ...args) => answer(...args));
  };
  standIn("cua:plan-preview", () =>
    core.state.win?.isVisible() ? { ok: false, reason: "self-frontmost" } : planned,
  );
  standIn("cua:run", (task, _consent, plan) => {
    const steps = plan as PlanStep[];
    if (!approvals.consume(planKey(String(task), steps)))
      return { ok: false, reason: "needs-approval", plan };
    const refusal = refusals.shift();
    if (refusal) return refusal;
    ran.push(plan);
    const rows = steps.map((_step, at) => ({ label: `Step ${at + 1}` }));
    const session = sessions.startSession(steps, rows, async () => ({ ok: true }), {});
    if (!session) return { ok: false, reason: "agent-busy" };
    tape.followSession(session, () => ({ title: TASK }));
    return { ok: true, session: session.toJSON() };
  });
  standIn("cua:exec-state", (id) => {
    const session = sessions.getSession(String(id));
    return session ? { ok: true, session: session.toJSON() } : { ok: false };
  });
});

beforeEach(() => {
  planned = { ok: true, plan: SEND };
  refusals = [];
  ran = [];
});

/** Types as a user does, in the window's own box. */
async function typeTask(words = `@moxel do ${TASK}`): Promise<void> {
  const { dev, person } = app();
  Reflect.get(dev.shell.app, "emit").call(dev.shell.app, "second-instance");
  await person.waitFor(PAGE, "document.hasFocus()");
  await person.clickOn(PAGE, "#tab-ask");
  await person.clickOn(PAGE, "#ask");
  await person.type(words);
  await person.press("Enter");
}
const card = () =>
  app().person.evaluate("overlay.html", "document.querySelector('.say-card')?.innerText ?? ''");

test("a typed task runs once its plan is approved, and asks again if the screen has changed", async () => {
  refusals = [{ ok: false, reason: "plan-changed", plan: NAME }];
  await typeTask();
  await expect.poll(card, PATIENT).toContain("Click Send");
  await cardSeen(app());
  await app().person.look(picture("typed-task-plan"));
  await pressAsMeant(app(), '[data-action="agent-approve"]');
  await expect.poll(card, PATIENT).toContain("The screen changed.");
  expect(ran).toEqual([]);
  await pressAsMeant(app(), '[data-action="agent-approve"]');
  await expect.poll(() => ran, PATIENT).toEqual([NAME]);
});

test("a cancelled plan never runs", async () => {
  await typeTask();
  await expect.poll(card, PATIENT).toContain("Click Send");
  await pressAsMeant(app(), '[data-action="agent-cancel"]');
  await expect.poll(card, PATIENT).toBe("");
  expect(ran).toEqual([]);
});

test("a refusal is told beside Moxel", async () => {
  planned = { ok: false, reason: "browser-unsupported" };
  await typeTask();
  await expect.poll(card, PATIENT).toContain("Safari works.");
  await cardSeen(app());
  await app().person.look(picture("typed-task-refused"));
});

test("with approval switched off, a routine plan starts by itself, and one that sends still asks", async () => {
  const { person } = app();
  await person.evaluate(PAGE, "ov.settingsSet({ cua: { alwaysApprove: true } })");
  await typeTask();
  await expect.poll(card, PATIENT).toContain("Nothing runs until you approve.");
  planned = { ok: true, plan: NAME };
  await typeTask();
  await expect.poll(card, PATIENT).toContain("It starts by itself in 5 seconds");
  await expect.poll(() => ran, PATIENT).toEqual([NAME]);
});
