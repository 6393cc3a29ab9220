/**
 * NAME     plan-run: runs the plan that the user has approved in the main window
 * PURPOSE  Exactly that plan runs, once, and only while the screen still matches it.
 * SCOPE    planRun, for `cua:run`
 */
import { planActions, stepLabel, validatePlan } from "#main/agents/cua/action-planner/index.ts";
import type { PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import type { CardNeighbours } from "#main/agents/cua/consent/neighbours.ts";
import type { PlanCards } from "#main/agents/cua/consent/plan-cards.ts";
import type { ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import { type PlanApprovals, planKey } from "#main/agents/cua/plan-approval/index.ts";
import type { PlanRunOptions } from "#main/agents/cua/plan-runner/index.ts";
import { AGENT_REPLAN_FEATURE, createPlanAsk } from "#main/agents/cua/plans/plan-ask.ts";
import type { RunMeter } from "#main/agents/cua/run-meter.ts";
import { cleanFragment } from "#main/agents/cua/screen-control/computer-cards.ts";
import { stepsNeedYou, surfaceNeedsYou } from "../front-surface.ts";
import { type CuaRefusal, refuse, runRefused } from "../gates.ts";
import { meteredHandler } from "../metering.ts";
import { type PlanSessionDeps, startPlanSession } from "../plan-session.ts";
import type { StepCards } from "../ready-confirm.ts";
import {
  opensFirst,
  planForApproval,
  type PlanForApprovalDeps,
  type PlanTaskDeps,
  providerOf,
  readUsersApp,
} from "./plan-task.ts";

const DONE_LABEL_MAX = 80;

export interface PlanRunDeps extends PlanForApprovalDeps, PlanSessionDeps {
  approvals: Pick<PlanApprovals, "consume" | "madeFor" | "isFor">;
  cuaSyncEnv: () => void;
  runMeter: () => RunMeter;
  policy: () => PolicyEvaluator;
  cards: StepCards["cards"] & Pick<PlanCards, "confirmAgentPlan">;
  /** Steps for a video editor are compiled from its menus. A model must never change them. */
  lanePlan?: CardNeighbours["lanePlan"];
}

export async function planRun(
  words: unknown,
  consent: unknown,
  approved: unknown,
  deps: PlanRunDeps,
): Promise<{ ok: true; session: ExecSessionSnapshot } | CuaRefusal> {
  if (!deps.settings().cua.enabled) return refuse("cua-disabled");
  if (consent !== true) return refuse("no-consent");
  if (typeof words !== "string" || !words.trim()) return refuse("bad-task");
  const task = words.trim();
  if (!Array.isArray(approved) || approved.length === 0)
    return refuse("needs-approval", { plan: [] });
  if (deps.sessions.inputBusy()) return refuse("agent-busy");
  const key = planKey(task, approved);
  if (!deps.approvals.consume(key)) return refuse("needs-approval", { plan: approved });

  const read = await readUsersApp(deps);
  const lane = deps.lanePlan?.(task, approved) ?? null;
  const isCompiled = lane !== null;
  // Its words are our own, but for the names of the user's recordings: "Pay off your mortgage" asks for no payment.
  const asked = isCompiled ? "" : task;
  const steps = validatePlan(approved, read?.granted ? read : null, { isCompiled });
  // The names that it types can look like a secret. Each field is judged as it is typed into.
  const judged = isCompiled ? steps.filter(({ verb }) => verb !== "type") : steps;
  const refusal = stepsNeedYou(judged, read, asked) ?? (await surfaceNeedsYou(read, asked, deps));
  if (refusal) return refusal;
  // Text and keys name no control, so they would go to whatever app is in front.
  const isThere = lane
    ? lane.app !== null && read?.app === lane.app
    : opensFirst(steps) || deps.approvals.isFor(key, read?.pid ?? null);
  if (!isThere || steps.length !== approved.length) {
    return lane ? refuse("plan-changed") : planAfresh(task, deps);
  }

  deps.cuaSyncEnv();
  return meteredHandler(deps.runMeter(), async (meter) => {
    try {
      await meter.runId();
    } catch (error) {
      return runRefused(error);
    }
    const session = startPlanSession(
      {
        steps,
        title: task,
        task: asked,
        app: read?.app ?? "",
        pid: read?.pid,
        policy: deps.policy(),
        meter,
        // The user has read the approved steps. A step that came later asks.
        confirmStep: async (step, question) =>
          !question.isReplanned || deps.cards.confirmAgentReplanStep(step),
        replan: lane ? undefined : replanner(task, meter, deps),
        isCompiled,
      },
      deps,
    );
    return session ? { ok: true, session: session.toJSON() } : refuse("agent-busy");
  });
}

/** The screen has changed since the plan was made. The new plan needs a new yes. */
async function planAfresh(task: string, deps: PlanRunDeps): Promise<CuaRefusal> {
  const planned = await planForApproval(task, deps);
  return planned.ok ? refuse("plan-changed", { plan: planned.plan }) : planned;
}

/** Names on the screen are not the user's words, so the model gets them short and plain. */
export const shortLabel = (label: string): string => cleanFragment(label, DONE_LABEL_MAX);

/** Undefined if there is no model to ask. `earlier`: the labels of steps that an earlier run has taken. */
export function replanner(
  task: string,
  meter: RunMeter,
  deps: Pick<PlanTaskDeps, "provider" | "clock">,
  earlier: readonly string[] = [],
): PlanRunOptions["replan"] {
  const provider = providerOf(deps);
  if (typeof provider === "string") return undefined;
  return async ({ observation, signal, done }) => {
    const runId = await meter.runId(signal);
    const { clock } = deps;
    const ask = createPlanAsk(provider, { feature: AGENT_REPLAN_FEATURE, runId, signal, clock });
    const labels = done.map((step) => shortLabel(stepLabel(step)));
    return planActions(task, observation, ask, { done: [...earlier, ...labels] });
  };
}
