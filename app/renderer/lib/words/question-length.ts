/**
 * NAME     question-length: how long a typed question may be
 * PURPOSE  A text that is too long stays in its box, and the user is told how much fits.
 * SCOPE    QUESTION_MAX, for the page "Ask Moxel", the taskbar panel and the main process; tooLong; CUT_BY_NOTCH
 */
export const QUESTION_MAX = 10_000;

export const CUT_BY_NOTCH =
  "Only the first 2,000 characters fit in the notch. Ask about a longer text on the page Ask Moxel, in Settings.";

/** Returns "" for a text that fits. */
export function tooLong(text: string): string {
  if (text.length <= QUESTION_MAX) return "";
  const [max, length] = [QUESTION_MAX, text.length].map((count) => count.toLocaleString("en"));
  return `A question can have up to ${max} characters. This one has ${length}.`;
}
