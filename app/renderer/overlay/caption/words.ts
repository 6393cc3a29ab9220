/**
 * NAME     words: the sentences that a scene says of itself
 * PURPOSE  Keeps the wording out of the scene's logic.
 * SCOPE    NOT_ON_SCREEN
 */

/** Said in place of an answer whose marks have all gone. */
export const NOT_ON_SCREEN = "I can’t find that on your screen.";
