/**
 * NAME     wire-connectors: sets up the tool servers that the user added
 * PURPOSE  Their tools are called with the account of the moment, and are revoked when that account is deleted.
 * SCOPE    The `connectors` feature.
 */
import { join } from "node:path";
import { registerMcpIpc } from "#main/connectors/mcp/ipc/mcp.ts";
import { type ConnectorRegistry, createConnectorRegistry } from "#main/connectors/mcp/registry.ts";
import { createConnectorRelay } from "#main/services/gateway/connector-relay.ts";
import type { Core } from "../core/contract.ts";

export const needs = [] as const;

export function wire(core: Core): ConnectorRegistry {
  const { account, channels, clock, dataFolder, fromTrustedFrame, panicLog, vault } = core;
  const registry = createConnectorRegistry({
    file: join(dataFolder, "connectors.json"),
    vault,
    relay: () =>
      account.auth.status().signedIn ? createConnectorRelay(account.auth.gateway()) : null,
    log: panicLog,
    clock,
  });
  registerMcpIpc({ channels, fromTrustedFrame, registry });
  account.parts.contribute({ connectors: registry });
  return registry;
}
