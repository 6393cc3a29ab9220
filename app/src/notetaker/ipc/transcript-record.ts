/**
 * NAME     transcript-record: the Notes page's requests about the live transcript
 * PURPOSE  The user can correct a line while notes are taken. Questions are answered from the discussion that the page
 *          shows.
 * SCOPE    Exports registerTranscriptRecordIpc, for the Notetaker's wire.
 */
import type { SavedSession } from "#bridge/types/notes.ts";
import type { ChannelRegistry, Send, SenderCheck } from "#main/app/channel-registry.ts";
import type { Discussion, Discussions } from "../recording/discussion.ts";
import type { Records } from "../recording/records.ts";
import type { Sessions } from "../sessions.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
  discussion: () => Discussion;
  discussions: Pick<Discussions, "show">;
  records: Pick<Records, "changed">;
  sessions: Pick<Sessions, "loadSession">;
  capturing: () => boolean;
}

const MAX_LINE_CHARS = 10_000;

export function registerTranscriptRecordIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, send, discussion } = deps;

  function editTurn(ts: unknown, channel: unknown, given: unknown): { ok: boolean } {
    const text = typeof given === "string" ? given.trim() : "";
    if (!text || text.length > MAX_LINE_CHARS) return { ok: false };
    const { transcript } = discussion();
    const stored = transcript.turns.find((turn) => turn.ts === ts && turn.channel === channel);
    if (!stored || !transcript.correct(stored, text)) return { ok: false };
    deps.records.changed(discussion());
    const { speaker } = stored;
    send("speech:turn-corrected", { channel: stored.channel, speaker, ts: stored.ts, text });
    return { ok: true };
  }

  /** What the recording before still has in flight belongs to its own discussion. */
  function show(record: SavedSession | null): { ok: boolean } {
    if (deps.capturing()) return { ok: false };
    deps.discussions.show(record);
    return { ok: true };
  }

  channels.handle("speech:history", fromTrustedFrame, () => discussion().transcript.recent(), []);
  channels.handle("speech:clear", fromTrustedFrame, () => show(null), { ok: false });
  channels.handle(
    "speech:restore",
    fromTrustedFrame,
    (_event, id) => show(deps.sessions.loadSession(String(id))),
    { ok: false },
  );
  channels.handle(
    "speech:edit-turn",
    fromTrustedFrame,
    (_event, ts, channel, text) => editTurn(ts, channel, text),
    { ok: false },
  );
}
