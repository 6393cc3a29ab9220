import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { Question } from "#dev/gateway/responders/responder.ts";
import type { DevWindow } from "#dev/shell/electron-api/window.ts";
import { acksFor } from "#main/moxel/talk/spoken-lines/index.ts";
import { keepSceneRead, openTurn, startHere } from "./app-here.ts";
import { picture, scriptedResponder, signModelsIn, startGateway } from "./journey.ts";

// Turns are committed as the routing commits them, and followed to the overlay and the voice.

let questions: Question[] = [];
/** The model stops before writing this text, until the promise of `gate` settles. */
let pause: { before: string; gate: () => Promise<unknown> } | null = null;
const gateway = await startGateway({
  async *responder(question) {
    questions.push(question);
    const answer = scriptedResponder(question);
    for (let next = await answer.next(); ; next = await answer.next()) {
      if (next.done) return next.value;
      if (pause && next.value.includes(pause.before)) await pause.gate();
      yield next.value;
    }
  },
});
afterAll(() => gateway.close());

/** The lines that the gateway's voice was asked for. */
let spoken: string[] = [];
const app = startHere("mac");
beforeAll(async () => {
  const { core, person } = app();
  await keepSceneRead(core);
  await signModelsIn(app(), gateway, (text) => spoken.push(text));
  await person.evaluate(
    "index.html",
    `window.streamed = "";
     ov.on("moxel:talk:answer:token", ({ text }) => (streamed += text));
     ov.settingsSet({ tts: { provider: "managed", rate: 2 } })`,
  );
});
beforeEach(() => {
  questions = [];
  spoken = [];
  pause = null;
});

async function ask(words: string, intent: string) {
  const { talk } = app().features;
  const question = await openTurn(app(), words);
  talk.holdThinking();
  talk.stageAck(intent);
  return talk.answerTurn(question, { intent, directive: intent });
}
const onOverlay = (expression: string) => app().person.waitFor("overlay.html", expression);
const MARKS = `document.querySelectorAll(".moxel-mark").length`;
const goesIdle = () => expect.poll(() => app().core.notchHelper.activity()).toBe("idle");

test("the first sentence of a chat answer is spoken before the rest is written", async () => {
  const gate = async () => await expect.poll(() => spoken).toEqual(["All well here."]);
  pause = { before: "you?", gate };
  await ask("How are you?", "chat");
  await expect.poll(() => spoken).toEqual(["All well here.", "And you?"]);
  await goesIdle();
  expect(await app().person.evaluate("index.html", "streamed")).toContain(
    "All well here. And you?",
  );
});

test("a sign-out ends a spoken answer that is still being written", async () => {
  let writeOn = () => {};
  pause = { before: "you?", gate: () => new Promise<void>((done) => (writeOn = done)) };
  const answered = ask("How are you?", "chat");
  await expect.poll(() => spoken).toEqual(["All well here."]);
  const { core, features } = app();
  core.runAccountMoves("asks");
  expect(features.talk.isAnswering()).toBe(false);
  writeOn();
  expect(await answered).toBeNull();
  await goesIdle();
  expect(spoken).toEqual(["All well here."]);
});

test("a mark is on its control while the model is still writing", async () => {
  pause = { before: "[POINT", gate: () => onOverlay(`${MARKS} > 0`) };
  // The marks go some time after the answer, which a busy machine can use up before the speech is checked.
  const [result] = await Promise.all([
    ask("How do I share this chart?", "point"),
    onOverlay(`${MARKS} > 0`).then(() => app().person.look(picture("talk-turn-point"))),
  ]);
  expect(result?.beats[0]).toMatchObject({ label: "Share", grounded: true, role: "AXButton" });
  expect(questions[0]?.input.list("screens")).toEqual([{ width: 1568, height: 980, ref: true }]);
  await expect.poll(() => spoken).toContain("To send this, press Share.");
  await goesIdle();
});

test("the acknowledgement is in the language that the user has set for speech", async () => {
  const { core, features } = app();
  core.settings.setSettings({ sttLanguage: "de" });
  onTestFinished(() => void core.settings.setSettings({ sttLanguage: "auto" }));
  const german = acksFor("de", "point");
  const isSaid = () => spoken.some((line) => german.includes(line));
  // It is left out once the answer is there, which on a busy machine can be first.
  pause = { before: "", gate: () => expect.poll(isSaid).toBe(true) };
  await ask("Wie teile ich das Diagramm?", "point");
  await features.talk.regionAsk.ask(features.talk.turn.talkTurnGen);
  expect(questions.at(-1)?.input.get("replyLanguage")).toMatchObject({ language: "de" });
});

test("every line of a planned lesson is spoken once, although the model finishes first", async () => {
  const result = await ask("Teach me Pythagoras", "teach");
  expect(questions.map(({ prompt }) => prompt)).toEqual(["talk.plan", "talk.turn"]);
  const lines = result?.beats.flatMap((beat) => (beat.kind === "narrate" ? beat.text : [])) ?? [];
  expect(lines.length).toBeGreaterThan(2);
  // Sound is fetched ahead, and not always in the order in which it plays. The answer of the test before can still send a line.
  const ofLesson = () => spoken.filter((line) => lines.includes(line)).toSorted();
  await expect.poll(ofLesson).toEqual(lines.toSorted());
  await goesIdle();
  await app().person.look(picture("talk-turn-lesson"));
  expect(ofLesson()).toEqual(lines.toSorted());
});

test("a guide outlines its first step from the plan, then leads step by step", async () => {
  pause = {
    before: "```moxel",
    gate: () => onOverlay(`document.querySelector(".moxel-provisional .moxel-mark") !== null`),
  };
  await ask("How much did it grow?", "guide");
  await onOverlay(`!!document.querySelector(".moxel-walk-controls") && ${MARKS} > 0`);
  await app().person.look(picture("talk-turn-guide"));
  expect(app().features.walkthrough.spokenWalk.walkSession()).toMatchObject({
    goal: "How much did it grow?",
  });
});

test("steps that the user has left are not spoken, although their lines were waiting", async () => {
  const { core, features, person } = app();
  // The steps of the test before would report themselves, too. Their page may send another line until it is cleared.
  features.talk.bargeInNewTurn();
  await onOverlay(`!document.querySelector(".moxel-walk-controls")`);
  features.talk.bargeInNewTurn();
  await goesIdle();
  spoken = [];
  const inPage = (code: string) => person.evaluate("overlay.html", code);
  const say = (text: string) => `ov.overlayNarrate({ id: "${text}", text: "${text}" });`;
  const long = (text: string) => text + " There is more to say about it.".repeat(10);
  await inPage(say(long("Two steps.")) + say("Press Share."));
  await expect.poll(() => core.notchHelper.activity()).toBe("speaking");
  const phases: string[] = [];
  onTestFinished(features.tts.onBandChanged((phase) => void phases.push(phase)));
  await inPage(
    `ov.overlayWalkStep({ live: true, index: 1 }); ${say(long("Choose Mail."))} ${say("Press Send.")}`,
  );
  await expect.poll(() => spoken).toHaveLength(2);
  await expect.poll(() => phases.at(-1)).toBe("speaking");
  expect(phases).not.toContain("idle"); // the notch would close and open again at every step
  await inPage("ov.overlayWalkStep({ live: false, done: true })");
  await goesIdle();
  expect(spoken.map((line) => line.slice(0, 12))).toEqual(["Two steps. T", "Choose Mail."]);
});

test("a new turn ends the old one and clears its ink", async () => {
  const { talk } = app().features;
  const inked = () => onOverlay(`!document.querySelector(".moxel-walk-controls") && ${MARKS} > 0`);
  pause = { before: "[POINT", gate: () => inked().then(() => talk.bargeInNewTurn()) };
  expect(await ask("How do I share this chart?", "point")).toBeNull();
  await onOverlay(`${MARKS} === 0`);
  expect(spoken).not.toContain("To send this, press Share.");
});

test("a silent answer is written on the display where it was asked for, not where the last drawing was", async () => {
  const { core, desk, person } = app();
  const { displays } = desk.desktop.state.scene;
  const hall = { x: 1280, y: 0, width: 800, height: 600 };
  desk.desktop.setDisplays([...displays, { id: 9, label: "Hall", at: hall, scale: 1 }]);
  core.settings.setSettings({ tts: { provider: "off" } });
  onTestFinished(() => {
    core.settings.setSettings({ tts: { provider: "managed" } });
    desk.desktop.setDisplays(displays);
  });
  await ask("How do I share this chart?", "point");
  await person.moveTo({ x: 1500, y: 300 });
  await ask("How are you?", "chat");
  const written = `document.querySelector(".moxel-overlay-narrate")?.textContent ?? ""`;
  const page = (core.state.overlays.get(9) as DevWindow | undefined)?.webContents;
  await expect.poll(() => page?.evaluate(written)).toContain("All well here.");
});

test("Stop also ends 'thinking' between the lines of an answer that nobody hears", async () => {
  const { core, features } = app();
  core.settings.setSettings({ tts: { provider: "off" } });
  onTestFinished(() => void core.settings.setSettings({ tts: { provider: "managed" } }));
  features.talk.bargeInNewTurn();
  features.talk.holdThinking();
  features.talk.sayTurnLine("Here is a triangle.");
  await expect.poll(() => core.status.narrationPending()).toBe(true);
  await features.tts.speech.playTtsForText("Its sides are three, four and five.");
  features.tts.speech.hush();
  await goesIdle();
});

test("a typed question shows 'thinking' until its answer is heard, although a spoken one ends meanwhile", async () => {
  const { core, features } = app();
  features.talk.bargeInNewTurn();
  features.talk.releaseThinkingHold();
  await goesIdle();
  const shown = vi.spyOn(core.notchHelper, "setActivity");
  features.talk.holdThinking();
  const gate = async () => features.talk.releaseThinkingHold();
  pause = { before: "Air", gate };
  void features.answer.askTyped("Why is the sky blue?");
  await expect.poll(() => shown.mock.lastCall).toEqual(["idle"]);
  const phases = shown.mock.calls.map(([phase]) => phase);
  expect(phases.filter((phase, at) => phase !== phases[at - 1])).toEqual([
    "thinking",
    "speaking",
    "idle",
  ]);
});

test("a skill that the user adds and switches on applies to the next turn, and one for the app in front by itself", async () => {
  const front = (await app().core.screen.sceneReads.read({})).app;
  const text = "# House style\n\nCall every chart a picture.";
  await app().person.evaluate(
    "index.html",
    `(async () => {
      const { slug } = await ov.skillsImport({ markdown: ${JSON.stringify(text)}, fileName: "" });
      await ov.skillsSetActive(["moxel-answer", slug]);
      await ov.appSkillsSave({ name: "Charts", body: "Share is at the top.", bundles: [${JSON.stringify(front)}] });
    })()`,
  );
  await ask("How are you?", "chat");
  expect(questions[0]?.input.record("skills")).toMatchObject({
    active: [
      { slug: "moxel-answer", source: "bundled" },
      { slug: "house-style", source: "added", body: expect.stringContaining("picture") },
    ],
    app: { bundle: front, user: { name: "app-charts", score: 30 } },
  });
  const { talk, skills } = app().features;
  const rewrite = Object.assign(talk.bargeInNewTurn(), { words: "Make it friendlier" });
  await talk.sideTurn(rewrite, { intent: "rewrite" });
  const told = questions[1]?.input;
  expect(told?.record("skills")).toMatchObject({ active: [{}, { slug: "house-style" }] });
  expect(told?.record("account")).toEqual(questions[0]?.input.record("account"));

  const { appSkills } = skills;
  const guide = appSkills.pickAppSkill({ bundle: "com.microsoft.VSCode", url: "" });
  expect(guide).toMatchObject({ name: "Visual Studio Code", source: "bundled" });
});
