import { beforeAll, expect, test, vi } from "vitest";
import { createStandInAgent } from "#dev/test-kit/stand-in-agent.ts";
import { startHere } from "./app-here.ts";
import { hear } from "./hear.ts";
import { picture } from "./journey.ts";

// Words go through the real steps and the overlay's request. A stand-in takes the agent's place.
const PATIENT = { timeout: 60_000 };
const TASK = "Rename this file to budget";

const app = startHere("mac");

beforeAll(async () => {
  const { core, person } = app();
  // Cards need the notch as home, and only the overlay that shows Moxel starts a task.
  await vi.waitUntil(() => core.state.notchMode, PATIENT);
  await person.waitFor(
    "overlay.html",
    `document.querySelector(".moxel-resident") !== null`,
    PATIENT.timeout,
  );
  // Without a voice, every line is shown.
  await person.evaluate("index.html", `ov.settingsSet({ tts: { provider: "off" } })`);
});

const shows = (words: string) =>
  app().person.waitFor(
    "overlay.html",
    `document.body.textContent.includes("${words}")`,
    PATIENT.timeout,
  );

test("without the agent, a typed task is declined", async () => {
  await app().features.answer.askTyped(TASK);
  await shows("can’t work your apps");
  await app().person.look(picture("task-no-agent"));
});

test("a task starts on the user's words, stops on a spoken stop and is changed after it", async () => {
  const { core, features } = app();
  const standIn = createStandInAgent(features.agent.sessions);
  features.tasks.useAgent(standIn.agent);
  // On a busy computer a live read can time out.
  const { axReader } = core.screen;
  let front = await axReader.readFrontmost();
  while (!front.pid) front = await axReader.readFrontmost();
  Object.assign(axReader, { readFrontmost: async () => front });
  const { pid } = front;
  const displayId = core.shell.screen.getPrimaryDisplay().id;
  core.channels.handle("cua:exec-start", core.fromTrustedAppFrame, (_event, task) => {
    const ok = features.tasks.takeRunItApproval({ task: String(task), pid, displayId });
    if (ok) standIn.begin(String(task));
    return { ok };
  });

  await hear(app(), TASK);
  await expect.poll(standIn.running, PATIENT).toEqual([TASK]);
  await shows("On it.");
  await app().person.look(picture("task-started"));
  await hear(app(), "No, stop!");
  expect(standIn.running()).toEqual([]);
  await features.answer.askTyped("call it costs instead");
  await expect
    .poll(standIn.running, PATIENT)
    .toEqual([`call it costs instead. The earlier request was: ${TASK}`]);
  await hear(app(), "ruko");
  expect(core.busy.task()).toBe(false);
});

test("with acting switched off, a card leads to Settings", async () => {
  const { core, person } = app();
  await person.evaluate("index.html", `ov.settingsSet({ cua: { enabled: false } })`);
  await vi.waitUntil(() => !core.settings.getSettings().cua.enabled);
  await hear(app(), "Open Safari");
  await shows("Acting is off");
  await person.waitFor(
    "overlay.html",
    `document.querySelector("[data-action=task-settings]") !== null`,
    PATIENT.timeout,
  );
  await person.look(picture("task-switched-off"));
});
