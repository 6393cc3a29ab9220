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

/** A turn on its way to the page. */
export interface LiveTurn extends TranscriptTurn {
  /** The start of the discussion in which it was said, which can have ended since. */
  discussion: number;
  /** A name read from the call's window. For display only: it is never saved. */
  screenName?: string;
}

/** `ts` and `channel` identify the turn. */
export type CorrectedTurn = Omit<TranscriptTurn, "startedAt">;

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
  /** An unreadable record that may open later, since the secure store is locked or the file is in use. */
  locked?: true;
}

/** A finished summary. `startedAt` identifies the discussion that it belongs to. */
export interface AutoRecap {
  notes: string;
  startedAt: number;
  speakers: SpeakerSuggestion[];
}

export type RecapRequested = boolean | { ok: false; reason: "too-short" };

/** Why the Notetaker ended a recording by itself. */
export type AutoEndReason = "silence" | "call-ended" | "max-length";

/** An answer, or a sentence that says why there is none. */
export interface MeetingAnswer {
  ok: boolean;
  answer: string;
  code?: "too_large";
}

export interface MeetingContext {
  text: string;
  bytes: number;
  maxBytes: number;
}

export type MeetingContextSaved =
  /** `unsaved`: it is in use, but will be gone after a restart. */
  { bytes: number; unsaved?: true } | { error: string };

export type NotesSaved =
  /** `ok` is false when the system's secure store cannot seal the notes. */
  | { ok: boolean; bytes: number }
  | { error: string; code?: "account_changed" }
  | { error: string; code: "too_large"; maxBytes: number };

/** An action item from the summary of an earlier discussion. */
export interface OpenCommitment {
  /** "" when the summary names nobody. */
  owner: string;
  text: string;
  isYou: boolean;
  /** YYYY-MM-DD, or "". */
  meetingDate: string;
  sessionId: string;
  title: string;
  /** The item on one line. */
  label: string;
}
