/**
 * NAME     state: what the Notes page holds
 * PURPOSE  The thoughts, the transcript and the summary are separate layers of one discussion, and none writes into another.
 * SCOPE    notes, for the modules beside this file and the listeners of the capture
 */
import type { SessionNotes, SpeakerSuggestion, TranscriptTurn } from "#bridge/types/notes.ts";

export interface Exchange {
  question: string;
  answer: string;
  feature: string;
}

/**
 * A discussion that the page shows or has shown. The main process writes its record; the page adds what the user typed and
 * asked. A save belongs to one of these, so it never reaches the record of another.
 */
export interface HeldDiscussion {
  /** Of its record. Null until the first save of one that was not recorded. */
  id: string | null;
  startedAt: number;
  /** Recorded or restored, so the next recording clears the panes. */
  isRecorded: boolean;
  /** The page has written into its record, so that a save may also empty a field. */
  isSaved?: true;
  /** What the page held at the stop. Later questions are about something else, and later thoughts may be. */
  atStop?: { exchanges: readonly Exchange[]; thoughts: string };
  /** What the page adds to the record, once another discussion is shown. */
  left?: SessionNotes;
  /** The user has deleted it, its start was undone, or another account is signed in. Nothing more is saved. */
  isDropped?: true;
}

export const blankDiscussion = (): HeldDiscussion => ({
  id: null,
  startedAt: Date.now(),
  isRecorded: false,
});

export const notes = {
  /** The user's own words. Nothing the app writes changes them. */
  notesText: "",
  /** The stored thoughts have been read, or replaced on purpose. */
  notesLoaded: false,
  /** The text that the page last put into the Thoughts box. */
  notesPainted: "",
  /** The summary, as Markdown. */
  aiNotesText: "",
  /** The user has changed the summary since it arrived. */
  aiNotesEdited: false,
  sessionTurns: [] as TranscriptTurn[],
  /** Names suggested for the speakers that the user has neither used nor dismissed. */
  ntSpeakers: [] as SpeakerSuggestion[],
  /** When the user started dictating, in milliseconds since the epoch. */
  ntDictationMarks: [] as number[],

  held: blankDiscussion(),
  /** The account that the page's words belong to; null until it is known. */
  acctEpoch: null as number | null,
};
