/**
 * NAME     dictation: dictation state and statistics sent to the main window
 * PURPOSE  Drives the dictation indicator and the latency diagnostics.
 * SCOPE    types only
 */
export type DictationPhase = "listening" | "recording" | "idle";

export interface DictationState {
  active: boolean;
  phase: DictationPhase;
  /** The chord that starts a dictation can fire. */
  holdChordLive?: boolean;
}

/** An utterance has been typed. */
export interface DictationInjected {
  /** The raw transcript. */
  raw: string;
  /** The cleaned text that was typed. */
  cleaned: string;
}

/**
 * The result of changing dictation's learned words and snippets. Not ok and no error means
 * unsupported.
 */
export interface LearnerChanged {
  ok: boolean;
  /** What was not sent. */
  error?: string;
  /** The change is in use, but will be gone after a restart. */
  unsaved?: true;
}

/** In ms. */
export interface DurationSummary {
  count: number;
  avg: number;
  p50: number;
  p95: number;
  max: number;
}

export interface DictationStats {
  /** Memory of the main process, in MiB. */
  memory: { rss: number; heapUsed: number; heapTotal: number };
  decode: DurationSummary;
  interimDecode: DurationSummary;
  cleanup: DurationSummary;
  injection: DurationSummary;
  sampleCounts: { decodes: number; interimDecodes: number; cleanups: number; injections: number };
}
