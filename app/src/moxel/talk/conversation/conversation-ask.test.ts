/*
 * Drives `createConversationAsk` with the question store and a scripted provider stream. `ask`
 * alone is only a guess, and `replyStarted` with the same words turns it into the current
 * question, so the tests vary the order of the two calls. Within a test every turn has the id
 * "turn-1", so the words alone tell a continued question from the same one.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Work } from "#main/moxel/question/question.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createConversationAsk } from "./conversation-ask.ts";

const USER = { account: { userName: "Ada" }, skills: { active: [] } };

function setUp(stream: (params: StreamParams) => Promise<string>) {
  const questions = createQuestions(createTestClock());
  const over: string[] = [];
  const asking = createConversationAsk({
    questions,
    provider: () => ({ stream }),
    replyLanguage: () => ({ language: "de", source: "spoken" }),
    work: () => ({ app: "com.test.table" }) as Work,
    userFacts: async () => USER,
    questionEnded: ({ words }) => void over.push(words),
  });
  const call = new AbortController();
  const ask = (text: string) =>
    asking.ask({ text, turnId: "turn-1", signal: call.signal, onDelta: () => {} });
  return { ...asking, questions, call, ask, over };
}

/**
 * The piece has to go through `onToken`, because the exchange is filled from there and not from
 * the returned text.
 */
const says = async ({ onToken }: StreamParams) => {
  onToken?.("[LANG:de]Ja.");
  return "[LANG:de]Ja.";
};

test("words that were guessed before the user had finished are no question, unless they were right", async () => {
  const wrong = setUp(says);
  await wrong.ask("Can you tell me");
  // `replyStarted` was not called, so the abort empties what the exchange had collected.
  wrong.call.abort();
  expect([wrong.questions.current(), wrong.questions.exchanges()]).toEqual([null, []]);

  const right = setUp(says);
  await right.ask("Is it late?");
  // Id and words match the guess, so its question is kept and begun. From here on, an abort of the
  // call leaves the written answer alone.
  right.replyStarted({ turnId: "turn-1", userText: "Is it late?" });
  right.call.abort(); // the user speaks again
  expect(right.questions.current()).toMatchObject({
    id: "turn-1",
    replyLanguage: { language: "de" },
    user: USER,
  });
  expect(right.questions.exchanges()).toMatchObject([{ words: "Is it late?", by: "hands-free" }]);
});

test("a question that goes on after a pause replaces its first half", async () => {
  const { ask, replyStarted, questions } = setUp(says);
  const ended: unknown[] = [];
  // In the second round the id is the same but the words differ after a started reply, so a new
  // question is opened and the answer to the first half is emptied.
  for (const userText of ["Can you tell me", "Can you tell me the time?"]) {
    replyStarted({ turnId: "turn-1", userText });
    questions.current()?.signal.addEventListener("abort", () => ended.push(userText));
    await ask(userText);
  }
  expect(ended).toEqual(["Can you tell me"]);
  expect(questions.exchanges()).toMatchObject([{ words: "Can you tell me the time?" }]);
});

test("a question that replaces the answer is no failure of it", async () => {
  const { ask, replyStarted, questions, over } = setUp(({ signal }) => {
    // Beginning another question aborts the question's own signal while the call's signal stays
    // live, which is the case that `ask` answers with an empty string.
    questions.begin(questions.open({ by: "typing" }));
    return Promise.reject(signal?.reason);
  });
  replyStarted({ turnId: "turn-1", userText: "Why?" });
  expect(await ask("Why?")).toBe("");
  expect(over).toEqual(["Why?"]);
});

test("an older gateway is asked again, without the fields that it does not know", async () => {
  const sent: string[][] = [];
  const { ask } = setUp(async (params) => {
    // Keys keep their insertion order, so the expected lists also depend on the order in which the
    // input is put together.
    sent.push(Object.keys(params.prompt?.input ?? {}));
    if (sent.length > 1) return says(params);
    // Both fields are named in one error, and one retry has to drop them both.
    const problems = ["unknown field input.account", "unknown field input.skills"];
    throw new GatewayError(400, "invalid_request", "The request isn’t right.", { problems });
  });
  expect(await ask("Why?")).toBe("[LANG:de]Ja.");
  expect(sent).toEqual([
    ["words", "account", "skills", "replyLanguage"],
    ["words", "replyLanguage"],
  ]);
});
