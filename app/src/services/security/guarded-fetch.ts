/**
 * NAME     guarded-fetch: the main process's only way to make HTTP requests
 * PURPOSE  Refuses URLs outside the allow-list and cross-origin redirects before anything is sent.
 * SCOPE    createGuardedFetch returns a function like the standard fetch. Callers create one on first use and share
 *          it.
 * NOTES    Only same-origin redirects are followed, so a bearer token never reaches another host.
 */
import { isAllowedUrl, parseUrl } from "./egress.ts";
import { isUnknownAuthority, trustSystemAuthorities } from "./system-authorities.ts";
import { DIRECT, fetchThroughProxy, routesTo } from "./system-proxy.ts";

export type GuardedFetch = (address: string | URL, request?: RequestInit) => Promise<Response>;

export interface Redirect {
  status: number;
  location: string | null;
  from: string | URL;
  method: string;
  mode: "follow" | "error" | "manual";
  /** How many redirects this request has followed. */
  hop: number;
  /** The body, if any, can be sent a second time. */
  replayableBody: boolean;
}

export type RedirectPlan =
  | { action: "return" }
  | {
      action: "refuse";
      reason:
        | "not followed (redirect: error)"
        | "bad location"
        | "to another origin"
        | "to a destination that is not allowed"
        | "too many redirects"
        | "body cannot be replayed";
    }
  | { action: "follow"; url: string; method: string; dropBody: boolean };

const REDIRECT_STATUSES = [301, 302, 303, 307, 308];
const MAX_REDIRECTS = 5;
const BODY_HEADERS = [
  "content-type",
  "content-length",
  "content-encoding",
  "content-language",
  "content-location",
];

export function createGuardedFetch(): GuardedFetch {
  return async (address, request = {}) => {
    if (!isAllowedUrl(address)) {
      throw new Error(`not allowed to connect to ${parseUrl(address)?.host ?? "a bad address"}`);
    }
    let url = String(address);
    let sent: RequestInit = { ...request, redirect: "manual", ...streaming(request.body) };
    for (let hop = 0; ; hop += 1) {
      const response = await send(url, sent);
      const plan = planRedirect({
        status: response.status,
        location: response.headers.get("location"),
        from: url,
        method: sent.method ?? "GET",
        mode: request.redirect ?? "follow",
        hop,
        replayableBody: !isStream(sent.body),
      });
      if (plan.action === "return") return response;
      await response.body?.cancel();
      if (plan.action === "refuse") throw new Error(`redirect refused: ${plan.reason}`);
      url = plan.url;
      sent = { ...sent, method: plan.method };
      if (plan.dropBody) sent = withoutBody(sent);
    }
  };
}

async function send(url: string, request: RequestInit): Promise<Response> {
  const [route = DIRECT] = await routesTo(url);
  if (route !== DIRECT) return fetchThroughProxy(url, request);
  try {
    return await fetch(url, request);
  } catch (error) {
    // A stream cannot be sent again. The next request finds the authority known.
    const mayRepeat = isUnknownAuthority(error) && trustSystemAuthorities();
    if (!mayRepeat || isStream(request.body)) throw error;
    return fetch(url, request);
  }
}

export function planRedirect(redirect: Redirect): RedirectPlan {
  const { status, location, from, mode, hop } = redirect;
  if (!REDIRECT_STATUSES.includes(status) || !location || mode === "manual") {
    return { action: "return" };
  }
  if (mode === "error") return { action: "refuse", reason: "not followed (redirect: error)" };
  const target = parseUrl(location, from);
  if (!target) return { action: "refuse", reason: "bad location" };
  if (target.origin !== parseUrl(from)?.origin) {
    return { action: "refuse", reason: "to another origin" };
  }
  if (!isAllowedUrl(target)) {
    return { action: "refuse", reason: "to a destination that is not allowed" };
  }
  if (hop >= MAX_REDIRECTS) return { action: "refuse", reason: "too many redirects" };

  const url = target.href;
  const method = redirect.method.toUpperCase();
  const reads = method === "GET" || method === "HEAD";
  if (status === 303 || (!reads && (status === 301 || status === 302))) {
    return { action: "follow", url, method: "GET", dropBody: true };
  }
  if (reads || redirect.replayableBody) return { action: "follow", url, method, dropBody: false };
  return { action: "refuse", reason: "body cannot be replayed" };
}

function isStream(body: unknown): boolean {
  return (
    typeof body === "object" &&
    body !== null &&
    (body instanceof ReadableStream || Symbol.asyncIterator in body)
  );
}

/** Node's fetch requires `duplex: "half"` for a streamed body. */
function streaming(body: unknown): { duplex?: "half" } {
  return isStream(body) ? { duplex: "half" } : {};
}

function withoutBody(request: RequestInit): RequestInit {
  const headers = new Headers(request.headers);
  for (const name of BODY_HEADERS) headers.delete(name);
  return { ...request, headers, body: null };
}
