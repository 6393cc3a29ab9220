/*
 * Drives the metered lanes, and the token minting built on them, against a fake `fetch`, so no
 * request leaves the process. `answering` wires a real client to one fixed response. A test then
 * checks two sides: what the lane made of the response, and what `sent` recorded of the request.
 * Pause listeners and the voice-token pause outlive a single gateway object, so the tests that
 * touch them unsubscribe or move their own clock past the pause.
 */
import { expect, test, vi } from "vitest";
import { createGatewayClient } from "./client.ts";
import { GatewayError, isTransient } from "./errors.ts";
import { createMeteredLanes, encodeTerms, onComputerLanePaused } from "./lanes.ts";
import { mintVoiceToken } from "./voice-token.ts";

interface Sent {
  query: Record<string, string>;
  headers: Headers;
  body: unknown;
}

/** A gateway that returns one fixed response and records the requests. */
function answering(answer: { status?: number; body?: unknown; headers?: Record<string, string> }) {
  const sent: Sent[] = [];
  const gateway = createGatewayClient({
    config: {
      apiOrigin: "http://127.0.0.1",
      stagingGate: null,
      clientVersion: "1",
      platform: null,
    },
    getAccessToken: async () => "token",
    jitterMs: () => 0,
    fetch: async (address, init) => {
      const { body = null } = init ?? {};
      sent.push({
        query: Object.fromEntries(new URL(address).searchParams),
        headers: new Headers(init?.headers),
        body: typeof body === "string" ? JSON.parse(body) : body,
      });
      const { status = 200, headers = {} } = answer;
      const { body: answered = {} } = answer;
      // A stream goes to `Response` as it is, so that it can fail while being read; other values
      // are serialised first.
      const isWhole = !(answered instanceof ReadableStream);
      // `Response` throws if a 204 is given a body, even an empty string.
      return new Response(status === 204 ? null : isWhole ? JSON.stringify(answered) : answered, {
        status,
        headers,
      });
    },
  });
  return { gateway, lanes: createMeteredLanes(gateway), sent };
}

/**
 * An empty header is returned as "" because `JSON.parse` would throw on it.
 */
const decoded = (header: string): unknown =>
  header && JSON.parse(Buffer.from(header, "base64url").toString());
/**
 * The index in front keeps the names distinct; duplicates would be dropped and upset the counts.
 */
const names = (count: number, length = 8) =>
  Array.from({ length: count }, (_, at) => String(at).padEnd(length, "x"));

// In the last row a list of n names takes 48n + 1 bytes as JSON: 42 names give 2017, and the 43rd
// would give 2065, over the limit of 2048. Encoding stops there, so "a" is left out although it
// would fit.
test.each([
  { said: "cleaned, once each", terms: ["Ada\tB", "Ada  B ", "", null, "é"], sent: ["Ada B", "é"] },
  { said: "too long to be a name", terms: ["x".repeat(49)], sent: "" },
  { said: "at most a hundred", terms: names(150), sent: names(100) },
  { said: "no list at all", terms: "Ada", sent: "" },
  {
    said: "up to the first that would not fit, however short the next",
    terms: [...names(43, 45), "z".repeat(40), "a"],
    sent: names(42, 45),
  },
])("names in the header: $said", ({ terms, sent }) => {
  expect(decoded(encodeTerms(terms))).toEqual(sent);
});

const wav = new Uint8Array([1, 2]);

test("sends a recording with its lane's parameters and validates the response", async () => {
  const { lanes, sent } = answering({
    headers: { "x-stt-max-chunk-s": "45" },
    body: {
      text: "hello",
      language: "",
      duration_s: "2",
      segments: [
        { start_s: 0, end_s: 1, text: "hello", model: "x" },
        { start_s: 2, end_s: 1, text: "backwards" },
      ],
    },
  });
  const ids = { turnId: "turn", sessionId: "session", language: "de", languagePrior: "fr" };
  const talk = await lanes.transcribe({
    wav,
    kind: "talk",
    ...ids,
    deadlineMs: 1000,
    segments: true,
  });
  // The empty language and the duration sent as a string become null. The second segment is
  // dropped because it ends before it starts, and the first loses its extra `model`.
  expect(talk).toEqual({
    text: "hello",
    language: null,
    languageSource: null,
    durationS: null,
    maxChunkS: 45,
    segments: [{ start_s: 0, end_s: 1, text: "hello" }],
  });
  // Without a chosen language the prior is sent instead, and a meeting carries the session id
  // where talk carries the turn id.
  await lanes.transcribe({ wav, kind: "meeting", ...ids, language: null, deadlineMs: 300_000 });
  const requestId = expect.any(String);
  expect(sent.map(({ query }) => query)).toEqual([
    { request_id: requestId, feature: "talk-stt", turn_id: "turn", language: "de", segments: "1" },
    { request_id: requestId, feature: "meeting-stt", session_id: "session", language_prior: "fr" },
  ]);
  const deadlines = sent.map(({ headers }) => headers.get("x-ottervale-deadline-ms"));
  // 1000 is raised to the minimum and 300 000 is cut to the maximum.
  expect(deadlines).toEqual(["2500", "120000"]);
});

/**
 * Fails with a `TypeError`, not the `SyntaxError` of malformed JSON, so the lane treats it as a
 * lost connection.
 */
const lostMidway = new ReadableStream({
  start: (body) => body.error(new TypeError("terminated")),
});

test.each([
  { said: "without a text", body: { text: null }, code: "bad_response", passes: false },
  { said: "cut off by the network", body: lostMidway, code: "network_error", passes: true },
])("a transcription $said fails, and may pass later: $passes", async ({ body, code, passes }) => {
  const failure = await answering({ body })
    .lanes.transcribe({ wav, kind: "dictation" })
    .catch((error: unknown) => error);
  expect(failure).toMatchObject({ code });
  expect(isTransient(failure)).toBe(passes);
});

// A 413 counts as served because the refusal concerns the audio itself, while 429 and 503 say
// nothing about the lane.
test.each([
  { status: 204, error: "", served: true },
  { status: 400, error: "session_required", served: false },
  { status: 413, error: "payload_too_large", served: true },
  { status: 429, error: "rate_limited", served: null },
  { status: 503, error: "provider_outage", served: null },
])(
  "probing talk transcription with status $status gives $served",
  async ({ status, error, served }) => {
    expect(await answering({ status, body: { error } }).lanes.probeTalkTranscribe()).toBe(served);
  },
);

test("notifies listeners and still rejects when screen-control runs are switched off", async () => {
  const { lanes } = answering({ status: 503, body: { error: "feature_unavailable" } });
  const paused = vi.fn<() => void>();
  // The listener that throws is registered first, so the second is reached only if the error is
  // contained.
  const stop = [
    onComputerLanePaused(() => {
      throw new Error("deaf");
    }),
    onComputerLanePaused(paused),
  ];
  await expect(lanes.runs.open({ kind: "run" })).rejects.toBeInstanceOf(GatewayError);
  expect(paused).not.toHaveBeenCalled();
  await expect(lanes.runs.open({ kind: "computer" })).rejects.toBeInstanceOf(GatewayError);
  expect(paused).toHaveBeenCalledOnce();
  // The listeners are held in a module-level set and would otherwise stay for later tests.
  stop.forEach((off) => off());
});

test("requests no token for 30 s to 5 min while the speech vendor is down", async () => {
  let now = 1_000;
  // Turns a rejection into a value, so refusals and tokens are checked alike. `now` is read at
  // each call, so raising the variable moves time.
  const ask = (gateway: Parameters<typeof mintVoiceToken>[0]["gateway"]) =>
    mintVoiceToken({ gateway, now: () => now }).catch((error: unknown) => error);
  const down = (retry_after: number) =>
    answering({ status: 503, body: { error: "provider_outage", retry_after } });
  const up = answering({ body: { token: "t", token_id: "id", expires_in: 60, input: null } });

  for (const { retryAfter, pausedMs } of [
    { retryAfter: 10, pausedMs: 30_000 },
    { retryAfter: 600, pausedMs: 300_000 },
  ]) {
    await ask(down(retryAfter).gateway);
    // Leaves 12.2 s of the pause, which is reported rounded up to 13.
    now += pausedMs - 12_200;
    expect(await ask(up.gateway)).toMatchObject({ code: "provider_outage", retryAfter: 13 });
    expect(await ask(null)).toBeNull();
    expect(up.sent).toHaveLength(0);
    now += 12_200;
    expect(await ask(up.gateway)).toEqual({ token: "t", tokenId: "id", expiresIn: 60 });
    // Emptied so that the next round can again show that nothing was sent during the pause.
    up.sent.length = 0;
  }
  // A rate limit starts no pause: the next request gets its token at once.
  await ask(answering({ status: 429, body: { error: "rate_limited" } }).gateway);
  expect(await ask(up.gateway)).toMatchObject({ token: "t" });
});
