import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { hear } from "#dev/driver/hear.ts";
import type { Question } from "#dev/gateway/responders/responder.ts";
import { keepSceneRead, loadApp, startHere } from "./app-here.ts";
import { scriptedResponder, signModelsIn, startGateway } from "./journey.ts";

// The same words are typed, said with held keys and said hands-free.

const WORDS = "Why is the sky blue?";
const ANSWERS = new Set(["answer.ask", "talk.turn", "talk.conversation"]);
const questions: Question[] = [];
const gateway = await startGateway({
  paceMs: 0,
  responder(question) {
    if (ANSWERS.has(question.prompt ?? "")) questions.push(question);
    return scriptedResponder(question);
  },
});
afterAll(() => gateway.close());
const app = startHere("mac");

beforeAll(async () => {
  const { core, person } = app();
  await keepSceneRead(core);
  await signModelsIn(app(), gateway);
  const skill = "# Our brand voice\n\nCall customers guests.";
  await person.evaluate(
    "index.html",
    `(async () => {
      const { slug } = await ov.skillsImport({ markdown: ${JSON.stringify(skill)}, fileName: "" });
      await ov.skillsSetActive([slug]);
      await ov.settingsSet({ userName: "Ada", tts: { provider: "off" } });
    })()`,
  );
});

const ways = {
  typing: async () => {
    await app().features.answer.askTyped(WORDS);
  },
  keys: () => hear(app(), WORDS),
  async "hands-free"() {
    const { core, features } = app();
    const { createAsking } = await loadApp();
    const turnId = crypto.randomUUID();
    const { ask, replyStarted } = createAsking(core, features);
    replyStarted({ turnId, userText: WORDS });
    await ask({ text: WORDS, turnId, signal: new AbortController().signal, onDelta: () => {} });
  },
};

test("however a question is asked, the gateway learns the same about the user and what was said before", async () => {
  for (const [at, ask] of Object.values(ways).entries()) {
    void ask();
    // A lesson counts as answered from its plan on, before the gateway has the question itself.
    await vi.waitUntil(() => questions.length > at);
    await vi.waitUntil(() => app().core.questions.exchanges().length > at);
  }
  const [typed, spoken, handsFree] = questions;
  expect(JSON.stringify(typed?.input.get("skills"))).toContain("Call customers guests.");
  for (const other of [spoken, handsFree])
    for (const field of ["account", "skills"])
      expect(other?.input.get(field)).toEqual(typed?.input.get(field));

  // Each question is sent with those before it.
  const heard = questions.map(({ messages }) => messages.map(({ content }) => content));
  const once = [WORDS, expect.any(String)];
  expect(heard).toEqual([[], once, [...once, ...once]]);
  expect(
    app()
      .core.questions.exchanges()
      .map(({ by }) => by),
  ).toEqual(Object.keys(ways));
});
