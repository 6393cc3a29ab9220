/**
 * NAME     narrate-wait: what a lesson's line waits for before the next one may start
 * PURPOSE  Lines never overlap, and a line without audio still stays long enough to read.
 * SCOPE    narrateLineWait
 */
import type { SpeakResult } from "#bridge/types/speech.ts";

/** "playback": wait for the audio to end. "dwell": there is no audio, so wait for reading time. */
export type NarrateWait = "playback" | "dwell" | "none";

export function narrateLineWait(result: SpeakResult | null | undefined): NarrateWait {
  if (!result?.ok) return "dwell";
  if (result.reason) return result.reason === "stopped" ? "none" : "dwell";
  return result.provider === "native" ? "none" : "playback";
}
