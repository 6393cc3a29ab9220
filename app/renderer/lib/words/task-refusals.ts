/**
 * NAME     task-refusals: why a task in other apps did not start, in words
 * PURPOSE  The overlay and the main window tell a refusal in the same words.
 * SCOPE    Exports taskRefusal.
 */
import { PlatformFace } from "./platform-face.ts";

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

const NO_ALLOWANCE = "Your account can’t run this right now. Check your sign-in and plan.";

/**
 * `reason`: the code with which the main process refused. `message`: the gateway's own sentence, if one came with it.
 * Returns undefined for an unknown reason.
 */
export function taskRefusal(reason: unknown, message?: unknown): string | undefined {
  if (reason === "allowance")
    return typeof message === "string" && message ? message : NO_ALLOWANCE;
  return reason === "screen-locked" ? PlatformFace.say("agent.unlock-first") : REFUSALS.get(reason);
}
