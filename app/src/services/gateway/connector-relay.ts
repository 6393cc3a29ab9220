/**
 * NAME     connector-relay: calls the user's tool servers through the gateway
 * PURPOSE  The app connects only to its gateway. A server's token is sent only with the call that needs it.
 * SCOPE    createConnectorRelay, used by the connector registry and by Delete account to revoke tokens.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { GatewayClient } from "./client.ts";

/** "read": the tool changes nothing. Else how the user approved the call. */
export type ConnectorApproval = "read" | "click" | "voice";
const APPROVALS: readonly string[] = ["read", "click", "voice"] satisfies ConnectorApproval[];

export interface ConnectorServer {
  url?: string | null;
  /** From the vault, for this call. */
  token?: string | null;
}
interface Cancel {
  signal?: AbortSignal;
}

export interface ConnectorRelay {
  /** Returns {server, tools}: the server's name and version, and its tools. */
  tools(server: ConnectorServer, options?: Cancel): Promise<unknown>;
  call(
    server: ConnectorServer,
    tool: string,
    args: unknown,
    approval: ConnectorApproval,
    options?: Cancel,
  ): Promise<unknown>;
  /** Returns {outcome}: the server's response. */
  revoke(server: ConnectorServer, options?: Cancel): Promise<unknown>;
}

/** Null when signed out. */
export function createConnectorRelay(gateway: GatewayClient | null): ConnectorRelay | null {
  if (!gateway) return null;
  const ask = (body: UnknownRecord, { signal }: Cancel = {}) =>
    gateway.post("/v1/connectors", body, { signal });
  return {
    tools: (server, options) => ask({ op: "tools", server: recordOf(server) }, options),
    async call(server, tool, args, approval, options) {
      if (!APPROVALS.includes(approval)) {
        throw new TypeError("connectors: approval must be read, click or voice");
      }
      const body = {
        op: "call",
        server: recordOf(server),
        tool: String(tool),
        arguments: isRecord(args) ? args : {},
        approval,
      };
      return ask(body, options);
    },
    revoke: (server, options) => ask({ op: "revoke", server: recordOf(server) }, options),
  };
}

function recordOf({ url, token }: ConnectorServer): { url: string; token: string | null } {
  return { url: String(url ?? ""), token: token ? String(token) : null };
}
