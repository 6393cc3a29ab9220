import { beforeAll, expect, test, vi } from "vitest";
import { startHere } from "./app-here.ts";
import { hear } from "#dev/driver/hear.ts";
import { arrangeGateway } from "#dev/gateway/arrange.ts";
import { accessFaults, picture, signInHere } from "./journey.ts";

// What the app really does is seen as work in the office: a recording, and a task in another app.
const PAGE = "index.html";

const gateway = await signInHere({ paceMs: 0 });
const app = startHere("mac", undefined, "morning");

const shows = (selector: string, text: string) =>
  app().person.waitFor(
    PAGE,
    `document.querySelector("${selector}")?.textContent.includes(${JSON.stringify(text)})`,
  );

beforeAll(async () => {
  const { core, person, desk } = app();
  await arrangeGateway(gateway.origin, "desktop", { address: desk.address });
  await vi.waitUntil(() => core.account.auth.status().signedIn);
  await person.evaluate(PAGE, `ov.settingsSet({ tts: { provider: "off" } })`);
});

test("a recording is written down in the office, also if it began before anyone looked", async () => {
  const { core, person } = app();
  core.window.present();
  await person.clickOn(PAGE, "#tab-notes");
  await person.clickOn(PAGE, "#nt-start");
  await shows("#nt-start", "Stop");
  await person.clickOn(PAGE, "#tab-team");
  await shows(".tw-tasks", "Taking notes");
  await shows(".tw-tasks", "Recording ");
  await person.look(picture("team-recording"));
  expect(await accessFaults(person, PAGE, "#page-team")).toEqual([]);

  await person.clickOn(PAGE, "#tab-notes");
  await person.clickOn(PAGE, "#nt-start");
  await shows("#nt-start", "Start notes");
  await person.clickOn(PAGE, "#tab-team");
  await shows(".tw-tasks", "Writing the summary");
});

test("a spoken task is worked on at a desk, and ends", async () => {
  const { core, desk, person, features } = app();
  const { sessions } = features.agent;
  const { desktop } = desk;
  await person.clickOn(PAGE, "#settings-close");
  const mail = desktop.state.scene.apps.find(({ name }) => name === "Mail");
  desktop.bringToFront(mail?.pid ?? 0);
  await hear(app(), 'Click "Reply", type "See you on Friday" into "Message"');
  // The window covers the mail, so the task would have to ask before each further step.
  await vi.waitUntil(() => desktop.find("Message")?.value.includes("Friday"));
  core.window.present();
  await shows(".tw-tasks", "See you on Friday");
  await sessions.listSessions()[0]?.done();
  await person.waitFor(
    PAGE,
    `[...document.querySelectorAll(".tw-tasks li")].some(
      ({ textContent: text }) => text.includes("Friday") && text.includes("Done"))`,
  );
  await person.look(picture("team-task"));
});

test("nothing in the office moves while its page is not shown", async () => {
  const { core, person } = app();
  core.window.present();
  const frames = `new Promise((done) => {
    const figure = document.querySelector(".tw-moxel");
    let count = 0;
    const seen = new MutationObserver(() => count++);
    seen.observe(document.querySelector("#team-world-host"), { subtree: true, attributes: true });
    setTimeout(() => done(count + figure.getAnimations({ subtree: true }).length), 700);
  })`;
  await person.clickOn(PAGE, "#tab-team");
  await person.waitFor(PAGE, `${frames}.then((count) => count > 0)`);
  await person.clickOn(PAGE, "#tab-general");
  expect(await person.evaluate(PAGE, frames)).toBe(0);
  await person.clickOn(PAGE, "#tab-team");
  await person.press("Escape");
  await vi.waitUntil(async () => (await person.evaluate(PAGE, frames)) === 0);
});

test("the next account finds nothing of the last one's work in the office", async () => {
  const { core, person } = app();
  core.window.present();
  await person.clickOn(PAGE, "#tab-team");
  await shows(".tw-tasks", "See you on Friday");
  await core.account.auth.signOut();
  await person.waitFor(PAGE, `document.querySelectorAll(".tw-tasks li").length === 0`);
});
