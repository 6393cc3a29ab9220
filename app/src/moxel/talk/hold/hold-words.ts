/**
 * NAME     hold-words: what the user is told when a hold could not hear
 * PURPOSE  Each line names the cause and a way on.
 * SCOPE    HOLD_WORDS
 */
export const HOLD_WORDS = {
  off: "Hold to ask is off. Turn it on in Settings.",
  micRefused: "Ottervale may not use the microphone. Turn it on in your system’s privacy settings.",
  noMicrophone: "I can’t reach a microphone. Connect one and try again.",
  noSound: "No sound came through. Check that your microphone isn’t muted, then try again.",
  /** Not even silence, as when the computer is too busy. */
  noFrames: "Nothing came from your microphone. Try again in a moment.",
  starting: "I was still starting. If your first words are missing, please say them again.",
  unheard: "I didn't catch that. Try again.",
  partial: "Part of what you said didn't come through.",
  truncated: "I heard the first two minutes of that.",
  unanswered: "I couldn’t answer that. Try asking again.",
} as const;
