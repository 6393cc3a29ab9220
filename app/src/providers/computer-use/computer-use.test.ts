/*
 * Follows screen control from the choice of a transport to the reply of a finished step. The first
 * tests cover availability and its pause, the middle ones the request body, the cache marks and
 * the named texts, and the last ones run whole steps through either transport. Those steps talk to
 * local `post` and `fetch` functions, so the tests can inspect what would have been sent. The
 * fixtures `result`, `step` and `click` are shared, so changing a text such as "Done." alters
 * several expectations.
 */
import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ScreenControlMessage } from "#main/services/gateway/wire.ts";
import { toText } from "#main/shared/values.ts";
import { apiError, computerUseAvailability, createScreenControl } from "./index.ts";
import { partsOf } from "./named-parts.ts";
import { buildComputerPayload, SCREEN_CONTROL, withResultBreakpoints } from "./payload.ts";

// A row without `key` gets "sk", so the empty key in the fourth row is what leads to "no-api-key".
// The third row has a key and is still turned down, because an installed app never uses the
// developer's own key.
test.each([
  { provider: "managed", isPackaged: true, is: { transport: "gateway" } },
  { provider: "anthropic", isPackaged: false, is: { transport: "api" } },
  { provider: "anthropic", isPackaged: true, is: { reason: "provider-unsupported" } },
  { provider: "anthropic", isPackaged: false, key: "", is: { reason: "no-api-key" } },
  { provider: "claude-code", isPackaged: false, is: { reason: "cli-cannot-computer-use" } },
  { provider: "mock", isPackaged: false, is: { reason: "provider-unsupported" } },
])("$provider, installed: $isPackaged", ({ provider, isPackaged, key = "sk", is }) => {
  const settings = { apiKeys: { anthropic: key } };
  expect(computerUseAvailability(provider, settings, { isPackaged })).toMatchObject(is);
});

test("a lane that the gateway closed is offered again after a while", async () => {
  const clock = createTestClock();
  // The real listener replaces this placeholder while createScreenControl runs, since it
  // subscribes at once. Calling `pause` afterwards therefore acts as the gateway closing the lane.
  let pause = () => {};
  const control = createScreenControl({ clock, onPaused: (listener) => (pause = listener) });
  const available = () => control.availability("managed", { apiKeys: {} }).available;
  expect(available()).toBe(true);
  pause();
  expect(available()).toBe(false);
  // One hour is well past the ten-minute pause, so the test doesn't depend on the exact length.
  await clock.advance(3_600_000);
  expect(available()).toBe(true);
});

const result = (id: string): ScreenControlMessage => ({
  role: "user",
  content: [
    { type: "tool_result", tool_use_id: id, content: "Done." },
    { type: "text", text: id },
  ],
});

test("the latest results are marked for the cache, on copies", () => {
  const messages = [
    { role: "user", content: "Go" } as const,
    result("a"),
    result("b"),
    result("c"),
  ];
  // A deep copy is needed here: comparing against the same objects would pass even if marking had
  // changed them.
  const before = structuredClone(messages);
  const marks = withResultBreakpoints(messages, 2).map(({ content }) =>
    typeof content === "string" ? [] : content.map((part) => "cache_control" in part),
  );
  // With a limit of 2, only "b" and "c" are marked, each on its last part. "Go" is a plain string
  // without parts and gives the empty list.
  expect(marks).toEqual([[], [false, false], [false, true], [false, true]]);
  expect(messages).toEqual(before);
});

describe("a step's body", () => {
  const body = (more: object = {}) =>
    buildComputerPayload({ messages: [], members: ["left_click", "open"], ...more });

  test("offers the enabled tools and nothing else", () => {
    const [set, open] = body({ platform: "win32" }).tools ?? [];
    const configs = set && "configs" in set ? Object.entries(set.configs ?? {}) : [];
    // "open" is missing from this list because it is a tool of its own, the second entry of
    // `tools`, and not a switch within the toolset.
    expect(configs.filter(([, config]) => config?.enabled).map(([name]) => name)).toEqual([
      "left_click",
    ]);
    expect(configs).toHaveLength(17);
    expect(JSON.stringify(open)).toContain("Start menu");
    // Without members the toolset is still sent, so the list has one entry and not none.
    expect(body({ members: [] }).tools).toHaveLength(1);
  });

  test("uses the route's defaults for unknown values", () => {
    // Each value here is one that the route doesn't know. Note `stream`: "yes" turns into false,
    // while leaving it out, as checked below, gives true.
    expect(
      body({ effort: "max", display: "anything", mismatch: "anything", stream: "yes" }),
    ).toMatchObject({
      stream: false,
      output_config: { effort: SCREEN_CONTROL.effort },
      thinking: { display: "updates", block_binding: { prefix_mismatch_behavior: "drop_block" } },
    });
    expect(body({ maxTokens: 1 }).max_tokens).toBe(SCREEN_CONTROL.maxTokens.least);
    expect(body().stream).toBe(true);
    expect(body()).not.toHaveProperty("context_management");
    expect(body({ context: "clear" }).context_management?.edits).toHaveLength(1);
  });
});

test("sends the app's own texts by name and the model's turns unchanged", () => {
  // Recognises the text "Done." whoever wrote it, so the expectations below show that partsOf
  // itself decides which messages may be replaced.
  const said = (text: string) => (text === "Done." ? ["done"] : null);
  const prompt = { type: "prompt", id: "cu.text", input: { said: ["done"] } };
  const turn: ScreenControlMessage = {
    role: "assistant",
    content: [{ type: "text", text: "Done." }],
  };
  const set: ScreenControlMessage = {
    role: "system",
    content: "Done.",
    output_config: { effort: "low" },
  };
  const [first, second, ...rest] = partsOf(
    [result("a"), { role: "system", content: "Done." }, turn, set],
    said,
  );
  expect(first?.content).toMatchObject([{ tool_use_id: "a", content: [prompt] }, { text: "a" }]);
  expect(second?.content).toEqual([prompt]);
  // Both messages contain "Done." and still pass through untouched: one is the model's own turn,
  // the other a system message that carries `output_config`.
  expect(rest).toEqual([turn, set]);
});

const step = { runId: "run", messages: [result("a")], members: ["left_click"] };
const click = {
  type: "tool_use",
  id: "t",
  name: "left_click",
  input: { coordinate: [1, 2] },
  toolset_name: "computer",
};

test("a gateway step sends named texts and returns the model's whole turn", async () => {
  const sent: unknown[] = [];
  const post = async (_path: string, body: unknown) => {
    // The gateway client accepts a function as the body and calls it with the request's id. Doing
    // the same here is what puts "r" into `request_id`.
    sent.push(typeof body === "function" ? body({ requestId: "r" }) : body);
    return {
      content: [click, { type: "unheard-of" }],
      stop: "tool_use",
      usage: { input_tokens: 9 },
    };
  };
  const control = createScreenControl({ said: () => (text) => text === "Done." || null });
  const reply = await control.step(step, {
    computerUse: { available: true, transport: "gateway" },
    // A step must use `post`. If it streamed instead, this rejection would fail the test.
    gateway: () => ({ post, stream: () => Promise.reject(new Error("not asked")) }),
    apiKey: "",
    fetch,
  });
  // toMatchObject compares the length of arrays, so this also proves that the part of type
  // "unheard-of" was dropped.
  expect(reply).toMatchObject({ content: [click], stop: "tool_use", usage: { input_tokens: 9 } });
  expect(sent).toMatchObject([
    { request_id: "r", run_id: "run", prompt: "cu.step", members: ["left_click"] },
  ]);
  expect(JSON.stringify(sent)).toContain("cu.text");
});

test("a step with the developer's key calls the vendor and classifies its failures", async () => {
  const answer = {
    content: [click],
    stop_reason: "tool_use",
    usage: { cache_read_input_tokens: 4 },
  };
  // Builds a new response for each call, because the body of a Response can be read only once.
  const ask = vi.fn(async (_address: string | URL, _request?: RequestInit) =>
    Response.json(answer),
  );
  const transport = {
    computerUse: { available: true, transport: "api" },
    gateway: () => null,
    apiKey: "sk",
    fetch: ask,
  } as const;
  const control = createScreenControl({});
  expect(await control.step(step, transport)).toMatchObject({
    content: [click],
    stop: "tool_use",
    usage: { cache_read_tokens: 4 },
  });
  expect(JSON.parse(toText(ask.mock.calls[0]?.[1]?.body))).toMatchObject({ stream: false });
  ask.mockResolvedValue(
    Response.json({ error: { type: "rate_limit_error", message: "Slow down" } }, { status: 429 }),
  );
  await expect(control.step(step, transport)).rejects.toMatchObject({
    status: 429,
    code: "rate_limit_error",
    message: "Slow down",
  });
  // Without a type or message from the service, both the code and the text are made from the
  // status.
  expect(apiError(500)).toMatchObject({
    code: "http_500",
    message: "The model service answered 500.",
  });
});
