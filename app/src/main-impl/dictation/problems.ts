/**
 * NAME     problems: what the user is told when a dictation goes wrong
 * SCOPE    PROBLEMS, by the name that the code uses for each.
 */
export const PROBLEMS = {
  signedOut: "Sign in to dictate.",
  noMicrophone: "I can’t reach a microphone. Connect one and try again.",
  unheard: "I didn’t catch that. Try again.",
  late: "Ottervale didn’t answer in time.",
  kept: "I kept your words.",
  keptBefore: "I still have the words you dictated earlier.",
  notKept: "I can’t keep any more of your words. Please say the last ones again later.",
  tooLong: "That was too much to tidy up at once, so it stands as you said it.",
  unchanged: "I couldn’t change the selected text, so it stands as it was. Try again.",
  /** It may stand there in part, such as when the user clicked elsewhere. */
  notErased: "I couldn’t delete all of that. Please delete the rest yourself.",
  /** The old and the new text may both stand there in part, or be gone. */
  notReplaced: "I couldn’t type all of the new text. If yours is gone, undo brings it back.",
  notPressed: "I couldn’t press the keys for that. Try again, or press them yourself.",
  keysRefused:
    "macOS doesn’t let me press keys. Switch on System Events in Privacy & Security, Automation.",
  notChanged: "That changed nothing. Select the text to change, and say it again.",
  selectedTooLong: "That’s too much text to change at once. Select less of it and try again.",
  duringTask: "I’m still working there. Say that again when I’m done.",
  elsewhere: "You went to another app, so I changed nothing there. Go back and say it again.",
  secure: "I don’t type into password fields.",
  interrupted: "That was interrupted. I kept your words.",
  unwrittenKept: "I couldn’t type there. I kept your words. Click where they should go.",
  noField: "I found no text field there. Click into one first. If you did, press again.",
  keptForLater: "I couldn’t type there. I kept your words.",
  unwritten: "I couldn’t type there. Click where the words should go, and say them again.",
  noChange:
    "That changed nothing in the selected text. I kept your words. Click where they should go.",
  selected: "Some text is selected, and I’d type over it. Click where your words should go.",
} as const;

export type Problem = keyof typeof PROBLEMS;
