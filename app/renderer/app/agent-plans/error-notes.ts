/**
 * NAME     error-notes: why a task was not done, in words
 * PURPOSE  The user is told every refusal, and what helps.
 * SCOPE    agentErrorNote
 */
import { taskRefusal } from "#page/lib/words/task-refusals.ts";

const NOTES: ReadonlyMap<string, string> = new Map([
  ["unsure", "I couldn’t tell whether that worked."],
  ["plan-changed", "The screen changed before this step, so nothing more ran."],
  ["needs-approval", "This step needs your approval again."],
  ["stopped", "Stopped. Nothing more ran."],
  ["still-running", "This is taking long. It may still be running."],
  ["session-lost", "I lost track of that task. Check what it did before you try again."],
  ["not-shown", "I couldn’t show you the steps, so nothing ran. Try again."],
]);
const OTHER = "That didn’t work. Try again.";

/** `message`: the gateway's own sentence, if one came with the refusal. */
export function agentErrorNote(reason: string, message?: string): string {
  return NOTES.get(reason) ?? taskRefusal(reason, message) ?? OTHER;
}
