/**
 * NAME     record: builds what a save of a discussion writes
 * PURPOSE  A stopped discussion keeps the end time and the exchanges of its stop through every later save.
 * SCOPE    buildRecord and worthSaving. Pure.
 */
import type { SavedSession, SpeakerSuggestion, TranscriptTurn } from "#bridge/types/notes.ts";
import { type Exchange, type PageDiscussion, stillSuggested } from "./rules.ts";
import { titleFromSummary } from "./title.ts";

export interface RecordParts {
  turns: readonly TranscriptTurn[];
  exchanges: readonly Exchange[];
  thoughts: string;
  summary: string;
  speakers: readonly SpeakerSuggestion[];
  endedAt: number;
  meta: Record<string, unknown>;
}

export interface SessionRecord extends Omit<SavedSession, "id" | "profile"> {
  id?: string;
  transcript: TranscriptTurn[];
  exchanges: Exchange[];
  /** The account epoch that the save is meant for. The page adds it. */
  epoch?: number;
}

export function buildRecord(held: PageDiscussion, parts: RecordParts): SessionRecord {
  const atStop = held.stopped ? held : null;
  const speakerSuggestions = stillSuggested(held, parts.speakers);
  return {
    createdAt: new Date(held.startedAt).toISOString(),
    endedAt: new Date(atStop?.stoppedAt ?? parts.endedAt).toISOString(),
    transcript: [...parts.turns],
    exchanges: (atStop?.heldExchanges ?? parts.exchanges).map((exchange) => ({ ...exchange })),
    title: titleFromSummary(parts.summary),
    notes: parts.thoughts,
    aiNotes: parts.summary,
    meta: parts.meta,
    ...(speakerSuggestions.length > 0 && { speakerSuggestions }),
    ...(held.id !== null && { id: held.id }),
  };
}

export function worthSaving({ transcript, exchanges, notes, aiNotes }: SessionRecord): boolean {
  return transcript.length > 0 || exchanges.length > 0 || (notes + aiNotes).trim() !== "";
}
