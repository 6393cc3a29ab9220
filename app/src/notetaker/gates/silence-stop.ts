/**
 * NAME     silence-stop: decides when a recording in which nobody speaks ends
 * PURPOSE  A recording that the user forgot does not run on.
 * SCOPE    computeAutoStop, for the watchdog
 */
const AUTO_STOP_SILENCE_MS = 480_000;

/** "reset": forget the last speech. "arm": the silence begins now. */
export type AutoStop = "reset" | "arm" | "stop" | "none";

export function computeAutoStop(facts: {
  capturing: boolean;
  /** 0 before the first speech. */
  lastSpeechAt: number;
  now: number;
}): AutoStop {
  if (!facts.capturing) return "reset";
  if (facts.lastSpeechAt === 0) return "arm";
  return facts.now - facts.lastSpeechAt > AUTO_STOP_SILENCE_MS ? "stop" : "none";
}
