/**
 * NAME     task-refusals: why a task in other apps did not start, in words
 * PURPOSE  The overlay and the main window tell a refusal in the same words.
 * SCOPE    Exports taskRefusal.
 */
import { PlatformFace } from "./platform-face.ts";

const REFUSALS: ReadonlyMap<unknown, string> = new Map([
  ["cua-disabled", "Acting is off. Turn on Let Moxel act in Settings, and I can do it."],
  ["self-frontmost", "Click into the app you want me to work in, then try again."],
  ["plan-timeout", "Planning took too long. Try again."],
  ["plan-failed", "Something went wrong while planning. Try again."],
  ["nothing-to-do", "I couldn’t turn that into steps. Try saying it another way."],
  ["needs-you", "This step needs you."],
  ["no-provider", "I can’t reach my model. Check your sign-in and plan."],
  ["provider-not-ready", "I can’t reach my model. Check your sign-in and plan."],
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
  if (reason === "screen-locked") return PlatformFace.say("agent.unlock-first");
  if (reason === "accessibility-off") return PlatformFace.say("notice.accessibility-off");
  if (reason === "browser-unsupported") return PlatformFace.say("agent.browser-unsupported");
  return REFUSALS.get(reason);
}
