import { beforeAll, expect, test, vi } from "vitest";
import { startHere } from "./app-here.ts";
import { hear } from "#dev/driver/hear.ts";
import { inOverlays, picture, signInHere } from "./journey.ts";

// The user flips a switch in Settings and sees at once that Moxel keeps to it.
const PAGE = "index.html";

await signInHere({ paceMs: 0 });
const app = startHere("mac", undefined, "morning");

beforeAll(async () => {
  const { core, dev, person } = app();
  await vi.waitUntil(() => core.account.auth.status().signedIn);
  await person.evaluate(PAGE, `ov.settingsSet({ tts: { provider: "off" } })`);
  Reflect.get(dev.shell.app, "emit").call(dev.shell.app, "second-instance");
  await person.waitFor(PAGE, "document.hasFocus()");
});

/** The card's text and buttons, on whichever display it stands. */
const card = async () =>
  (await inOverlays(app().person, "document.querySelector('.say-card')?.innerText ?? ''")).join("");

async function flip(tab: string, id: string): Promise<void> {
  const { core, person } = app();
  await person.clickOn(PAGE, `#tab-${tab}`);
  const before = JSON.stringify(core.settings.getSettings());
  await person.clickOn(PAGE, `#${id}`);
  await vi.waitUntil(() => JSON.stringify(core.settings.getSettings()) !== before);
}

test("the card of a new recording has only what was left switched on", async () => {
  const { notetaker } = app().features;
  async function record(shown: string): Promise<string> {
    notetaker.applyListenState(true);
    await vi.waitUntil(async () => (await card()).includes(shown));
    const text = await card();
    notetaker.applyListenState(false);
    await vi.waitUntil(async () => (await card()) === "");
    return text;
  }
  expect(await record("They know")).toContain("Post notice");
  await flip("notetaker", "nt-chat-notice");
  expect(await record("They know")).not.toContain("Post notice");
  await flip("notetaker", "nt-reminder");
  notetaker.applyListenState(true);
  expect(app().core.cards.state().card).toBeNull();
  notetaker.applyListenState(false);
  await flip("notetaker", "nt-chat-notice");
  expect(await record("Post notice")).not.toContain("They know");
});

test("each switch of the Agent page changes its own flag, and a spoken task keeps to it", async () => {
  const { core, person } = app();
  const cua = () => core.settings.getSettings().cua;
  const flags = [
    ["cua-always-approve", "alwaysApprove"],
    ["cua-pointer", "pointer"],
    ["cua-computer-use", "computerUse"],
    ["cua-background", "background"],
  ] as const;
  for (const [id, flag] of flags) {
    const before = cua();
    await flip("agent", id);
    expect(cua()).toEqual({ ...before, [flag]: !before[flag] });
  }
  await hear(app(), "Open Safari");
  await expect.poll(card).toContain("Start tasks at once");
  await person.look(picture("agent-switches"));
});
