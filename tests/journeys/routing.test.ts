import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { hear as hearWords } from "#dev/driver/hear.ts";
import { DO_OR_ASK_TIMEOUT_MS } from "#main/moxel/routing/do-or-ask.ts";
import { IXO_INTENT_TIMEOUT_MS } from "#main/moxel/routing/ixo-routes/index.ts";
import { startHere } from "./app-here.ts";
import { keepQuestions, picture, signModelsIn, startGateway } from "./journey.ts";

// Heard words go through the real steps, gateway, engine and overlay. The viewer journey speaks them aloud.
const PATIENT_MS = 60_000;

const { questions, responder } = keepQuestions();
const gateway = await startGateway({ responder });
afterAll(() => gateway.close());

const app = startHere("mac");
beforeAll(async () => {
  const { core, person } = app();
  await signModelsIn(app(), gateway);
  await vi.waitUntil(() => core.models.routerModel.isEnabled());
  // Without a voice, every line is shown.
  await person.evaluate("index.html", `ov.settingsSet({ tts: { provider: "off" } })`);
});
beforeEach(() => void (questions.length = 0));

async function hear(transcript: string): Promise<void> {
  const { core } = app();
  const after = core.clock.after.bind(core.clock);
  const patient = vi.spyOn(core.clock, "after");
  await hearWords(app(), transcript, async () => {
    await core.screen.sceneReads.read({ force: true });
    // A busy computer would miss the time limits of the model checks.
    const limits = [IXO_INTENT_TIMEOUT_MS, DO_OR_ASK_TIMEOUT_MS];
    patient.mockImplementation((ms, task) => after(limits.includes(ms) ? PATIENT_MS : ms, task));
  });
  patient.mockRestore();
}
const onOverlay = (expression: string) => app().person.waitFor("overlay.html", expression);
const says = (words: string) => onOverlay(`document.body.textContent.includes("${words}")`);
const lastTurn = () => questions.findLast(({ prompt }) => prompt === "talk.turn")?.input;

test("the router model moves a turn that the rules could not place, and it is drawn", async () => {
  await hear("I just cannot spot the share button anywhere");
  expect(lastTurn()?.get("directive")).toBe("point");
  const share = app()
    .core.screen.sceneReads.peek()
    ?.targets.find(({ label }) => label === "Share");
  const { x, y, w, h } = share?.bounds ?? expect.fail("No Share button");
  await onOverlay(`[...document.querySelectorAll(".moxel-mark")].some((mark) => {
    const { left, top, right, bottom } = mark.getBoundingClientRect();
    return left <= ${x} && top <= ${y} && right >= ${x + w} && bottom >= ${y + h};
  })`);
  await app().person.look(picture("routing-corrected"));
});

test("an unplaced request becomes a task, and reaches no talk model", async () => {
  await hear("That old draft needs to go");
  expect(questions.map(({ prompt }) => prompt)).toEqual(["talk.do-or-ask"]);
  // Else the next "Stop" would end this task.
  const { sessions } = app().features.agent;
  await vi.waitUntil(() => sessions.listSessions().length > 0);
  await sessions.listSessions().at(-1)?.done();
});

test("a walkthrough is resumed by voice with its goal, then stopped", async () => {
  const { spokenWalk } = app().features.walkthrough;
  const goal = "Show me how to compare the months";
  await hear(goal);
  expect(lastTurn()?.get("directive")).toBe("guide");
  await onOverlay(`document.querySelector(".moxel-walk-controls") !== null`);
  await hear("Continue.");
  expect(lastTurn()?.record("walk")).toMatchObject({ goal, reached: 0 });
  expect(spokenWalk.walkSession()?.goal).toBe(goal);
  questions.length = 0;
  await hear("Stop.");
  expect([spokenWalk.walkLive(), questions]).toEqual([false, []]);
});

test("a feature that is absent is explained", async () => {
  await hear("Cut the pauses out of my video");
  await says("can’t edit videos");
  await app().person.look(picture("routing-absent"));
  expect(questions).toEqual([]);
});
