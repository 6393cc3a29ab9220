/**
 * NAME     last-words: saves what was said last when a call's account is signed out
 * PURPOSE  The page saves a few seconds after each change, and saves nothing more once the account has changed.
 * SCOPE    createLastWords, for the Notetaker's wire.
 */
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { idStamp, type Sessions } from "../sessions.ts";
import { readTurn } from "../transcript.ts";
import type { Discussion } from "./discussion.ts";

/** The discussion is the latest recorded one. The page may have saved a few others since. */
const RECORDS_SEARCHED = 20;

interface Deps {
  sessions: Pick<Sessions, "listIds" | "loadSession" | "saveSession">;
  current: () => Discussion;
}

export interface LastWords {
  /** Call when the page has saved a discussion. */
  readonly noteSaved: (record: UnknownRecord) => void;
  /**
   * Adds to the current discussion's record what it lacks. Call while the stores still belong to its account. Returns
   * false if words could not be saved.
   */
  readonly save: () => boolean;
}

export function createLastWords({ sessions, current }: Deps): LastWords {
  /** When the saved discussions began. */
  const saved = new Set<unknown>();

  function save(): boolean {
    const { startedAt, transcript } = current();
    // A saved discussion that is open again has its own record.
    if (startedAt === 0 || transcript.length === 0) return true;
    const createdAt = new Date(startedAt).toISOString();
    const ids = sessions
      .listIds(RECORDS_SEARCHED)
      .filter((id) => id.startsWith(idStamp(createdAt)));
    const records = ids
      .flatMap((id) => sessions.loadSession(id) ?? [])
      .filter((record) => record.createdAt === createdAt);
    const [latest] = records;
    // The user has deleted it, or it can't be read now.
    if (!latest && saved.has(createdAt)) return ids.length === 0;
    const held = new Set(records.flatMap((record) => record.transcript.flatMap(readTurn)).map(key));
    const missing = transcript.recent().filter((turn) => !held.has(key(turn)));
    if (missing.length === 0) return true;
    const turns = [...(latest?.transcript.flatMap(readTurn) ?? []), ...missing];
    turns.sort((a, b) => (a.startedAt ?? 0) - (b.startedAt ?? 0));
    return sessions.saveSession({ createdAt, ...latest, transcript: turns }).persisted;
  }

  return {
    noteSaved: ({ createdAt }) => void saved.add(createdAt),
    save: () => attempt(save) ?? false,
  };
}

const key = ({ channel, ts }: Partial<TranscriptTurn>): string => `${channel} ${ts}`;
