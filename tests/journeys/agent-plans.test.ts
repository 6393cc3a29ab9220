import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { answerCard, askInWindow, startAgentHere } from "./agent-here.ts";
import { cardSeen } from "./at-card.ts";
import { picture } from "./journey.ts";

// Tasks whose steps are planned on what the app in front shows. The user reads them before they run.
const FILL = 'in name put "Ada Lovelace", choose Family, then Save';
const SAVED = "Saved. Your card comes by post.";
const { app } = await startAgentHere("mac");
const inPage = (code: string) => app().person.evaluate("index.html", code);

beforeAll(async () => {
  await inPage(
    "ov.settingsSet({ cua: { computerUse: false, macros: true, formFill: true, actuate: true } })",
  );
});

/** Opens the form anew, in front. */
beforeEach(() => {
  const { desktop } = app().desk;
  const accounts = desktop.state.scene.apps.find(({ name }) => name === "Accounts");
  const [form] = accounts?.windows ?? [];
  if (!accounts || !form) return expect.fail("The scene has no form.");
  form.closed = false;
  rename("Household", "Family");
  desktop.bringToFront(accounts.pid);
});

/** The app gives one of its choices another name. */
function rename(name: string, next: string): void {
  const { desktop } = app().desk;
  const change = (node: unknown): void => {
    if (typeof node !== "object" || node === null) return;
    if ("is" in node && node.is === "radio" && "name" in node && node.name === name)
      node.name = next;
    for (const child of Object.values(node)) change(child);
  };
  for (const { name: owner, windows, pid } of desktop.state.scene.apps) {
    if (owner !== "Accounts") continue;
    change(windows);
    desktop.bringToFront(pid);
  }
}

const sessions = () => app().features.agent.sessions;
const isUp = (name: string) => app().desk.desktop.find(name) !== undefined;
const valueOf = (name: string) => app().desk.desktop.find(name)?.value;
const beside = () => app().person.evaluate("resident=1", "document.body.innerText");
/** Resolves to what stands beside Moxel once the plan's card is visible. */
async function planCard(): Promise<unknown> {
  await vi.waitUntil(() => app().core.cards.state().card?.owner === "agent-card");
  await cardSeen(app());
  return beside();
}
async function ended(): Promise<object | undefined> {
  await vi.waitUntil(() => !sessions().inputBusy());
  return sessions().listSessions().at(-1)?.toJSON();
}

test("a typed task runs once its plan is approved, and asks again if the screen has changed", async () => {
  await askInWindow(app(), FILL);
  expect(await planCard()).toContain("Click Family");
  await app().person.look(picture("typed-task-plan"));
  rename("Family", "Household");
  await answerCard(app(), "agent-approve");
  await expect.poll(beside).toContain("The screen changed.");
  expect(sessions().listSessions()).toEqual([]);
  await answerCard(app(), "agent-approve");
  await vi.waitUntil(() => isUp(SAVED));
  expect(await ended()).toMatchObject({ status: "done", steps: 3 });
  expect(valueOf("Name")).toBe("Ada Lovelace");
});

test("a cancelled plan never runs, and a refusal is told beside Moxel", async () => {
  const before = sessions().listSessions().length;
  await askInWindow(app(), FILL);
  expect(await planCard()).toContain("Click Save");
  await answerCard(app(), "agent-cancel");
  const isGone = "!document.querySelector('.say-card, .moxel-tape')";
  await app().person.waitFor("resident=1", isGone);
  await askInWindow(app(), "pay the invoice");
  await expect.poll(beside).toContain("This step needs you.");
  await app().person.look(picture("typed-task-refused"));
  expect(sessions().listSessions()).toHaveLength(before);
});

test("a task that a locked screen ends says so once the user is back", async () => {
  const { desk, dev } = app();
  const power = (event: "lock-screen" | "unlock-screen") => {
    desk.desktop.power(event);
    dev.controls.power(event);
  };
  onTestFinished(sessions().onStart(() => power("lock-screen")));
  const started = inPage(`cua.execStart('${FILL}', true)`);
  await answerCard(app(), "agent-ask-approve");
  expect(await started).toMatchObject({ ok: true });
  expect(await ended()).toMatchObject({ status: "failed" });
  // The main window says this of a task that was typed there.
  await inPage("ov.agentTell({ message: 'Nothing more ran.', kind: 'warning' })");
  await app().skipTime(60_000);
  power("unlock-screen");
  await expect.poll(beside).toMatch(/Moxel stopped in Accounts|Nothing more ran/);
  await app().skipTime(12_000);
  await expect.poll(beside).toMatch(/Moxel stopped in Accounts|Nothing more ran/);
});

test("a task asks at once, in place of an earlier one that only offers to turn screen control on", async () => {
  const offered = inPage("cua.computerEnable()");
  await vi.waitUntil(() => app().core.cards.state().card?.ids.includes("agent-ask-approve"));
  const started = inPage(`cua.execStart('${FILL}', true)`);
  expect(await offered).toMatchObject({ ok: false, reason: "not-approved" });
  await answerCard(app(), "agent-ask-approve");
  expect(await started).toMatchObject({ ok: true });
  await ended();
  expect(app().core.settings.getSettings().cua.computerUse).toBe(false);
});

test("with approval switched off, a routine plan starts by itself, and one that cannot be read whole still asks", async () => {
  await inPage("ov.settingsSet({ cua: { alwaysApprove: true } })");
  await askInWindow(app(), `in name put "${"Ada Lovelace ".repeat(4)}"`);
  expect(await planCard()).toContain("Nothing runs until you approve.");
  await askInWindow(app(), 'in name put "Bea Winther"');
  await expect.poll(beside).toContain("It starts by itself in 5 seconds");
  await expect.poll(() => valueOf("Name")).toBe("Bea Winther");
  await ended();
});

test("a taught task is repeated, named fields are filled, and one control is pressed", async () => {
  await inPage("ov.settingsSet({ cua: { alwaysApprove: false } })");
  const taught = await inPage(`cua.macroSave("Name", 'in name put "Ida Berg"')`);
  expect(taught).toMatchObject({ ok: true });
  expect(valueOf("Name")).not.toBe("Ida Berg");
  const [macro] = Object(await inPage("cua.macroList()")).macros;
  await inPage(`cua.macroRun("${macro.id}", true)`);
  expect(await ended()).toMatchObject({ status: "done" });
  expect(valueOf("Name")).toBe("Ida Berg");

  const words = "set e-mail to ida@example.org and set password to plum";
  const filling = await inPage(`cua.formFill("${words}", true)`);
  expect(filling).toMatchObject({ ok: true, refused: [{ reason: "sensitive-field" }] });
  expect(await ended()).toMatchObject({ status: "done" });
  expect(valueOf("E-mail")).toBe("ida@example.org");

  const point = `{ grounded: true, groundMatch: "exact", groundLabel: "Cancel" }`;
  expect(await inPage(`cua.actuatePoint(${point}, true)`)).toMatchObject({ ok: true });
  expect(isUp("E-mail")).toBe(false); // the form has closed
});
