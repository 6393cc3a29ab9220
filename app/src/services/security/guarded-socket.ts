/**
 * NAME     guarded-socket: opens the speech vendor's WebSockets
 * PURPOSE  Refuses hosts outside the allow-list, and gets out through the proxy that this computer names.
 * SCOPE    openGuardedSocket
 */
import { Agent as HttpsAgent } from "node:https";
import { Agent } from "agent-base";
import { WebSocket } from "ws";
import { assertAllowedWebSocketHost, isLoopback } from "./egress.ts";
import { DIRECT, routesTo } from "./system-proxy.ts";
import { trustSystemAuthorities } from "./system-authorities.ts";

const HANDSHAKE_TIMEOUT_MS = 10_000;
/** A proxy that is switched off must leave time for the next one. */
const TUNNEL_TIMEOUT_MS = 4_000;

export function openGuardedSocket(url: string, headers: Record<string, string>): WebSocket {
  assertAllowedWebSocketHost(url);
  return new WebSocket(url, {
    headers,
    handshakeTimeout: HANDSHAKE_TIMEOUT_MS,
    perMessageDeflate: false, // compression would queue frames that their owner wipes after sending
    ...(!isLoopback(new URL(url)) && { agent: systemRoute }),
  });
}

/** Connects as the system's settings say for each host. */
class SystemRoute extends Agent {
  readonly #direct = new HttpsAgent();

  override async connect(...[request, options]: Parameters<Agent["connect"]>) {
    const failures: unknown[] = [];
    for (const route of await routesTo(`https://${options.host}:${options.port}`)) {
      if (route === DIRECT) return this.#direct;
      // A proxy may inspect what passes, and sign with an authority of the company.
      trustSystemAuthorities();
      try {
        const proxy = await agentFor(route);
        return await proxy.connect(request, options);
      } catch (error) {
        failures.push(error);
      }
    }
    throw new AggregateError(failures, "no proxy of the system opened a tunnel");
  }
}
const systemRoute = new SystemRoute();

/**
 * Takes a proxy as the system names it. The proxy looks up the host, which this computer may not know. Most computers
 * never load these packages.
 */
async function agentFor(route: string): Promise<Agent> {
  const [kind = "", address = ""] = route.split(/\s+/);
  if (kind.startsWith("SOCKS")) {
    const { SocksProxyAgent } = await import("socks-proxy-agent");
    return new SocksProxyAgent(`${kind === "SOCKS5" ? "socks5h" : "socks4a"}://${address}`);
  }
  const { HttpsProxyAgent } = await import("https-proxy-agent");
  const url = new URL(`${kind === "HTTPS" ? "https" : "http"}://${address}`);
  return new HttpsProxyAgent(url, { timeout: TUNNEL_TIMEOUT_MS });
}
