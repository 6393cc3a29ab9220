/**
 * NAME     meeting-notes: asks the gateway for the summary of a discussion
 * PURPOSE  One request reads the whole conversation, and also suggests names for unnamed speakers.
 * SCOPE    generateMeetingNotes, for auto-recap.ts.
 */
import type { ProviderHandle } from "#main/providers/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { spokenName, MAX_INVITED, splitSpeakers } from "./speaker-suggest.ts";

const log = createLog("notetaker");

/** The summary is up to 2500 tokens long, which takes a while to write. */
export const TIMEOUT_MS = 60_000;
/** Counted in lines of the transcript. */
export const MIN_TURNS = 5;
const MAX_TOKENS = 2800;
const MIN_CHARS = 20;
/** The model's reply when nothing was discussed. */
const NO_NOTES = "[NO_NOTES]";

export interface NotesRequest {
  provider: Pick<ProviderHandle, "ready" | "stream"> | null;
  userName?: string;
  /** The live cues' digest of the meeting. */
  digest?: string;
  sessionId?: string | null;
  signal?: AbortSignal;
  invited?: readonly string[];
  /** Receives the body of the reply's speakers line, or null. */
  onSpeakers?: (line: string | null) => void;
  onFailure?: (error: unknown) => void;
  clock?: Pick<Clock, "after">;
}

/**
 * Returns null on any failure. Returns an empty text for a discussion that is too short, and if the model found nothing
 * to note: asking again would bring the same answer.
 */
export async function generateMeetingNotes(
  transcriptText: string,
  request: NotesRequest,
): Promise<string | null> {
  const { provider, userName = "", digest = "", sessionId = null, signal, invited = [] } = request;
  const lines = transcriptText.split("\n").filter((line) => line.trim() !== "");
  if (!provider?.ready) return null;
  if (lines.length < MIN_TURNS) return "";

  const deadline = new AbortController();
  const cancel = (request.clock ?? systemClock).after(TIMEOUT_MS, () => deadline.abort());
  const either = signal ? AbortSignal.any([signal, deadline.signal]) : deadline.signal;
  const names = invited.flatMap((name) => spokenName(name) ?? []).slice(0, MAX_INVITED);
  let reply = "";
  try {
    await provider.stream({
      prompt: {
        id: "notetaker.notes",
        input: { transcript: transcriptText, userName, digest, names },
      },
      feature: "notes",
      maxTokens: MAX_TOKENS,
      sessionId,
      signal: either,
      onToken: (token) => void (reply += token),
    });
    // An aborted stream can end without an error, with half a summary.
    either.throwIfAborted();
  } catch (error) {
    log.warn("no summary was written:", error);
    request.onFailure?.(error);
    return null;
  } finally {
    cancel();
  }
  const { notes, line } = splitSpeakers(reply);
  if (notes === "") return null;
  if (notes === NO_NOTES || notes.length < MIN_CHARS) return "";
  attempt(() => request.onSpeakers?.(line));
  return notes;
}
