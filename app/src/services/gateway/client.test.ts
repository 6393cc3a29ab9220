/*
 * Runs the gateway client against a real HTTP server on the loopback address and checks what
 * arrives there as well as what the caller gets. `serve` queues the answers and records each
 * request, and `client` supplies default dependencies that a test can override. Cases that a
 * server can't easily produce, such as a reset connection or a body that breaks off, replace
 * `fetch` instead.
 */
import { createServer, type IncomingHttpHeaders, type Server } from "node:http";
import { text } from "node:stream/consumers";
import { afterEach, expect, test, vi } from "vitest";
import { createGatewayClient, type GatewayClientDeps } from "./client.ts";
import type { GatewayError } from "./errors.ts";

interface Seen {
  method: string | undefined;
  url: string | undefined;
  headers: IncomingHttpHeaders;
  body: string;
}
type Answer = { status: number; body?: unknown };

const servers: Server[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing over its servers, so none carries over to the next
  // test. Kept-alive connections are cut, as they could otherwise hold a closing server open.
  for (const server of servers.splice(0)) server.close().closeAllConnections();
});

/** A gateway that returns these responses in order and records the requests. */
async function serve(...answers: Answer[]) {
  const seen: Seen[] = [];
  const server = createServer((request, response) => {
    const { method, url, headers } = request;
    // The whole request body is read before answering, so `seen` is complete by the time the
    // caller has its response.
    void text(request).then((asked) => {
      seen.push({ method, url, headers, body: asked });
      // Once the queue is empty, every further request gets a 500 without a body.
      const { status, body } = answers.shift() ?? { status: 500 };
      response.writeHead(status).end(body === undefined ? undefined : JSON.stringify(body));
    });
  });
  servers.push(server);
  // Port 0 lets the system choose a free port, which is then read back from the address.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const address = server.address();
  const port = typeof address === "object" && address ? address.port : 0;
  return { seen, apiOrigin: `http://127.0.0.1:${port}` };
}

function client(apiOrigin: string, deps: Partial<GatewayClientDeps> = {}) {
  return createGatewayClient({
    config: { apiOrigin, stagingGate: null, clientVersion: "1.2.3", platform: "darwin" },
    // The token shows which path was taken: "new" is handed out only for a forced refresh.
    getAccessToken: async ({ forceRefresh }) => (forceRefresh ? "new" : "old"),
    fetch,
    jitterMs: () => 0,
    ...deps,
  });
}

const ok = { status: 200, body: { fine: true } };
const expired = { status: 401, body: { error: "token_expired", message: "Renew it." } };
const busy = { status: 503, body: { error: "service_unavailable" } };

// `tokens` lists the bearer token expected on each request, so its length is also the expected
// number of requests. Failing cases keep a spare `ok` in the queue: one retry too many would
// succeed and fail the test. In the longest case a 401 leads to a refresh and a 503 to a repeat,
// which gives old, new, new.
test.each([
  {
    said: "retries a GET after a 503",
    method: "GET",
    answers: [busy, ok],
    tokens: ["old", "old"],
  },
  {
    said: "retries a GET only once",
    method: "GET",
    answers: [busy, busy, ok],
    tokens: ["old", "old"],
    fails: "service_unavailable",
  },
  {
    said: "does not retry a POST",
    method: "POST",
    answers: [busy, ok],
    tokens: ["old"],
    fails: "service_unavailable",
  },
  {
    said: "an expired token is renewed",
    method: "POST",
    answers: [expired, ok],
    tokens: ["old", "new"],
  },
  {
    said: "renews a token only once",
    method: "GET",
    answers: [expired, expired, ok],
    tokens: ["old", "new"],
    fails: "token_expired",
  },
  {
    said: "three attempts at most, the new token kept",
    method: "GET",
    answers: [expired, busy, ok],
    tokens: ["old", "new", "new"],
  },
  {
    said: "leaves a 429 to the caller",
    method: "GET",
    answers: [{ status: 429 }, ok],
    tokens: ["old"],
    fails: "http_429",
  },
])("$said ($method)", async ({ method, answers, tokens, fails }) => {
  const { seen, apiOrigin } = await serve(...answers);
  const ids: string[] = [];
  const call = client(apiOrigin).send("/v1/usage", {
    method,
    // The query is a function so that it can carry the id of the attempt being sent. A null value
    // must not appear in the URL.
    query: ({ requestId }) => {
      ids.push(requestId);
      return { request_id: requestId, left_out: null };
    },
  });
  if (fails) await expect(call).rejects.toMatchObject({ name: "GatewayError", code: fails });
  else await expect(call).resolves.toEqual({ fine: true });
  expect(seen.map((it) => it.headers.authorization)).toEqual(tokens.map((it) => `Bearer ${it}`));
  expect(seen.map((it) => it.url)).toEqual(ids.map((id) => `/v1/usage?request_id=${id}`));
  // The ids are all different, so a retry gets a new one instead of repeating the first.
  expect(new Set(ids).size).toBe(tokens.length);
});

test("rejects with the first refusal when the refresh finds no session", async () => {
  const { seen, apiOrigin } = await serve(expired, ok);
  // The refresh yields null, so there is nothing to retry with, and the caller must get the
  // original 401 with its message.
  const getAccessToken = async ({ forceRefresh = false }) => (forceRefresh ? null : "old");
  await expect(client(apiOrigin, { getAccessToken }).get("/x")).rejects.toMatchObject({
    status: 401,
    message: "Renew it.",
    action: "sign-in",
  });
  expect(seen).toHaveLength(1);
});

test("sends nothing when signed out or given a reserved header", async () => {
  const { seen, apiOrigin } = await serve(ok);
  const signedOut = client(apiOrigin, { getAccessToken: async () => null });
  await expect(signedOut.get("/x")).rejects.toMatchObject({ code: "auth_required" });
  // Reserved names are refused in any letter case, and so is a value with a line break. The queued
  // `ok` would let a request through, so the empty `seen` at the end proves that none was sent.
  for (const headers of [
    { authorization: "x" },
    { "X-Ottervale-Client": "x" },
    { "x-ottervale-diag": "1" },
    { "x-ottervale-note": "a\nb" },
  ]) {
    await expect(client(apiOrigin).get("/x", { headers })).rejects.toThrow(TypeError);
  }
  expect(seen).toEqual([]);
});

test("sends its headers, and only to the gateway's origin whatever the path", async () => {
  const { seen, apiOrigin } = await serve(ok, { status: 204 });
  const caller = client(apiOrigin);
  // Resolved as a URL reference, a path with two leading slashes would name another host. It must
  // arrive at this server with one slash.
  await caller.post(
    "//elsewhere.example/x",
    { a: 1 },
    { headers: { "X-Ottervale-Deadline-Ms": 2500 } },
  );
  expect(seen[0]).toMatchObject({
    method: "POST",
    url: "/elsewhere.example/x",
    body: '{"a":1}',
    headers: {
      "x-ottervale-client": "Ottervale/1.2.3",
      "x-ottervale-platform": "darwin",
      "x-ottervale-deadline-ms": "2500",
      "content-type": "application/json",
    },
  });
  // Raw bytes go out as an octet stream instead of JSON. The empty 204 resolves to null, and
  // `auth: false` leaves out the bearer token.
  const wav = new Uint8Array([82, 73]);
  await expect(caller.send("/x", { body: wav, auth: false })).resolves.toBeNull();
  expect(seen[1]?.headers).toMatchObject({ "content-type": "application/octet-stream" });
  expect(seen[1]?.headers.authorization).toBeUndefined();
});

test("reports an outdated client to the caller and to the updater", async () => {
  const { apiOrigin } = await serve({
    status: 426,
    body: { error: "client_update_required", min_client: "2.0.0" },
  });
  // The callback throws on purpose: the caller must still get the refusal itself, not this error.
  const onUpdateRequired = vi.fn<(refusal: GatewayError) => void>(() => {
    throw new Error("no updater");
  });
  await expect(client(apiOrigin, { onUpdateRequired }).get("/x")).rejects.toMatchObject({
    action: "update",
  });
  expect(onUpdateRequired.mock.calls).toMatchObject([[{ minClient: "2.0.0" }]]);
});

test("a failure says whether the request may have been sent; an abort passes through unchanged", async () => {
  const { apiOrigin } = await serve();
  // The server is started just to obtain a port and then closed, so connecting to it is refused.
  // That failure has the stage "connect", because no request can have left.
  const nobody = new URL(apiOrigin);
  servers.splice(0).forEach((server) => server.close().closeAllConnections());
  await expect(client(nobody.origin).get("/x")).rejects.toMatchObject({
    status: 0,
    code: "network_error",
    stage: "connect",
    action: "retry",
  });
  const cut = async () => {
    // After a reset the request may already have reached the gateway, so the stage is "unknown".
    throw new TypeError("fetch failed", {
      cause: Object.assign(new Error("cut"), { code: "ECONNRESET" }),
    });
  };
  await expect(client(apiOrigin, { fetch: cut }).get("/x")).rejects.toMatchObject({
    stage: "unknown",
  });
  const lostMidway = new ReadableStream({
    start: (body) => body.error(new TypeError("terminated")),
  });
  // Both answers have status 200, but one breaks off while it is read and the other is HTML
  // instead of JSON. Each counts as a lost response, not as a result.
  const loginPage = { headers: { "content-type": "text/html; charset=utf-8" } };
  for (const answer of [new Response(lostMidway), new Response("<html>", loginPage)]) {
    await expect(client(apiOrigin, { fetch: async () => answer }).get("/x")).rejects.toMatchObject({
      code: "network_error",
      stage: "unknown",
    });
  }
  const reason = new Error("the user stopped");
  const signal = AbortSignal.abort(reason);
  // `toBe` demands the very same object, so the abort reason must not be wrapped in a
  // `GatewayError`.
  await expect(client(apiOrigin).get("/x", { signal })).rejects.toBe(reason);
});
