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

/** How a line is played: streamed PCM, one whole file, or the system's own voice. */
export type VoiceLane = "pcm" | "blob" | "native";

interface VoiceTiming {
  v: 1;
  gen: number;
  lane: VoiceLane;
  /** Wall-clock ms at which the line's first sample is heard; for `env`, its first level. */
  at: number;
  /** Wall-clock ms per level: 10 divided by the playback rate. */
  hopMs: number;
}
export interface VoiceStart extends VoiceTiming {
  kind: "start";
}
/** A better estimate of the start. The whole line moves with it. */
export interface VoiceClock extends VoiceTiming {
  kind: "clock";
}
export interface VoiceLevels extends VoiceTiming {
  kind: "env";
  /** One level per 10 ms of audio: dBFS + 100, within 0..100. */
  env: Uint8Array;
}
export interface VoiceEnd {
  v: 1;
  kind: "end";
  gen: number;
  at?: number;
  lane?: VoiceLane;
  reason?: string;
}

/** Tells the pages that draw Moxel when a line is heard and how loud it is. */
export type TtsEnvelope = VoiceStart | VoiceClock | VoiceLevels | VoiceEnd;

export type VoiceStarted =
  | { ok: true; sessionId: string }
  | {
      ok: false;
      reason: "voice-disabled" | "no-credential" | "gateway-refused" | "ended" | "connect-failed";
    };

/** Why the main process ended a voice conversation. */
/** `silence`: nobody has spoken for a while. `closed`: the gateway ended it. `clicked`: the user, on the home surface. */
export type VoiceEndReason =
  | "chord"
  | "clicked"
  | "asked"
  | "account-changed"
  | "server-error"
  | "silence"
  | "closed"
  | "switched-off";

export interface VoiceAnswer {
  ok: boolean;
  reason?: string;
  detail?: string;
}

/** The talk chord works when all three are true. */
export interface TalkStatus {
  ok: boolean;
  tapAlive: boolean;
  accessibilityTrusted: boolean;
  talkEnabled: boolean;
}

export type TranscribeRefusal =
  | "untrusted-frame"
  | "no-audio"
  | "busy"
  | "oversize"
  | "whisper-not-ready"
  | "decode-failed";

/** `hint` is a sentence for the page's status line. */
export type Transcribed =
  | { ok: true; transcript: string }
  | { ok: false; reason: TranscribeRefusal; hint: string };

/** Whether the on-device decoder of a development run can work. `reason` says why not. */
export interface DecoderStatus {
  ready: boolean;
  binary: string | null;
  model: string | null;
  reason: string | null;
}

/** Who would transcribe a meeting now. */
export interface SpeechStatus {
  tier: "hosted" | "sign-in" | "local" | "idle";
  local: Partial<DecoderStatus>;
}

/** `tier` is "idle" when notes are being taken but nothing transcribes them. */
export interface ListenState {
  active: boolean;
  tier: "hosted" | "local" | "idle";
  /** Of the discussion under way, or of the one that the page showed last. */
  id?: string;
}

/** The Notetaker has started or stopped taking notes. */
export type ListenPush =
  | {
      active: true;
      tier: ListenState["tier"];
      /** False if the start continues the previous discussion. */
      fresh: boolean;
      /** Identifies the discussion and its record. */
      id: string;
    }
  /**
   * With `wipe`, the start did not work out, and nothing of the discussion is kept. With `isRefused`, the one before it
   * is the current one again.
   */
  | { active: false; wipe?: boolean; isRefused?: boolean };

export interface TrainingStatus {
  enabled: boolean;
  /** The environment variable that must be set beside the setting. */
  envArmed: boolean;
  samples: number;
  threshold: number;
  ready: boolean;
}

export interface TrainingPrerequisites {
  ok: boolean;
  python?: string | null;
  errors: string[];
  missing?: string[];
}

export type TrainingRun =
  | { ok: true; model: string; runDir: string; samples: number }
  | { ok: false; reason: string };
