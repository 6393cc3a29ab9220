import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { deferred } from "#main/shared/async.ts";
import {
  decideDoOrAsk,
  DO_OR_ASK_QUIET_MS,
  DO_OR_ASK_TIMEOUT_MS,
  doOrAskEligible,
  doOrAskIntent,
  shapedLikeRequest,
} from "./do-or-ask.ts";
import { classifyTalkIntent } from "./talk-intent/index.ts";

test.each([
  ["that old draft needs to go in the bin", true],
  ["Chrome kholo", true],
  ["क्रोम खोलो", true],
  ["Is mail ka jawab de do", true],
  ["Is file ka naam badlo", true],
  ["louder", true],
  ["delete this file?", true],
  ["Open Chrome, would you?", true],
  ["You wouldn’t delete it, would you?", false],
  ["Delete the", true], // the keys were let go too early
  ["Text Mum, can I come over on Sunday?", true],
  ["can we turn it down a bit", true],
  ["can we eat raw mushrooms", false],
  ["Kannst du das ausdrucken?", true],
  ["Könntest du den Termin auf Freitag verschieben?", true],
  ["Tu peux fermer la fenêtre ?", true],
  ["Peux-tu transférer ça à Pierre ?", true],
  ["¿Puedes abrir el correo de Lucía?", true],
  ["¿Me pones una alarma a las siete?", true],
  ["Puoi stampare questo?", true],
  ["Você pode abrir o email da Ana?", true],
  ["Kun je dit even printen?", true],
  ["is this file deleted?", false],
  ["what is a pivot table?", false],
  ["can you show me how to open the news", false],
  ["open Safari", false],
  ["hello", false],
  ["so tired", false],
  ["hang on", false],
  ["And at sunset?", false],
  ["Coffee?", false],
  ["What does 今日はいい天気ですね mean?", false],
  [" ", false],
])("%j may be put to the check: %j", (transcript, expected) => {
  const verdict = classifyTalkIntent(transcript);
  expect(doOrAskEligible(verdict, { transcript })).toBe(expected);
  expect(doOrAskEligible(verdict, { transcript, walkResume: true })).toBe(false);
});

test.each([
  ["can you pull up the news", true],
  ["the blue one goes in the archive", true],
  ["can you tell me why it failed", false],
  ["um, why did it fail", false],
  ["okay, that's great?", false],
  ["what can you do", false],
  ["so tired?", false],
  ["and on ".repeat(30), false],
])("%j is shaped like a request: %j", (words, expected) => {
  expect(shapedLikeRequest("fallback", words)).toBe(expected);
});

function startCheck() {
  const clock = createTestClock();
  const turn = new AbortController();
  const reply = deferred<string>();
  const stream = vi.fn((_params: StreamParams) => reply.promise);
  const options = { provider: { stream }, signal: turn.signal, turnId: "t1", clock };
  const outcome = decideDoOrAsk(` ${"a".repeat(600)}`, options);
  const params = stream.mock.calls[0]?.[0] ?? {};
  const write = (piece: string) => params.onToken?.(piece);
  return { clock, turn, reply, outcome, params, write };
}
type Check = ReturnType<typeof startCheck>;

test.each<{ name: string; act: (check: Check) => unknown; expected: object }>([
  {
    name: "settles on a DO that falls quiet, before the call ends",
    act: ({ write }) => write("DO."),
    expected: { verdict: "do", why: "answer", ms: DO_OR_ASK_QUIET_MS },
  },
  {
    name: "does not take the start of a question for a DO",
    async act({ write, clock, reply }) {
      write("Do");
      await clock.advance(DO_OR_ASK_QUIET_MS - 1);
      write(" you mean the draft?");
      await clock.advance(DO_OR_ASK_QUIET_MS * 2);
      reply.resolve("");
    },
    expected: { verdict: "ask", why: "unparsed" },
  },
  {
    name: "reads the last line of a longer reply",
    act: ({ write, reply }) => (write("They want it gone.\n**DO**"), reply.resolve("")),
    expected: { verdict: "do", why: "answer" },
  },
  {
    name: "times out",
    act: () => {},
    expected: { verdict: "ask", why: "timeout", ms: DO_OR_ASK_TIMEOUT_MS },
  },
  {
    name: "drops a DO when the turn is cancelled",
    act: ({ write, turn, reply }) => (write("DO"), reply.resolve(""), turn.abort()),
    expected: { verdict: "ask", why: "aborted" },
  },
  {
    name: "drops a DO when the call fails",
    act: ({ write, reply }) => (write("DO"), reply.reject(new Error("offline"))),
    expected: { verdict: "ask", why: "error" },
  },
])("the check $name, and leaves nothing running", async ({ act, expected }) => {
  const check = startCheck();
  await act(check);
  await check.clock.advance(DO_OR_ASK_TIMEOUT_MS);
  expect(await check.outcome).toMatchObject(expected);
  expect(check.params.signal?.aborted).toBe(true);
  expect(check.clock.waiting).toBe(0);
});

test("sends only the start of the words, without web search", () => {
  expect(startCheck().params).toMatchObject({
    prompt: { id: "talk.do-or-ask", input: { words: "a".repeat(500) } },
    feature: "intent",
    webSearch: false,
    turnId: "t1",
  });
});

test("calls nothing for a cancelled turn, and survives a provider that throws", async () => {
  const stream = vi.fn(() => {
    throw new Error("no key");
  });
  const provider = { stream };
  const cancelled = await decideDoOrAsk("bin it", { provider, signal: AbortSignal.abort() });
  expect([cancelled.why, stream.mock.calls]).toEqual(["aborted", []]);
  expect((await decideDoOrAsk("bin it", { provider })).why).toBe("error");
});

test("a DO on a purchase becomes its search", () => {
  const rules = { intent: "general", confidence: 0.4, reason: "fallback" } as const;
  expect(doOrAskIntent(rules, "do", "buy a red kettle")).toMatchObject({
    intent: "task",
    regexIntent: "general",
    task: expect.stringMatching(/^Look for a red kettle/),
    consequential: false,
  });
  expect(doOrAskIntent(rules, "ask", "buy a red kettle")).toBe(rules);
});
