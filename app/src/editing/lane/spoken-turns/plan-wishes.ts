/**
 * NAME     plan-wishes: "no captions, please", said about a plan
 * PURPOSE  A plan that waits stays as it is, so Moxel says how to change it. After "Change", the words go into the next plan.
 */
import { isChangeRequest } from "#main/editing/gates/spoken-turns/lane-turn.ts";
import type { Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { waitsForYes } from "../plan/approval.ts";
import { asksForOther, planToChange } from "../plan/changed-plan.ts";
import { requestEdit } from "../plan/request.ts";

/** Returns false for words that are about no plan. */
export async function planWish(
  lane: Lane,
  text: string,
  { entry, language = null }: { entry: Entry; language?: string | null | undefined },
): Promise<boolean> {
  const plan = planToChange(lane);
  if (!isChangeRequest(text, { remarks: plan !== undefined })) return false;
  if (waitsForYes(lane, "voice", language)) return true;
  if (!plan || asksForOther(text)) return false;
  await requestEdit(lane, { entry, text, language });
  return true;
}
