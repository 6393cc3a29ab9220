/**
 * NAME     utterance-merge: decides whether an utterance joins the piece that waits to be transcribed
 * PURPOSE  Every hosted request has a fixed cost, so a meeting goes up as few long pieces of one voice each.
 * SCOPE    Exports mergeStep and its limits, for the meeting engine.
 */
/** The gateway refuses a longer chunk. */
export const MERGE_MAX_MS = 75_000;
/** A piece is sent this long after its last utterance was added. */
export const MERGE_IDLE_MS = 4000;
/** While live cues are on. A cue that comes after the user has answered is of no use. */
export const CUE_MERGE_IDLE_MS = 900;
/** Silence between two joined utterances, which keeps their words apart. */
export const MERGE_GAP_MS = 250;

export type MergeStep = "append" | "flush-then-append" | "send-alone" | "flush-then-send-alone";

interface Stretch {
  ms: number;
  /** The far-side voice. The microphone has none. */
  voice?: number | null;
}

export function mergeStep(waiting: Stretch | null, next: Stretch, maxMs = MERGE_MAX_MS): MergeStep {
  const ms = next.ms || 0;
  if (ms >= maxMs) return waiting ? "flush-then-send-alone" : "send-alone";
  if (!waiting) return "append";
  const sameVoice = (waiting.voice ?? null) === (next.voice ?? null);
  return sameVoice && waiting.ms + MERGE_GAP_MS + ms <= maxMs ? "append" : "flush-then-append";
}
