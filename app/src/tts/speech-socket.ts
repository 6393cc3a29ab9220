/**
 * NAME     speech-socket: the contract of a voice that speaks text while it is still being written
 * PURPOSE  The conversation works with the vendor's socket and the gateway's voice in the same way.
 * SCOPE    Types only.
 */
export interface SpeechSocket {
  /** The MIME type of its audio. */
  readonly mime?: string;
  connect(): Promise<void>;
  openContext(config: ContextConfig): SpeechContext;
  close(): void;
  on?(event: "error", listener: (error: Error) => void): unknown;
}

/** One utterance, in one voice and one language. */
export interface SpeechContext {
  sendText(text: string): void;
  /** No more text will come. */
  end(): void;
  cancel(): void;
}

export interface ContextConfig {
  turnId?: string | undefined;
  voiceId?: string | undefined;
  model?: string | undefined;
  language?: string | null | undefined;
  onChunk?: (bytes: Uint8Array) => void;
  /** "done" only if all of the text was synthesised. May follow `onError`; act on the first. */
  onDone?: (how: "done" | "cancelled" | "closed") => void;
  onError?: (error: unknown) => void;
  onTiming?: (sample: TimingSample) => void;
}

export interface TimingSample {
  phase: "first-audio" | "done";
  contextId: string;
  model: string;
  /** An earlier context has used this socket. */
  warm: boolean;
  connectMs: number | null;
  /** From the first request. */
  firstAudioMs: number | null;
  /** These three come with "done". */
  totalMs?: number;
  chunks?: number;
  bytes?: number;
  /** These two come with a line that was spoken whole. */
  chars?: number;
  lane?: string;
}
