/**
 * NAME     system-proxy: how this computer's settings let a request out
 * PURPOSE  Node ignores the proxy that an office or a school has set, and the connection fails.
 * SCOPE    followSystemProxy at start-up; routesTo and fetchThroughProxy, for the guarded fetch and sockets
 * NOTES    The system can take seconds to look for automatic settings, so its last answer is used meanwhile.
 */
import { withTimeout } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Shell, ShellSession } from "#main/shell/contract.ts";
import { currentAllowedHosts, isLoopback } from "./egress.ts";

interface Network {
  session: { defaultSession: Pick<ShellSession, "resolveProxy"> };
  net: Pick<Shell["net"], "fetch">;
}

export const DIRECT = "DIRECT";
const FIRST_WAIT_MS = 2000;
const NEXT_WAIT_MS = 100;

/** Chromium's names for a connection that was never made. */
const NOT_SENT =
  /ERR_(INTERNET_DISCONNECTED|NAME_NOT_RESOLVED|ADDRESS_UNREACHABLE|CONNECTION_(REFUSED|TIMED_OUT)|(PROXY|TUNNEL)_CONNECTION_FAILED)/;

const log = createLog("proxy");

let network: Network | null = null;
/** The last answer for each host. */
const known = new Map<string, readonly string[]>();

export function followSystemProxy(shell: Network): void {
  network = shell;
  known.clear();
  // Asked before the first request, which then need not wait.
  for (const host of currentAllowedHosts()) void routesTo(`https://${host}/`);
}

/** Returns the ways to try in turn: "DIRECT", or a proxy such as "PROXY office:8080". */
export async function routesTo(address: string): Promise<readonly string[]> {
  const url = new URL(address);
  if (!network || isLoopback(url)) return [DIRECT];
  const { host } = url;
  // Asked about a socket, the system may name another proxy than the one that its browsers use.
  const asked = network.session.defaultSession.resolveProxy(`https://${host}/`).then(
    (answer) => void known.set(host, readRoutes(answer)),
    (error: unknown) => log.warn("the system's proxy could not be read:", error),
  );
  await withTimeout(systemClock, known.has(host) ? NEXT_WAIT_MS : FIRST_WAIT_MS, asked);
  return known.get(host) ?? [DIRECT];
}

/**
 * Like Node's `fetch`. The shell tries all the proxies, and signs in to them with the user's account on this computer. It
 * follows no redirect under `redirect: "manual"`, but fails.
 */
export async function fetchThroughProxy(url: string, request: RequestInit): Promise<Response> {
  if (!network) throw new Error("no proxy is known yet");
  try {
    return await network.net.fetch(url, { ...request, credentials: "omit" });
  } catch (error) {
    if (request.signal?.aborted) throw error;
    const reason = errorMessage(error);
    const code = NOT_SENT.test(reason) ? "ENETUNREACH" : "ECONNRESET";
    throw new TypeError("fetch failed", { cause: Object.assign(new Error(reason), { code }) });
  }
}

function readRoutes(answer: string): string[] {
  const routes = answer.toUpperCase().split(";");
  return routes.map((route) => route.trim()).filter(Boolean);
}
