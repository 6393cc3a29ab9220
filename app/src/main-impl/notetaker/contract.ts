/**
 * NAME     contract: the Notetaker, which records a call's words and writes its summary
 * PURPOSE  Features start and stop a recording here, and plug in what runs beside one.
 * SCOPE    Types only; the `notetaker` feature. Whether notes are being taken is also `core.status.inMeeting()`.
 */
import type { AutoEndReason } from "#bridge/types/notes.ts";
import type { MeetingIndex } from "#main/notetaker/meeting-index.ts";
import type { Neighbours } from "#main/notetaker/neighbours.ts";
import type { NotesByVoice } from "#main/notetaker/recording/by-voice.ts";
import type { Discussion } from "#main/notetaker/recording/discussion.ts";
import type { Parts } from "../core/parts.ts";

export interface NotetakerFeature {
  /** True while notes are being taken. */
  readonly capturing: () => boolean;
  /**
   * Starts or stops taking notes, for every way of asking. Does nothing if that is the state already. Returns whether
   * notes are being taken afterwards. A start is the user's own act: call it only for a tap, a key or a spoken order.
   * `call` is the offered call that the start answers; a recording started by hand has none.
   */
  readonly applyListenState: (on: boolean, call?: string | null) => boolean;
  /** Stops a recording that the user did not end, and tells them why. */
  readonly endRecording: (reason: AutoEndReason) => void;
  /** Starts or stops at once, and says what it did. */
  readonly notesByVoice: NotesByVoice;
  /** Why a start by voice or from an offer must not begin; null if it may. `spoken` is the short form. */
  readonly notesRefusedBeforeStart: () => { spoken: string; shown: string } | null;
  /** The discussion under way, or the last one. A start opens a new one, so call it at every use. */
  readonly discussion: () => Discussion;
  /** Searches the saved discussions. */
  readonly pastMeetings: Pick<MeetingIndex, "search">;
  readonly parts: Parts<Neighbours>;
}
