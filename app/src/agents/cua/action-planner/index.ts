/**
 * NAME     action-planner: turns a task into steps on what the app in front really shows
 * PURPOSE  The model proposes. Only steps that the read bears out are kept, and none runs here.
 * SCOPE    planActions, and planToTape for the overlay's tape. A plan that proposes a key press goes to screen control.
 * NOTES    Facts about a plan hang on the list's identity, so never copy a plan or its target list.
 */
import { keyPlanSeen } from "#main/agents/gates/needs-computer-use.ts";
import { createLog } from "#main/shared/log.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { TapeRow } from "../exec-session/index.ts";
import { stepLabel } from "../plan-approval/card-text.ts";
import type { PlanObservation, PlanRequest } from "../plans/plan-ask.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { extractQuestion, proposedKey, readSteps } from "./read-reply.ts";
import { STEPS_MAX, validatePlan } from "./validate-plan.ts";

export { stepLabel } from "../plan-approval/card-text.ts";
export { namedHosts, validatePlan } from "./validate-plan.ts";

const log = createLog("planner");

export type Plan = readonly PlanStep[];
export interface PlanQuestion {
  question: string;
}

const DONE_WORDS = "\n\nThese steps are done. Plan only what is left:";

const proposed = new WeakMap<Plan, number>();

/** How many steps the model proposed, at most 12. A shorter plan has lost steps that the read does not bear out. */
export const proposedSteps = (plan: Plan): number | undefined => proposed.get(plan);

export interface PlanHints {
  /** The area that the user selected. */
  regionBox?: Box | null | undefined;
  /** Labels of the task's steps that an earlier run has taken, or this one. */
  done?: readonly string[] | undefined;
}

/** Never rejects. After an empty plan, `ask.last` tells whether the call failed. */
export async function planActions(
  task: string,
  observation: PlanObservation | null,
  ask: ((request: PlanRequest) => Promise<string>) | null,
  { regionBox, done = [] }: PlanHints = {},
): Promise<Plan | PlanQuestion> {
  const targets = observation?.targets;
  if (targets) keyPlanSeen(targets, false);
  if (!ask) return [];
  const words = withDone(task, done);
  const reply = await ask({ task: words, observation: observation ?? {}, regionBox }).catch(
    (error: unknown) => {
      log.debug("the plan call failed:", error);
      return "";
    },
  );
  const raw = readSteps(reply);
  if (!raw) {
    const question = extractQuestion(reply);
    return question ? { question } : [];
  }
  const needsKey = proposedKey(raw);
  const plan: Plan = needsKey ? [] : validatePlan(raw, observation, { task });
  proposed.set(plan, Math.min(raw.length, STEPS_MAX));
  if (needsKey && targets) keyPlanSeen(targets, true);
  return plan;
}

/**
 * A plan starts over unless the model knows what has been done: the screen may not show that a message was sent. The
 * list keeps the whole within the length of a task if at all possible, and loses its oldest steps.
 */
function withDone(task: string, done: readonly string[]): string {
  if (done.length === 0) return task;
  let steps = "";
  for (const label of done.slice(-STEPS_MAX).toReversed()) {
    const longer = `\n- ${label}${steps}`;
    if (steps && task.length + DONE_WORDS.length + longer.length > TASK_MAX_LENGTH) break;
    steps = longer;
  }
  return task + DONE_WORDS + steps;
}

export const planToTape = (plan: Plan): TapeRow[] =>
  plan.map((step) => ({ label: stepLabel(step), status: "pending" }));
