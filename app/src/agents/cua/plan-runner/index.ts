/**
 * NAME     plan-runner: carries out a plan in the app in front, one checked step after another
 * PURPOSE  Each step is judged, found and confirmed on the live screen, so nothing runs that the user did not approve.
 * SCOPE    createPlanRunner. A run goes inside an execution session, which brings its Stop and its tape.
 * NOTES    A fresh plan may replace the rest of a run once, when a change that the plan had declared did not come.
 */
import { createLog } from "#main/shared/log.ts";
import { stepLabel } from "../plan-approval/card-text.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { execStep } from "./exec-step.ts";
import { createRunState, type PlanRunnerDeps, type RunState } from "./run-state.ts";
import type { PlanRunOptions, PlanRunResult, RunStepResult } from "./types.ts";

export { buildPointPlan, isActuable } from "./point-plan.ts";
export { summarize } from "./summarize.ts";
export type * from "./types.ts";

const log = createLog("plan-runner");

const DEFAULT_MAX_STEPS = 12;

export interface PlanRunner {
  /** Never rejects for a failed step. A run that may not begin tells so in its first step's result. */
  readonly run: (plan: readonly PlanStep[], options: PlanRunOptions) => Promise<PlanRunResult>;
}

export function createPlanRunner(deps: PlanRunnerDeps): PlanRunner {
  return {
    async run(plan, options) {
      const { maxSteps = DEFAULT_MAX_STEPS, onStep, onAction } = options;
      const results: RunStepResult[] = [];
      const refusal = refusalOf(plan, options, deps);
      const [first] = plan;
      if (!first) return { ok: false, results };
      if (refusal) return { ok: false, results: [{ step: first, ok: false, reason: refusal }] };

      const state = createRunState(deps, options);
      let rest: readonly PlanStep[] = plan;
      while (rest[0] && results.at(-1)?.ok !== false) {
        const [step] = rest;
        rest = rest.slice(1);
        const row = results.length;
        const { isReplanned } = state;
        onStep?.(row, "running", isReplanned ? stepLabel(step) : undefined);
        const taken = await execStep(step, state);
        const result = { step, ...taken.result, ...(isReplanned && { replanned: true as const }) };
        results.push(result);
        if (taken.needsPlan) {
          const done = results.slice(0, -1).map((one) => one.step);
          const fresh = await planAgain(state, maxSteps - results.length, done);
          for (let left = fresh.length; left < rest.length; left++)
            onStep?.(results.length + left, "skipped");
          rest = fresh;
          if (rest.length === 0) Object.assign(result, { ok: false, reason: taken.needsPlan });
        }
        if (!result.ok) log.debug(`a step failed: ${step.verb}, ${result.reason ?? "no reason"}`);
        onStep?.(row, result.ok ? "done" : "failed");
      }
      const ok = results.at(-1)?.ok === true;
      await onAction?.({ phase: "end", ok }).catch(() => {});
      return { ok, results };
    },
  };
}

function refusalOf(
  plan: readonly PlanStep[],
  { consent, maxSteps = DEFAULT_MAX_STEPS }: PlanRunOptions,
  { isArmed }: PlanRunnerDeps,
): string | null {
  if (!isArmed()) return "cua-disabled";
  if (!consent) return "no-consent";
  return plan.length > maxSteps ? "too-many-steps" : null;
}

/** Returns no step if there is no fresh plan. */
async function planAgain(
  state: RunState,
  maxSteps: number,
  done: readonly PlanStep[],
): Promise<readonly PlanStep[]> {
  const { replan, signal } = state.options;
  const observation = state.front;
  if (!replan || !observation || state.isReplanned || signal.aborted) return [];
  state.isReplanned = true;
  try {
    const fresh = await replan({ observation, signal, done });
    return "question" in fresh ? [] : fresh.slice(0, maxSteps);
  } catch (error) {
    log.debug("there is no fresh plan:", error);
    return [];
  }
}
