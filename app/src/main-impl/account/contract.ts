/**
 * NAME     contract: the signed-in account and its metered routes
 * PURPOSE  One session serves every hosted lane.
 * SCOPE    Types only; `core.account`. To react to a change of account, use `core.onAccountMove`.
 */
import type { AccountSession } from "#main/services/auth/session.ts";
import type { HostAgentRuns } from "#main/services/gateway/agent-runs.ts";
import type { ConnectorRelay } from "#main/services/gateway/connector-relay.ts";
import type { LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import type { MeteredLanes } from "#main/services/gateway/lanes.ts";
import type { AccountFolder } from "#main/services/settings/account-folder.ts";
import type { Parts } from "../core/parts.ts";

export interface Account {
  readonly auth: AccountSession;
  readonly folder: AccountFolder;
  /** The key of the signed-in account's own folder; null while it has none on this computer. */
  readonly key: () => string | null;
  /** The metered routes; null when signed out or when another provider is chosen. Call it at every use. */
  readonly lanes: () => MeteredLanes | null;
  readonly laneSessions: LaneSessions;
  readonly agentRuns: HostAgentRuns;
  readonly parts: Parts<AccountParts>;
}

export interface AccountParts {
  /** The tool servers that the account has added. They are revoked when the account is deleted. */
  connectors?: {
    /** Returns the ids of the servers that were connected. */
    disconnectAll(): string[];
    revokeAll(ids: readonly string[], relay: ConnectorRelay | null): Promise<unknown>;
  };
}
