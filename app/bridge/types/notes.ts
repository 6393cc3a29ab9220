/**
 * NAME     notes: a discussion's turns and its saved record
 * PURPOSE  The Notes page builds the record and the main process stores it, in one shape.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */
/** Times are milliseconds since the epoch. */
export interface TranscriptTurn {
  /** The user's microphone, or the other side of the call. */
  channel: "you" | "them";
  speaker: string;
  /** When the text arrived. */
  ts: number;
  /** When the words began. */
  startedAt: number;
  text: string;
}

/** A name for a generic label such as "Speaker 2". It is applied only when the user confirms it. */
export interface SpeakerSuggestion {
  label: string;
  name: string;
  from: "invite" | "said";
}

export interface SavedSession {
  id: string;
  /** ISO 8601. */
  createdAt: string;
  endedAt: string;
  profile: string;
  title: string;
  /** TranscriptTurns, stored as the page sent them. */
  transcript: unknown[];
  /** Each holds `question`, `answer` and `feature`. */
  exchanges: unknown[];
  /** The user's own thoughts. */
  notes: string;
  /** The written summary. */
  aiNotes: string;
  meta: Record<string, unknown>;
  speakerSuggestions?: SpeakerSuggestion[];
}

export type SessionSaveAnswer = SavedSession &
  ({ persisted: true } | { persisted: false; reason: "secure-storage-unavailable" });

export interface SessionSummary {
  id: string;
  /** For an unreadable record: the UTC time in its id, without a zone mark, or "". */
  createdAt: string;
  profile: string;
  turnCount: number;
  exchangeCount: number;
  title: string;
  unreadable?: true;
}
