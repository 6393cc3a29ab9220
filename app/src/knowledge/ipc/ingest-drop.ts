/**
 * NAME     ingest-drop: the channel of documents that are dropped on the question box
 * PURPOSE  A page can have only those files read that the user dropped or picked.
 * SCOPE    registerIngestDropIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { DropIngest } from "../ingest/drop.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  issuedPaths: Pick<IssuedPaths, "has">;
  dropIngest: Pick<DropIngest, "ingest">;
}

export function registerIngestDropIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, issuedPaths, dropIngest } = deps;
  channels.handle("moxel:ingest-drop", fromTrustedFrame, async (_event, drop) => {
    if (!isRecord(drop)) return refused("bad-args");
    const { kind, payload } = drop;
    if (kind !== "file" && kind !== "url") return refused("bad-kind");
    if (typeof payload !== "string" || !payload) return refused("bad-payload");
    if (kind === "file" && !issuedPaths.has(payload)) return refused("not-handed-over");
    try {
      const { sessionId, chunks } = await dropIngest.ingest({ kind, payload });
      return { ok: true, sessionId, chunks: chunks.length };
    } catch (error) {
      return { ...refused("threw"), detail: errorMessage(error) };
    }
  });
}

function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}
