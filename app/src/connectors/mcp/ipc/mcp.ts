/**
 * NAME     mcp: the channels of the tool servers that the user added
 * PURPOSE  The main window manages them and runs their tools. It never reads a token.
 * SCOPE    registerMcpIpc
 */
import type { ConnectorRefusal } from "#bridge/types/connectors.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { ConnectorRegistry } from "../registry.ts";

/** The gateway takes no more, measured as JSON in UTF-8. */
export const MAX_ARGUMENTS_BYTES = 65_536;
const [CODE_MAX, MESSAGE_MAX] = [60, 200];
const UNTRUSTED: ConnectorRefusal = { ok: false, error: "untrusted" };

export function registerMcpIpc({
  channels,
  fromTrustedFrame,
  registry,
}: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  registry: ConnectorRegistry;
}): void {
  const guarded = async <Answer>(
    answer: () => Answer | Promise<Answer>,
  ): Promise<Answer | ConnectorRefusal> => {
    try {
      return await answer();
    } catch (error) {
      const code = errorCode(error).slice(0, CODE_MAX) || "failed";
      return { ok: false, code, error: messageOf(error) };
    }
  };
  channels.handle(
    "mcp:list",
    fromTrustedFrame,
    () => guarded(() => ({ ok: true as const, connectors: registry.list() })),
    UNTRUSTED,
  );
  channels.handle(
    "mcp:add",
    fromTrustedFrame,
    (_event, given) =>
      guarded(async () => {
        const connector = registry.add(isRecord(given) ? given : {});
        try {
          return { ok: true as const, connector: await registry.refresh(connector.id) };
        } catch (error) {
          return { ok: true as const, connector, listError: messageOf(error) };
        }
      }),
    UNTRUSTED,
  );
  channels.handle(
    "mcp:update",
    fromTrustedFrame,
    (_event, given) =>
      guarded(() => {
        const connector = registry.update(idOf(given), isRecord(given) ? given : {});
        return { ok: true as const, connector };
      }),
    UNTRUSTED,
  );
  channels.handle(
    "mcp:remove",
    fromTrustedFrame,
    (_event, id) => guarded(() => ({ ok: registry.remove(idOf(id)) })),
    UNTRUSTED,
  );
  channels.handle(
    "mcp:refresh",
    fromTrustedFrame,
    (_event, id) =>
      guarded(async () => ({ ok: true as const, connector: await registry.refresh(idOf(id)) })),
    UNTRUSTED,
  );
  channels.handle(
    "mcp:call",
    fromTrustedFrame,
    (_event, given) =>
      guarded(async () => {
        const { tool, arguments: named, via } = isRecord(given) ? given : {};
        const args = isRecord(named) ? named : {};
        if (Buffer.byteLength(JSON.stringify(args)) > MAX_ARGUMENTS_BYTES) {
          const error = "Those arguments are too large.";
          return { ok: false as const, code: "arguments_too_large", error };
        }
        const approval = via === "click" || via === "voice" ? via : "read";
        const result = await registry.call(idOf(given), toText(tool), args, { approval });
        return { ok: true as const, result };
      }),
    UNTRUSTED,
  );
}

function idOf(given: unknown): string {
  return toText(isRecord(given) ? given["id"] : given);
}

function messageOf(error: unknown): string {
  return errorMessage(error).slice(0, MESSAGE_MAX);
}
