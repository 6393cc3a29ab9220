/**
 * NAME     ready-confirm: asks the user about one step, right before it runs
 * PURPOSE  What sends, deletes or agrees is asked with a specific question, for every kind of plan.
 * SCOPE    readyConfirm, for runs whose steps the user has not read one by one
 */
import type { PlanCards } from "#main/agents/cua/consent/plan-cards.ts";
import type { StepQuestion } from "#main/agents/cua/plan-runner/index.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { actionButtons, actionCardText } from "#main/agents/cua/screen-control/computer-cards.ts";
import type { AgentAsks } from "#main/moxel/routing/tasks/agent.ts";

const STEP_ASK_MS = 60_000;

export interface StepCards {
  cards: Pick<PlanCards, "confirmAgentReplanStep"> & Pick<AgentAsks, "askAgentCard">;
}

/** A step that only the policy holds was on the card with all steps, unless it was planned later. */
export async function readyConfirm(
  step: PlanStep,
  { ask, isReplanned }: StepQuestion,
  { cards }: StepCards,
): Promise<boolean> {
  if (!ask) return !isReplanned || cards.confirmAgentReplanStep(step);
  const card = actionCardText(ask);
  return card !== null && cards.askAgentCard(card, STEP_ASK_MS, actionButtons(card));
}
