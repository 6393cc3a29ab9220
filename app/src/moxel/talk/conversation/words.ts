/**
 * NAME     words: what the user is told about a voice conversation
 * PURPOSE  The main window is usually hidden when the voice chord is pressed, so every outcome has a sentence.
 * SCOPE    CONVERSATION_WORDS, voiceChordResultLine
 */
import { isRecord } from "#main/shared/values.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { Words } from "#page/lib/words/words.ts";

export const CONVERSATION_WORDS = {
  starting: "Starting your voice conversation…",
  ended: "Voice conversation ended.",
  endedWithoutSound:
    "Voice conversation ended. No sound came through. Check that your microphone isn’t muted, then try again.",
  off: "Voice conversation is off. Turn it on in Settings.",
  noWindow: "Start voice conversation from Settings.",
  signIn: "Sign in to use voice.",
  notStarted: "Your voice conversation didn’t start. Try again.",
  failed: "Your voice conversation stopped. Start it again to keep talking.",
  unanswered: "I couldn’t answer that. Try asking again.",
  unheard: "I didn’t catch that. Try again.",
} as const;

/** `result`: how the page's start went. Null if there is nothing to add. */
export function voiceChordResultLine(result: unknown, platform: WordPlatform): string | null {
  const { ok, captureOk, reason } = isRecord(result) ? result : {};
  if (ok === true) {
    if (captureOk !== false) return Words.say("notice.voice-listening", platform);
    const isMissing = reason === "no-microphone";
    return Words.say(isMissing ? "notice.no-mic-voice" : "notice.mic-blocked-voice", platform);
  }
  // A refusal has had its own card.
  if (reason === "gateway-refused" || reason === "busy") return null;
  if (reason === "no-credential") return CONVERSATION_WORDS.signIn;
  return reason === "voice-disabled" ? CONVERSATION_WORDS.off : CONVERSATION_WORDS.notStarted;
}
