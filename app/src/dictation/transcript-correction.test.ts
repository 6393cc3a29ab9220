import { beforeEach, describe, expect, test, vi } from "vitest";
import { startGateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testModelSettings } from "#dev/fixtures/model-settings.ts";
import { createProviders, type StreamParams } from "#main/providers/index.ts";
import { recordOf } from "#main/shared/values.ts";
import {
  cleanupKeepsFidelity,
  correctTranscript,
  type CorrectionOptions,
  extractJsonObject,
  normalizeLevel,
  prewarmCleanup,
  resolveIntent,
  TIMEOUT_MS,
} from "./transcript-correction.ts";

type Answer = (call: StreamParams) => Promise<unknown>;

const SAID = "um send it to pria on monday";

let asked: StreamParams[];
beforeEach(() => {
  asked = [];
});

/** A stub model that returns `answer`. */
function model(answer: string | Answer) {
  const says: Answer =
    typeof answer === "string" ? async ({ onToken }) => onToken?.(answer) : answer;
  return {
    ready: true,
    async stream(call: StreamParams): Promise<string> {
      asked.push(call);
      await says(call);
      return "";
    },
  };
}
const correct = (said: string, answer: string | Answer, more: CorrectionOptions = {}) =>
  correctTranscript(said, { provider: model(answer), ...more });
const rewrite = { mode: "rewrite", style: "Make it formal." } as const;

describe("through the development gateway", () => {
  const words = "um tell the the caretaker i am late";
  const tidied = "Tell the caretaker I am late.";
  test.each([
    { said: "cleaned", fault: {}, text: tidied },
    { said: "unchanged when there is no response", fault: { cut: true, times: 9 }, text: words },
    { said: "unchanged on a refusal", fault: { refuse: "credits_exhausted" }, text: words },
    {
      said: "unchanged when the stream breaks off",
      fault: { after: 2, how: "cut" as const },
      text: words,
    },
    { said: "unchanged after the deadline", fault: { delayMs: 10_000 }, text: words },
  ])("words come back $said", async ({ fault, text }) => {
    const gateway = await startGateway({ paceMs: 0 });
    try {
      const { client } = await signedIn(gateway);
      const createProvider = createProviders({
        account: { status: () => ({ signedIn: true }), gateway: () => client },
        fetch,
      });
      const sessionId = crypto.randomUUID();
      await client.post("/v1/sessions", { op: "open", kind: "dictation", session_id: sessionId });
      if (Object.keys(fault).length) gateway.faults.arrange({ route: "/v1/chat", ...fault });
      const provider = createProvider(testModelSettings());
      const clock = createTestClock();
      const options = { provider, sessionId, clock };
      const corrected = correctTranscript(words, options);
      if ("delayMs" in fault) await clock.advance(TIMEOUT_MS);
      expect(await corrected).toBe(text);
      if (text !== tidied) return;
      expect(await resolveIntent(`${words}, bold that`, options)).toEqual({
        text,
        commands: [{ action: "format", format: "bold" }],
      });
    } finally {
      await gateway.close();
    }
  });
});

test.each([
  ["See you.", "Tomorrow.", "See you tomorrow.", "tomorrow."],
  ["Could you bring the.", "Keys.", "the keys?", "keys?"],
  ["So do I.", "I'm late.", "I am late.", "I am late."],
  ["See you.", "See you soon.", "See you soon.", "See you soon."],
])("behind “%s”, %j that came back as %j is %j", async (before, said, answer, text) => {
  const recentTurns = { mode: "dictation", recentTurns: [before] } as const;
  expect(await correct(said, answer, recentTurns)).toBe(text);
  const value = `Dear Ada, ${before}`;
  const fieldContext = { ok: true, value, cursor: value.length, selLength: 0 } as const;
  expect(await correct(said, answer, { mode: "dictation", fieldContext })).toBe(text);
});

test("sends the context with a cleanup", async () => {
  const text = await correct(SAID, " Send it to Priya on Monday. \n", {
    mode: "dictation",
    level: " HIGH ",
    style: { instruction: "Be brief.", formatting: "- lists" },
    fieldContext: { ok: true, value: "Dear ", cursor: 5, selLength: 0 },
    screenContext: { app: "Mail", url: "", snippets: ["Priya Nair"] },
    vocabulary: ["Priya"],
    recentTurns: ["Hello."],
    language: "en",
    sessionId: "s1",
  });
  expect(text).toBe("Send it to Priya on Monday.");
  expect(asked[0]).toMatchObject({
    feature: "cleanup",
    effort: "low",
    maxTokens: 256,
    sessionId: "s1",
    prompt: {
      id: "dictation.cleanup",
      input: {
        text: SAID,
        level: "high",
        mode: "dictation",
        vocabulary: ["Priya"],
        recentTurns: ["Hello."],
        speaker: "",
        style: { instruction: "Be brief.", formatting: "- lists" },
        language: "en",
        field: { value: "Dear ", cursor: 5 },
        screen: { app: "Mail", url: "", snippets: ["Priya Nair"] },
      },
    },
  });
});

test("tidies a sentence of a script without spaces", async () => {
  expect(await correct("明日の会議は三時からです", "明日の会議は三時からです。")).toMatch(/。$/);
});

test("routes each mode to its lane and sends an instruction only with a rewrite", async () => {
  await correct(SAID, SAID, { feature: "transcript-cleanup", speaker: "Ada" });
  await correct(SAID, SAID, rewrite);
  await correct(SAID, SAID, { mode: "rewrite", style: " " });
  expect(
    asked.map(({ feature, meterFeature, effort, prompt }) => [
      prompt?.id,
      feature,
      meterFeature,
      effort,
      prompt?.input["instruction"] ?? prompt?.input["mode"],
    ]),
  ).toEqual([
    ["dictation.cleanup", "cleanup", "transcript-cleanup", "low", ""],
    ["dictation.rewrite", "dictation-edit", undefined, undefined, "Make it formal."],
    ["dictation.cleanup", "cleanup", undefined, "low", "rewrite"],
  ]);
});

test.each([
  { why: "level none", said: SAID, more: { level: " None", ...rewrite } },
  { why: "two words", said: " thank  you ", more: {} },
  { why: "signed out", said: SAID, more: { provider: { ...model(""), ready: false } } },
])("$why: makes no call", async ({ said, more }) => {
  expect(await correct(said, "Something else.", more)).toBe(said);
  expect(asked).toEqual([]);
});

test.each([
  { lane: {}, most: 4096 },
  { lane: rewrite, most: 32_768 },
  { lane: { feature: "transcript-cleanup" }, most: 65_536 },
])("words that fill their lane of $most bytes are not sent", async ({ lane, most }) => {
  const onSkip = vi.fn(() => {
    throw new Error("told");
  });
  const bytes = (count: number) => `é é ${"x".repeat(count - 6)}`;
  expect(await correct(bytes(most), "No.", { ...lane, onSkip })).toBe(bytes(most));
  expect(onSkip.mock.calls).toEqual([["too-long"]]);
  expect(asked).toHaveLength(0);
  await correct(bytes(most - 1), "No.", { ...lane, onSkip });
  expect(asked).toHaveLength(1);
});

test("of a long text, only what stands around the cursor goes along", async () => {
  const [before, after] = ["🌳".repeat(3000) + "I will", "call you" + "है".repeat(3000)];
  const field = { ok: true, value: before + after, cursor: before.length, selLength: 0 } as const;
  await correct(SAID, SAID, { mode: "dictation", fieldContext: field });
  const { value, cursor } = recordOf(asked[0]?.prompt?.input?.["field"]);
  const near = String(value);
  expect(near.slice(0, Number(cursor))).toMatch(/I will$/);
  expect(near.slice(Number(cursor))).toMatch(/^call you/);
  expect(near).not.toMatch(/\p{Surrogate}/u); // half an emoji
  expect(Buffer.byteLength(near)).toBeLessThan(4096 - 1000);
});

test.each([
  { is: "a fifth", of: 100, length: 20, more: {}, taken: true },
  { is: "less", of: 100, length: 19, more: {}, taken: false },
  { is: "three times", of: 100, length: 300, more: {}, taken: true },
  { is: "more", of: 100, length: 301, more: {}, taken: false },
  { is: "nothing", of: 100, length: 0, more: {}, taken: false },
  { is: "a long rewrite", of: 100, length: 2000, more: rewrite, taken: true },
  { is: "a longer one", of: 300, length: 3000, more: rewrite, taken: true },
  { is: "too long a one", of: 300, length: 3001, more: rewrite, taken: false },
  { is: "an empty one", of: 300, length: 0, more: rewrite, taken: false },
])("$is: $length characters for $of", async ({ of, length, more, taken }) => {
  const said = `a b ${"c".repeat(of - 4)}`;
  const answer = "d".repeat(length);
  expect(await correct(said, answer, more)).toBe(taken ? answer : said);
});

test("never uses a truncated answer", async () => {
  const cancel = new AbortController();
  const partly: Answer = async ({ onToken }) => onToken?.("Send it to Priya");
  const capped: Answer = async (call) => {
    await partly(call);
    call.onUsage?.({ truncated: true });
  };
  const cancelled: Answer = async (call) => {
    await partly(call);
    cancel.abort(); // an open stream then ends without a failure
  };
  expect(await correct(SAID, capped)).toBe(SAID);
  expect(await correct(SAID, cancelled, { signal: cancel.signal })).toBe(SAID);
});

test("returns at the deadline even if the provider ignores the abort signal", async () => {
  const clock = createTestClock();
  const corrected = correct(SAID, () => new Promise(() => {}), { clock });
  await clock.advance(TIMEOUT_MS);
  expect(await corrected).toBe(SAID);
  await correct(SAID, SAID, { clock });
  expect(clock.waiting).toBe(0);
});

test("reports a 413 from the gateway as too long", async () => {
  const onSkip = vi.fn();
  const refused = async () => Promise.reject(Object.assign(new Error("no"), { status: 413 }));
  expect(await correct(SAID, refused, { onSkip })).toBe(SAID);
  expect(onSkip).toHaveBeenCalledWith("too-long");
});

test.each([
  {
    reply:
      'Here: ```json\n{"text": " Hi {there\\"}. ", "commands": [{"action": "newline"}]}\n``` {"text": "no"}',
    split: { text: 'Hi {there"}.', commands: [{ action: "newline" }] },
  },
  {
    reply: '{"text": "", "commands": [{"action": "undo"}]}',
    split: { text: "", commands: [{ action: "undo" }] },
  },
  {
    reply: `{"text": "Yes, send it.", "commands": [{"action": "format-disk"}, ${'{"action": "redo"},'.repeat(10)} 1]}`,
    split: { text: "Yes, send it.", commands: Array(7).fill({ action: "redo" }) },
  },
  {
    reply: '{"text": "Yes, send it.", "commands": "undo"}',
    split: { text: "Yes, send it.", commands: [] },
  },
  { reply: "I can't do that.", split: null },
  { reply: '{"text": "Yes, send it."', split: null },
  { reply: '{text: 1} {"text": "Yes, send it."}', split: null },
  { reply: '{"commands": [{"action": "undo"}]}', split: null },
  { reply: '{"text": "Send", "commands": [{"action": "explode"}]}', split: null },
  { reply: `{"text": "${"x".repeat(3 * SAID.length + 1)}"}`, split: null },
])("splits an utterance given the reply $reply", async ({ reply, split }) => {
  const intent = await resolveIntent(SAID, { provider: model(reply), style: "brief" });
  expect(intent).toEqual(split ?? { text: SAID, commands: [] });
  expect(asked[0]?.prompt).toEqual({
    id: "dictation.intent",
    input: { text: SAID, vocabulary: [], recentTurns: [], language: "", style: "brief" },
  });
});

test("a long reply of braces is read in one pass", () => {
  expect(extractJsonObject("{".repeat(200_000))).toBeNull();
});

const twelve = "a b c d e f g h i j k l";
const twenty = `${twelve} m n o p q r s t`;
test.each([
  { said: "three new words of twelve", raw: twelve, cleaned: `${twelve} 1 2 3`, keeps: true },
  { said: "four", raw: twelve, cleaned: `${twelve} 1 2 3 4`, keeps: false },
  { said: "five of twenty", raw: twenty, cleaned: `${twenty} 1 2 3 4 5`, keeps: true },
  { said: "six", raw: twenty, cleaned: `${twenty} 1 2 3 4 5 6`, keeps: false },
  { said: "words repeated", raw: twelve, cleaned: "a ".repeat(23), keeps: false },
  { said: "a name misheard", raw: "its pria hear", cleaned: "It's Priya here.", keeps: true },
  {
    said: "typographic apostrophes",
    raw: "i don't think it's what we've said or they'll do",
    cleaned: "I don’t think it’s what we’ve said, or they’ll do.",
    keeps: true,
  },
  { said: "another script", raw: "привет мир", cleaned: "Привет, мир!", keeps: true },
])("fidelity: $said", ({ raw, cleaned, keeps }) => {
  expect(cleanupKeepsFidelity(raw, cleaned)).toBe(keeps);
});

test("prewarms with the prompt that the next call will use", () => {
  const prewarm = vi.fn(() => true);
  const provider = { ready: true, prewarm };
  expect(prewarmCleanup(provider, { level: "none" })).toBe(false);
  expect(prewarmCleanup({ ready: true }, {})).toBe(false);
  expect(prewarmCleanup(provider, { level: "none", intent: true })).toBe(true);
  expect(prewarmCleanup(provider, { level: "light" })).toBe(true);
  expect(prewarm.mock.calls).toMatchObject([
    [{ prompt: { id: "dictation.intent", input: { text: "" } }, feature: "cleanup" }],
    [{ prompt: { id: "dictation.cleanup", input: { text: "", level: "light" } }, effort: "low" }],
  ]);
});

test("an unknown level falls back to the default", () => {
  expect(["Light ", "max", null].map(normalizeLevel)).toEqual(["light", "medium", "medium"]);
});
