/**
 * NAME     ax-prompt: when the system may be made to ask for Accessibility
 * PURPOSE  its box never comes before setup has explained it, and afterwards at most once a run by itself
 * SCOPE    accessibilityPromptPlan for the prompt itself; inputTapPlan for the input helper, whose start raises a box too
 */
export interface PromptRequest {
  /** "user": somebody pressed Allow… on the row of that grant. */
  trigger?: "user" | "auto";
  firstRunPending?: boolean;
  /** It has been raised in this run. */
  prompted?: boolean;
}
export interface PromptPlan {
  ask: boolean;
  /** Setup says it in its own words instead. */
  notice: boolean;
  why: "asked" | "auto" | "once" | "first-run";
}

export function accessibilityPromptPlan(request: PromptRequest = {}): PromptPlan {
  const isSetup = request.firstRunPending === true;
  const isUsers = request.trigger === "user";
  if (isSetup && isUsers) return { ask: true, notice: false, why: "asked" };
  if (isSetup) return { ask: false, notice: false, why: "first-run" };
  if (request.prompted === true) return { ask: false, notice: false, why: "once" };
  return { ask: true, notice: true, why: isUsers ? "asked" : "auto" };
}

export interface TapPlan {
  start: boolean;
  why: "trusted" | "first-run" | "after-setup";
}

/** `trusted`: the grant, read without asking for it; null when the system cannot say. */
export function inputTapPlan(request: {
  firstRunPending: boolean;
  trusted: boolean | null;
}): TapPlan {
  if (request.trusted === true) return { start: true, why: "trusted" };
  if (request.firstRunPending) return { start: false, why: "first-run" };
  return { start: true, why: "after-setup" };
}
