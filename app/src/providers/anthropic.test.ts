import { expect, test, vi } from "vitest";
import { testModelSettings } from "#dev/fixtures/model-settings.ts";
import { thinkingOf, toMessages, toSystemBlocks, TRUNCATION_MARK } from "./anthropic.ts";
import { toText } from "#main/shared/values.ts";
import { createProviders, type StreamParams } from "./index.ts";
import { HAIKU_5_5, OPUS_4_7, OPUS_5, OPUS_5_5 } from "./models/catalogue.ts";

const segment = (cacheable: boolean, stable = false) => ({ text: "words", cacheable, stable });

test.each([
  {
    said: "the stable head and the whole",
    segments: [segment(true, true), segment(true)],
    marks: [0, 1],
  },
  { said: "one that is both", segments: [segment(true), segment(true, true)], marks: [1] },
  {
    said: "only up to the last cacheable segment",
    segments: [segment(true, true), segment(false)],
    marks: [0],
  },
  { said: "nothing that is not cacheable", segments: [segment(false, true)], marks: [] },
])("the service caches $said", ({ segments, marks }) => {
  const blocks = toSystemBlocks(segments);
  expect(blocks.flatMap((block, i) => (block.cache_control ? [i] : []))).toEqual(marks);
});

test("attaches a supported image to the last user message only", () => {
  const ask = { role: "user", text: "What is this?" } as const;
  const reply = { role: "assistant", text: "A chart." } as const;
  const png = "data:image/png;base64,AAAA";
  const [first, second, last] = toMessages([ask, reply, ask], png);
  expect([first?.content, second?.content]).toEqual(["What is this?", "A chart."]);
  expect(last?.content).toEqual([
    { type: "image", source: { type: "base64", media_type: "image/png", data: "AAAA" } },
    { type: "text", text: "What is this?" },
  ]);
  expect(toMessages([ask, reply], png)[1]?.content).toBe("A chart.");
  expect(toMessages([ask], "data:image/bmp;base64,AAAA")[0]?.content).toHaveLength(1);
  const own = [{ type: "text", text: "mine" }] as const;
  expect(toMessages([{ role: "user", content: own }], png)[0]?.content).toEqual(own);
});

test.each([
  { said: "a named effort thinks", model: OPUS_5, named: "high", is: ["adaptive", "high", true] },
  {
    said: "a quick model answers at once",
    model: OPUS_5,
    named: null,
    is: ["disabled", "low", false],
  },
  {
    said: "an always-thinking model gets a larger token cap",
    model: OPUS_5_5,
    named: null,
    is: ["adaptive", "low", true],
  },
  {
    said: "another keeps its thinking",
    model: OPUS_4_7,
    named: null,
    is: ["adaptive", "low", false],
  },
  {
    said: "the small model cleans dictation without thinking",
    model: HAIKU_5_5,
    named: "low",
    feature: "cleanup",
    is: ["disabled", "low", false],
  },
  {
    said: "it thinks where another lane names an effort",
    model: HAIKU_5_5,
    named: "low",
    is: ["adaptive", "low", true],
  },
  {
    said: "an old one takes neither",
    model: "claude-3",
    named: "high",
    is: [undefined, undefined, false],
  },
])("$said", ({ model, named, feature, is }) => {
  const { thinking, output_config: output, thinks } = thinkingOf(model, named, feature);
  expect([thinking?.type, output?.effort, thinks]).toEqual(is);
});

/** A service that streams `blocks` and stops for `reason`. */
function service(blocks: object[], reason = "end_turn", details: object | null = null) {
  const usage = { input_tokens: 7, output_tokens: 3, cache_read_input_tokens: 5 };
  const message = {
    id: "m",
    type: "message",
    role: "assistant",
    model: OPUS_5,
    content: [],
    usage,
  };
  const events = [
    { type: "message_start", message },
    ...blocks.flatMap((block, index) => [
      "text" in block
        ? { type: "content_block_start", index, content_block: { type: "text", text: "" } }
        : { type: "content_block_start", index, content_block: block },
      ...("text" in block
        ? [{ type: "content_block_delta", index, delta: { type: "text_delta", text: block.text } }]
        : []),
      { type: "content_block_stop", index },
    ]),
    { type: "message_delta", delta: { stop_reason: reason, stop_details: details }, usage },
    { type: "message_stop" },
  ];
  const text = events.map((event) => `event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`);
  const headers = { "content-type": "text/event-stream" };
  const fetch = vi.fn(async (_address: string | URL, _request?: RequestInit) => {
    return new Response(text.join(""), { headers });
  });
  const settings = testModelSettings({ provider: "anthropic", apiKeys: { anthropic: "sk-1" } });
  const account = { status: () => ({ signedIn: false }), gateway: () => null };
  const handle = createProviders({ account, fetch, env: {} })(settings);
  const ask = (more: Partial<StreamParams> = {}) =>
    handle.stream({ messages: [{ role: "user", text: "Why?" }], ...more });
  const sent = (): unknown => JSON.parse(toText(fetch.mock.calls[0]?.[1]?.body));
  return { fetch, handle, ask, sent };
}

test("streams an answer through the guarded fetch, and reports its lookups once", async () => {
  const lookup = { type: "server_tool_use", id: "s1", name: "web_search", input: { query: "sky" } };
  const { fetch, ask, sent } = service([{ text: "Because" }, lookup, lookup, { text: " of air." }]);
  const onToken = vi.fn<(text: string) => void>();
  const onUsage = vi.fn<NonNullable<StreamParams["onUsage"]>>();
  const answer = await ask({
    feature: "ask",
    effort: "high",
    system: "Be brief.",
    onToken,
    onUsage,
  });
  expect(answer).toBe("Because of air.");
  expect(onToken.mock.calls.flat()).toEqual(["Because", " of air."]);
  expect(onUsage.mock.calls.map(([report]) => report)).toEqual([
    { searches: [{ tool: "web_search", query: "sky" }] },
    { model: OPUS_5, inputTokens: 7, outputTokens: 3, cacheReadTokens: 5, cacheWriteTokens: 0 },
  ]);
  expect(String(fetch.mock.calls[0]?.[0])).toBe("https://api.anthropic.com/v1/messages");
  expect(sent()).toMatchObject({
    max_tokens: 16_000,
    output_config: { effort: "high" },
    system: [{ text: "Be brief.", cache_control: { type: "ephemeral" } }],
    tools: [{ name: "web_search" }, { name: "web_fetch" }],
  });
});

test("flags a truncated answer, distinguishes a refusal, and keeps a failure's status", async () => {
  expect(await service([{ text: "Half" }], "max_tokens").ask()).toBe(`Half${TRUNCATION_MARK}`);
  const refused = service([], "refusal", { type: "refusal", category: "cyber" }).ask();
  await expect(refused).rejects.toMatchObject({ cause: { refusalCategory: "cyber" } });
  const busy = service([]);
  const error = { type: "error", error: { type: "overloaded_error", message: "Overloaded" } };
  busy.fetch.mockResolvedValue(Response.json(error, { status: 529 }));
  await expect(busy.ask()).rejects.toMatchObject({ status: 529 });
  expect(busy.fetch).toHaveBeenCalledOnce();
});

test("a cancel ends the stream, and no further token arrives", async () => {
  const { ask } = service([{ text: "One" }, { text: "Two" }]);
  const cut = new AbortController();
  const onToken = vi.fn<(text: string) => void>(() => cut.abort());
  await expect(ask({ signal: cut.signal, onToken })).rejects.toMatchObject({ name: "AbortError" });
  expect(onToken).toHaveBeenCalledOnce();
});
