/**
 * NAME     registry: the tool servers that the user added, and their tools
 * PURPOSE  The app connects to the gateway only, which calls the servers. Tokens stay in the vault.
 * SCOPE    createConnectorRegistry, one for the app
 */
import { randomBytes } from "node:crypto";
import type { ConnectorView, ToolEffect } from "#bridge/types/connectors.ts";
import type {
  ConnectorApproval,
  ConnectorRelay,
  ConnectorServer,
} from "#main/services/gateway/connector-relay.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { checkAddress, ConnectorError } from "./address.ts";
import {
  cleanApps,
  type ConnectorRecord,
  createRecordsFile,
  ID,
  NAME_MAX,
  toServer,
  toTools,
} from "./records.ts";

/** Comes from a page, so nothing about it is certain. */
export interface NewConnector {
  name?: unknown;
  url?: unknown;
  token?: unknown;
  apps?: unknown;
}

export interface ConnectorRegistry {
  list(): ConnectorView[];
  get(id: string): ConnectorView;
  add(connector: NewConnector): ConnectorView;
  update(id: string, change: Pick<NewConnector, "name" | "apps">): ConnectorView;
  remove(id: string): true;
  /** Lists the server's tools again. */
  refresh(id: string, options?: { signal?: AbortSignal }): Promise<ConnectorView>;
  /** Null for a tool that is not listed. */
  effectOf(id: string, tool: string): ToolEffect | null;
  /** Returns the tool's result as the gateway sends it. */
  call(
    id: string,
    tool: string,
    args: unknown,
    options?: { approval?: ConnectorApproval; signal?: AbortSignal },
  ): Promise<unknown>;
  /** Returns the ids of all connectors. None of them can be used again. */
  disconnectAll(): string[];
  /** Asks the servers to revoke their tokens. Never rejects. */
  revokeAll(
    ids: readonly string[],
    relay: ConnectorRelay | null,
    options?: { timeoutMs?: number },
  ): Promise<{ id: string; outcome: string }[]>;
  /** The connectors that serve the app in front. */
  forApp(app: { bundleId?: string | null; host?: string | null }): ConnectorView[];
}

interface Deps {
  file: string;
  vault: {
    get(name: string): { ok: true; value: string } | { ok: false };
    put(name: string, value: string): { ok: boolean };
    delete(name: string): unknown;
    has(name: string): boolean;
  };
  /** Null while nobody is signed in. Asked at every use. */
  relay: () => ConnectorRelay | null;
  /** Writes to the panic log. */
  log: (line: string) => void;
  clock: Pick<Clock, "now" | "after">;
  newId?: () => string;
}

const MAX_CONNECTORS = 50;
const MAX_TOKEN_CHARS = 4096;
const REVOKE_MS = 10_000;

const tokenName = (id: string): string => `connector.${id}.token`;

export function createConnectorRegistry(deps: Deps): ConnectorRegistry {
  const { vault, clock } = deps;
  const file = createRecordsFile(deps.file);
  const newId = deps.newId ?? (() => `c_${randomBytes(6).toString("hex")}`);
  /** Null until the file could be read. */
  let known: ConnectorRecord[] | null = null;

  function records(): ConnectorRecord[] {
    return attempt(() => (known ??= file.read())) ?? [];
  }
  /** Throws if the file cannot be read now, because a save would lose what is in it. */
  function save(edit: (now: readonly ConnectorRecord[]) => ConnectorRecord[]): void {
    records();
    if (!known) {
      throw new ConnectorError("not_saved", "Your connectors can’t be read right now. Try again.");
    }
    const next = edit(known);
    file.write(next);
    known = next;
  }
  function find(id: string): ConnectorRecord {
    const record = records().find((it) => it.id === id);
    if (!record) throw new ConnectorError("not_found", "That connector is not set up.");
    return record;
  }
  function findConnected(id: string): ConnectorRecord {
    const record = find(id);
    if (record.disconnectedAt === undefined) return record;
    throw new ConnectorError(
      "disconnected",
      "This connector was disconnected when your account was deleted. Remove it and add it again.",
    );
  }
  function change(id: string, changes: Partial<ConnectorRecord>): ConnectorView {
    const record = find(id);
    const changed = { ...record, ...changes };
    save((now) => now.map((it) => (it === record ? changed : it)));
    return toView(changed);
  }
  function relayNow(): ConnectorRelay {
    const relay = deps.relay();
    if (relay) return relay;
    throw new ConnectorError("signed_out", "Sign in to Ottervale to use connectors.");
  }
  function serverOf({ id, url }: ConnectorRecord): ConnectorServer {
    const token = attempt(() => vault.get(tokenName(id)));
    return { url, token: token?.ok ? token.value : null };
  }
  function toView(record: ConnectorRecord): ConnectorView {
    const { id, name, url, apps, addedAt, listedAt, server, tools, disconnectedAt } = record;
    return {
      id,
      name,
      url,
      apps: [...apps],
      addedAt,
      listedAt,
      server: server && { ...server },
      disconnected: disconnectedAt !== undefined,
      hasToken: attempt(() => vault.has(tokenName(id))) === true,
      tools: tools.map((tool) => ({
        name: tool.name,
        title: tool.title,
        description: tool.description,
        effect: tool.effect,
      })),
    };
  }

  return {
    list: () => records().map(toView),
    get: (id) => toView(find(id)),
    add({ name, url: given, token, apps }) {
      const before = records();
      if (before.length >= MAX_CONNECTORS) {
        throw new ConnectorError("too_many", "Remove a connector before adding another.");
      }
      const url = checkAddress(given);
      const secret = checkToken(token);
      const id = newId();
      if (!ID.test(id) || before.some((it) => it.id === id)) {
        throw new ConnectorError("id_failed", "Could not add the connector; try again.");
      }
      const record: ConnectorRecord = {
        id,
        name: labelOf(name) || new URL(url).hostname,
        url,
        apps: cleanApps(apps),
        addedAt: clock.now(),
        tools: [],
        listedAt: null,
        server: null,
      };
      if (secret && !attempt(() => vault.put(tokenName(id), secret))?.ok) {
        throw new ConnectorError("vault_failed", "The token could not be stored safely.");
      }
      try {
        save((now) => [...now, record]);
      } catch (error) {
        if (secret) attempt(() => vault.delete(tokenName(id)));
        throw error;
      }
      return toView(record);
    },
    update(id, { name, apps }) {
      const label = labelOf(name);
      return change(id, {
        ...(label && { name: label }),
        ...(Array.isArray(apps) && { apps: cleanApps(apps) }),
      });
    },
    remove(id) {
      const record = find(id);
      save((now) => now.filter((it) => it !== record));
      attempt(() => vault.delete(tokenName(id)));
      return true;
    },

    async refresh(id, options) {
      const record = findConnected(id);
      const answer = await relayNow().tools(serverOf(record), options);
      const { tools, server } = isRecord(answer) ? answer : {};
      return change(id, {
        tools: toTools(tools),
        server: toServer(server),
        listedAt: clock.now(),
      });
    },
    effectOf: (id, tool) => find(id).tools.find(({ name }) => name === tool)?.effect ?? null,
    async call(id, tool, args, { approval = "read", signal } = {}) {
      const record = findConnected(id);
      const listed = record.tools.find(({ name }) => name === tool);
      if (!listed) {
        const message = "That connector has no such tool; refresh its tools.";
        throw new ConnectorError("tool_unknown", message);
      }
      if (listed.effect !== "read" && approval === "read") {
        const message = "This tool changes something, so it needs your approval first.";
        throw new ConnectorError("needs_approval", message);
      }
      const options = signal && { signal };
      return relayNow().call(serverOf(record), tool, args ?? {}, approval, options);
    },

    disconnectAll() {
      const at = clock.now();
      const marked = records().map((it) => ({ disconnectedAt: at, ...it }));
      if (marked.length === 0) return [];
      known = marked;
      const isSaved = [1, 2].some(() => attempt(() => (file.write(marked), true)));
      if (!isSaved) {
        deps.log("connectors: the disconnect could not be saved; it holds until the app quits");
      }
      return marked.map(({ id }) => id);
    },
    revokeAll(ids, relay, { timeoutMs = REVOKE_MS } = {}) {
      const revoke = async (record: ConnectorRecord): Promise<string> => {
        const server = serverOf(record);
        if (!server.token) return "no_token";
        if (!relay) return "unavailable";
        const asked = relay.revoke(server).then((answer) => ({ answer }));
        const arrived = await withTimeout(clock, timeoutMs, asked).catch(() => null);
        if (!arrived) return "unreachable";
        return (isRecord(arrived.answer) && toText(arrived.answer["outcome"])) || "unknown";
      };
      const named = records().filter(({ id }) => ids.includes(id));
      return Promise.all(
        named.map(async (record) => ({ id: record.id, outcome: await revoke(record) })),
      );
    },
    forApp({ bundleId, host }) {
      const [app, site] = [bundleId, host].map((key) => key?.toLowerCase() ?? "");
      const serves = (key: string): boolean =>
        key === app || key === site || (site ?? "").endsWith(`.${key}`);
      return records()
        .filter(({ apps }) => apps.some(serves))
        .map(toView);
    },
  };
}

function labelOf(name: unknown): string {
  return cutText(toText(name).trim(), NAME_MAX);
}

function checkToken(token: unknown): string {
  if (token === undefined || token === null || token === "") return "";
  const isValid =
    typeof token === "string" && token.length <= MAX_TOKEN_CHARS && !/[\r\n\0]/.test(token);
  if (!isValid) throw new ConnectorError("token_invalid", "That token is not valid.");
  return token;
}
