/**
 * NAME     actuate-point: clicks the one control that Moxel has pointed at
 * PURPOSE  The user's tap on "Do it" is the consent, and only for a control that was found by its exact name.
 * SCOPE    actuatePoint, for `cua:actuate-point`
 */
import type { PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { planToTape } from "#main/agents/cua/action-planner/index.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import {
  buildPointPlan,
  isActuable,
  type PlanRunner,
  type PlanRunOptions,
  type PlanRunResult,
} from "#main/agents/cua/plan-runner/index.ts";
import type { ActionTape } from "#main/agents/cua/progress/action-tape.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { stepsNeedYou } from "../front-surface.ts";
import { type CuaRefusal, refuse } from "../gates.ts";
import { readyConfirm, type StepCards } from "../ready-confirm.ts";

const TITLE_MAX = 80;

export interface ActuatePointDeps extends StepCards {
  settings: () => Pick<Settings, "cua">;
  sessions: Pick<ExecSessions, "claimInput">;
  runner: PlanRunner;
  verbs: PlanRunOptions["verbs"];
  onAction: PlanRunOptions["onAction"];
  policy: () => PolicyEvaluator;
  tape: Pick<ActionTape, "driveTape">;
  cuaSyncEnv: () => void;
}

/** Resolves once the click has run. */
export async function actuatePoint(
  point: unknown,
  consent: unknown,
  deps: ActuatePointDeps,
): Promise<PlanRunResult | CuaRefusal> {
  const { enabled, actuate, strictIdentity } = deps.settings().cua;
  if (!enabled) return refuse("cua-disabled");
  if (!actuate) return refuse("actuate-disabled");
  if (consent !== true) return refuse("no-consent");
  if (!isRecord(point) || !isActuable(point)) return refuse("not-actuable");
  const plan = buildPointPlan(point);
  const refusal = stepsNeedYou(plan, null, "");
  if (refusal) return refusal;
  deps.cuaSyncEnv();
  const claim = deps.sessions.claimInput("actuate-point");
  if (!claim) return refuse("agent-busy");
  try {
    const steps = planToTape(plan);
    const named = toText(point["groundLabel"]) || toText(point["label"]) || "the target";
    const title = cutText(`Click ${named}`, TITLE_MAX);
    const show = (status: string): void => {
      const canVeto = status === "running" && !claim.signal.aborted;
      deps.tape.driveTape(steps, {
        title,
        status,
        canVeto,
        ...(canVeto && { sessionId: claim.id }),
      });
    };
    show("running");
    const result = await deps.runner.run(plan, {
      consent: true,
      verbs: deps.verbs,
      policy: deps.policy(),
      signal: claim.signal,
      strictIdentity,
      onAction: deps.onAction,
      confirmStep: (step, question) => readyConfirm(step, question, deps),
      onStep(row, status, label = "Do it") {
        const shown = (steps[row] ??= { label, status });
        shown.status = status;
        show("running");
      },
    });
    show(claim.signal.aborted ? "vetoed" : result.ok ? "done" : "failed");
    return result;
  } finally {
    claim();
  }
}
