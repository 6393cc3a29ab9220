/**
 * NAME     sessions: the Notes page's requests about the saved discussions
 * PURPOSE  A discussion that was deleted or saved a moment ago is gone from, or found by, the next search.
 * SCOPE    Exports registerSessionsIpc, for the Notetaker's wire.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord, toText } from "#main/shared/values.ts";
import { type CommitmentQuery, openCommitments } from "../commitments.ts";
import type { MeetingIndex } from "../meeting-index.ts";
import type { Records } from "../recording/records.ts";
import type { Sessions } from "../sessions.ts";

/**
 * Narrowed to the methods used here, so a test can pass a small object, as for the index.
 */
interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  sessions: Pick<Sessions, "listIds" | "listSessions" | "loadSession">;
  records: Pick<Records, "add" | "rename" | "dismiss" | "remove">;
  meetingIndex: Pick<MeetingIndex, "invalidate">;
  getEpoch: () => number;
}

const MAX_ID_CHARS = 100;

export function registerSessionsIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, sessions, records, meetingIndex, getEpoch } = deps;
  // Gives null for anything but a string of at most 100 characters. The handlers below test for
  // null, so an empty string passes and is left to the lookup.
  const idOf = (given: unknown) =>
    typeof given === "string" && given.length <= MAX_ID_CHARS ? given : null;

  // Gives the page the number to send along with a save, so that a later change of account can be
  // noticed.
  channels.handle("session:epoch", fromTrustedFrame, getEpoch, null);
  channels.handle(
    "session:save",
    fromTrustedFrame,
    (_event, given) => {
      if (!isRecord(given)) return null;
      // The epoch is split off so that it serves the check only and is not stored with the
      // discussion.
      const { epoch, ...record } = given;
      // Compared before anything is written. A save without a numeric epoch is not checked and
      // goes through.
      if (isNumber(epoch) && epoch !== getEpoch())
        return { persisted: false, reason: "account-changed" } as const;
      return records.add(record);
    },
    null,
  );
  channels.handle(
    "session:rename-speaker",
    fromTrustedFrame,
    (_event, id, ...names) => {
      // Names that the page leaves out are undefined here: from and to become "", while shown
      // stays undefined for rename to handle.
      const [from, to, shown] = names.map(toText);
      // The check on idOf does not narrow the type of id itself, hence String(id), which leaves a
      // string as it was.
      return idOf(id) !== null && records.rename(String(id), from ?? "", to ?? "", shown);
    },
    false,
  );
  channels.handle(
    "session:dismiss-name",
    fromTrustedFrame,
    (_event, id, label) => idOf(id) !== null && records.dismiss(String(id), toText(label)),
    false,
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
      // A bad id stops before the records are touched and gives the same false as a discussion
      // that was not there.
      const isDeleted = id !== null && records.remove(id);
      // Follows the removal and depends on it, so a delete that did nothing leaves the index
      // alone.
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

/**
 * Turns whatever the page sent into a complete query: { mine: true } becomes mine true, owner "",
 * limit 0 and maxSessions 0. Given something other than a record, it uses these defaults with mine
 * false. What 0 means is up to openCommitments.
 */
function readQuery(given: unknown): CommitmentQuery {
  const { mine, owner, limit, maxSessions } = isRecord(given) ? given : {};
  return {
    mine: Boolean(mine),
    owner: typeof owner === "string" ? owner : "",
    limit: isNumber(limit) ? limit : 0,
    maxSessions: isNumber(maxSessions) ? maxSessions : 0,
  };
}
