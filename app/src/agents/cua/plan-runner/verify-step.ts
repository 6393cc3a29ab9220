/**
 * NAME     verify-step: judges a step by what changed on the screen
 * PURPOSE  A run goes on only from a screen that it expected.
 * SCOPE    verifyStep, changed and labelPresent; pure
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import type { AxFrontTarget } from "#main/screen/ax/reader/types.ts";
import type { PlanStep, StepExpectation } from "../plans/plan-step.ts";

export type Seen = Pick<AxFrontTarget, "role" | "label" | "enabled" | "bounds">;
type Targets = readonly Seen[] | null | undefined;

export interface StepVerdict {
  /** "unconfirmed": the change cannot be seen through accessibility. */
  verdict: "confirmed" | "unconfirmed" | "mismatch";
  reason?: string;
  /** The planner declared a change that did not come. */
  hard?: true;
}

const TYPED_SEEN_MAX = 40;
const UNSEEN: Partial<Record<PlanStep["verb"], string>> = {
  press: "verify-press-no-delta",
  scroll: "verify-scroll-no-delta",
  open_url: "verify-open-no-delta",
};

export function verifyStep(step: PlanStep, before: Targets, after: Targets): StepVerdict {
  const declared =
    "expect" in step && step.expect ? verifyExpected(step.expect, before, after) : null;
  if (declared) return declared;
  if (step.verb === "type") {
    const typed = cutText(step.text.trim(), TYPED_SEEN_MAX);
    if (labelPresent(after, typed)) return { verdict: "confirmed" };
    return changed(before, after)
      ? { verdict: "unconfirmed", reason: "verify-type-not-exposed" }
      : { verdict: "mismatch", reason: "verify-type-no-change" };
  }
  if (step.verb !== "click" && !UNSEEN[step.verb])
    return { verdict: "unconfirmed", reason: "verify-none" };
  if (changed(before, after)) return { verdict: "confirmed" };
  return step.verb === "click"
    ? { verdict: "mismatch", reason: "verify-no-change" }
    : { verdict: "unconfirmed", reason: UNSEEN[step.verb] ?? "verify-none" };
}

function verifyExpected(
  { appears, disappears }: StepExpectation,
  before: Targets,
  after: Targets,
): StepVerdict | null {
  if (appears) {
    const hasCome = labelPresent(after, appears) && !labelPresent(before, appears);
    return hasCome
      ? { verdict: "confirmed" }
      : { verdict: "mismatch", reason: "verify-appear", hard: true };
  }
  if (!disappears) return null;
  const hasGone = labelPresent(before, disappears) && !labelPresent(after, disappears);
  return hasGone
    ? { verdict: "confirmed" }
    : { verdict: "mismatch", reason: "verify-disappear", hard: true };
}

export function labelPresent(targets: Targets, want: string): boolean {
  const words = want.trim().toLowerCase();
  return words !== "" && !!targets?.some(({ label }) => label.toLowerCase().includes(words));
}

/** Whether a control has come, gone, moved, or been switched on or off. Order does not matter. */
export function changed(before: Targets, after: Targets): boolean {
  const signatures = (targets: Targets) => (targets ?? []).map(signatureOf).sort();
  const [old, now] = [signatures(before), signatures(after)];
  return old.length !== now.length || old.some((signature, at) => signature !== now[at]);
}

function signatureOf({ role, label, enabled, bounds }: Seen): string {
  const { x = 0, y = 0, w = 0, h = 0 } = bounds ?? {};
  return [role, label, enabled ? 1 : 0, ...[x, y, w, h].map(Math.round)].join("\0");
}
