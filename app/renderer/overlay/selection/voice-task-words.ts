/**
 * NAME     voice-task-words: what the user is told when an approved task does not start
 * PURPOSE  Every refusal is told in plain words, also one that this page does not know.
 * SCOPE    refusalWords
 */
import { PlatformFace } from "#page/lib/words/platform-face.ts";

const REFUSALS: ReadonlyMap<unknown, string> = new Map([
  ["computer-use-disabled", "Screen control is switched off in Settings."],
  ["computer-use-unavailable", "Screen control isn’t available here."],
  ["computer-use-paused", "Screen control is paused for now. Try again later."],
  [
    "cli-cannot-computer-use",
    "Screen control needs your Ottervale account. It can’t run through the developer CLI.",
  ],
  ["provider-unsupported", "Screen control needs your Ottervale account."],
  ["native-update-required", "Screen control needs the next Ottervale update."],
  ["screen-recording-denied", "Turn on Screen & System Audio Recording for Ottervale first."],
  ["target-changed", "The app in front changed. Try again."],
  ["task-too-long", "Say the task in fewer words."],
  ["not-approved", "You didn’t approve it, so nothing ran."],
  ["run-not-started", "Screen control couldn’t start. Try again."],
  ["agent-busy", "Another task is still running. Stop it or wait, then try again."],
]);
const OTHER_REFUSAL = "Couldn’t start that. Try again.";

/** A second sentence becomes the subline. */
export function refusalWords(reason: unknown): { title: string; sub?: string } {
  const words =
    reason === "screen-locked"
      ? PlatformFace.say("agent.unlock-first")
      : (REFUSALS.get(reason) ?? OTHER_REFUSAL);
  const [title = words, sub] = words.split(/(?<=\.) /);
  return { title, ...(sub && { sub }) };
}
