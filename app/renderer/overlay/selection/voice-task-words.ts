/**
 * NAME     voice-task-words: what the user is told when an approved task does not start
 * PURPOSE  Every refusal is told in plain words, also one that this page does not know.
 * SCOPE    refusalWords
 */
import { taskRefusal } from "#page/lib/words/task-refusals.ts";

const OTHER_REFUSAL = "Couldn’t start that. Try again.";

/** A second sentence becomes the subline. */
export function refusalWords(reason: unknown, message: unknown): { title: string; sub?: string } {
  const words = taskRefusal(reason, message) ?? OTHER_REFUSAL;
  const [title = words, sub] = words.split(/(?<=\.) /);
  return { title, ...(sub && { sub }) };
}
