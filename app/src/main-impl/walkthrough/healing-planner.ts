/**
 * NAME     healing-planner: plans the next step and repairs its target
 * PURPOSE  A step that names a control by an old or slightly wrong label still points at the right one.
 * SCOPE    createHealingPlanner, which makes a session's `planNext`.
 */
import type { PlanNext } from "#main/moxel/walkthrough/index.ts";
import { type Ask, planNext } from "#main/moxel/walkthrough/planner.ts";
import { detectMismatch, healStep, labelOfStep } from "#main/moxel/walkthrough/self-heal.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";

interface Deps {
  ask: Ask;
  /** Null while the router is disabled. */
  routerModel: () => Pick<RouterModel, "decideSafe"> | null;
  log: (line: string) => void;
}

export function createHealingPlanner({ ask, routerModel, log }: Deps): PlanNext {
  return async function _selfHealingPlanNext(context) {
    const plan = await planNext(context, ask);
    const { signal, turnId, observation } = context;
    if (plan.action !== "advance" || signal.aborted || !observation) return plan;
    const label = labelOfStep(plan.scene);
    if (!label || detectMismatch(label, observation).matched) return plan;

    log(`[self-heal] mismatch: "${label}" not in AX targets, attempting heal`);
    const healing = await healStep(plan.scene, observation, {
      signal,
      turnId,
      model: routerModel(),
      replan: ({ step }) => planNext({ ...context, currentStep: step, voiceHint: "restate" }, ask),
    });
    if (healing.strategy === "aborted") return null;
    if (!healing.healed) {
      log("[self-heal] could not heal — returning original plan");
      return plan;
    }
    log(`[self-heal] healed via ${healing.strategy}`);
    return { action: plan.action, scene: healing.patchedStep };
  };
}
