/**
 * NAME     errors: the editing lane's refusals in the user's words
 */
import { isRecord } from "#page/lib/common/records.ts";

const SUPERSEDED = "There’s a newer version of this edit. Open that one.";
const LATER = "That didn’t go through. Try again in a moment.";

export const VT_ERRORS: ReadonlyMap<unknown, string> = new Map([
  ["unavailable", "Video editing isn’t ready yet. Try again in a moment."],
  ["parked", "Video editing isn’t available in this version."],
  ["off", "Video editing is switched off in Settings."],
  ["studio-off", "Edit Studio is off."],
  ["no-run", "That edit is no longer here."],
  ["no-file", "That project’s file is no longer where I put it."],
  ["no-words", "Films and sorted clips have no words to change here."],
  ["unread", "I couldn’t read this edit’s words. Check your connection, then open it again."],
  ["not-delivered", "That edit isn’t finished yet."],
  ["superseded", SUPERSEDED],
  ["not-latest", SUPERSEDED],
  ["stale", SUPERSEDED],
  ["bad-ops", "Those changes can’t be made to this edit."],
  ["busy", "Another edit is being priced. Try again when it’s done."],
  ["changing", "The last change to this edit isn’t finished yet."],
  [
    "plan-waiting",
    "There’s a plan waiting for your answer. Start it, change it or cancel it first.",
  ],
  ["blocked", "That change can’t be made. Moxel’s card says why."],
  ["starting", "Another answer is on its way. Try again in a moment."],
]);

/** Moxel has told the reason already. */
export const VT_TOLD: ReadonlySet<unknown> = new Set([
  "no-movie",
  "no-pile",
  "no-recording",
  "not-resumed",
]);

export const vtError = (word: unknown): string => VT_ERRORS.get(word) ?? LATER;

/** A call that fails counts as a refusal. */
export async function answered(call: Promise<unknown>): Promise<Record<string, unknown>> {
  const answer = await call.catch(() => null);
  return isRecord(answer) ? answer : { ok: false };
}
