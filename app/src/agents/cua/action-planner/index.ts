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

/** A plan starts over unless the model knows this: the screen may not show that a message was sent. */
const DONE_WORDS = "\n\nThese steps are done. Plan only what is left:";
const BEFORE_WORDS = "\n\nAsked for before this task, and over. It only explains the task:";

const proposed = new WeakMap<Plan, number>();

/** How many steps the model proposed, at most 12. A shorter plan has lost steps that the read does not bear out. */
export const proposedSteps = (plan: Plan): number | undefined => proposed.get(plan);

export interface PlanHints {
  /** The area that the user selected. */
  regionBox?: Box | null | undefined;
  /** Labels of the task's steps that an earlier run has taken, or this one. */
  done?: readonly string[] | undefined;
  /** The requests just before, which are over. */
  before?: readonly string[] | undefined;
}

/** Never rejects. After an empty plan, `ask.last` tells whether the call failed. */
export async function planActions(
  task: string,
  observation: PlanObservation | null,
  ask: ((request: PlanRequest) => Promise<string>) | null,
  { regionBox, done = [], before = [] }: PlanHints = {},
): Promise<Plan | PlanQuestion> {
  const targets = observation?.targets;
  if (targets) keyPlanSeen(targets, false);
  if (!ask) return [];
  const words = withList(withList(task, DONE_WORDS, done, true), BEFORE_WORDS, before);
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

/** Keeps the whole within the length of a task, and leaves out the oldest lines. The latest stays if it `isNeeded`. */
function withList(words: string, intro: string, lines: readonly string[], isNeeded = false) {
  let list = "";
  for (const line of lines.slice(-STEPS_MAX).toReversed()) {
    const longer = `\n- ${line}${list}`;
    const fits = words.length + intro.length + longer.length <= TASK_MAX_LENGTH;
    if (!fits && (list || !isNeeded)) break;
    list = longer;
  }
  return list ? words + intro + list : words;
}

export const planToTape = (plan: Plan): TapeRow[] =>
  plan.map((step) => ({ label: stepLabel(step), status: "pending" }));
