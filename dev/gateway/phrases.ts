/**
 * NAME     phrases: the phrases that the development recogniser listens for
 * PURPOSE  What a journey says is recognised word for word.
 * SCOPE    PHRASES, PRONOUNCED. Add a phrase here, or at run time with POST /dev/phrases.
 */
export const PHRASES: readonly string[] = [
  "Which month was the best?",
  "Which month was the quietest?",
  "How do I share this chart?",
  "Show me how to export the poster.",
  "What does this chart show?",
  "How much did it grow?",
  "What do I fill in here?",
  "Why can’t I send this?",
  "Which one is the most expensive?",
  "What do these add up to?",
  "How do I sort this table?",
  "How do I make this bold?",
  "How do I save this?",
  "How do I run this?",
  "Explain the theorem of Pythagoras.",
  "Why is the sky blue?",
  "Make this more polite.",
  "Make this shorter.",
  "Press share.",
  "Send this to Priya.",
  "Hello Moxel.",
  "Who are you?",
  "Thank you.",
  "Next.",
  "Go back.",
  "Say that again.",
  "Stop.",
  "Yes.",
  "No.",
  "Go ahead.",
  "Not now.",
];

/** Words that the common dictionary lacks. */
export const PRONOUNCED: readonly string[] = [
  "moxel M AA K S AH L",
  "ottervale AA T ER V EY L",
  "priya P R IY AH",
  "pythagoras P AH TH AE G ER AH S",
  "pythagoras(2) P AY TH AE G ER AH S",
];
