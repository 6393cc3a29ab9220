/**
 * NAME     ingest-drop: the channels of the documents that the question box shows
 * PURPOSE  A page can have only those files read that the user dropped or picked.
 * SCOPE    registerIngestDropIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { AttachedFiles } from "../ingest/attached-files.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  issuedPaths: Pick<IssuedPaths, "has">;
  attached: Pick<AttachedFiles, "attach" | "remove" | "waiting">;
}

export function registerIngestDropIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, issuedPaths, attached } = deps;
  channels.handle("moxel:ingest-drop", fromTrustedFrame, async (_event, drop) => {
    if (!isRecord(drop)) return refused("bad-args");
    const { kind, payload } = drop;
    if (kind !== "file" && kind !== "url") return refused("bad-kind");
    if (typeof payload !== "string" || !payload) return refused("bad-payload");
    if (kind === "file" && !issuedPaths.has(payload)) return refused("not-handed-over");
    try {
      await attached.attach({ kind, payload });
      return { ok: true };
    } catch (error) {
      return { ...refused("threw"), detail: errorMessage(error) };
    }
  });
  channels.handle("attached:list", fromTrustedFrame, () => attached.waiting());
  channels.listen("attached:remove", fromTrustedFrame, (_event, id) => attached.remove(toText(id)));
}

function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}
