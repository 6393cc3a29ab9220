/**
 * NAME     types: how a lane has its steps run
 * PURPOSE  Every lane runs through the same checks, with its own verbs and its own questions.
 * SCOPE    Types only; createPlanRunner
 */
import type { AskVerdict } from "#main/agents/gates/cu-action-tier/types.ts";
import type { PolicyEvaluator } from "../agent-policy/index.ts";
import type { PlanQuestion } from "../action-planner/index.ts";
import type { StepOutcome } from "../exec-session/index.ts";
import type { InputHelper } from "../input-helper/types.ts";
import type { PlanObservation } from "../plans/plan-ask.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import type { ActInfo } from "../progress/act-layer.ts";
import type { CheckedVerbs, NeedsYouRefusal } from "../screen-checks/needs-you-verbs.ts";
import type { Identity } from "./resolve-center.ts";
import type { StepVerdict } from "./verify-step.ts";

type PointVerb = "scroll" | "drag" | "move" | "down" | "up";
/** The input helper's own, wrapped by the lane's checks. */
export type RunVerbs = Pick<InputHelper, PointVerb> &
  Pick<CheckedVerbs<InputHelper>, "click" | "type" | "press">;

export interface StepQuestion {
  /** Why the step asks before it runs. Null if only the policy asks. */
  ask: AskVerdict | null;
  /** The step was planned after the user's approval. */
  isReplanned: boolean;
}

export interface PlanRunOptions {
  /** The user's consent to this run. */
  consent: boolean;
  verbs: RunVerbs;
  policy: PolicyEvaluator;
  signal: AbortSignal;
  /** The app that the plan was made for. By default the one in front when the run begins. */
  pid?: number | null | undefined;
  /** Called before a step that the policy holds, or that sends, deletes or agrees. False ends the run. */
  confirmStep: (step: PlanStep, question: StepQuestion) => Promise<boolean>;
  /** Shows the action, and resolves once the user has seen it. */
  onAction?: ((info: ActInfo) => Promise<unknown>) | null | undefined;
  /** Updates a row of the tape. */
  onStep?: ((index: number, status: string, label?: string) => void) | undefined;
  task?: string | undefined;
  /** Makes a fresh plan from the screen as it is now. */
  replan?:
    | ((now: {
        observation: PlanObservation;
        signal: AbortSignal;
        /** The steps before the one whose effect was not seen. */
        done: readonly PlanStep[];
      }) => Promise<readonly PlanStep[] | PlanQuestion>)
    | undefined;
  /** The app itself wrote the steps. What they open is waited for, since no model can plan anew. */
  isCompiled?: boolean | undefined;
  strictIdentity?: boolean | undefined;
  /** False if the lane looks at the screen itself. */
  verify?: boolean | undefined;
  /** Screen control only: runs steps at points, held keys and app opens. */
  pointVerbs?: boolean | undefined;
  maxSteps?: number | undefined;
  /** How long a Stop can still cancel a step after it was shown. */
  actionHoldMs?: number | undefined;
  /** Holds the run between two steps. */
  stepGate?: (() => Promise<unknown>) | undefined;
}

export interface RunStepResult extends StepOutcome {
  step: PlanStep;
  surface?: NeedsYouRefusal["surface"];
  /** Of a click. */
  identity?: Identity;
  verify?: StepVerdict["verdict"] | undefined;
  attempts?: number;
  replanned?: true;
}

export interface PlanRunResult {
  /** Every step was taken. */
  ok: boolean;
  results: readonly RunStepResult[];
}
