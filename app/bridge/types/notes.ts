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
  /** The id of the discussion in which it was said, which can have ended since. */
  discussion: string;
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
  /** TranscriptTurns. Older builds stored what the page sent them. */
  transcript: unknown[];
  /** Each holds `question`, `answer` and `feature`. */
  exchanges: unknown[];
  /** The user's own thoughts. */
  notes: string;
  /** The written summary. */
  aiNotes: string;
  meta: Record<string, unknown>;
  speakerSuggestions?: SpeakerSuggestion[];
  /** The user has changed the summary, so a later one does not replace it. */
  isSummaryEdited?: boolean;
}

/** What the page adds to a record. A field that is left out stays as it is. */
export interface SessionNotes extends Partial<
  Pick<SavedSession, "notes" | "exchanges" | "aiNotes" | "isSummaryEdited">
> {
  /** Left out for a discussion that has no record yet. */
  id?: string;
}

/** Why a record could not be changed. "write-failed": for example because the disk is full. */
export type UnsavedReason = "write-failed" | "unreadable" | "secure-storage-unavailable";

export type SessionSaveAnswer = SavedSession &
  ({ persisted: true } | { persisted: false; reason: "secure-storage-unavailable" });

export interface SessionSummary {
  id: string;
  /** For an unreadable record: the UTC time in its id, without a zone mark, or "". */
  createdAt: string;
  profile: string;
  turnCount: number;
  exchangeCount: number;
  /** What the list calls it. "" for an unreadable record. */
  title: string;
  unreadable?: true;
  /** An unreadable record that may open later, since the secure store is locked or the file is in use. */
  locked?: true;
}

/** A finished summary. */
export interface AutoRecap {
  /** The id of the discussion that it belongs to. */
  id: string;
  notes: string;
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
