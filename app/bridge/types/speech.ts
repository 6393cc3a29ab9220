/**
 * NAME     speech: messages between the main process and the window that plays speech
 * PURPOSE  One line plays at a time, with one generation number, one MIME type and one end event.
 * SCOPE    types only
 */

/** Announces a new line. Its audio follows. */
export interface TtsPlaying {
  gen: number;
  mime: string;
  /** Playback speed. */
  rate?: number | undefined;
}

export interface TtsChunk {
  seq: number;
  /** Audio in the announced MIME type, which need not be MP3. */
  mp3: Uint8Array;
}

/** Why a line did not play to its end. */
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
  /** True as well for a line that was interrupted or skipped on purpose. */
  ok: boolean;
  reason?: SpeechEnd;
}

export interface SpeakResult extends TtsDone {
  /** The main process played the line through the system's own voice. */
  provider?: "native";
}
