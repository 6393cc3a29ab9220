/**
 * NAME     plan-wishes: "change it" or "no captions, please", said about a plan
 * PURPOSE  The words go into the next plan. The one before waits for its yes until that has its price.
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { isChangeRequest, normalizeTurn } from "#main/editing/gates/spoken-turns/lane-turn.ts";
import { tell } from "../cards/questions.ts";
import type { LastAsked, Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { waitsForYes } from "../plan/approval.ts";
import { asksForOther, planThatWaits, planToChange } from "../plan/changed-plan.ts";
import { requestEdit } from "../plan/request.ts";

/** As the plan's card words its second answer. */
const CHANGE_RE =
  /^(?:(?:ok|okay|yes|no|but|well|wait|actually) )*(?:(?:i want to|i'd like to|let me|let's|can (?:i|we|you)|could (?:i|we|you)) )?change(?: (?:it|that|this|something|(?:the|this|that) (?:plan|edit)))?$/;

/** "Change it", said of the plan on screen, or in answer to its question. It waits for its yes meanwhile. */
export function saysChange(lane: Lane, text: string, asked: LastAsked | null): boolean {
  const [head] = lane.cards;
  const isUp = head?.kind === "plan" && head.seenAt !== undefined;
  return (isUp || asked?.kind === "start") && CHANGE_RE.test(normalizeTurn(text));
}

export function askWhatToChange(lane: Lane): boolean {
  const plan = planThatWaits(lane);
  if (!plan) return false;
  plan.reason = "change";
  plan.updatedAt = lane.deps.clock.now();
  tell(lane, plan, linesFor(plan.lang).change);
  return true;
}

/** Returns null for words that are about no plan. An empty line: the lane has said what it did. */
export async function planWish(
  lane: Lane,
  text: string,
  { entry, language = null }: { entry: Entry; language?: string | null | undefined },
): Promise<{ line: string } | null> {
  const plan = planToChange(lane);
  // While a plan only waits, a remark is about something else.
  if (!isChangeRequest(text, { remarks: plan !== undefined })) return null;
  if (asksForOther(text) || !(plan ?? planThatWaits(lane)))
    return waitsForYes(lane, "voice", language) && { line: "" };
  const entered = await requestEdit(lane, { entry, text, language });
  return { line: entry === "typed" ? entered.line : "" };
}
