/**
 * NAME     tables: the director's timings, and the reactions to small talk
 * PURPOSE  Keeps what is tuned by eye apart from the state machine.
 * SCOPE    Data only.
 */
import type { Feeling, GestureId } from "../life/index.ts";

export const TIMING = Object.freeze({
  /** The day's blend to rest when Moxel turns to the user. */
  restMs: 260,
  /** From the end of a moment to the day. Life eases back to rest meanwhile. */
  returnMs: 700,
  listenAfterMs: 220,
  listenMaxMs: 130_000,
  nodMs: 520,
  /** Must outlast the slowest answer, because a closed turn refuses its later phases. */
  replyWaitMs: 120_000,
  replyVoiceMs: 2500,
  leadWaveMs: 1100,
  /** Must outlast the wait for a whole spoken file. */
  doneWaitMs: 8000,
  errorWaitMs: 2600,
  emptyWaitMs: 2200,
  confusedMs: 1600,
  lingerMs: 2200,
  gapMs: 12_000,
  momentMs: 900,
  /** A wave's length when life's gestures give none. */
  waveMs: 2000,
  /** Long enough for the second press of a double click to cancel the wave. */
  clickMs: 320,
  voicePollMs: 1000,
  speakMaxMs: 125_000,
});

export interface Reaction {
  gesture: GestureId;
  feel: Feeling | null;
  /** The gesture waits for the spoken reply. */
  onVoice: boolean;
}

/** By the kind of small talk. Any other kind is a real question. */
export const KINDS: ReadonlyMap<string, Reaction> = new Map<string, Reaction>([
  ["greeting", { gesture: "wave", feel: "happy", onVoice: true }],
  ["how-are-you", { gesture: "hop", feel: "happy", onVoice: true }],
  ["thanks", { gesture: "bow", feel: "happy", onVoice: true }],
  ["joke", { gesture: "open", feel: "excited", onVoice: true }],
  ["identity", { gesture: "open", feel: "happy", onVoice: true }],
  ["praise", { gesture: "bashful", feel: "shy", onVoice: false }],
  ["bye", { gesture: "wave", feel: "happy", onVoice: true }],
  ["ack", { gesture: "nod", feel: null, onVoice: false }],
  ["wake", { gesture: "perk", feel: "curious", onVoice: false }],
]);

/** These mostly move the head, so they need not wait for the day to let go of the arms. */
export const HEAD_GESTURES: ReadonlySet<GestureId> = new Set(["perk", "startle", "nod", "tilt"]);

export const WATCHDOG = Object.freeze({ errors: 3, windowMs: 60_000 });
