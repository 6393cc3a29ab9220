/**
 * NAME     session-context: what the user has typed about the discussion
 * PURPOSE  A write made for one account is refused once another is signed in.
 * SCOPE    Exports registerSessionContextIpc, for the Notetaker's wire.
 */
import type { NotesSaved } from "#bridge/types/notes.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { isNumber, toText } from "#main/shared/values.ts";
import { MAX_MEETING_CONTEXT_BYTES, MAX_NOTES_BYTES, type SessionFiles } from "../session-files.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  files: SessionFiles;
  /** Every prompt includes the meeting context, also that of a session that waits for the next question. */
  warmProvider: () => void;
  getEpoch: () => number;
}

const REJECTED = { error: "Rejected." };

export function registerSessionContextIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, files, getEpoch } = deps;
  /** A page that knows no epoch is not checked. */
  const isStale = (epoch: unknown) => isNumber(epoch) && epoch !== getEpoch();

  function setContext(text: string): { bytes: number; unsaved?: true } {
    files.setMeetingContext(text);
    const isSaved = files.persistMeetingContext();
    deps.warmProvider();
    const bytes = Buffer.byteLength(files.getMeetingContext());
    return { bytes, ...(!isSaved && { unsaved: true }) };
  }

  channels.handle(
    "meeting:status",
    fromTrustedFrame,
    () => {
      const text = files.getMeetingContext();
      return { text, bytes: Buffer.byteLength(text), maxBytes: MAX_MEETING_CONTEXT_BYTES };
    },
    null,
  );
  channels.handle(
    "meeting:set",
    fromTrustedFrame,
    (_event, given) => {
      const text = toText(given);
      return Buffer.byteLength(text) > MAX_MEETING_CONTEXT_BYTES
        ? { error: "This context is too long. Shorten it and try again." }
        : setContext(text);
    },
    REJECTED,
  );
  channels.handle("meeting:clear", fromTrustedFrame, () => setContext(""), null);

  channels.handle("notes:get", fromTrustedFrame, () => files.readNotes(), "");
  channels.handle(
    "notes:set",
    fromTrustedFrame,
    (_event, given, epoch): NotesSaved => {
      if (isStale(epoch))
        return { error: "Another account is signed in now.", code: "account_changed" };
      const text = toText(given);
      const bytes = Buffer.byteLength(text);
      if (bytes > MAX_NOTES_BYTES) {
        const error = `Notes exceed ${MAX_NOTES_BYTES} bytes cap.`;
        return { error, code: "too_large", maxBytes: MAX_NOTES_BYTES };
      }
      return { ok: files.writeNotes(text), bytes };
    },
    REJECTED,
  );
}
