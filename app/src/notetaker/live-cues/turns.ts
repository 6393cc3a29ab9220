/**
 * NAME     turns: writes the recent conversation for a cue's prompt
 * PURPOSE  The model answers the last speaker, so that one is named wherever possible.
 * SCOPE    cueConversation
 */
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import { neutralizeClosing } from "#main/knowledge/retrieval/index.ts";

/** `lastSpeaker`: who the call's window showed for the latest far-side turn. Older turns keep their own labels. */
export function cueConversation(
  turns: readonly Pick<TranscriptTurn, "channel" | "speaker" | "text">[],
  lastSpeaker?: string | null,
): string {
  const last = turns.findLastIndex(({ channel }) => channel === "them");
  return turns
    .map(({ channel, speaker, text }, at) => {
      const name = (at === last && lastSpeaker) || speaker || "Them";
      return neutralizeClosing(`${channel === "them" ? name : "Me"}: ${text}`);
    })
    .join("\n");
}
