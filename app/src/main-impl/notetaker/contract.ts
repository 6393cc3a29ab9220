/**
 * NAME     contract: the Notetaker, which records a call's words and writes its summary
 * PURPOSE  Features start and stop a recording here, and plug in what runs beside one.
 * SCOPE    Types only; the `notetaker` feature. Whether notes are being taken is also `core.status.inMeeting()`.
 * NOTES    A part that is absent does nothing. Read it at every use: the feature that supplies it starts later.
 */
import type { AutoEndReason, TranscriptTurn } from "#bridge/types/notes.ts";
import type { Sessions } from "#main/notetaker/sessions.ts";
import type { SessionFiles } from "#main/notetaker/session-files.ts";
import type { Transcript } from "#main/notetaker/transcript.ts";
import type { Channel, MeetingTurn } from "#main/speech/engine/types.ts";
import type { Parts } from "../core/parts.ts";

export interface NotetakerFeature {
  /** True while notes are being taken. */
  readonly capturing: () => boolean;
  /**
   * Starts or stops taking notes, for every way of asking. Does nothing if that is the state already. Returns whether
   * notes are being taken afterwards. A start is the user's own act: call it only for a tap, a key or a spoken order.
   */
  readonly applyListenState: (on: boolean) => boolean;
  /** Stops a recording that the user did not end, and tells them why. `call` is the call that the recording belongs to. */
  readonly endRecording: (reason: AutoEndReason, call: string | null) => void;
  /** Starts or stops at once, and says what it did. */
  readonly notesByVoice: (command: "start" | "stop") => void;
  /** Why a start by voice or from an offer must not begin; null if it may. `spoken` is the short form. */
  readonly notesRefusedBeforeStart: () => { spoken: string; shown: string } | null;
  /** The discussion under way, or the last one. */
  readonly transcript: Transcript;
  readonly files: SessionFiles;
  readonly sessions: Sessions;
  readonly parts: Parts<NotetakerParts>;
}

export interface NotetakerParts {
  consent?: RecordingConsent;
  callWatch?: CallWatch;
  speakerNames?: SpeakerNames;
  liveCues?: LiveCues;
}

/** The card that reminds the user to let everyone know. */
export interface RecordingConsent {
  /** A recording has started. `fresh`: it opened a new discussion. */
  showConsentCard(fresh: boolean): void;
  /** Returns true if the words answered the card. */
  noticeAnswerBySpeech(words: string, hold: { heldSince: number }): boolean;
  /** Shows that notes are still being taken. */
  noticeStillTaking(): void;
}

/** Who uses the microphone, and which call an offer was made for. */
export interface CallWatch {
  /** A recording starts. `call` is the offered call that it answers; null for a start by hand. */
  captureStarted(call: string | null): void;
  /** The call that the running recording began from. */
  callKey(): string | null;
  /** The apps that use the microphone now. */
  micKeys(): readonly string[];
  /** Takes the offer card down, as its "Take notes" would, and returns the offered call. */
  takeOffer(): string | null;
  /** Watches the microphone or not, as the settings and the recording ask. */
  syncMicWatch(): void;
  /** The names of the people invited to the calendar's meeting under way. */
  invitedNames(): readonly string[];

  /** App ids are in lower case. */
  isCallApp(app: string): boolean;
  isBrowser(app: string): boolean;
  /** Empty for anything but a web address. */
  hostOf(address: string): string;
  isMeetingHost(host: string): boolean;
}

export interface SpeakerNames {
  /** Gives a far-side turn the call app's own name for its speaker, if that is certain. */
  nameTurn(turn: MeetingTurn): MeetingTurn;
}

/** Where the call's window showed the speaker of a turn. */
export interface StageHit {
  name: string;
  cell: number;
  conf: number;
}

/** The cues of a recording, the reader of the call's window, and what they know about the meeting. */
export interface LiveCues {
  /** Runs the cues or not, as the settings and the recording ask. Drops the digest when it stops them. */
  syncCues(): void;
  noteSpeech(channel: Channel, isSpeaking: boolean): void;
  /** A turn has arrived, so the meeting is live even if its window does not change. */
  noteActivity(at: number): void;
  /** The name beside the turn's words in the call's captions. */
  captionName(turn: TranscriptTurn): string | null;
  /** Null unless the cues and the reader of the call's window both run. */
  screenNameFor(turn: TranscriptTurn): StageHit | null;
  /** The turn is in the transcript by now. `hit` is what `screenNameFor` returned for it. */
  noteTurn(turn: TranscriptTurn, hit: StageHit | null): void;
  /** The running summary of the meeting, written by a model; "" for none. */
  digest(): string;
  /** Maps the far side's labels to learned names. */
  speakerNames(): ReadonlyMap<string, string>;
}
