/**
 * NAME     voice-task-words: what the user is told when an approved task does not start
 * PURPOSE  Every refusal is told in plain words, also one that this page does not know.
 * SCOPE    refusalWords
 */
import { field } from "#page/lib/moxel/say-card/sanitize.ts";
import { taskRefusal } from "#page/lib/words/task-refusals.ts";

const OTHER_REFUSAL = "Couldn’t start that. Try again.";

/** `answer`: what the main process answered. All but the first sentence becomes the subline. */
export function refusalWords(answer: unknown): { title: string; sub?: string } {
  const [reason, message] = ["reason", "message"].map((name) => field(answer, name));
  const words = taskRefusal(reason, message) ?? OTHER_REFUSAL;
  const [title = words, ...others] = words.split(/(?<=\.) /);
  return { title, ...(others.length > 0 && { sub: others.join(" ") }) };
}
