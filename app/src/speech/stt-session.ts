/**
 * NAME     stt-session: the contract of a recogniser that hears a live microphone
 * PURPOSE  Push-to-talk and the voice conversation work with any recogniser in the same way.
 * SCOPE    SttSession and its events; speechError. Implementations are in backends/.
 * NOTES    Listen for "error" before calling `connect`.
 */

/** What a recogniser reported about the language of some audio. */
export interface HeardLanguage {
  language: string | null;
  /** "detected" if the language was heard. Any other word means that it was hinted or assumed. */
  languageSource: string | null;
  /** The length of the audio that the language came from. */
  durationMs: number;
}

export interface TurnResult extends HeardLanguage {
  text: string;
  /** The talk turn that the utterance was metered on. Its reply joins that turn. */
  turnId: string;
}

export interface SttEvents {
  /** The current turn's text so far. */
  partial: [text: string];
  /** A turn's definitive text; never empty. */
  final: [text: string];
  /** A failure that the owner must act on. */
  error: [error: unknown];
  turnStart: [];
  /** The turn has probably ended, so an answer may be started speculatively. */
  eagerEnd: [text: string];
  /** The turn had not ended after all. */
  turnResume: [];
  /** The turn has ended. The text may be empty. */
  turnEnd: [text: string, result?: TurnResult];
  /** One turn was lost; the session goes on. */
  turnFailed: [failure: { turnId: string; error: unknown }];
}

export interface SttSession {
  readonly tier?: string;
  /** Resolves once audio can flow. Sessions that take a whole utterance have none. */
  connect?(): Promise<void>;
  /** Takes 16-bit mono PCM at the session's rate. Drops a chunk that it cannot take now. */
  sendAudio(pcm16: Uint8Array): void;
  /** Ends the capture and resolves to the text heard. Never rejects. */
  flushAndClose(): Promise<string>;
  /**
   * Call on "turnStart" if the user is going on with the question before. The utterance is then metered on the same turn.
   */
  continueTurn?(): void;
  /** Ends the session at once. Safe to call twice. */
  close(): void;
  on<Event extends keyof SttEvents>(event: Event, listener: SttListener<Event>): unknown;
}

export type SttListener<Event extends keyof SttEvents> = (...args: SttEvents[Event]) => void;

const MESSAGES = {
  auth_required: "Sign in to continue.",
  closed: "The hold ended.",
  unknown_upstream: "unknown stream upstream",
  timeout: "The transcription took too long.",
} as const;

/** An error raised by the speech code itself. The gateway's refusals stay `GatewayError`s. */
export function speechError(code: keyof typeof MESSAGES): Error & { code: string } {
  return Object.assign(new Error(MESSAGES[code]), { code });
}
