/**
 * NAME     question-length: how long a typed question may be
 * PURPOSE  A text that is too long stays in its box, and the user is told how much fits.
 * SCOPE    QUESTION_MAX, for both question boxes and the main process; tooLong
 */
export const QUESTION_MAX = 10_000;

/** Returns "" for a text that fits. */
export function tooLong(text: string): string {
  if (text.length <= QUESTION_MAX) return "";
  const [max, length] = [QUESTION_MAX, text.length].map((count) => count.toLocaleString("en"));
  return `A question can have up to ${max} characters. This one has ${length}.`;
}
