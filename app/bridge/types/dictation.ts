/**
 * NAME     dictation: what the main process tells the main window of a dictation
 * PURPOSE  an indicator while somebody dictates, and figures for whoever looks for what is slow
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
  /** As it was heard. */
  raw: string;
  /** As it was written. */
  cleaned: string;
}

/** Of the words and snippets that dictation has learned. Not ok without an error: it cannot be done. */
export interface LearnerChanged {
  ok: boolean;
  /** What was not sent. */
  error?: string;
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
  /** Of the main process, in MiB. */
  memory: { rss: number; heapUsed: number; heapTotal: number };
  decode: DurationSummary;
  interimDecode: DurationSummary;
  cleanup: DurationSummary;
  injection: DurationSummary;
  sampleCounts: { decodes: number; interimDecodes: number; cleanups: number; injections: number };
}
