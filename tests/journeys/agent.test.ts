import { beforeAll, expect, test, vi } from "vitest";
import { signedInEnv } from "#dev/gateway/app-env.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { SPOKEN_YES_MS } from "#main/agents/cua/consent/spoken-consent.ts";
import { startHere } from "./app-here.ts";
import { cardSeen, pressAsMeant } from "./at-card.ts";
import { hear } from "./hear.ts";
import { picture, SOMEBODY } from "./journey.ts";

// A task goes from the user's words to the end of its run: real routing, helpers, captures and metering. The model is a
// script that finds the things it is told of on the screen it is sent.
const PATIENT = { timeout: 60_000 };

const gateway = await startGateway({ paceMs: 0 });
Object.assign(process.env, signedInEnv(gateway, SOMEBODY));
const app = startHere("mac", undefined, "morning");

beforeAll(async () => {
  const { core, person, desk } = app();
  await fetch(`${gateway.origin}/dev/desktop`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ address: desk.address }),
  });
  await vi.waitUntil(() => core.account.auth.status().signedIn, PATIENT);
  await vi.waitUntil(() => core.state.notchMode, PATIENT);
  await person.waitFor(
    "overlay.html",
    `document.querySelector(".moxel-resident") !== null`,
    60_000,
  );
  await person.evaluate("index.html", `ov.settingsSet({ tts: { provider: "off" } })`);
  return () => gateway.close();
});

/** Puts Mail in front, on the display where Moxel is. Returns the window in which a reply is written. */
function mailInFront() {
  const { desktop } = app().desk;
  const mail = desktop.state.scene.apps.find(({ name }) => name === "Mail");
  const [inbox, reply] = mail?.windows ?? [];
  if (!mail || !inbox || !reply) return expect.fail("The scene has no mail.");
  Object.assign(inbox.at, { x: 80, y: 60 });
  Object.assign(reply.at, { x: 420, y: 260 });
  desktop.bringToFront(mail.pid);
  return reply;
}

/** Looks on every display. */
async function shows(words: string): Promise<void> {
  const { person } = app();
  await vi.waitUntil(async () => {
    const pages = (await person.windows()).map(({ page }) => page);
    const texts = pages
      .filter((page) => page.includes("overlay.html"))
      .map((page) => person.evaluate(page, "document.body.textContent"));
    return (await Promise.all(texts)).some((text) => String(text).includes(words));
  }, PATIENT);
}

test("a task is done in the app in front, asks before it sends, and follows a window that moves", async () => {
  const { desk, person, features } = app();
  const { desktop } = desk;
  const { sessions } = features.agent;
  const reply = mailInFront();

  await hear(app(), 'Click "Reply", type "See you on Friday" into "Message" and click "Send"');
  await vi.waitUntil(() => desktop.find("Message"), PATIENT);
  await person.look(picture("agent-at-work"));
  Object.assign(reply.at, { x: 300, y: 200 });
  await cardSeen(app());
  await person.look(picture("agent-asks"));
  await pressAsMeant(app(), '[data-action="agent-ask-approve"]');
  await shows("Done in Mail.");
  await person.look(picture("agent-done"));
  await vi.waitUntil(() => !sessions.inputBusy(), PATIENT);
  const [session] = sessions.listSessions();
  expect(session?.toJSON()).toMatchObject({ status: "done", ok: true });
  expect(session?.tape.map(({ status }) => status)).toEqual(["done", "done", "done", "done"]);
  expect(desktop.find("Message")).toBeUndefined();
});

test("a spoken stop ends a task at once, and what is said next changes it", async () => {
  const { core, desk, features } = app();
  const { desktop } = desk;
  const { sessions } = features.agent;
  const latest = () => sessions.listSessions().at(-1);
  const task = 'Click "Reply", type "At two" into "Message", type "or at three" into "Message"';
  await hear(app(), task);
  await vi.waitUntil(() => desktop.find("Message"), PATIENT);
  await hear(app(), "No, stop!");
  const stopped = latest();
  expect(stopped?.status).toBe("vetoed");
  await stopped?.done();
  const typed = desktop.focusedField()?.text.value;
  await shows("I stopped. Want me to change anything?");
  expect(desktop.focusedField()?.text.value).toBe(typed);
  expect(desktop.buttonDown()).toBe(false);

  await features.answer.askTyped('type "At four" instead');
  await vi.waitUntil(() => latest() !== stopped, PATIENT);
  await hear(app(), "ruko");
  await latest()?.done();
  expect(latest()?.status).toBe("vetoed");
  expect(core.busy.task()).toBe(false);
});

test("with screen control off, a task is planned on what the app shows, and its steps run", async () => {
  const { core, desk, hands, person, features, skipTime } = app();
  const { desktop } = desk;
  const { sessions, cards } = features.agent;
  const latest = () => sessions.listSessions().at(-1);
  await person.evaluate("index.html", `ov.settingsSet({ cua: { computerUse: false } })`);
  await vi.waitUntil(() => !core.settings.getSettings().cua.computerUse);
  // On a busy computer a read can time out, which ends a planned run. The user then asks again.
  do {
    const before = latest();
    mailInFront();
    if (!desktop.find("Message")) await hands.clickOn("Reply");
    await hear(app(), 'Click Message, put "At five" there and click Send');
    await vi.waitUntil(() => latest() !== before, PATIENT);
    await vi.waitUntil(() => cards.pending() ?? !sessions.inputBusy(), PATIENT);
    if (!cards.pending()) continue;
    await skipTime(SPOKEN_YES_MS);
    await hear(app(), "Yes, go ahead.");
    await latest()?.done();
  } while (latest()?.status !== "done");
  expect(latest()?.toJSON()).toMatchObject({ ok: true, steps: 3 });
  expect(desktop.find("Message")).toBeUndefined();
});

test("a task typed in the main window runs in the app behind it, once its plan is approved", async () => {
  const { core, desk, dev, hands, person, features } = app();
  const { desktop } = desk;
  const { sessions } = features.agent;
  await person.evaluate("index.html", `ov.settingsSet({ cua: { computerUse: false } })`);
  await vi.waitUntil(() => !core.settings.getSettings().cua.computerUse);
  const mail = desktop.state.scene.apps.find(({ name }) => name === "Mail");
  desktop.bringToFront(mail?.pid ?? 0);
  if (!desktop.find("Message")) await hands.clickOn("Reply");
  Reflect.get(dev.shell.app, "emit").call(dev.shell.app, "second-instance");
  await person.waitFor("index.html", "document.hasFocus()");
  await person.clickOn("index.html", "#tab-ask");
  await person.clickOn("index.html", "#ask");
  await person.type('@moxel do click Message, put "At six" there and click Send');
  await person.press("Enter");
  await vi.waitUntil(() => core.cards.state().card?.owner === "agent-card", PATIENT);
  await cardSeen(app());
  await person.look(picture("agent-typed-plan"));
  const earlier = sessions.listSessions().length;
  await pressAsMeant(app(), '[data-action="agent-approve"]', "resident=1");
  await vi.waitUntil(() => sessions.listSessions().length > earlier, PATIENT);
  const run = sessions.listSessions().at(-1);
  await run?.done();
  expect(run?.toJSON()).toMatchObject({ status: "done", steps: 3 });
  expect(desktop.find("Message")).toBeUndefined();
});

test("with acting switched off, a card leads to Settings", async () => {
  const { core, person } = app();
  await person.evaluate("index.html", `ov.settingsSet({ cua: { enabled: false } })`);
  await vi.waitUntil(() => !core.settings.getSettings().cua.enabled);
  await hear(app(), "Open Safari");
  await shows("Acting is off");
  await person.look(picture("task-switched-off"));
});
