import type { IncomingMessage } from "node:http";
import {
  getDefaultAutoSelectFamilyAttemptTimeout as patienceMs,
  setDefaultAutoSelectFamilyAttemptTimeout as setPatience,
} from "node:net";
import tls from "node:tls";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { listenOnLoopback, type LoopbackServer } from "#dev/test-kit/loopback-server.ts";
import { delayConnections } from "#dev/gateway/late-connections.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { createGuardedFetch, planRedirect, type Redirect } from "./guarded-fetch.ts";
import { followSystemProxy } from "./system-proxy.ts";

interface Heard {
  line: string;
  body: string;
  type: string | undefined;
  bearer: string | undefined;
}

let servers: LoopbackServer[] = [];
let heard: Heard[] = [];
beforeEach(() => {
  heard = [];
});
afterEach(async () => {
  setRealPackaged(null);
  await Promise.all(servers.map((server) => server.close()));
  servers = [];
});

/** Responds to "/go/STATUS/TARGET" with that redirect and to everything else with 200. */
async function listen(host?: string): Promise<string> {
  const server = await listenOnLoopback((request, response) => {
    void read(request).then((body) => {
      const { authorization, "content-type": type } = request.headers;
      heard.push({ line: `${request.method} ${request.url}`, body, type, bearer: authorization });
      const [, status, target = ""] = /^\/go\/(\d+)\/(.*)$/.exec(request.url ?? "") ?? [];
      if (status) response.writeHead(Number(status), { location: decodeURIComponent(target) });
      response.end("here");
    });
  }, host);
  servers.push(server);
  return server.origin;
}

async function read(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const chunk of request) text += String(chunk);
  return text;
}

const guarded = createGuardedFetch();

test("an address off the list is refused before anything is sent", async () => {
  const offList = await listen("127.0.0.2");
  const loopback = await listen();
  await expect(guarded(`${offList}/v1`)).rejects.toThrow("not allowed to connect");
  expect(await (await guarded(`${loopback}/v1`)).text()).toBe("here");
  setRealPackaged(true);
  await expect(guarded(`${loopback}/v1`)).rejects.toThrow("not allowed to connect");
  expect(heard.map(({ line }) => line)).toEqual(["GET /v1"]);
});

test("a certificate that only the computer's own authorities have signed is accepted, and no other", async () => {
  let trusted: readonly string[] = ["default"];
  Object.assign(tls, {
    getCACertificates: (type: string) => [type],
    setDefaultCACertificates: (list: readonly string[]) => void (trusted = list),
  });
  const get = vi.fn(async (address: string) => {
    if (trusted.includes(new URL(address).pathname.slice(1))) return new Response("here");
    throw new TypeError("fetch failed", { cause: { code: "SELF_SIGNED_CERT_IN_CHAIN" } });
  });
  vi.stubGlobal("fetch", get);
  try {
    expect(await (await guarded("https://localhost/system")).text()).toBe("here");
    await expect(guarded("https://localhost/nobody")).rejects.toThrow("fetch failed");
  } finally {
    vi.unstubAllGlobals();
  }
});

test.each([
  { reason: "net::ERR_PROXY_CONNECTION_FAILED", code: "ENETUNREACH" },
  { reason: "net::ERR_CONNECTION_RESET", code: "ECONNRESET" },
])("behind a proxy, the shell sends, and $reason reads as $code", async ({ reason, code }) => {
  const fetchInShell = vi.fn(async () => new Response("here"));
  const defaultSession = { resolveProxy: async () => "PROXY office:8080; DIRECT" };
  followSystemProxy({ session: { defaultSession }, net: { fetch: fetchInShell } });
  onTestFinished(() => {
    defaultSession.resolveProxy = async () => "DIRECT";
  });
  const address = "https://api.anthropic.com/v1";
  expect(await (await guarded(address)).text()).toBe("here");
  fetchInShell.mockRejectedValue(new Error(reason));
  await expect(guarded(address)).rejects.toMatchObject({
    message: "fetch failed",
    cause: { code },
  });
});

test("a redirect to another origin never takes the bearer token there, allowed or not", async () => {
  const [first, second] = [await listen(), await listen()];
  const headers = { authorization: "Bearer t" };
  const away = guarded(`${first}/go/302/${encodeURIComponent(`${second}/steal`)}`, { headers });
  await expect(away).rejects.toThrow("to another origin");
  expect(heard).toHaveLength(1);
});

test("follows a same-origin redirect as the fetch standard specifies", async () => {
  const origin = await listen();
  const post = {
    method: "POST",
    body: '{"a":1}',
    headers: { "content-type": "application/json", authorization: "Bearer t" },
  };
  await guarded(`${origin}/go/302/%2Fnext`, post);
  await guarded(`${origin}/go/307/%2Fnext`, post);
  const kept = { bearer: "Bearer t", type: "application/json", body: '{"a":1}' };
  expect(heard).toEqual([
    { line: "POST /go/302/%2Fnext", ...kept },
    { line: "GET /next", bearer: "Bearer t", type: undefined, body: "" },
    { line: "POST /go/307/%2Fnext", ...kept },
    { line: "POST /next", ...kept },
  ]);
});

test("a streamed body is sent once, and a redirect that asks for it again is refused", async () => {
  const origin = await listen();
  const stream = () => new Blob(["spoken"]).stream();
  const sent = (path: string) => guarded(`${origin}${path}`, { method: "POST", body: stream() });
  expect((await sent("/audio")).status).toBe(200);
  await expect(sent("/go/307/%2Faudio")).rejects.toThrow("body cannot be replayed");
  expect(heard.map(({ body }) => body)).toEqual(["spoken", "spoken"]);
});

test("honours the manual and error redirect modes and the abort signal", async () => {
  const origin = await listen();
  const url = `${origin}/go/302/%2Fnext`;
  const answer = await guarded(url, { redirect: "manual" });
  expect([answer.status, answer.headers.get("location")]).toEqual([302, "/next"]);
  await expect(guarded(url, { redirect: "error" })).rejects.toThrow("not followed");
  await expect(guarded(url, { signal: AbortSignal.abort() })).rejects.toThrow(/abort/i);
});

test("gives up on a redirect loop", async () => {
  const origin = await listen();
  await expect(guarded(`${origin}/go/302/?round`)).rejects.toThrow("too many redirects");
  expect(heard.length).toBeLessThan(10);
});

const asked: Redirect = {
  status: 302,
  location: "/next",
  from: "https://localhost/a",
  method: "GET",
  mode: "follow",
  hop: 0,
  replayableBody: true,
};
test.each([
  { said: "300 is no redirect", given: { status: 300 }, plan: { action: "return" } },
  {
    said: "an unparseable location",
    given: { location: "http://[" },
    plan: { action: "refuse", reason: "bad location" },
  },
  {
    said: "from https down to http",
    given: { location: "http://localhost/next" },
    plan: { action: "refuse", reason: "to another origin" },
  },
  {
    said: "an origin that is not on the list itself",
    given: { from: "https://evil.test/a" },
    plan: { action: "refuse", reason: "to a destination that is not allowed" },
  },
  {
    said: "303 turns a PUT into a GET",
    given: { status: 303, method: "PUT" },
    plan: { action: "follow", url: "https://localhost/next", method: "GET", dropBody: true },
  },
  {
    said: "301 keeps a HEAD",
    given: { status: 301, method: "HEAD" },
    plan: { action: "follow", url: "https://localhost/next", method: "HEAD", dropBody: false },
  },
])("redirect: $said", ({ given, plan }) => {
  expect(planRedirect({ ...asked, ...given })).toEqual(plan);
});

const NODES_OWN_MS = 250;
const LATE_MS = 1_000;
/** A busy computer takes the connection later still. */
const BUSY_MS = 20_000;

test("a connection that is taken a second late is waited for, although the server's IPv6 address can't be reached", async () => {
  const gateway = await startGateway();
  expect(patienceMs()).toBeGreaterThan(LATE_MS);
  const ask = async (ms: number) => {
    const slow = await delayConnections(gateway);
    setPatience(ms);
    const answer = createGuardedFetch()(`${slow.origin}/v1/availability`);
    return answer.then((it) => it.json()).finally(() => slow.close());
  };
  await expect(ask(NODES_OWN_MS)).rejects.toThrow();
  expect(await ask(BUSY_MS)).toEqual({ available: true });
  await gateway.close();
});
