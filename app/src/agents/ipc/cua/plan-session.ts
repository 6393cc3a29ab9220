/**
 * NAME     plan-session: runs planned steps as one session that can be stopped
 * PURPOSE  Every plan passes the same checks, shows the same tape, and is charged once.
 * SCOPE    startPlanSession, for every channel that runs steps
 */
import type { PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { planToTape } from "#main/agents/cua/action-planner/index.ts";
import type { ExecSession, ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { PlanRunner, PlanRunOptions } from "#main/agents/cua/plan-runner/index.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import type { ActionTape } from "#main/agents/cua/progress/action-tape.ts";
import type { RunMeter } from "#main/agents/cua/run-meter.ts";
import type { RunOutcome } from "#main/services/gateway/lanes.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const TITLE_MAX = 80;

export interface PlanSessionDeps {
  settings: () => Pick<Settings, "cua">;
  sessions: Pick<ExecSessions, "inputBusy" | "startSession">;
  runner: PlanRunner;
  verbs: PlanRunOptions["verbs"];
  onAction: PlanRunOptions["onAction"];
  tape: Pick<ActionTape, "followSession">;
}

export interface PlanSessionStart extends Pick<
  PlanRunOptions,
  "confirmStep" | "replan" | "task" | "pid"
> {
  steps: readonly PlanStep[];
  title: string;
  policy: PolicyEvaluator;
  meter: RunMeter;
}

/** Returns null if another run has taken the input. The meter is then still open. */
export function startPlanSession(
  { steps, title, meter, ...options }: PlanSessionStart,
  { settings, sessions, runner, verbs, onAction, tape }: PlanSessionDeps,
): ExecSession | null {
  const session = sessions.startSession(
    steps,
    planToTape(steps),
    async (plan, controls) => {
      if (!(await meter.started())) return { ok: false, reason: "run-not-started" };
      return runner.run(plan, {
        ...options,
        ...controls,
        consent: true,
        verbs,
        onAction,
        strictIdentity: settings().cua.strictIdentity,
      });
    },
    { kind: "plan", title },
  );
  if (!session) return null;
  tape.followSession(session, () => ({ title: shortTitle(title) }));
  void session.done().then(() => meter.settle(outcomeOf(session), stepsDone(session)));
  return session;
}

export function outcomeOf({ status }: Pick<ExecSession, "status">): RunOutcome {
  if (status === "done") return "succeeded";
  return status === "vetoed" ? "aborted" : "failed";
}

/** The steps that ran, also one that failed. */
export const stepsDone = ({ result }: Pick<ExecSession, "result">): number =>
  result?.results?.length ?? 0;

/** Its first sentence, where the whole is too long for the tape. */
function shortTitle(title: string): string {
  if (title.length <= TITLE_MAX) return title;
  const [first] = /^.{1,78}?[.!?](?=\s)/.exec(title) ?? [];
  return first ?? `${cutText(title, TITLE_MAX - 1).trimEnd()}…`;
}
