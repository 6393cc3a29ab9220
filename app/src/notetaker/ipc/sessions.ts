/**
 * NAME     sessions: the Notes page's requests about the saved discussions
 * PURPOSE  A discussion that was deleted or saved a moment ago is gone from, or found by, the next search.
 * SCOPE    Exports registerSessionsIpc, for the Notetaker's wire.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { type CommitmentQuery, openCommitments } from "../commitments.ts";
import type { MeetingIndex } from "../meeting-index.ts";
import type { Sessions } from "../sessions.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  sessions: Sessions;
  meetingIndex: Pick<MeetingIndex, "invalidate">;
  getEpoch: () => number;
  /** Called after each attempt to save a discussion. */
  noteSave: (record: UnknownRecord, isWritten: boolean) => void;
  /**
   * A discussion was not saved, and the page tries again by itself. Returns false if the user can't be told now; the next
   * failure then calls it again.
   */
  unsaved: (why: UnsavedReason) => boolean;
}

/** "write-failed": for example because the disk is full. */
export type UnsavedReason = "write-failed" | "secure-storage-unavailable";

const MAX_ID_CHARS = 100;

export function registerSessionsIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, sessions, meetingIndex, getEpoch } = deps;
  let isUnsavedTold = false;
  const idOf = (given: unknown) =>
    typeof given === "string" && given.length <= MAX_ID_CHARS ? given : null;

  channels.handle("session:epoch", fromTrustedFrame, getEpoch, null);
  channels.handle(
    "session:save",
    fromTrustedFrame,
    (_event, given) => {
      if (!isRecord(given)) return null;
      const { epoch, ...record } = given;
      if (isNumber(epoch) && epoch !== getEpoch())
        return { persisted: false, reason: "account-changed" } as const;
      try {
        const saved = sessions.saveSession(record);
        deps.noteSave(record, saved.persisted);
        if (saved.persisted) meetingIndex.invalidate(saved.id);
        isUnsavedTold = !saved.persisted && (isUnsavedTold || deps.unsaved(saved.reason));
        return saved;
      } catch (error) {
        deps.noteSave(record, false);
        isUnsavedTold ||= deps.unsaved("write-failed");
        throw error;
      }
    },
    null,
  );
  channels.handle(
    "session:list",
    fromTrustedFrame,
    (_event, limit) => sessions.listSessions(isNumber(limit) ? limit : undefined),
    [],
  );
  channels.handle(
    "session:load",
    fromTrustedFrame,
    (_event, given) => {
      const id = idOf(given);
      return id === null ? null : sessions.loadSession(id);
    },
    null,
  );
  channels.handle(
    "session:delete",
    fromTrustedFrame,
    (_event, given) => {
      const id = idOf(given);
      const isDeleted = id !== null && sessions.deleteSession(id);
      if (isDeleted) meetingIndex.invalidate(id);
      return isDeleted;
    },
    false,
  );
  channels.handle(
    "commitments:open",
    fromTrustedFrame,
    (_event, query) => attempt(() => openCommitments(sessions, readQuery(query))) ?? [],
    [],
  );
}

function readQuery(given: unknown): CommitmentQuery {
  const { mine, owner, limit, maxSessions } = isRecord(given) ? given : {};
  return {
    mine: Boolean(mine),
    owner: typeof owner === "string" ? owner : "",
    limit: isNumber(limit) ? limit : 0,
    maxSessions: isNumber(maxSessions) ? maxSessions : 0,
  };
}
