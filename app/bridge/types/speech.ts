/**
 * NAME     speech: what the main process and the window that plays his voice tell each other
 * PURPOSE  one spoken line at a time has one number, one type of sound and one end
 * SCOPE    types only
 */

/** A new line begins; its sound follows. */
export interface TtsPlaying {
  gen: number;
  mime: string;
  /** Playback speed. */
  rate?: number | undefined;
}

export interface TtsChunk {
  seq: number;
  /** Of the type that was announced, whatever that is. */
  mp3: Uint8Array;
}

/** Why a line was not heard to its end. */
export type SpeechEnd =
  | "stopped"
  | "superseded"
  | "meeting-live"
  | "tts-off"
  | "empty-text"
  | "muted-output"
  | "unknown-provider"
  | "speak-failed"
  | "stream-read-failed"
  | "pump-failed";

export interface TtsDone {
  /** What was cut off or left unsaid on purpose is no failure. */
  ok: boolean;
  reason?: SpeechEnd;
}

export interface SpeakResult extends TtsDone {
  /** The main process played the line through the system's own voice. */
  provider?: "native";
}
