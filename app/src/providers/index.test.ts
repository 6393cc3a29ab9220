/*
 * Exercises createProviders from settings to outgoing call, with the account, gateway, streamers
 * and coding tool replaced by stubs. The gateway stub records the body it is given and then either
 * throws the prepared refusal or returns a short stream. Tests steer it through three shared
 * variables, which are reset before each test. The cases cover the choice of provider, the route
 * of a turn, errors, local prompt assembly and prewarming.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { testModelSettings as settings } from "#dev/fixtures/model-settings.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { createProviders, type ProvidersDeps, type StreamParams } from "./index.ts";

let signedIn: boolean;
let sent: Record<string, unknown> | null;
let refusal: GatewayError | null;
const gateway: Pick<GatewayClient, "stream" | "post"> = {
  async stream(_path, body) {
    // The body may be a function that needs the request's id. It is recorded before any refusal is
    // thrown, so a refused call can be inspected too.
    sent = { ...(typeof body === "function" ? body({ requestId: "r" }) : body) };
    if (refusal) throw refusal;
    return new Response('data: {"type":"token","text":"Yes."}\ndata: {"type":"done"}\n');
  },
  post: async () => null,
};

/**
 * Whatever a test passes replaces the default whole: a `streamers` map given here also removes the
 * built-in ones.
 */
const providers = (over: Partial<ProvidersDeps> = {}) =>
  createProviders({
    account: { status: () => ({ signedIn }), gateway: () => gateway },
    fetch,
    env: {},
    ...over,
  });

beforeEach(() => {
  signedIn = true;
  sent = refusal = null;
});
// The override outlives a test. If it stayed true, later tests would be sent to the gateway
// whatever provider their settings name.
afterEach(() => setRealPackaged(null));

test("a packaged build uses only the gateway, and only while signed in", () => {
  setRealPackaged(true);
  // Both the mock variable and an own key are present, to show that a packaged build ignores them.
  const mocked = providers({ env: { QRX_MOCK_PROVIDER: "1" } });
  const handle = mocked(settings({ provider: "anthropic", apiKeys: { anthropic: "sk" } }));
  expect(handle).toMatchObject({ provider: "managed", ready: true, billsOperator: true });
  signedIn = false;
  // Readiness is fixed when a handle is created, so signing out shows only on a new handle, not on
  // the one above.
  expect(mocked(settings()).ready).toBe(false);
});

test("the forced mock answers whatever the settings say, a gateway prompt too", async () => {
  const handle = providers({ env: { QRX_MOCK_PROVIDER: "1" } })(settings());
  const onToken = vi.fn<(text: string) => void>();
  const prompt = { id: "answer.moxel", input: {} } as const;
  const answer = await handle.stream({ feature: "moxel", prompt, onToken });
  expect(answer).toContain("[SHAPE:circle:400,300;480,300:Send button]");
  expect(onToken.mock.calls.flat().join("")).toBe(answer);
  // The last piece is left out because it holds the remainder and may be shorter.
  expect(onToken.mock.calls.slice(0, -1).every(([it]) => it.length === 24)).toBe(true);
});

test.each<{ said: string; params: StreamParams; lookups?: boolean; body: object }>([
  {
    said: "a lesson without an effort still thinks",
    params: { feature: "moxel", intent: "teach", effort: null },
    body: { effort: "low", web_search: true },
  },
  {
    said: "a named effort wins",
    params: { feature: "moxel", intent: "teach", effort: "high", webSearch: false },
    body: { effort: "high", web_search: undefined },
  },
  {
    said: "no caller switches lookups on for a feature that has none",
    params: { feature: "notes", webSearch: true, maxTokens: 400 },
    body: { web_search: undefined, max_tokens: 400 },
  },
  {
    said: "nor against the user's own setting",
    params: { feature: "ask", system: "  \n" },
    lookups: false,
    body: { web_search: undefined, system: undefined },
  },
])("$said", async ({ params, lookups = true, body }) => {
  // Spread before `params`, so that a row could bring its own messages.
  const messages = [{ role: "user", text: "Hi" }] as const;
  await providers()(settings({ webSearch: lookups })).stream({ messages, ...params });
  // An expected undefined passes whether the field is absent or present without a value.
  for (const [name, value] of Object.entries(body)) expect(sent?.[name], name).toEqual(value);
});

test("a refusal keeps its message and action", async () => {
  refusal = new GatewayError(429, "rate_limited", "Too many questions.", { retryAfter: 9 });
  const failed = providers()(settings()).stream({ feature: "ask", messages: [] });
  const error: unknown = await failed.catch((it: unknown) => it);
  expect(error).toMatchObject({
    message: "Too many questions.",
    status: 429,
    statusCode: 429,
    code: "rate_limited",
    gateway: { action: "wait", retryAfter: 9 },
    cause: refusal,
  });
  // The refusal above has no minClient, and the field must then be left out rather than set to
  // undefined.
  expect(error).not.toHaveProperty("gateway.minClient");
});

test("an unsupported vendor is never ready, and the error names it", async () => {
  // The key and the model are both there, so only the lack of a streamer keeps this handle from
  // being ready.
  const handle = providers()(settings({ provider: "openai", apiKeys: { openai: "sk" } }));
  expect(handle).toMatchObject({ model: "gpt-4.1-mini", ready: false });
  await expect(handle.stream({})).rejects.toThrow("Unknown provider: openai");
});

const devPrompts = {
  assemble: (id: string, input: object) => ({
    system: `system of ${id}`,
    user: `user of ${JSON.stringify(input)}`,
    session: { system: "kept", turn: "turn ", note: " note" },
  }),
};

test("without the gateway, assembles a named prompt locally or explains why it cannot", async () => {
  const call = vi.fn(async () => "");
  const streamers = new Map([["anthropic", call]]);
  const own = settings({ provider: "anthropic", apiKeys: { anthropic: "sk" } });
  const ask = {
    feature: "ask",
    prompt: { id: "answer.ask", input: { request: "Hi" } },
    sessionTurnExtra: "extra",
  } as const;
  // The turn's text is joined as "turn " + "extra" + " note", so the extra text lands before the
  // closing note.
  await providers({ streamers, devPromptsLoader: async () => devPrompts })(own).stream(ask);
  expect(call).toHaveBeenCalledWith(
    expect.objectContaining({
      system: [{ text: "system of answer.ask", cacheable: true }],
      messages: [{ role: "user", text: 'user of {"request":"Hi"}' }],
      sessionTurn: "turn extra note",
      apiKey: "sk",
      model: "claude-opus-5-5",
    }),
  );
  // With no loader, assembly fails before the streamer is called. That happens outside the try
  // block in `stream`, so the message arrives without being turned into a ModelError.
  await expect(providers({ streamers })(own).stream(ask)).rejects.toThrow(
    "This build reaches models only through your Ottervale account.",
  );
});

test("prewarms the coding tool with the same route as the call", async () => {
  const codingTool = {
    stream: async () => "",
    prewarmOneShot: vi.fn(() => true),
    warmUp: vi.fn((): boolean => {
      // Prewarming is optional, so a tool that throws must give false instead of failing the
      // caller.
      throw new Error("no tool");
    }),
  };
  const handle = providers({
    devPromptsLoader: async () => devPrompts,
    codingTool: () => codingTool,
  })(settings({ provider: "claude-code" }));
  const prompt = { id: "dictation.cleanup", input: {} } as const;
  // True means only that assembly has begun. The child is started in a later microtask, hence the
  // wait below.
  expect(handle.prewarm({ feature: "cleanup", prompt })).toBe(true);
  await vi.waitFor(() => expect(codingTool.prewarmOneShot).toHaveBeenCalled());
  expect(codingTool.prewarmOneShot).toHaveBeenCalledWith({
    model: "claude-haiku-5-5",
    effort: undefined,
    webSearch: false,
    cliPath: undefined,
    system: [{ text: "system of dictation.cleanup", cacheable: true }],
  });
  // With neither a session prompt nor a named prompt, this returns before it reaches the tool. The
  // single warmUp call counted below therefore comes from the next line.
  expect(handle.warmSession({ feature: "ask" })).toBe(false);
  expect(handle.warmSession({ feature: "ask", sessionSystem: "kept" })).toBe(false);
  expect(codingTool.warmUp).toHaveBeenCalledOnce();
  // These settings choose another provider, so the coding tool is not even looked up.
  expect(providers({ codingTool: () => codingTool })(settings()).prewarm({ prompt })).toBe(false);
});
