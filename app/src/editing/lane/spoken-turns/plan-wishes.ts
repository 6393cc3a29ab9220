/**
 * NAME     plan-wishes: "no captions, please", said about a plan
 * PURPOSE  A plan that waits stays as it is, so Moxel says how to change it. After "Change", the words go into the next plan.
 */
import { isChangeRequest } from "#main/editing/gates/spoken-turns/lane-turn.ts";
import { normalize } from "#main/jobs/gates/spoken-answer/index.ts";
import type { Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { waitsForYes } from "../plan/approval.ts";
import { asksForOther, planToChange } from "../plan/changed-plan.ts";
import { requestEdit } from "../plan/request.ts";

const OPENERS =
  "oh|ok|okay|and|but|actually|also|please|just|wait|sorry|hmm|well|then|moxel|maybe|i want it|i'd like it|can we do it";
const WISHES =
  "no|not|without|with|less|fewer|more|only|leave out|skip|drop|don't (?:add|put|use|want)|i don't want";
const PARTS =
  "captions|subtitles|subs|music|songs?|titles?|zooms?|punch-ins|transitions|fades?|b-roll|cutaways|chapters|pauses|fillers?";
const WISH_RE = new RegExp(
  `^(?:(?:${OPENERS}) )*(?:${WISHES}) (?:[^ ]+ ){0,2}(?:${PARTS})(?: [^ ]+){0,12}$`,
);

/** Returns false for words that are about no plan. */
export async function planWish(
  lane: Lane,
  text: string,
  { entry, language = null }: { entry: Entry; language?: string | null | undefined },
): Promise<boolean> {
  const plan = planToChange(lane);
  // While a plan only waits, "add a paragraph" is about something else.
  const isWish =
    WISH_RE.test(normalize(text)) ||
    (plan !== undefined && isChangeRequest(text, { remarks: true }));
  if (!isWish) return false;
  if (waitsForYes(lane, "voice", language)) return true;
  if (!plan || asksForOther(text)) return false;
  await requestEdit(lane, { entry, text, language });
  return true;
}
