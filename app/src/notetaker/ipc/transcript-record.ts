/**
 * NAME     transcript-record: the Notes page's requests about the live transcript
 * PURPOSE  The user can correct a line and name a speaker while notes are taken. Questions are answered from the
 *          discussion that the page shows.
 * SCOPE    Exports registerTranscriptRecordIpc, for the Notetaker's wire.
 */
import type { ChannelRegistry, Send, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Discussion, Discussions } from "../recording/discussion.ts";
import type { Sessions } from "../sessions.ts";
import { readTurn } from "../transcript.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
  discussion: () => Discussion;
  discussions: Pick<Discussions, "replace">;
  sessions: Pick<Sessions, "loadSession">;
  capturing: () => boolean;
}

const MAX_LINE_CHARS = 10_000;
const MAX_NAME_CHARS = 100;
const NOT_RENAMED = { ok: false, count: 0 };
/** The user's own label. No other speaker may have it. */
const OWN_LABEL = "you";

export function registerTranscriptRecordIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, send, discussion } = deps;

  function editTurn(ts: unknown, channel: unknown, given: unknown): { ok: boolean } {
    const text = typeof given === "string" ? given.trim() : "";
    if (!text || text.length > MAX_LINE_CHARS) return { ok: false };
    const { transcript } = discussion();
    const stored = transcript.turns.find((turn) => turn.ts === ts && turn.channel === channel);
    if (!stored || !transcript.correct(stored, text)) return { ok: false };
    const { speaker } = stored;
    send("speech:turn-corrected", { channel: stored.channel, speaker, ts: stored.ts, text });
    return { ok: true };
  }

  /** `shown`: the name from the call's window. "Them" stands for many people, and only this one gets the new name. */
  function renameSpeaker(
    from: unknown,
    to: unknown,
    shown: unknown,
  ): { ok: boolean; count: number } {
    if (typeof from !== "string" || typeof to !== "string") return NOT_RENAMED;
    const name = tidy(to);
    if (!name || [tidy(from), name].some((label) => label.toLowerCase() === OWN_LABEL))
      return NOT_RENAMED;
    const { transcript, renames, screenNames, screenRenames } = discussion();
    const onScreen = typeof shown === "string" ? shown : "";
    const theirs = transcript.turns
      .filter((turn) => turn.speaker === from && turn.channel !== "you")
      .filter((turn) => onScreen === "" || screenNames.get(turn) === onScreen);
    for (const turn of theirs) turn.speaker = name;
    if (theirs.length > 0 && onScreen) screenRenames.record(onScreen, name);
    else if (theirs.length > 0) renames.record(from, name);
    return { ok: theirs.length > 0, count: theirs.length };
  }

  /** What the recording before still has in flight belongs to its own discussion. */
  function replace(turns: readonly unknown[]): { ok: boolean } {
    if (deps.capturing()) return { ok: false };
    deps.discussions.replace(turns.flatMap(readTurn));
    return { ok: true };
  }

  channels.handle("speech:history", fromTrustedFrame, () => discussion().transcript.recent(), []);
  channels.handle("speech:clear", fromTrustedFrame, () => replace([]), { ok: false });
  channels.handle(
    "speech:restore",
    fromTrustedFrame,
    (_event, id) => replace(deps.sessions.loadSession(String(id))?.transcript ?? []),
    { ok: false },
  );
  channels.handle(
    "speech:edit-turn",
    fromTrustedFrame,
    (_event, ts, channel, text) => editTurn(ts, channel, text),
    { ok: false },
  );
  channels.handle(
    "speech:rename-speaker",
    fromTrustedFrame,
    (_event, from, to, shown) => renameSpeaker(from, to, shown),
    NOT_RENAMED,
  );
}

function tidy(name: string): string {
  return cutText(name.replace(/\s+/g, " ").trim(), MAX_NAME_CHARS);
}
