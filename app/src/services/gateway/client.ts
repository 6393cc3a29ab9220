/**
 * NAME     client: the HTTP client for all gateway calls
 * PURPOSE  Adds the headers, refreshes a refused token once, retries a GET after a 503 and types every failure.
 * SCOPE    createGatewayClient. The account session hands out the clients.
 * NOTES    At most three attempts per call. A request that may have been billed is never resent.
 */
import { randomInt, randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import { attempt } from "#main/shared/errors.ts";
import type { GatewayConfig } from "./config.ts";
import { fromResponse, GatewayError, unreachable } from "./errors.ts";

/** The guarded fetch, which reaches allowed hosts only. */
export type Fetch = (address: string, init?: RequestInit) => Promise<Response>;

/** Called for each attempt with its fresh id. */
export type Builder<T> = (attempt: { requestId: string }) => T;

type QueryValue = string | number | boolean | null | undefined;
export type Query = Readonly<Record<string, QueryValue>>;

export interface CallOptions {
  /** POST when there is a body, else GET. */
  method?: string;
  /** False sends no access token and asks for none. */
  auth?: boolean;
  query?: Query | Builder<Query>;
  json?: Builder<object>;
  /** Raw bytes, sent when there is no `json`. */
  body?: Uint8Array<ArrayBuffer>;
  contentType?: string;
  /** `x-ottervale-*` only; a null one is left out. */
  headers?: Readonly<Record<string, string | number | null | undefined>>;
  signal?: AbortSignal | undefined;
}

type PlainOptions = CallOptions & { raw?: false };
type RawOptions = CallOptions & { raw: true };
type BodyOptions = Omit<CallOptions, "method" | "json" | "body">;

export interface GatewayClient {
  /**
   * Returns the parsed JSON (null for a 204), or the Response with `raw`. Rejects with a `GatewayError` or the abort
   * reason.
   */
  send(path: string, options: RawOptions): Promise<Response>;
  send(path: string, options?: PlainOptions): Promise<unknown>;
  get(path: string, options?: Omit<CallOptions, "method">): Promise<unknown>;
  /** A plain object is sent unchanged on every attempt. */
  post(path: string, body: object | Builder<object>, options?: BodyOptions): Promise<unknown>;
  /** Resolves once the headers arrive; the body is still streaming. */
  stream(path: string, body: object | Builder<object>, options?: BodyOptions): Promise<Response>;
}

export interface GatewayClientDeps {
  config: Pick<GatewayConfig, "apiOrigin" | "stagingGate" | "clientVersion" | "platform">;
  /** `refused` is the token that was rejected. Another call may already have refreshed it. */
  getAccessToken: (options: { forceRefresh?: boolean; refused?: string }) => Promise<string | null>;
  fetch: Fetch;
  /** Delay before retrying a GET. */
  jitterMs?: () => number;
  onUpdateRequired?: (refusal: GatewayError) => void;
}

const RESERVED_HEADERS = new Set([
  "x-ottervale-client",
  "x-ottervale-platform",
  "x-ottervale-staging",
  "x-ottervale-diag",
]);

/** Error codes that mean the request was never sent. */
const NOT_SENT = new Set<unknown>([
  "ENOTFOUND",
  "EAI_AGAIN",
  "ECONNREFUSED",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "ENETDOWN",
  "UND_ERR_CONNECT_TIMEOUT",
]);
const CAUSES_READ = 4;

export function createGatewayClient(deps: GatewayClientDeps): GatewayClient {
  const { config, getAccessToken, fetch, jitterMs = () => randomInt(250, 750) } = deps;
  if (typeof fetch !== "function") {
    throw new TypeError("gateway: createGatewayClient needs the guarded fetch (deps.fetch)");
  }

  async function call(path: string, options: CallOptions): Promise<Response> {
    const { auth = true, signal } = options;
    const hasBody = options.json !== undefined || options.body !== undefined;
    const method = options.method ?? (hasBody ? "POST" : "GET");
    const callerHeaders = checkHeaders(options.headers ?? {});
    let renewed: string | null = null;
    let retried = false;

    for (;;) {
      const token = auth ? (renewed ?? (await getAccessToken({}))) : null;
      if (auth && !token) throw new GatewayError(401, "auth_required", "Sign in to continue.");
      const answer = await sendOnce(path, { ...options, method }, callerHeaders, token);
      if (answer.ok) return answer;

      const refusal = await fromResponse(answer);
      if (refusal.code === "client_update_required")
        attempt(() => deps.onUpdateRequired?.(refusal));
      const isStale = refusal.code === "invalid_token" || refusal.code === "token_expired";
      if (token && isStale && renewed === null) {
        renewed = await getAccessToken({ forceRefresh: true, refused: token });
        if (renewed) continue;
      }
      if (method !== "GET" || refusal.status !== 503 || retried) throw refusal;
      retried = true;
      await sleep(jitterMs());
      signal?.throwIfAborted();
    }
  }

  async function sendOnce(
    path: string,
    options: CallOptions & { method: string },
    callerHeaders: readonly [string, string][],
    token: string | null,
  ): Promise<Response> {
    const { method, query, json, body, contentType, signal } = options;
    const requestId = randomUUID();
    const address = addressOf(path, typeof query === "function" ? query({ requestId }) : query);
    const headers = new Headers([...callerHeaders]);
    headers.set("x-ottervale-client", `Ottervale/${config.clientVersion}`);
    if (config.platform) headers.set("x-ottervale-platform", config.platform);
    if (config.stagingGate) headers.set("x-ottervale-staging", config.stagingGate);
    if (token) headers.set("authorization", `Bearer ${token}`);
    const init: RequestInit = { method, headers };
    if (signal) init.signal = signal;
    if (json) {
      headers.set("content-type", "application/json");
      init.body = JSON.stringify(json({ requestId }));
    } else if (body) {
      headers.set("content-type", contentType ?? "application/octet-stream");
      init.body = body;
    }
    try {
      const answer = await fetch(address, init);
      const isPage = answer.headers.get("content-type")?.startsWith("text/html");
      if (!answer.ok || !isPage) return answer;
      await answer.body?.cancel();
      throw new Error("a web page answered, such as the login page of a proxy");
    } catch (error) {
      if (signal?.aborted) throw signal.reason;
      throw unreachable({ cause: error, stage: neverLeft(error) ? "connect" : "unknown" });
    }
  }

  function addressOf(path: string, query: Query = {}): string {
    // Concatenated, so that a path starting with two slashes cannot name another host.
    const address = new URL(`${config.apiOrigin}/${path.replace(/^\/+/, "")}`);
    for (const [name, value] of Object.entries(query)) {
      if (value !== null && value !== undefined) address.searchParams.set(name, String(value));
    }
    return address.href;
  }

  function send(path: string, options: RawOptions): Promise<Response>;
  function send(path: string, options?: PlainOptions): Promise<unknown>;
  async function send(path: string, options: PlainOptions | RawOptions = {}): Promise<unknown> {
    const answer = await call(path, options);
    if (options.raw) return answer;
    if (answer.status === 204) return null;
    return answer.json().catch((error: unknown) => {
      if (error instanceof SyntaxError || options.signal?.aborted) throw error;
      throw unreachable({ cause: error, stage: "unknown" }); // the connection was lost in the middle of the body
    });
  }

  return {
    send,
    get: (path, options) => send(path, { ...options, method: "GET" }),
    post: (path, body, options) =>
      send(path, { ...options, method: "POST", json: toBuilder(body) }),
    stream: (path, body, options) =>
      send(path, { ...options, method: "POST", json: toBuilder(body), raw: true }),
  };
}

function toBuilder(body: object | Builder<object>): Builder<object> {
  return isBuilder(body) ? body : () => body;
}

function isBuilder(body: object | Builder<object>): body is Builder<object> {
  return typeof body === "function";
}

function checkHeaders(headers: NonNullable<CallOptions["headers"]>): [string, string][] {
  const checked: [string, string][] = [];
  for (const [name, value] of Object.entries(headers)) {
    const lower = name.toLowerCase();
    if (!/^x-ottervale-[a-z0-9-]+$/.test(lower) || RESERVED_HEADERS.has(lower)) {
      throw new TypeError(`gateway: header "${name}" is not a caller x-ottervale-* header`);
    }
    if (value === null || value === undefined) continue;
    const text = String(value);
    if (/[\r\n\0]/.test(text)) throw new TypeError(`gateway: header "${name}" has a line break`);
    checked.push([lower, text]);
  }
  return checked;
}

function neverLeft(error: unknown): boolean {
  let failure = error;
  for (let depth = 0; depth <= CAUSES_READ; depth += 1) {
    if (typeof failure !== "object" || failure === null) return false;
    if ("code" in failure && NOT_SENT.has(failure.code)) return true;
    failure = "cause" in failure ? failure.cause : null;
  }
  return false;
}
