/**
 * NAME     system-route: an agent for Node's connections that gets out as this computer's settings say
 * PURPOSE  What the shell cannot send for us, such as a WebSocket, also passes the proxy of an office or a school.
 * SCOPE    systemRoute
 * NOTES    It checks no host. Its users do.
 */
import { Agent as HttpAgent } from "node:http";
import { Agent as HttpsAgent } from "node:https";
import { Agent } from "agent-base";
import { trustSystemAuthorities } from "./system-authorities.ts";
import { DIRECT, routesTo } from "./system-proxy.ts";

/** A proxy that is switched off must leave time for the next one. */
const TUNNEL_TIMEOUT_MS = 4_000;

class SystemRoute extends Agent {
  override async connect(...[request, options]: Parameters<Agent["connect"]>) {
    const failures: unknown[] = [];
    for (const route of await routesTo(`https://${options.host}:${options.port}`)) {
      if (route === DIRECT) return options.secureEndpoint ? new HttpsAgent() : new HttpAgent();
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
export const systemRoute = new SystemRoute();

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
