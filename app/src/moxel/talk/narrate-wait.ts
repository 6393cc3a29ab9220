/**
 * NAME     narrate-wait: what a lesson's line waits for before the next one may start
 * PURPOSE  lines never run into each other, and a silent voice still leaves time to read
 * SCOPE    narrateLineWait
 */
import type { SpeakResult } from "#bridge/types/speech.ts";

/** "playback": its sound is playing. "dwell": nobody will hear it. */
export type NarrateWait = "playback" | "dwell" | "none";

export function narrateLineWait(result: SpeakResult | null | undefined): NarrateWait {
  if (!result?.ok) return "dwell";
  if (result.reason) return result.reason === "stopped" ? "none" : "dwell";
  return result.provider === "native" ? "none" : "playback";
}
