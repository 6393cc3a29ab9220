/**
 * NAME     explain: why a line was not spoken, in words for the user
 * PURPOSE  Silence is explained only when the user can learn or do something.
 * SCOPE    explain
 */
import type { SpeechEnd } from "#bridge/types/speech.ts";

const BROKEN = "Speak replies: the audio stream failed.";

const SENTENCES: ReadonlyMap<string | undefined, string> = new Map<SpeechEnd, string>([
  ["meeting-live", "Not spoken aloud while notes are on, so the call can’t hear it."],
  ["muted-output", "Not spoken aloud: your Mac’s sound is muted."],
  ["unknown-provider", "Speak replies: unknown voice provider."],
  [
    "speak-failed",
    "Speak replies: the voice produced no audio. Try again, or pick another voice in Settings.",
  ],
  ["stream-read-failed", BROKEN],
  ["pump-failed", BROKEN],
]);

/** Looks up this platform's wording. Returns an empty text if there is none. */
export type Say = (key: "status.sound-muted") => string;

/** Empty when there is nothing to say. */
export function explain(reason: string | undefined, say?: Say): string {
  const worded = reason === "muted-output" && say?.("status.sound-muted");
  return worded || (SENTENCES.get(reason) ?? "");
}
