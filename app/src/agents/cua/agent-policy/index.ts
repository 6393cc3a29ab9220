/**
 * NAME     agent-policy: allows, denies or holds each step of the agent
 * PURPOSE  Nothing runs that is not allowed, and no file can allow what only the user may do.
 * SCOPE    loadPolicy, called at the start of each run; the evaluators; judgeStep for one step, planNeedsConfirm for a whole plan
 * NOTES    Every failure makes the policy stricter.
 */
import { readFileSync } from "node:fs";
import { actionNeedsYou, type NeedsYouWhy } from "#main/agents/gates/needs-you/index.ts";
import { createLog } from "#main/shared/log.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { MANAGED, type ManagedPolicy } from "./managed.ts";
import { actionFromStep, type FrontWindow, type PolicyAction } from "./policy-action.ts";
import { ensurePolicies } from "./policy-files.ts";
import { parseUserPolicy, type UserPolicy } from "./user-policy.ts";

export { MANAGED } from "./managed.ts";
export { actionFromStep, type PolicyAction, verbToTool } from "./policy-action.ts";
export { parseUserPolicy, type UserPolicy } from "./user-policy.ts";

const log = createLog("agent-policy");

export type PolicyDecision =
  | { decision: "allow"; rule: "non-input" | "allow-tools" }
  | { decision: "confirm"; rule: "require-confirmation" }
  | {
      decision: "deny";
      rule: "not-background" | "desktop-scope" | "tab-switch" | "deny-tools" | "not-allowed";
    }
  | { decision: "deny"; rule: "fail-closed" }
  | { decision: "deny"; rule: "needs-you"; why: NeedsYouWhy };

export interface PolicyEvaluator {
  readonly evaluate: (action: PolicyAction | null) => PolicyDecision;
}

const NO_INPUT: PolicyDecision = { decision: "allow", rule: "non-input" };

export function makeEvaluator({
  allowTools = [],
  denyTools = [],
  requireConfirmation = [],
  managed = MANAGED,
}: Partial<Record<keyof UserPolicy, Iterable<string>>> & {
  managed?: ManagedPolicy;
}): PolicyEvaluator {
  const [allowed, denied, confirmed] = [allowTools, denyTools, requireConfirmation].map(
    (tools) => new Set(tools),
  );
  return evaluator((action) => {
    const { tool } = action;
    const rule = managed.inputTools.has(tool) ? managedRule(action, managed) : null;
    if (rule) return { decision: "deny", rule };
    if (confirmed?.has(tool)) return { decision: "confirm", rule: "require-confirmation" };
    if (denied?.has(tool)) return { decision: "deny", rule: "deny-tools" };
    if (allowed?.has(tool)) return { decision: "allow", rule: "allow-tools" };
    return { decision: "deny", rule: "not-allowed" };
  });
}

/** Used whenever the policy cannot be read. */
export const failClosedEvaluator = (): PolicyEvaluator =>
  evaluator(() => ({ decision: "deny", rule: "fail-closed" }));

/** Steps that only the user may take are denied before any policy is looked at. */
function evaluator(judge: (action: PolicyAction) => PolicyDecision): PolicyEvaluator {
  return {
    evaluate(action) {
      if (!action?.tool) return NO_INPUT;
      const user = actionNeedsYou(action);
      if (user.needsYou) return { decision: "deny", rule: "needs-you", why: user.why };
      return judge(action);
    },
  };
}

function managedRule({ tool, args = {} }: PolicyAction, managed: ManagedPolicy) {
  const { delivery_mode: delivery, chord = "", scope, target } = args;
  const isAllowedPointer = delivery === "pointer" && managed.pointerTools.has(tool);
  if (delivery !== "background" && !isAllowedPointer) return "not-background";
  if (scope === "desktop" || target?.scope === "desktop") return "desktop-scope";
  return tool === "hotkey" && managed.tabChords.has(chord) ? "tab-switch" : null;
}

/** An evaluator that throws denies the step. */
export function judgeStep(
  policy: PolicyEvaluator,
  step: PlanStep,
  front?: FrontWindow | null,
): PolicyDecision {
  try {
    const action = actionFromStep(step);
    return policy.evaluate(action && front ? { ...action, front } : action);
  } catch (error) {
    log.warn("the policy failed:", error);
    return { decision: "deny", rule: "fail-closed" };
  }
}

export const planNeedsConfirm = (steps: readonly PlanStep[], policy: PolicyEvaluator): boolean =>
  steps.some((step) => judgeStep(policy, step).decision === "confirm");

/** Reads the user's policy, and writes the default one if there is none. Never throws. */
export function loadPolicy(userDataRoot: string): PolicyEvaluator {
  try {
    const lists = parseUserPolicy(readFileSync(ensurePolicies(userDataRoot), "utf8"));
    const isEmpty = Object.values(lists).every((tools: ReadonlySet<string>) => tools.size === 0);
    if (!isEmpty) return makeEvaluator(lists);
    log.warn("the user's policy names no tool, so nothing is allowed");
  } catch (error) {
    log.warn("the user's policy cannot be read, so nothing is allowed:", error);
  }
  return failClosedEvaluator();
}
